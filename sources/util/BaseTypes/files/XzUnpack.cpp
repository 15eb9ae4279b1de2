#include "sources/util/BaseTypes/files/XzUnpack.h"

#include <lzma.h>

#include <memory>

namespace {

Dtk_XzStatus StatusOf(lzma_ret result) {
  switch (result) {
    case LZMA_STREAM_END:
      return Dtk_XzStatus::kComplete;
    case LZMA_OK:
    case LZMA_BUF_ERROR:
      return Dtk_XzStatus::kCutShort;
    case LZMA_OPTIONS_ERROR:
    case LZMA_UNSUPPORTED_CHECK:
      return Dtk_XzStatus::kUnsupported;
    case LZMA_MEM_ERROR:
      return Dtk_XzStatus::kOutOfMemory;
    default:
      return Dtk_XzStatus::kDamaged;
  }
}

}  // namespace

Dtk_XzResult Dtk_XzDecodeToBuffer(std::span<const uint8_t> packed) {
  lzma_stream stream = LZMA_STREAM_INIT;
  const std::unique_ptr<lzma_stream, decltype(&lzma_end)> release(&stream, &lzma_end);
  stream.next_in = packed.data();
  stream.avail_in = packed.size();

  std::vector<uint8_t> bytes;
  uint8_t block[1 << 16];
  lzma_ret result = lzma_stream_decoder(&stream, UINT64_MAX, LZMA_TELL_UNSUPPORTED_CHECK);
  while (result == LZMA_OK) {
    stream.next_out = block;
    stream.avail_out = sizeof block;
    result = lzma_code(&stream, LZMA_FINISH);
    bytes.insert(bytes.end(), block, stream.next_out);
  }
  return {StatusOf(result), std::move(bytes)};
}
