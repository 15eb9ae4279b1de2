// Parts of a stream that are made apart from it, since sizes stand in front of what they measure.
#pragma once

#include <vector>

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

template <class T>
std::vector<std::byte> BytesOf(T&& item, int format) {
  WFlux f(format);
  f(item);
  return f.TakeBytes();
}

}  // namespace Dtk_Ugw
