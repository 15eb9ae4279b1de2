/*
 * Builds the parameters of datum features from points, a placement or link nodes, and reads or
 * writes them. The part of the base class comes first, then the members among fixed values that
 * depend on the format. Axes and planes store their coordinates, an axis system stores links
 * instead, which it gets from the feature's lists of edges and faces.
 */
#include "ugw/om/feature/DatumParms.h"

#include "ugw/om/solid/FaceEdgeReferences.h"
#include "ugw/om/solid/NodeLists.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

FixedSizeTab<double, 3> Coordinates(const Dtk_pnt& point) { return {point.x, point.y, point.z}; }

// The extern link node of the face or edge that a node lists.
ShaPtr<OM::StorableObject> OwnerAt(const CM_GENERIC_NODE& node) {
  // Gives null if the node is no CM_NODE, or if its object is missing or no CM_reference; a
  // dynamic_cast of null is null again, so one test covers both.
  const auto* listed = dynamic_cast<const CM_NODE*>(&node);
  if (!listed) return nullptr;
  const auto* reference = dynamic_cast<const CM_reference*>(listed->object.Target().get());
  return reference ? reference->GetReferencedObject() : nullptr;
}

}  // namespace

ABS_DAXIS_PARMS::ABS_DAXIS_PARMS(const Dtk_pnt& start, const Dtk_pnt& end)
    : start(Coordinates(start)), end(Coordinates(end)) {}

void ABS_DAXIS_PARMS::Serialize(Flux& f) {
  DATUM_PARMS::Serialize(f);
  f(constants<int32_t>(0, 2));
  if (f.format() == 45)
    f(constant<int8_t>(1));
  else
    f(constant<int8_t>(0), constant<int32_t>(1));
  f(start, end, constant<int32_t>(-1));
}

ABS_DPLANE_PARMS::ABS_DPLANE_PARMS(const Dtk_transfo& placement)
    : origin(Coordinates(placement.GetOrigin())),
      xAxis(Coordinates(placement.GetXdir())),
      yAxis(Coordinates(placement.GetYdir())),
      normal(Coordinates(placement.GetZdir())) {}

void ABS_DPLANE_PARMS::Serialize(Flux& f) {
  DATUM_PARMS::Serialize(f);
  if (f.format() == 45)
    f(fixedBytes("001F00000001000001"));
  else
    f(fixedBytes("00002600000001000001000000"));
  f(origin, xAxis, yAxis, normal, constant<int32_t>(-1));
}

DATUM_CSYS_PARMS::DATUM_CSYS_PARMS(const ShaPtr<CM_LIST>& faces, const ShaPtr<CM_LIST>& edges,
                                   ShaPtr<OM::StorableObject> csys,
                                   ShaPtr<OM::StorableObject> origin) {
  links[0] = std::move(csys);
  links[1] = std::move(origin);
  // Places 0 and 1 are taken, which leaves 2 to 7. Three edges and three faces go to 2-4 and 5-7;
  // what comes after is passed over. A node without a referenced object still uses up its place,
  // with null, so the ones behind it don't move.
  size_t i = 2;
  for (const auto& list : {edges, faces}) {
    if (!list) continue;
    for (const auto& node : list->GetNodes()) {
      if (i < links.size()) links[i++] = OwnerAt(*node);
    }
  }
}

void DATUM_CSYS_PARMS::Serialize(Flux& f) {
  DATUM_PARMS::Serialize(f);
  f(constants<int32_t>(0, 2));
  if (f.format() == 45) {
    f(constant<int8_t>(1), constant<int16_t>(-1), links, fixedBytes("000100"));
  } else {
    f(constant<int8_t>(0), constant<int32_t>(1), constant<int16_t>(-1), links);
    f(constants<int32_t>(0, 2), constant<int8_t>(0), constant<int8_t>(1), constant<int32_t>(0));
  }
}

// DPLANE_CONSTR_PARMS inherits this unchanged, so a change of the layout here changes its records
// too.
void DATUM_PLANE_PARMS::Serialize(Flux& f) {
  DATUM_PARMS::Serialize(f);
  f(subObjects);
  if (f.format() == 45)
    f(fixedBytes("0D00000001000001FFFFFFFFFFFF"));
  else
    f(fixedBytes("000D00000001000001000000FFFFFFFFFFFFFFFFFFFF00"));
}

}  // namespace Dtk_Ugw::UGS
