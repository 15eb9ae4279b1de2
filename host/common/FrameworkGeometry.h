// Points and directions of the framework as those of the Zovuviz model.
#pragma once

#include "framework/Maths.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

namespace ZEK {

inline Dtk_pnt NXDTKMakePoint(const Position& position) {
  return {position.x, position.y, position.z};
}
inline Dtk_dir NXDTKMakeDirection(const Vector& vector) { return {vector.x, vector.y, vector.z}; }

}  // namespace ZEK
