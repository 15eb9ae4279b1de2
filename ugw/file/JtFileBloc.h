// The JT data of a part, one chunk for each mesh: a stream of its own beside the blocks.
#pragma once

#include <vector>

#include "ugw/om/base/StorableObject.h"

namespace Dtk_Ugw {

struct JtFileBloc {
  struct Chunk {
    ShaPtr<UGS::OM::StorableObject> record;  // of the mesh; null for a chunk that was read
    std::vector<std::byte> bytes;
  };
  std::vector<Chunk> chunks;

  void AddChunk(ShaPtr<UGS::OM::StorableObject> record, std::vector<std::byte> bytes) {
    chunks.push_back({std::move(record), std::move(bytes)});
  }

  void Read(RFlux f);
  void Write(WFlux& f) const;
};

}  // namespace Dtk_Ugw
