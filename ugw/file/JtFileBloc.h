// The JT data of a part, one chunk for each mesh: a stream of its own beside the blocks.
#pragma once

#include <vector>

#include "sources/util/BaseTypes/files/ByteRuns.h"
#include "ugw/om/base/StorableObject.h"

namespace Dtk_Ugw {

struct JtFileBloc {
  struct Chunk {
    ShaPtr<UGS::OM::StorableObject> record;  // of the mesh; null for a chunk that was read
    std::vector<std::byte> bytes;
    int64_t tag = 0;  // of the record, as read
  };
  std::vector<Chunk> chunks;

  void AddChunk(ShaPtr<UGS::OM::StorableObject> record, std::vector<std::byte> bytes) {
    chunks.push_back({std::move(record), std::move(bytes)});
  }

  void Read(RFlux f);
  void Write(WFlux& f) const;  // all but the chunks themselves: they follow from where they lie
  Dtk_ByteRuns GetBulk() const;
};

}  // namespace Dtk_Ugw
