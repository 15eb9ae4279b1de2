/*
 * Gathers the values of a dump in a byte buffer and hands them to the output file on Close. Every
 * write goes through PutBytes, which works at the current position and moves it on.
 */
#include "cdtk/base/CDtkTools_BrepFile.h"

#include <bit>
#include <cstring>
#include <string_view>

#include "cdtk/base/CDtk3d_Abs.h"
#include "sources/util/BaseTypes/Dtk_Status.h"

static_assert(std::endian::native == std::endian::little, "values are written as they lie");

CDtkTools_BrepFile::CDtkTools_BrepFile(const Dtk_string& path)
    : m_file(Dtk_OutputFile::Create(path)),
      m_status(m_file ? dtkNoError : dtkErrorOpenOutputFile) {}

// Dropping the file after the commit makes a second call, such as the destructor's, return the
// stored status and write nothing.
int CDtkTools_BrepFile::Close() {
  if (m_file) {
    std::fwrite(m_bytes.data(), 1, m_bytes.size(), m_file->Stream());  // Commit sees a failure
    m_status = m_file->Commit();
    m_file.reset();
  }
  return m_status;
}

void CDtkTools_BrepFile::WriteHeader() {
  using namespace std::string_view_literals;
  // The sv suffix counts the zero bytes inside the literal. A view made from a plain literal would
  // end at the first of them.
  constexpr std::string_view kHeader =
      "Zovuviz  BREP V. 11.00         \0"
      "WIN32 V.3.5   X86\x1a          \0\0\0\0"sv;
  static_assert(kHeader.size() == 64);
  PutBytes(kHeader.data(), kHeader.size());
}

void CDtkTools_BrepFile::WriteRecordHead(BrepFamily family, int32_t kind, int owners) {
  WriteInt3(static_cast<int32_t>(family), kind, owners);
}

void CDtkTools_BrepFile::WriteString(const Dtk_string& text) {
  const std::string bytes = text.ToUtf8();
  WriteInt(static_cast<int32_t>(bytes.size()));
  PutBytes(bytes.data(), bytes.size());
}

CDtkTools_BrepFile& CDtkTools_BrepFile::Seek(size_t position) {
  m_position = position;
  return *this;
}

// The buffer only grows, so writing after a Seek back cuts nothing off. To append again, Seek to
// the former end: note 100 from Tell, fill in a count at 12, then Seek(100).
void CDtkTools_BrepFile::PutBytes(const void* bytes, size_t count) {
  if (count == 0) return;
  if (m_bytes.size() < m_position + count) m_bytes.resize(m_position + count);
  std::memcpy(m_bytes.data() + m_position, bytes, count);
  m_position += count;
}

void CDtkTools_WriteVertexPoint(CDtkTools_BrepFile& file, const Dtk_pnt& point) {
  file.WriteRecordHead(BrepFamily::kSpace, static_cast<int32_t>(CDtk3d_Kind::kPoint), 1);
  file.WritePnt(point);
}
