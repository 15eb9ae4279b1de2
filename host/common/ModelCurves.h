// Curves of the Zovuviz model from the numbers of the framework's.
#pragma once

#include <variant>

#include "framework/Geometry.h"
#include "sources/util/Handles.h"

namespace ZEK {

// A curve, or what is wrong with it.
using CurveOrFault = std::variant<Dtk_CurvePtr, const char*>;

// The whole curve; with an edge the piece that this uses, in its direction.
CurveOrFault NXDTKMakeCurve(const ICurveData& data, const Edge* edge = nullptr);

}  // namespace ZEK
