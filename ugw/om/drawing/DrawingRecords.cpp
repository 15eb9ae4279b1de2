/*
 * Reads and writes the drawing and diagram records. One Serialize serves both directions, so the
 * order of the arguments is the order in the file. DRAWINGS_root chooses its members by format,
 * ModuleRoot puts its base class part first.
 */
#include "ugw/om/drawing/DrawingRecords.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void DRAWINGS_root::Serialize(Flux& f) {
  ExtendedObject::Serialize(f);
  if (f.format() == 45) {
    f(rest45);
  } else if (f.format() == 49) {
    f(rest49);
  } else {
    f(values, firstRest, firstText, first, secondText, subObjects, second, secondRest);
  }
}

void Drawing::ShipDrawingObject::Serialize(Flux& f) {
  f(texts, flags, tables, constants<int8_t>(0, 10));
}

void Diagramming::ModuleRoot::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  f(links, number);
}

void Diagramming::ModuleRoot::CollectReferencedObjects(ReferencedObjects& objects) const {
  for (const auto& link : links) objects.Add(link);
}

}  // namespace Dtk_Ugw::UGS
