// Which of a part's 256 layers are on.
#pragma once

#include <bitset>

namespace Dtk_Ugw::UGS {

constexpr int kLayers = 256;

// Bit L stands for layer L; bit 0 isn't used.
struct LayerMasks {
  std::bitset<kLayers + 1> visible, selectable;
};

}  // namespace Dtk_Ugw::UGS
