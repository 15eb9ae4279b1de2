// What part files say of each class and each optional attribute: the compiled-in data/classes.txt.
#pragma once

#include <cstdint>
#include <string_view>

namespace Dtk_Ugw::UGS {

// The first format with the newer layout of blocks: class tables have areas and keys, associated
// files a stream of their own, and check values stand at the end.
inline constexpr int kNewBlockLayout = 54;

struct BuiltinClass {
  int32_t number = 0;
  std::string_view areaName;  // of the part of NX that it belongs to
  int32_t areaNumber = 0;
  std::string_view baseName;  // empty for the root of all classes; for an attribute, its owner
  // Only in newer layouts. The low half stands for the names and areas of the class and its
  // bases, the high half for the types of its own members.
  uint64_t key = 0;
};

// The class or attribute of this name, as the formats of that layout have it. Null when they don't.
const BuiltinClass* FindBuiltinClass(std::string_view name, int format);

}  // namespace Dtk_Ugw::UGS
