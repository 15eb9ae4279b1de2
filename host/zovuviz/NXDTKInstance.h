// Where and under which name an assembly holds a part or another assembly.
#pragma once

#include "framework/Components.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Info.h"

namespace ZEK {

struct NXDTKInstance {
  explicit NXDTKInstance(const IInstance& instance);

  Dtk_transfo placement;
  Dtk_InfoPtr info;  // carries the instance's name
  UTF8String componentId;
};

}  // namespace ZEK
