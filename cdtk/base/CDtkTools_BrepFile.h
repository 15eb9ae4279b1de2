// The library's dump of a solid, for inspection: values one after another, little-endian, without
// padding. It is written only.
//
// The bytes gather in memory and reach the file when it is closed. A failure on the way leaves what
// was at the path before.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "cdtk/base/Coordinates.h"
#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"

// The first number of every record.
enum class BrepFamily : int32_t { kPlane = 0, kSpace = 1, kTopology = 2 };

class CDtkTools_BrepFile {
 public:
  explicit CDtkTools_BrepFile(const Dtk_string& path);
  ~CDtkTools_BrepFile() { Close(); }

  bool IsOpen() const { return m_file.has_value(); }
  // 0 when the file is whole, else the code of the failed open or write. Later calls repeat it.
  int Close();

  void WriteHeader();  // 64 bytes
  void WriteRecordHead(BrepFamily family, int32_t kind, int owners);
  void WriteBool(uint8_t a) { WriteInt(a); }
  void WriteBool2(uint8_t a, uint8_t b) { WriteInt2(a, b); }
  void WriteBool3(uint8_t a, uint8_t b, uint8_t c) { WriteInt3(a, b, c); }
  void WriteInt(int32_t a) { Put(a); }
  void WriteInt2(int32_t a, int32_t b) { Put(a, b); }
  void WriteInt3(int32_t a, int32_t b, int32_t c) { Put(a, b, c); }
  void WriteDouble(double a) { Put(a); }
  void WriteDouble2(double a, double b) { Put(a, b); }
  void WriteDouble3(double a, double b, double c) { Put(a, b, c); }
  void WriteDoubles(std::span<const double> values) {
    PutBytes(values.data(), values.size_bytes());
  }
  void WriteFloat3(float a, float b, float c) { Put(a, b, c); }
  void WritePnt2d(const Dtk_2dpnt& p) { Put(p.x, p.y); }
  void WriteDir2d(const Dtk_2ddir& v) { WritePnt2d(v); }
  void WritePnt(const Dtk_pnt& p) { Put(p.x, p.y, p.z); }
  void WriteDir(const Dtk_dir& v) { WritePnt(v); }
  void WriteString(const Dtk_string& text);  // the count of its bytes in UTF-8, then these

  // For filling in counts afterwards: what is written after Seek replaces what stood there.
  size_t Tell() const { return m_position; }
  CDtkTools_BrepFile& Seek(size_t position);

 private:
  void Put(auto... values) { (PutBytes(&values, sizeof values), ...); }
  void PutBytes(const void* bytes, size_t count);

  std::optional<Dtk_OutputFile> m_file;
  int m_status;
  std::string m_bytes;
  size_t m_position = 0;
};

// The record of a vertex's point.
void CDtkTools_WriteVertexPoint(CDtkTools_BrepFile& file, const Dtk_pnt& point);
