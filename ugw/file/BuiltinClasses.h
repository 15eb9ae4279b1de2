// What part files say of each class and each optional attribute: the compiled-in data/classes.txt.
#pragma once

#include <cstdint>
#include <string_view>

namespace Dtk_Ugw::UGS {

// The first format with the newer layout of blocks: class tables have areas and keys, associated
// files a stream of their own, and check values stand at the end.
inline constexpr int kNewBlockLayout = 54;

struct BuiltinClass {
  std::string_view name;
  uint16_t format = 0;  // 45 or 60
  char kind = 0;        // 'T' for a class, 'A' for an attribute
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

// The same by row: those of format 45, then those of format 60, each beginning with the root object
// and the part. The row behind them, and any other, has format 0.
const BuiltinClass& BuiltinClassRow(int32_t row);
inline std::string_view BuiltinClassName(int32_t row) { return BuiltinClassRow(row).name; }
inline uint16_t BuiltinClassFormat(int32_t row) { return BuiltinClassRow(row).format; }
inline char BuiltinClassKind(int32_t row) { return BuiltinClassRow(row).kind; }
inline int32_t BuiltinClassNumber(int32_t row) { return BuiltinClassRow(row).number; }
inline uint64_t BuiltinClassKey(int32_t row) { return BuiltinClassRow(row).key; }
inline std::string_view BuiltinBaseName(int32_t row) { return BuiltinClassRow(row).baseName; }
inline std::string_view BuiltinMetaName(int32_t row) { return BuiltinClassRow(row).areaName; }
inline int32_t BuiltinMetaNumber(int32_t row) { return BuiltinClassRow(row).areaNumber; }

}  // namespace Dtk_Ugw::UGS
