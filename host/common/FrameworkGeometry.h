// Points, directions and colours of the framework as those of the Zovuviz model.
#pragma once

#include "framework/Maths.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

namespace ZEK {

inline Dtk_pnt NXDTKMakePoint(const Position& position) {
  return {position.x, position.y, position.z};
}
inline Dtk_dir NXDTKMakeDirection(const Vector& vector) { return {vector.x, vector.y, vector.z}; }
inline Position NXDTKMakePosition(const Dtk_pnt& point) { return {point.x, point.y, point.z}; }
inline Vector NXDTKMakeVector(const Dtk_dir& vector) { return {vector.x, vector.y, vector.z}; }

inline Dtk_RGB NXDTKMakeColor(const RGBColor& colour) {
  const Color whole(colour);
  return {whole.Red(), whole.Green(), whole.Blue()};
}

}  // namespace ZEK
