// A feature of the part's history: a body, a curve, a point or a datum.
#pragma once

#include "ugw/om/base/RM_entity.h"
#include "ugw/om/feature/DatumParms.h"
#include "ugw/om/solid/BodyReferences.h"
#include "ugw/om/solid/NodeLists.h"

namespace Dtk_Ugw::UGS {

struct FEATURE_RECORD : Named<"UGS::FEATURE_RECORD", RM_entity> {
  using Tail = ShaPtr<OM::StorableObject>;

  UgString<3> kind;  // such as "BREP"; the feature's own name is among its optional values
  SubBloc<FEATURE_PARMS> parameters;
  StrongLink<CM_LIST> faceList, edgeList;       // of the references to its faces and edges
  JLTab<ParasolidIdentity> brepDatas;           // its group of faces in each of its bodies
  JLTab<SubBloc<CM_BREF_DATA>> bodyReferences;  // these bodies
  StrongLink<OM::StorableObject> tail;          // of a datum plane or axis
  int32_t featureMask = 0;
  int32_t featureIndex = 0;  // among the features of the part
  FixedSizeTab<int16_t, 4> shortValues;

  StrongLink<OM::StorableObject> spareLink;                          // format 45
  JLTab<StrongLink<OM::StorableObject>> spareLinks, moreSpareLinks;  // format 45

  void InitFeatureHeader(int32_t mask);  // what features of all kinds have

  // They make a new record a feature of their kind. A tail is the extern link node of the record
  // that has the geometry. Coordinates are in part units.
  void InitArcFeature(Tail arc);
  void InitLineFeature(Tail line);
  void InitPointFeature(Tail point);
  void InitSplineFeature(Tail spline);
  // The node is the group of the feature's faces in the transmit data.
  void InitBrepFeature(UGBLOCID block, ParasolidNID groupNodeId, ShaPtr<BREF> body);
  // To be called when the face and edge lists are set.
  void InitDatumCsysFeature(Tail csys, Tail origin);
  void InitDatumPlaneFeature(Tail plane);
  // The plane is the XY plane of the placement.
  void InitAbsoluteDatumPlaneFeature(const Dtk_transfo& placement, Tail plane);
  void InitAbsoluteDatumAxisFeature(const Dtk_pnt& start, const Dtk_pnt& end, Tail axis);

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;

 private:
  void Init(const char* newKind, ShaPtr<FEATURE_PARMS> newParameters);
  void SerializeFormat45(Flux& f);
  void SerializeLaterFormat(Flux& f);
};

}  // namespace Dtk_Ugw::UGS
