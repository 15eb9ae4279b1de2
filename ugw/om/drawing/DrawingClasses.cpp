/*
 * Lists the record classes of drawings and diagrams for the class catalogue. The table is static,
 * so the returned span stays valid after the call.
 */
#include "ugw/om/drawing/DrawingRecords.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> DrawingClasses() {
  static constexpr ClassEntry kClasses[] = {
      Creatable<DRAWINGS_root>(),
      Creatable<Drawing::BorderAndZoneSettings>(),
      Creatable<Drawing::SecondaryComponentsSettings>(),
      Creatable<Drawing::ShipDrawingObject>(),
      Creatable<Drawing::SingleLineRepresentation>(),
      Creatable<Diagramming::ModuleRoot>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS
