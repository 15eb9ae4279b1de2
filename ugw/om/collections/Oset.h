// The set of objects that a solid body keeps.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"

namespace Dtk_Ugw::UGS::OM {

struct Oset : Named<"UGS::OM::Oset", SubObject> {
  JLTab<StrongLink<StorableObject>> slots;  // some are empty
  int32_t count = 0, secondCount = 0;

  // These objects in their order, then empty slots up to a power of two, 16 at least.
  void Fill(StorableObjects objects);
  StorableObjects CollectFaces() const { return Collect("UGS::Solid::Face"); }
  StorableObjects CollectEdges() const { return Collect("UGS::Solid::Edge"); }

  void Serialize(Flux& f) override { f(slots, count, secondCount); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(slots); }

 private:
  StorableObjects Collect(std::string_view className) const;
};

}  // namespace Dtk_Ugw::UGS::OM
