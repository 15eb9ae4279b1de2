// The content of a part.
#pragma once

#include "host/zovuviz/NXDTKComponentExporter.h"

namespace ZEK {

// Gives the part's colour to what has none.
class NXDTKPartExporter : public NXDTKComponentExporter {
 public:
  NXDTKPartExporter(CollectedModel& model, const IPart& part);
};

}  // namespace ZEK
