/*
 * Tells whether a compound document has a directory entry of a given name. CompoundFile reads the
 * header once and sectors on demand; dtk_CompoundDocumentHolds checks the header, then follows the
 * chain of directory sectors and lets HoldsEntry compare the names in each. Bytes that can't be
 * read make the string shorter and raise no error.
 */
#include "sources/util/BaseTypes/session/CompoundDirectory.h"

#include <cstdint>
#include <cstring>
#include <fstream>

#include "sources/util/BaseTypes/files/FilePaths.h"

namespace {

constexpr size_t kHeaderSize = 512;
constexpr uint32_t kFirstSpecialSector = 0xFFFFFFFA;  // from here on numbers end a chain
constexpr size_t kMostSectors = 10'000;               // a longer directory is a broken chain

template <class T>
T Number(std::string_view bytes, size_t at) {
  T number = 0;
  // Beyond the end of the bytes the answer stays 0.
  if (at + sizeof number <= bytes.size()) std::memcpy(&number, bytes.data() + at, sizeof number);
  return number;
}

class CompoundFile {
 public:
  explicit CompoundFile(const Dtk_string& path)
      : m_file(dtk_SystemPath(path), std::ios::binary), m_header(Read(0, kHeaderSize)) {}

  bool IsValid() const {
    // Limits the sector size to 512 or 4096 bytes, so IsValid has to come before the calls that
    // shift by it.
    return m_header.size() == kHeaderSize && m_header.starts_with(kCompoundSignature) &&
           (SectorShift() == 9 || SectorShift() == 12);
  }
  uint32_t FirstDirectorySector() const { return Number<uint32_t>(m_header, 48); }

  std::string ReadSector(uint32_t sector) {
    return Read((uint64_t{sector} + 1) << SectorShift(), size_t{1} << SectorShift());
  }

  // The table that chains the sectors lies in sectors of its own, which the header lists.
  uint32_t NextSector(uint32_t sector) {
    constexpr size_t kList = 76;
    const size_t perSector = (size_t{1} << SectorShift()) / sizeof(uint32_t);
    // With 512 bytes a table sector holds 128 numbers: sector 300 has index 44 in the third table,
    // which the header lists at byte 84.
    const size_t inList = kList + sector / perSector * sizeof(uint32_t);
    if (inList >= kHeaderSize) return kFirstSpecialSector;
    const std::string table = ReadSector(Number<uint32_t>(m_header, inList));
    if (table.empty()) return kFirstSpecialSector;
    return Number<uint32_t>(table, sector % perSector * sizeof(uint32_t));
  }

 private:
  uint16_t SectorShift() const { return Number<uint16_t>(m_header, 30); }

  std::string Read(uint64_t position, size_t count) {
    std::string bytes(count, '\0');
    // A read past the end leaves the stream failed, and later reads would then get nothing.
    m_file.clear();
    m_file.seekg(static_cast<std::streamoff>(position));
    m_file.read(bytes.data(), static_cast<std::streamsize>(count));
    bytes.resize(static_cast<size_t>(m_file.gcount()));
    return bytes;
  }

  // Has to stand before m_header, whose initialiser already reads from it.
  std::ifstream m_file;
  std::string m_header;
};

bool HoldsEntry(std::string_view sector, std::u16string_view name) {
  constexpr size_t kEntrySize = 128;
  constexpr size_t kNameSize = 64;  // behind it the length in bytes, with the end mark
  const size_t length = name.size() * sizeof(char16_t);
  for (; sector.size() >= kEntrySize; sector.remove_prefix(kEntrySize)) {
    // "AB" has to be stored with length 6, which rules out longer names that only begin alike.
    if (Number<uint16_t>(sector, kNameSize) == length + sizeof(char16_t) &&
        std::memcmp(sector.data(), name.data(), length) == 0) {
      return true;
    }
  }
  return false;
}

}  // namespace

// Takes the entries one after the other, so it doesn't matter which storage holds the name.
bool dtk_CompoundDocumentHolds(const Dtk_string& path, std::u16string_view name) {
  CompoundFile file(path);
  if (!file.IsValid()) return false;
  uint32_t sector = file.FirstDirectorySector();
  for (size_t i = 0; i < kMostSectors && sector < kFirstSpecialSector; ++i) {
    if (HoldsEntry(file.ReadSector(sector), name)) return true;
    sector = file.NextSector(sector);
  }
  return false;
}
