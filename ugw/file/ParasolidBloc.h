// A block with the Parasolid transmit data of one body.
#pragma once

#include <vector>

#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "ugw/file/BigBloc.h"

namespace Dtk_Ugw {

// Keeps bytes only: what the writer knows of the body stays with the writer.
class ParasolidBloc : public BigBloc {
 public:
  using BigBloc::BigBloc;

  std::vector<std::byte> header;  // text lines; NX wants them in the first such block of a file
  std::vector<std::byte> transmitData;
  std::vector<std::byte> trailer;

  std::string_view GetClassName() const override { return "ParasolidBloc"; }

  void SetDefaultHeader();

  // Splits the file into header and data. 0; -1 without a file or for an empty one, -3 when it
  // holds no binary transmit data. Then the block stays as it is.
  int LoadTransmitFile(const Dtk_string& path);
  int SetTransmitData(std::vector<std::byte> bytes);  // the same for the bytes of such a file

  int Read(RFlux f) override;
  void Write(WFlux& f) override;
  Dtk_ByteRuns GetBulk() const override { return {header, transmitData, trailer}; }
};

}  // namespace Dtk_Ugw
