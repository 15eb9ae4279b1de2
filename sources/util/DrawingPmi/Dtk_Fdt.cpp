#include "sources/util/DrawingPmi/Dtk_Fdt.h"

int Dtk_Fdt::Transform(const Dtk_transfo& transform) {
  m_placement = transform * m_placement;
  return dtkNoError;
}
