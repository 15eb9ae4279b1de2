#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>

#include "sources/util/BaseTypes/files/FilePaths.h"

static_assert(std::endian::native == std::endian::little, "values go to the file as they lie");

namespace {

constexpr size_t kGreatestLength = std::numeric_limits<uint16_t>::max();

// Unit i moves by (i + 1) steps, modulo 65,536.
constexpr int kScrambling = 7;
void Shift(std::u16string& text, int step) {
  int shift = 0;
  for (char16_t& unit : text) unit = static_cast<char16_t>(unit + (shift += step));
}

}  // namespace

int Dtk_SerialFile::Status() const {
  if (!m_hasFailed) return dtkNoError;
  return IsWriting() ? dtkErrorOutputFile : dtkErrorCorruptedEntity;
}

void Dtk_SerialFile::TransferBytes(void* bytes, size_t count) {
  if (count == 0) return;
  if (!m_hasFailed) {
    const size_t done = IsWriting() ? std::fwrite(bytes, 1, count, m_stream)
                                    : std::fread(bytes, 1, count, m_stream);
    m_hasFailed = done != count;
  }
  if (m_hasFailed && !IsWriting()) std::memset(bytes, 0, count);
}

void Dtk_SerialFile::Transfer(bool& value) {
  uint8_t byte = value;
  Transfer(byte);
  value = byte != 0;
}

void Dtk_SerialFile::Transfer(Dtk_string& text, bool scrambled) {
  if (IsWriting())
    WriteText(std::u16string(text.Units()), scrambled);
  else
    text = Dtk_string(std::u16string_view(ReadText(scrambled)));
}

void Dtk_SerialFile::WriteText(std::u16string text, bool scrambled) {
  if (text.size() > kGreatestLength) return Fail();
  if (scrambled) Shift(text, kScrambling);
  auto length = static_cast<uint16_t>(text.size());
  TransferBytes(&length, sizeof length);
  TransferBytes(text.data(), text.size() * sizeof(char16_t));
}

std::u16string Dtk_SerialFile::ReadText(bool scrambled) {
  uint16_t length = 0;
  TransferBytes(&length, sizeof length);
  std::u16string text(Fitting(length, sizeof(char16_t)), u'\0');
  TransferBytes(text.data(), text.size() * sizeof(char16_t));
  if (m_hasFailed) return {};
  if (scrambled) Shift(text, -kScrambling);
  return text;
}

void Dtk_SerialFile::TransferCount(size_t& count, size_t smallestElement) {
  if (IsWriting() && count > std::numeric_limits<uint32_t>::max()) return Fail();
  auto stored = static_cast<uint32_t>(count);
  Transfer(stored);
  if (!IsWriting()) count = Fitting(stored, smallestElement);
}

void Dtk_SerialFile::TransferLongCount(size_t& count, size_t smallestElement) {
  uint64_t stored = count;
  Transfer(stored);
  if (!IsWriting()) count = Fitting(stored, smallestElement);
}

size_t Dtk_SerialFile::Fitting(uint64_t count, size_t smallestElement) {
  if (count <= BytesLeft() / std::max<size_t>(smallestElement, 1)) return count;
  Fail();
  return 0;
}

uint64_t Dtk_SerialFile::BytesLeft() {
  if (!m_streamSize) {
    const Dtk_Result<int64_t> size = dtk_GetStreamSize(m_stream);
    m_streamSize = size ? *size : 0;
  }
  return static_cast<uint64_t>(std::max<int64_t>(*m_streamSize - ftello(m_stream), 0));
}
