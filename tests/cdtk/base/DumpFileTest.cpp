/*
 * Fixes the binary layout of the dump file byte by byte. `Dump` lets a test write into a temporary
 * file, closes it and returns the contents, which are compared with a string put together by
 * `Bytes`; `Record` does so for a single curve. The last test covers failures, where the status of
 * `Close` and the file left behind count.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/topology/CDtkTopo_Attribut.h"
#include "tests/TemporaryFolder.h"
#include "tests/cdtk/ConicRows.h"

namespace {

using cdtk::kTwoPi;

// Ints take four bytes, doubles eight.
std::string Bytes(auto... values) {
  // Joins the values from left to right in the machine's byte order. The type of a literal decides
  // its width, so 5 and 5. are not interchangeable.
  return (std::string(reinterpret_cast<const char*>(&values), sizeof values) + ...);
}

std::string Contents(const std::string& path) {
  // Text mode on Windows would change line ends and stop at the byte 0x1a, which the header
  // contains.
  std::ifstream stream(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(stream), {}};
}

std::string Dump(const std::function<void(CDtkTools_BrepFile&)>& write) {
  const TemporaryFolder folder;
  CDtkTools_BrepFile file((folder / "a.sol").c_str());
  write(file);
  // Closing comes before reading, and both happen while the folder still exists.
  EXPECT_EQ(file.Close(), 0);
  return Contents(folder / "a.sol");
}

std::string Record(const auto& curve) {
  return Dump([&](CDtkTools_BrepFile& file) { curve.Write(file, 2); });
}

TEST(DumpFile, CountsAreFilledInBehindTheHeader) {
  const std::string bytes = Dump([](CDtkTools_BrepFile& file) {
    file.WriteHeader();
    file.WriteInt(0);
    CDtkTools_WriteVertexPoint(file, {1, 2, 3});
    // Kept because writing goes on from wherever `Seek` left off; without going back, the last
    // value would overwrite the vertex.
    const size_t end = file.Tell();
    // The header takes 64 bytes, so this replaces the 0 that was written right behind it.
    file.Seek(64).WriteInt(7);
    file.Seek(end).WriteBool(255);
  });
  // The zero byte is added as a character, since within a literal it would end the string.
  EXPECT_EQ(bytes, "Zovuviz  BREP V. 11.00" + std::string(9, ' ') + '\0' + "WIN32 V.3.5   X86\x1a" +
                       std::string(10, ' ') + Bytes(0, 7, 1, 10, 1, 1., 2., 3., 255));
}

TEST(DumpFile, RecordsOfCurvesInSpace) {
  const auto line = CDtk3d_Line::Through({1, 2, 3}, {1, 7, 3});
  const std::string axis = Bytes(1., 2., 3., 0., 1., 0.);
  EXPECT_EQ(Record(*line), Bytes(1, 12, 2, 0., 5., 0., 0., 0, 0, 1) + axis);
  // An offset adds three doubles for its direction, which is written with length 1 although it was
  // given with length 2.
  line->SetOffset(0.5, {0, 0, 2});
  EXPECT_EQ(Record(*line), Bytes(1, 12, 2, 0., 5., 0.5, 0., 0., 0., 1., 0, 0, 1) + axis);

  const Dtk_dir x(1, 0, 0), y(0, 1, 0);
  const std::string frame = Bytes(7., 8., 9., 1., 0., 0., 0., 1., 0., 0., 0., 1.);
  // `whole` is shared by the closed conics and `open` by the unbounded ones. The leading 1 stands
  // for space, where the plane has 0.
  const std::string whole = Bytes(2, 0., kTwoPi, 0., kTwoPi, 1, 1, 32);
  const std::string open = Bytes(2, -1e50, 1e50, 0., 0., 0, 0, 32);
  EXPECT_EQ(Record(CDtk3d_Circle(4, {7, 8, 9}, x, y)), Bytes(1, 14) + whole + Bytes(4.) + frame);
  EXPECT_EQ(Record(CDtk3d_Ellipse(3, 4, {7, 8, 9}, x, y, 0.5)),
            Bytes(1, 15) + whole + Bytes(3., 4., 0.5) + frame);
  EXPECT_EQ(Record(CDtk3d_Parabola(4, {7, 8, 9}, x, y)), Bytes(1, 16) + open + Bytes(4.) + frame);
  EXPECT_EQ(Record(CDtk3d_Hyperbola(3, 4, {7, 8, 9}, x, y)),
            Bytes(1, 17) + open + Bytes(3., 4.) + frame);
}

TEST(DumpFile, RecordsOfCurvesInThePlane) {
  // The number after the leading 0 is not the same in both dimensions: 16 is an ellipse here and a
  // parabola in space.
  EXPECT_EQ(Record(*CDtk2d_Line::Through({1, 2}, {1, 7})),
            Bytes(0, 12, 2, 0., 5., 0., 0., 0, 0, 1, 1., 2., 0., 1.));
  const std::string frame = Bytes(7., 8., 1., 0., 0., 1.);
  const std::string whole = Bytes(2, 0., kTwoPi, 0., kTwoPi, 1, 1, 32);
  const std::string open = Bytes(2, -1e50, 1e50, 0., 0., 0, 0, 32);
  EXPECT_EQ(Record(CDtk2d_Circle(4, {7, 8})), Bytes(0, 14) + whole + Bytes(4.) + frame);
  EXPECT_EQ(Record(CDtk2d_Ellipse(3, 4, {7, 8})), Bytes(0, 16) + whole + Bytes(3., 4.) + frame);
  EXPECT_EQ(Record(CDtk2d_Hyperbola(3, 4, {7, 8})), Bytes(0, 17) + open + Bytes(3., 4.) + frame);
  EXPECT_EQ(Record(CDtk2d_Parabola(4, {7, 8})), Bytes(0, 18) + open + Bytes(4.) + frame);

  const auto segment = CDtk2d_Line::Through({1, 2}, {1, 7});
  // The segment is 5 long, but its chord runs from 0 to 1.
  const std::string oneSpan = Bytes(2, 0., 1., 0., 0., 0, 0, 1);
  EXPECT_EQ(Record(*CDtk2d_Polygon::MakeChord(*segment)),
            Bytes(0, 49) + oneSpan + Bytes(2, 0, 1., 2., 0., 1., 7., 1.));
  // Each point is followed by its parameter, as in the polygon, and then by the direction (0, 1).
  EXPECT_EQ(Record(*CDtk2d_Hermite::MakeChord(*segment)),
            Bytes(0, 19) + oneSpan + Bytes(2, 1, 1., 2., 0., 0., 1., 1., 7., 1., 0., 1.));
}

TEST(DumpFile, RecordOfANurbsCurve) {
  // Four knots for two poles of order 2. The record lists poles, weights and knots in turn.
  const auto curve = CDtk3d_CNurbs::Make({2, {{1, 2, 3}, {4, 5, 6}}, {1, 2}, {0, 0, 2, 2}});
  ASSERT_TRUE(curve);
  // The sample count is taken from the curve, as its value isn't what is tested here.
  EXPECT_EQ(Record(*curve), Bytes(1, 19, 2, 0., 2., 0., 0., 0, 0, curve->SampleCount(), 2, 2, 1) +
                                Bytes(1., 2., 3., 4., 5., 6., 1., 2., 0., 0., 2., 2.));
}

TEST(DumpFile, EntriesOfAttributes) {
  const auto entry = [](const CDtkTopo_Attribut& attribute) {
    return Dump([&](auto& file) { CDtkTopo_WriteAttribute(file, attribute.Clone().get()); });
  };
  EXPECT_EQ(entry(CDtkTopo_AttributNoShow()), Bytes(1, 6) + "NOSHOW" + Bytes(1, 1));
  EXPECT_EQ(entry(CDtkTopo_AttributReal()), Bytes(0, 0, 0, 0.));
  // Lengths count bytes, not characters: the umlaut takes two in UTF-8.
  EXPECT_EQ(entry(CDtkTopo_AttributString("a", "\u00e4")),
            Bytes(3, 1) + "a" + Bytes(3, 2) + "\xc3\xa4");
  // No attribute still leaves an entry, a single 0, so that a reader finds its place.
  EXPECT_EQ(Dump([](auto& file) { CDtkTopo_WriteAttribute(file, nullptr); }), Bytes(0));
}

TEST(DumpFile, AFailureIsReportedAndLeavesTheOldFile) {
  const TemporaryFolder folder;
  // The folder doesn't exist, so opening fails. Writing must be harmless all the same, and `Close`
  // reports the failure.
  CDtkTools_BrepFile nowhere((folder / "missing/a.sol").c_str());
  nowhere.WriteHeader();
  EXPECT_FALSE(nowhere.IsOpen());
  EXPECT_NE(nowhere.Close(), 0);

  // The temporary stream closes at the end of the statement, so the old contents are on disk
  // before the dump starts.
  std::ofstream(folder / "a.sol") << "old";
  // This setting is shared by all output files, so it is taken back before the results are
  // checked. The header is longer than what may be written.
  Dtk_OutputFile::FailWritesAfter(10);
  CDtkTools_BrepFile file((folder / "a.sol").c_str());
  file.WriteHeader();
  const int status = file.Close();
  Dtk_OutputFile::FailWritesAfter(std::nullopt);
  EXPECT_NE(status, 0);
  // A second `Close` repeats the first status instead of reporting success.
  EXPECT_EQ(file.Close(), status);
  EXPECT_EQ(Contents(folder / "a.sol"), "old");
}

}  // namespace
