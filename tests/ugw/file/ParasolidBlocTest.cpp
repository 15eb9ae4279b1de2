/*
 * Checks a block made of a header, transmit data and a trailer: its bytes in two formats, its
 * default header, and how a transmit file is split into header and data. The fixture supplies a
 * file and a block for it, and the tests fill or load the parts and compare them as text.
 */
#include "ugw/file/ParasolidBloc.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/TemporaryFolder.h"
#include "tests/ugw/serial/TestBlock.h"
#include "ugw/file/File.h"

namespace Dtk_Ugw {
namespace {

using Bytes = std::vector<std::byte>;

Bytes AsBytes(std::string_view text) {
  const auto bytes = std::as_bytes(std::span(text));
  return {bytes.begin(), bytes.end()};
}

std::string AsText(const Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

Bytes Written(ParasolidBloc& bloc, int format) {
  WFlux f(format);
  bloc.Write(f);
  for (const auto& run : bloc.GetBulk()) f.Append(run);
  return f.TakeBytes();
}

class ParasolidBlocTest : public testing::Test {
 protected:
  // Members are built in the order in which they are declared, and m_bloc needs m_file.
  File m_file{"part", "", {}};
  ParasolidBloc m_bloc{m_file, 8, BlocType::kParasolid};
};

TEST_F(ParasolidBlocTest, ComesBackFromItsBytes) {
  m_bloc.header = AsBytes("H\n");
  m_bloc.transmitData = AsBytes("PS1");
  m_bloc.trailer = AsBytes("0");
  const struct {
    int format;
    const char* bytes;
  } cases[] = {
      {45, "02 00 00 00 03 00 00 00 48 0A 50 53 31 30"},
      {60,
       "02 00 00 40 03 00 00 00 25 00 00 00 04 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 "
       "00 00 00 48 0A 50 53 31 30"},
  };
  for (const auto& c : cases) {
    const Bytes bytes = Written(m_bloc, c.format);
    EXPECT_EQ(Hex(bytes), c.bytes);
    ParasolidBloc read(m_file, 8, BlocType::kParasolid);
    EXPECT_EQ(read.Read(RFlux(bytes, c.format)), 0);
    EXPECT_EQ(AsText(read.header), "H\n");
    EXPECT_EQ(AsText(read.transmitData), "PS1");
    EXPECT_EQ(AsText(read.trailer), "0");
    // The last cut tried leaves two bytes off. Leaving off one would take just the trailer "0",
    // which format 45 can't notice for want of a length.
    for (size_t i = 0; i + 1 < bytes.size(); ++i)
      EXPECT_THROW(read.Read(RFlux(std::span(bytes).first(i), c.format)), FluxError) << i;
  }
}

TEST_F(ParasolidBlocTest, DefaultHeaderHasThreeLines) {
  m_bloc.SetDefaultHeader();
  EXPECT_EQ(AsText(m_bloc.header),
            "**ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz**************************\n"
            "**PARASOLID !\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~0123456789**************************\n"
            "**END_OF_HEADER*****************************************************************\n");
}

TEST_F(ParasolidBlocTest, LoadsTransmitFiles) {
  // A file may start with its data or with a header that a finished END_OF_HEADER line closes.
  // Data starting with "PS" or "B" loads here, data starting with "T" gives -3, and an empty file
  // gives -1 like an absent one.
  const struct {
    std::string_view file;
    int code;
    std::string header, data;
  } cases[] = {
      {"PS1", 0, "", "PS1"},
      {"**\n*END_OF_HEADER**\nB12", 0, "**\n*END_OF_HEADER**\n", "B12"},
      {"", -1, "old", "old"},
      {"T text", -3, "old", "old"},
      {"**\n*END_OF_HEADER**\nT51", -3, "old", "old"},
      {"**\nPS1", -3, "old", "old"},
      {"**\n*END_OF_HEADER", -3, "old", "old"},
  };
  const TemporaryFolder folder;
  for (const auto& c : cases) {
    // Both parts start as "old", which shows that a load that fails leaves them as they were.
    m_bloc.header = m_bloc.transmitData = AsBytes("old");
    // The temporary stream is closed at the end of this statement, so the text is in the file
    // before it is loaded.
    std::ofstream(folder / "body.x_b") << c.file;
    EXPECT_EQ(m_bloc.LoadTransmitFile(folder / "body.x_b"), c.code) << c.file;
    EXPECT_EQ(AsText(m_bloc.header), c.header) << c.file;
    EXPECT_EQ(AsText(m_bloc.transmitData), c.data) << c.file;
  }
  EXPECT_EQ(m_bloc.LoadTransmitFile(folder / "none.x_b"), -1);
}

}  // namespace
}  // namespace Dtk_Ugw
