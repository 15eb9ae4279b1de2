// The table of contents of a part: which blocks follow, and where.
#pragma once

#include <vector>

#include "ugw/file/BigBloc.h"

namespace Dtk_Ugw {

struct Sommaire {
  struct Entry {
    uint32_t ugid = 0;
    BlocType type = BlocType::kEmpty;
    int64_t place = 0;  // of the block, behind its delimiter
  };
  std::vector<Entry> entries;

  void Serialize(Flux& f);

  // Where in the part stream the places count from.
  static size_t GetOrigin(int format, size_t headerSize) { return format < 54 ? 0 : headerSize; }

  // Behind the table stand the blocks in its order, and the end mark.
  static constexpr uint32_t kDelimiter = 0xEDF1D1C0;
  static constexpr uint16_t kEndMark = 0xFFFF;

 private:
  void SerializeEntry(Flux& f, Entry& entry, bool isWide);
};

}  // namespace Dtk_Ugw
