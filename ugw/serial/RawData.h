// Bytes that are kept without being understood.
#pragma once

#include "ugw/serial/Tables.h"

namespace Dtk_Ugw {

// N bytes, 0 in a new record. A run that is always written the same is a fixedBytes().
template <size_t N>
using UnreadData = FixedSizeTab<std::byte, N>;

// The rest of a record of which only the beginning is known: reading takes all that is left.
struct UnreadVarData : Tab<std::byte> {
  void Serialize(Flux& f) {
    if (f.IsReading()) resize(f.Left());
    Tab::Serialize(f);
  }
};

}  // namespace Dtk_Ugw
