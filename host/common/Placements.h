// Where a component stands in its assembly.
#pragma once

#include "framework/Maths.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace ZEK {

Dtk_transfo NXDTKMakePlacement(const Matrix3d& matrix);

// Whether it only turns and moves: part files hold no other.
bool NXDTKIsRigid(const Dtk_transfo& placement);

}  // namespace ZEK
