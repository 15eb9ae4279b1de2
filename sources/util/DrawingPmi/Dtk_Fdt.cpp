/*
 * Changes where an annotation stands through its placement alone; the annotation itself is not
 * touched.
 */
#include "sources/util/DrawingPmi/Dtk_Fdt.h"

void Dtk_Fdt::AddListIds(const Dtk_tab<int32_t>& ids) {
  for (const int32_t id : ids) AddListId(id);
}

int Dtk_Fdt::Transform(const Dtk_transfo& transform) {
  m_placement = transform * m_placement;
  return dtkNoError;
}
