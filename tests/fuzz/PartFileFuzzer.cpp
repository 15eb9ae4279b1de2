// Reads any bytes as a part file in either container, and as a bare part stream such as a seed.
// Whatever could be read is saved like a new part, and that is read again.
#include <sys/mman.h>
#include <unistd.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <string>

#include "ugw/file/File.h"

namespace {

using namespace Dtk_Ugw;

// A file without a disk that holds these bytes until the next call.
std::string PathOf(std::span<const std::byte> bytes) {
  static const int descriptor = memfd_create("part", 0);
  if (ftruncate(descriptor, 0) != 0 ||
      pwrite(descriptor, bytes.data(), bytes.size(), 0) != std::ssize(bytes)) {
    std::abort();
  }
  return "/proc/self/fd/" + std::to_string(descriptor);
}

// Also when damage was reported: the check values would keep every changed record from here.
void SaveAndReadAgain(File& file) {
  if (file.GetBlocs().empty() || (file.format() != 45 && file.format() != 60)) return;
  for (const auto& block : file.GetBlocs()) block->PrepareForSave();
  if (file.FinalizeForSave() != 0) return;
  try {
    File("part", "", {}).ReadFromBuffer(file.GetPartStream(), {}, {});
  } catch (const FluxError&) {  // a class that this format doesn't have
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto bytes = std::as_bytes(std::span(data, size));
  File whole("part", "", {});
  whole.OpenFromFile(PathOf(bytes));
  SaveAndReadAgain(whole);

  File bare("part", "", {});
  bare.ReadFromBuffer(bytes, {}, {});
  SaveAndReadAgain(bare);
  return 0;
}
