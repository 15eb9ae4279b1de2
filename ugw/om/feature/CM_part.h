// The main object of the modelling block: the features of the part, and what refers to its bodies.
#pragma once

#include "ugw/om/feature/FEATURE_RECORD.h"
#include "ugw/om/solid/FaceEdgeReferences.h"

namespace Dtk_Ugw::UGS {

struct CM_part : Named<"UGS::CM_part", OM::VersionedObject> {
  // A file links the features to a chain. Reading leaves the first one here.
  std::vector<ShaPtr<FEATURE_RECORD>> features;
  StrongLink<FEATURE_RECORD> featureRecord;  // the stub feature "DELETE"
  StrongLink<FACE_REFERENCE> firstFaceReference;
  StrongLink<EDGE_REFERENCE> firstEdgeReference;
  StrongLink<BREF> firstBodyReference;

  // Format 45: a CM_KI_NODE and a CM_EID_NODE for each body.
  StrongLink<CM_LIST> kiNodeList, eidNodeList;
  JLTab<SubBloc<OM::SubObject>> subObjects;
  FixedSizeTab<StrongLink<OM::StorableObject>, 4> spareLinks;

  void AddToNodeLists(ShaPtr<CM_EID_NODE> eidNode, ShaPtr<CM_KI_NODE> kiNode);

  // Puts the other features behind the first one. To be called once, when the block is read.
  void RebuildFeatureList();
  void PrepareForSave() override { RebuildFeatureList(); }

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
  void ReleaseLinks(Flux& f) override;

 private:
  void ChainFeatures();

  uint32_t m_unlistedFeatures = 0;  // behind the first one, until the list is rebuilt
};

// Sub-objects of this block that are carried, never made.
struct CM_RECIPE : Named<"UGS::CM_RECIPE", OM::SubObject> {};
struct CM_RECIPE_tags : Named<"UGS::CM_RECIPE_tags", CM_RECIPE> {};

struct CM_guid_table_elem : Named<"UGS::CM_guid_table_elem", OM::SubObject> {
  UgString<3> text;
  int32_t number = 0;  // no link: in NX's parts it may lie beyond the block's objects
  FixedSizeTab<int32_t, 4> values;

  void Serialize(Flux& f) override { f(text, number, values); }
};

namespace CM {

struct SplitTrackingData : Named<"UGS::CM::SplitTrackingData", CM_RECIPE_tags> {
  FixedSizeTab<double, 3> doubles;
  JLTab<int32_t> values;
  int32_t value = 0;
  StackSub subObjects;

  void Serialize(Flux& f) override { f(doubles, values, value, subObjects); }
};

}  // namespace CM

}  // namespace Dtk_Ugw::UGS
