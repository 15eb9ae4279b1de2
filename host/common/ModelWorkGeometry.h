// Work planes, axes and points as the writer takes them: each a body with one open shell.
#pragma once

#include <optional>

#include "framework/Geometry.h"
#include "sources/util/Handles.h"

namespace ZEK {

// The given direction without its part along the normal, which has length 1. Where nothing is left
// of it, or nothing was given, one at right angles to the Y axis.
Vector NXDTKPlaneXDirection(const std::optional<Vector>& given, const Vector& normal);

// Null for a plane without normal.
Dtk_BodyPtr NXDTKMakeWorkPlane(const Position& origin, const Vector& normal,
                               const std::optional<Vector>& xDirection,
                               const std::optional<IWorkPlane::Corners>& extent);
inline constexpr const char* kPlaneWithoutNormal = "a plane without normal";

Dtk_BodyPtr NXDTKMakeWorkAxis(const Position& start, const Position& end);
Dtk_BodyPtr NXDTKMakeWorkPoint(const Position& location);

}  // namespace ZEK
