// The counts and places that newer formats store in 64 bits.
#pragma once

#include <cstdint>
#include <utility>

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

struct WideNumber {
  int64_t& value;
  bool isWide;  // else 32 bits, and a larger one makes the save fail

  void Serialize(Flux& f) const {
    if (isWide) {
      f(value);
      return;
    }
    if (!std::in_range<int32_t>(value)) {
      throw FluxError(FluxError::kTooLarge, "a place beyond 2 GiB");
    }
    auto stored = static_cast<int32_t>(value);
    f(stored);
    value = stored;
  }
};

}  // namespace Dtk_Ugw
