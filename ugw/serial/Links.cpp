/*
 * Stores a link as its target's index or tag in the block, with -1 for none, and looks the target
 * up again on reading.
 */
#include "ugw/serial/Links.h"

namespace Dtk_Ugw {

void AnyLink::SerializeByIndex(Flux& f) {
  int32_t index = m_target && f.IsWriting() ? f.block().IndexOf(*m_target) : -1;
  f(index);
  if (f.IsReading()) m_target = index < 0 ? nullptr : f.block().Object(index);
}

void AnyLink::SerializeByTag(Flux& f) {
  // Comes first, because a releasing stream has no block to ask.
  if (f.IsReleasing()) return f.Release(std::move(m_target));

  int32_t tag = m_target && f.IsWriting() ? f.block().TagOf(*m_target) : -1;
  f(tag);
  if (f.IsReading()) m_target = tag == -1 ? nullptr : f.block().ObjectByTag(tag);
}

}  // namespace Dtk_Ugw
