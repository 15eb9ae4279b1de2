/*
 * Holds transmit data as three runs of bytes: header, data and trailer. They come from a transmit
 * file, which is split at the end of its text header, or from a block, whose two lengths tell the
 * runs apart. Write puts out only the lengths and constants; the runs follow through GetBulk in
 * the order in which Read takes them.
 */
#include "ugw/file/ParasolidBloc.h"

#include <limits>
#include <string>
#include <string_view>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "ugw/serial/Constants.h"
#include "ugw/serial/Tables.h"

namespace Dtk_Ugw {
namespace {

// Newer formats keep flags in the first byte of the header's length, and constants behind the
// lengths.
constexpr int kFormatWithFlags = 49;
constexpr uint32_t kFlags = 0x40000000;
constexpr uint32_t kLengthBits = 0x00FFFFFF;

void SerializeConstants(Flux& f) {
  if (f.format() < kFormatWithFlags) return;
  LTab<int32_t> zeros(4);
  f(constant<int32_t>(37), zeros);
  if (f.format() > kFormatWithFlags) f(constant<int8_t>(0));
}

std::vector<std::byte> TakeBytes(RFlux& f, size_t count) {
  const auto bytes = f.Take(count);
  return {bytes.begin(), bytes.end()};
}

// Three lines of 80 characters.
std::string DefaultHeader() {
  constexpr size_t kWidth = 80;
  constexpr std::string_view kSigns = "!\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~";
  std::string header;
  for (const std::string& line :
       {std::string("**ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"),
        "**PARASOLID " + std::string(kSigns) + "0123456789", std::string("**END_OF_HEADER")}) {
    // The first line has 54 characters and gets 26 stars. A line must not be longer than kWidth,
    // since the difference is unsigned. With the line ends the header has 3 * 81 = 243 bytes.
    header += line + std::string(kWidth - line.size(), '*') + '\n';
  }
  return header;
}

}  // namespace

void ParasolidBloc::SetDefaultHeader() {
  const std::string text = DefaultHeader();
  const auto bytes = std::as_bytes(std::span(text));
  header.insert(header.end(), bytes.begin(), bytes.end());
}

int ParasolidBloc::LoadTransmitFile(const Dtk_string& path) {
  const Dtk_OpenFile file(path.FOpen("rb"));
  if (!file) return -1;
  return SetTransmitData(dtk_ReadBytes(file.get(), 0, std::numeric_limits<uint64_t>::max()));
}

int ParasolidBloc::SetTransmitData(std::vector<std::byte> bytes) {
  if (bytes.empty()) return -1;

  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  size_t headerSize = 0;
  // Without the end mark, or without a line end behind it, find answers npos and the sum wraps to
  // 0. The data then still begins with a star and is refused below with -3.
  if (text.starts_with('*')) headerSize = text.find('\n', text.find("END_OF_HEADER")) + 1;
  const std::string_view data = text.substr(headerSize);
  if (!data.starts_with('P') && !data.starts_with('B')) return -3;

  const auto dataBegin = bytes.begin() + static_cast<std::ptrdiff_t>(headerSize);
  // Nothing is changed before both checks are passed. The header has to be copied before the
  // erase, which moves the data to the front.
  header.assign(bytes.begin(), dataBegin);
  bytes.erase(bytes.begin(), dataBegin);
  transmitData = std::move(bytes);
  return 0;
}

int ParasolidBloc::Read(RFlux f) {
  uint32_t headerLength = 0, length = 0;
  f(headerLength, length);
  // A stored 0x400000F3 gives 0xF3, a header of 243 bytes.
  if (f.format() >= kFormatWithFlags) headerLength &= kLengthBits;
  SerializeConstants(f);
  header = TakeBytes(f, headerLength);
  transmitData = TakeBytes(f, length);
  // Whatever the two lengths don't cover is kept, so that it is written again.
  trailer = TakeBytes(f, f.Left());
  return 0;
}

void ParasolidBloc::Write(WFlux& f) {
  const bool hasFlags = f.format() >= kFormatWithFlags;
  // A longer header would run into the byte that holds the flags.
  if (hasFlags && header.size() > kLengthBits) {
    throw FluxError(FluxError::kTooLarge, "header of transmit data too long");
  }
  auto headerLength = static_cast<uint32_t>(header.size());
  if (hasFlags) headerLength |= kFlags;
  f(headerLength);
  f.Count(transmitData.size(), 1);
  SerializeConstants(f);
}

}  // namespace Dtk_Ugw
