// The channel through which entities, attributes and geometry are written to a file and read back.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/BaseTypes/values/Dtk_uuid.h"

// One Serialize serves both directions: each field is handed to a transfer, which writes it or
// reads into it. Values are little-endian, without tags or padding. The first failure lasts: from
// then on every value reads as zero or empty, and nothing is written. The stream belongs to the
// caller.
class Dtk_SerialFile {
 public:
  enum Mode : uint32_t { kRead = 0, kWrite = 1 };  // bit 1 is carried and changes nothing

  Dtk_SerialFile(std::FILE* stream, uint32_t mode) : m_stream(stream), m_mode(mode) {}

  std::FILE* GetFile() const { return m_stream; }
  uint32_t GetMode() const { return m_mode; }
  bool IsWriting() const { return (m_mode & kWrite) != 0; }

  bool HasFailed() const { return m_hasFailed; }
  void Fail() { m_hasFailed = true; }
  int Status() const;  // 0, dtkErrorOutputFile when writing, dtkErrorCorruptedEntity when reading

  void Transfer(char& value) { TransferBytes(&value, sizeof value); }
  void Transfer(int8_t& value) { TransferBytes(&value, sizeof value); }
  void Transfer(uint8_t& value) { TransferBytes(&value, sizeof value); }
  void Transfer(int32_t& value) { TransferBytes(&value, sizeof value); }
  void Transfer(uint32_t& value) { TransferBytes(&value, sizeof value); }
  void Transfer(int64_t& value) { TransferBytes(&value, sizeof value); }
  void Transfer(uint64_t& value) { TransferBytes(&value, sizeof value); }
  void Transfer(double& value) { TransferBytes(&value, sizeof value); }
  void Transfer(bool& value);  // one byte; any but 0 is true
  void Transfer(Dtk_pnt& value) { TransferBytes(&value, sizeof value); }  // directions too
  void Transfer(Dtk_uuid& value) { TransferBytes(&value, sizeof value); }

  // A 16-bit length and the units. Texts of 65,536 units and more fail. Attribute keys are stored
  // scrambled.
  void Transfer(Dtk_string& text, bool scrambled = false);

  // A count of 32 or 64 bits. Reading fails when that many elements of the smallest size don't fit
  // into the bytes that are left, so a caller may size a table by it.
  void TransferCount(size_t& count, size_t smallestElement);
  void TransferLongCount(size_t& count, size_t smallestElement);

  // A whole run at once: the bytes lie in memory as in the file.
  void TransferBytes(void* bytes, size_t count);

 private:
  void WriteText(std::u16string text, bool scrambled);
  std::u16string ReadText(bool scrambled);
  size_t Fitting(uint64_t count, size_t smallestElement);  // 0 and a failure when it doesn't
  uint64_t BytesLeft();

  std::FILE* m_stream;
  uint32_t m_mode;
  bool m_hasFailed = false;
  std::optional<int64_t> m_streamSize;  // asked for once, when reading
};

inline uint16_t dtk_Swap2Bytes(uint16_t value) {
  return static_cast<uint16_t>(value << 8 | value >> 8);
}
