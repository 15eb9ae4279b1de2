// Lists of the modelling block. Their nodes are records of their own that link each other.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/om/solid/ParasolidIdentity.h"

namespace Dtk_Ugw::UGS {

struct CM_GENERIC_NODE : Named<"UGS::CM_GENERIC_NODE", OM::StorableObject> {
  StrongLink<CM_GENERIC_NODE> previous, next;

  void Serialize(Flux& f) override { f(previous, next); }
};

// Lists an object: a face or edge reference.
struct CM_NODE : Named<"UGS::CM_NODE", CM_GENERIC_NODE> {
  explicit CM_NODE(ShaPtr<OM::StorableObject> object = nullptr) : object(std::move(object)) {}

  StrongLink<OM::StorableObject> object;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(object); }
};

// Lists a body by its block of transmit data.
struct CM_KI_NODE : Named<"UGS::CM_KI_NODE", CM_GENERIC_NODE> {
  explicit CM_KI_NODE(UGBLOCID block = {}) : body{block, 0, ParasolidType::kBody} {}

  ParasolidIdentity body;

  void Serialize(Flux& f) override;
};

// Lists a body by the extern link node of its record, which its BREF brings into the file.
struct CM_EID_NODE : Named<"UGS::CM_EID_NODE", CM_GENERIC_NODE> {
  explicit CM_EID_NODE(ShaPtr<OM::StorableObject> object = nullptr) : object(std::move(object)) {}

  StrongLink<OM::StorableObject> object;

  void Serialize(Flux& f) override;
};

struct CM_LIST : Named<"UGS::CM_LIST", OM::StorableObject> {
  using Nodes = Dtk_LargeVector<CM_GENERIC_NODE*>;

  StrongLink<CM_GENERIC_NODE> last, first;
  int32_t count = 0;

  // A list with a CM_NODE for each object; null for none.
  static ShaPtr<CM_LIST> MakeList(OM::StorableObjects objects);

  void Append(ShaPtr<CM_GENERIC_NODE> node);
  // From the first on. Ends where the links of damaged data run in circles.
  Nodes GetNodes() const;

  void Serialize(Flux& f) override { f(last, first, count); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(GetNodes());
  }
};

}  // namespace Dtk_Ugw::UGS
