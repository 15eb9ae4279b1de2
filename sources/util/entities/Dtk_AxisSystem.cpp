/*
 * Transforming an axis system multiplies its stored placement by the transformation from the left.
 */
#include "sources/util/entities/Dtk_AxisSystem.h"

#include "sources/util/entities/Dtk_Info.h"

Dtk_AxisSystem::Dtk_AxisSystem() { SetInfo(Dtk_Info::Create()); }

int Dtk_AxisSystem::Transform(const Dtk_transfo& transform) {
  m_placement = transform * m_placement;
  return dtkNoError;
}
