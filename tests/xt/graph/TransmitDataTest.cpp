/*
 * Checks that Transmit data are read, changed and saved without loss, in binary and in text. Most
 * tests save a graph, read the bytes again and compare a second save, since equal bytes show that
 * nodes, indices and values all survived. Others write bytes by hand to pin down single rules of
 * the format, or to see which status damaged data get. Where the checker is present, it also
 * judges some of the written data.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <ranges>
#include <sstream>
#include <string>
#include <vector>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "tests/TemporaryFolder.h"
#include "tests/framework/TransmitChecker.h"
#include "tests/xt/graph/HandmadeData.h"
#include "tests/xt/graph/SampleBodies.h"
#include "xt/graph/XMT_Resaver.h"

namespace {

using Bytes = std::vector<std::byte>;

Bytes BytesOf(const std::string& text) {
  const auto bytes = std::as_bytes(std::span(text));
  return {bytes.begin(), bytes.end()};
}

std::string TextOf(const Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Index 0 means no node, so the count starts at 1. GetNodeCount is one above the highest index and
// not the number of live nodes, which is why deleted places are passed over here.
std::map<int, int> TypesByIndex(const XMT_Lowlevel& graph) {
  constexpr int kDeleted = 1;
  std::map<int, int> types;
  for (int node = 1; node < graph.GetNodeCount(); ++node) {
    if (graph.GetNodeType(node) != kDeleted) types[node] = graph.GetNodeType(node);
  }
  return types;
}

TEST(TransmitData, BodiesThatNxSavedComeThroughWhole) {
  if (!SavedBody::ArePresent()) GTEST_SKIP();
  const struct {
    SavedBody body;
    int nodes, faces, edges;
  } cases[] = {{kBlock, 143, 6, 12}, {kBracket, 615, 13, 29}, {kPattern, 1237, 28, 68}};
  std::vector<Bytes> written;
  for (const auto& [body, nodes, faces, edges] : cases) {
    SCOPED_TRACE(body.part);
    const XMT_Resaver graph(body.Data());
    ASSERT_EQ(graph.Status(), 0);
    const std::map<int, int> types = TypesByIndex(graph);
    EXPECT_EQ(types.size(), nodes);
    EXPECT_EQ(std::ranges::count(std::views::values(types), 14), faces);
    EXPECT_EQ(std::ranges::count(std::views::values(types), 16), edges);

    const Bytes saved = graph.Save();
    // The first save may differ from the bytes in the part, so the comparison is between two
    // saves. The text form is compared by index and type, which shows that nodes keep their
    // numbers when they change form.
    EXPECT_EQ(XMT_Resaver(saved).Save(), saved);
    const XMT_Resaver fromText(graph.Save({.isText = true}));
    EXPECT_EQ(TypesByIndex(fromText), types);
    written.insert(written.end(), {saved, fromText.Save()});
  }
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf(written), "");
  }
}

TEST(TransmitData, TheDataTellTheirOwnLayout) {
  const XMT_Lowlevel_Accessors graph(DataOfLaterRelease());
  ASSERT_EQ(graph.Status(), 0);
  EXPECT_EQ(graph.GetIntField(1, "node_id"), 77);
  // The chain leaves out the node it starts from, so one further node gives a list of one.
  EXPECT_EQ(graph.CollectChain(1, "next"), std::vector{2});
  EXPECT_TRUE(graph.IsFieldMissing(1, "previous"));
  EXPECT_EQ(graph.GetNodeRefField(2, "owner"), 4);
  EXPECT_EQ(graph.GetNodeType(3), 1);  // there is none
  EXPECT_EQ(graph.GetTypeName(250), "NEW");
  EXPECT_EQ(graph.GetIntField(4, "size"), 5);
  EXPECT_EQ(graph.GetIntArrayField(4, "values"), (std::vector{-6, 7}));
}

// NX's own bodies name attribute definitions that they leave out.
TEST(TransmitData, ANewNodeGetsNoIndexThatAFieldNames) {
  constexpr int kFieldNames = 99, kLeftOut = 3;
  const XMT_Resaver binary(HandmadeData("SCH_3200000_32001")
                               .Int(0)
                               .Short(kFieldNames)
                               .Int(1)
                               .Ref(1)
                               .Ref(kLeftOut)
                               .End());
  // The highest index in use is 1, but a field names 3, where there is no node. A new node at 3
  // would suddenly become the target of that field. Both forms are tried because each has to
  // notice the named index while it is read.
  for (const bool isText : {false, true}) {
    XMT_Resaver graph(binary.Save({.isText = isText}));
    EXPECT_GT(graph.CreateCharValuesNode("new"), kLeftOut);
  }
}

TEST(TransmitData, SchemaMarksTellTheLayoutToAnyReader) {
  XMT_Resaver ofBase(HandmadeData("SCH_1300120_13006").Int(0).Integer(1, 5).End());
  // Marks belong to the whole data, so a save of the nodes alone ignores the wish for them.
  EXPECT_EQ(ofBase.Save({.extent = XMT_SaveForm::kNodesOnly, .hasSchemaMarks = true}),
            ofBase.Save({.extent = XMT_SaveForm::kNodesOnly}));
  const HandmadeData tail = HandmadeData("SCH_1300120_13006_13006").Short(185).Int(0);
  const std::string marked =
      TextOf(HandmadeData(tail).Short(82).Byte(255).Int(1).Ref(1).Int(5).End());
  // The text before the key may differ between the two writers, so both are compared from the key
  // onwards. The expected bytes have a byte of 255 between the node type and its length, which
  // data without marks lack.
  EXPECT_TRUE(
      TextOf(ofBase.Save({.hasSchemaMarks = true})).ends_with(marked.substr(marked.find("SCH_"))));

  std::vector<Bytes> written;
  for (const Bytes& data : {DataOfLaterRelease(), SketchedBox()}) {
    const XMT_Resaver graph(data);
    for (const bool isText : {false, true}) {
      const Bytes saved = graph.Save({.isText = isText, .hasSchemaMarks = true});
      // Marks are only a way of writing: the graph read from marked data saves without them just
      // as the first one does.
      EXPECT_EQ(XMT_Resaver(saved).Save(), graph.Save());
      if (data == SketchedBox()) written.push_back(saved);
    }
  }
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf(written), "");
  }
}

TEST(TransmitData, AnOpenEndTakesFurtherNodes) {
  for (const bool isText : {false, true}) {
    XMT_Resaver graph(SketchedBox());
    // The open end leaves out the terminator, so nodes can still be added to the bytes. The new
    // node must be in the graph as well, or the full save below would lack it. Its 100 characters
    // are more than a line holds, so in text form WriteNode has to break lines just where Save
    // would.
    Bytes data = graph.Save({.extent = XMT_SaveForm::kOpenEnd, .isText = isText});
    graph.WriteNode(graph.CreateCharValuesNode(std::string(100, 'x')), data, isText);
    graph.WriteTerminator(data, isText);
    EXPECT_EQ(data, graph.Save({.isText = isText}));
  }
}

TEST(TransmitData, LittleEndianAndTextForms) {
  using namespace std::string_literals;
  const std::string key = "SCH_3200000_32001";
  constexpr double kNull = XMT_Lowlevel::kNullReal;
  // After the B come a length of 7 and the version, a length of 17 and the key, and a user field
  // size of zero. Then follow type 0x52, one value, index 1 stored as 2, the value itself, and the
  // terminator. The literals are split after the lengths, because a digit straight behind \0 would
  // join the octal escape. The suffix s keeps the zero bytes.
  const XMT_Lowlevel_Accessors little(BytesOf("B\7\0\0\0"s + "3200123" + "\x11\0\0\0"s + key +
                                              "\0\0\0\0\x52\0\1\0\0\0\2\0\4\3\2\1\1\0\1\0"s));
  EXPECT_EQ(little.Graph().version, "32.00.123");
  EXPECT_EQ(little.GetIntField(1, "values"), 0x01020304);

  // With a user field behind each node, and a number over two lines.
  const XMT_Lowlevel_Accessors text(
      BytesOf("T0 17 " + key + "1 83 3 1 1e3 .6  \r\n5 ?7 85 2 2 ?1 ?-2e-3 7 1 0"));
  // The blanks before a line break do not end a number, so .6 and the 5 on the next line give
  // 0.65.
  EXPECT_EQ(text.GetRealArrayField(1, "values"), (std::vector{1e3, 0.65, kNull}));
  // A question mark where a vector starts stands for all three of its coordinates. After a first
  // coordinate it stands for one only, so the second vector has a null just in the middle.
  EXPECT_EQ(text.GetVectorArrayField(2, "values"),
            (std::vector<Dtk_pnt>{{kNull, kNull, kNull}, {1, kNull, -0.002}}));
}

TEST(TransmitData, DataThatAreNotWholeAreRefused) {
  const std::string key = "SCH_3200000_32001";
  const std::string laterKey = "SCH_9900123_99001_13006";
  constexpr int kMark = 239, kShell = 13;
  // The first case is sound and shows that the handmade parts are right, so the other statuses
  // come from the named fault. Several cases claim far more content than they hold. Such a count
  // has to end in a status, and not in an attempt to reserve that much memory.
  const struct {
    const char* fault;
    Bytes data;
    int status;
  } cases[] = {
      {"none", HandmadeData(key).Int(0).Integer(1, 5).End(), 0},
      {"empty", {}, -1},
      {"bytes behind the end", HandmadeData(key).Int(0).Short(1).Ref(0).Byte(0), -3},
      {"no terminator", HandmadeData(key).Int(0).Integer(1, 5), -6},
      {"a node twice", HandmadeData(key).Int(0).Integer(1, 5).Integer(1, 5).End(), -6},
      {"an index beyond the data", HandmadeData(key).Int(0).Integer(30000, 5).End(), -6},
      {"an unknown node type", HandmadeData(key).Int(0).Short(2).Ref(1).End(), -6},
      {"2 GB of characters", HandmadeData(key).Int(0).Short(84).Int(0x7FFFFFFF).Ref(1).End(), -6},
      {"6 million user fields", HandmadeData(key).Int(0x600000).Integer(1, 5).End(), -6},
      {"2 GB of version text", BytesOf("PS\x7F\xFF\xFF\xFF: TRANSMIT FILE"), -6},
      {"a short key", HandmadeData("SCH_3200000").Int(0).End(), -100},
      {"an unknown release", HandmadeData("SCH_9900123_99001").Int(0).End(), -102},
      {"an unknown base", HandmadeData("SCH_9900123_99001_1").Short(kMark).Int(0).End(), -102},
      {"an unknown command",
       HandmadeData(laterKey).Short(kMark).Int(0).Short(kShell).Byte(9).Text("CCXZ").End(), -106},
      {"a field too many",
       HandmadeData(laterKey).Short(kMark).Int(0).Short(kShell).Byte(10).Text("CCCCCCCCCCZ").End(),
       -6},
      {"no transmit data", BytesOf("Parasolid"), -107},
      {"an open header section", BytesOf("**PART1;\nKEY=value;\n"), -6},
  };
  for (const auto& [fault, data, status] : cases) {
    EXPECT_EQ(XMT_Lowlevel(data).Status(), status) << fault;
  }
  // A file that cannot be opened gives the same status as empty data.
  EXPECT_EQ(XMT_Lowlevel(Dtk_string("no/such/file.x_t")).Status(), -1);
}

TEST(TransmitData, ReferencesTakeTwoOrFourBytes) {
  // The index plus one is stored while it fits into a positive short: 32766 gives 0x7FFF. Larger
  // indices are divided by 32767. For 40000 the quotient is 1 and the remainder 7233, so the first
  // half is -(7233 + 1), or 0xE3BE, and the second half is 1. The negative sign tells a reader
  // that a second half follows. Strings with zero bytes need their length given.
  const struct {
    int node;
    std::string bytes;
  } cases[] = {{0, {"\x00\x01", 2}},
               {32766, "\x7F\xFF"},
               {32767, {"\xFF\xFF\x00\x01", 4}},
               {40000, {"\xE3\xBE\x00\x01", 4}}};
  for (const auto& [node, bytes] : cases) {
    XMT_Resaver graph(HandmadeData("SCH_3200000_32001").Int(0).End());
    const int membership = graph.AppendNode(91);
    graph.SetField(membership, "previous_member", node);  // its last field
    EXPECT_TRUE(TextOf(graph.Save({.extent = XMT_SaveForm::kNodesOnly})).ends_with(bytes)) << node;
    EXPECT_EQ(XMT_Resaver(graph.Save()).GetNodeRefField(membership, "previous_member"), node);
  }
}

TEST(TransmitData, TextHoldsWhatBinaryHolds) {
  XMT_Resaver graph(SketchedBox());
  // The name gathers what text could spoil: a backslash before a digit, a line break, a zero byte,
  // and a run longer than one line.
  const std::string name = "C:\\parts\\9 new\r\n" + std::string(1, '\0') + std::string(200, 'x');
  graph.CreateCharValuesNode(name);
  const int point = graph.AppendNode(29);
  graph.SetRealArrayField(point, "pvec", std::vector(3, XMT_Lowlevel::kNullReal));
  // The gap checks that text, like binary, keeps the indices of the nodes behind a deleted one.
  graph.DeleteNode(5);

  const Bytes written = graph.Save({.hasHeaderSection = true, .isText = true});
  std::istringstream lines(TextOf(written));
  for (std::string line; std::getline(lines, line);) {
    EXPECT_LE(line.size(), 80);
    // A blank at the end of a line may be lost on the way, and with it the border between two
    // values. getline sets eof at a last line without a line break, so that line alone may end
    // with a blank.
    EXPECT_TRUE(lines.eof() || !line.ends_with(' ')) << line;
  }
  const XMT_Resaver read(written);
  ASSERT_EQ(read.Status(), 0);
  EXPECT_EQ(read.Save(), graph.Save());
}

TEST(TransmitData, HeaderSectionIsKept) {
  const std::string longValue(155, 'v');
  // FILE= and 75 characters fill a line of 80, so the value goes on in the next line. The break
  // must not become part of it. Lines that begin with two asterisks bring no field.
  const std::string head =
      "**ABC\r\n**PART1;\r\nAPPL=a modeller;\r\nFILE=" + longValue.substr(0, 75) + "\r\n" +
      longValue.substr(75) + ";\r\n**END_OF_HEADER*****\r\n";
  const XMT_Resaver graph(BytesOf(head + TextOf(SketchedBox())));
  ASSERT_EQ(graph.Status(), 0);
  const std::vector<std::pair<std::string, std::string>> fields = {{"APPL", "a modeller"},
                                                                   {"FILE", longValue}};
  EXPECT_EQ(graph.Graph().headerFields, fields);
  const XMT_Resaver again(graph.Save({.hasHeaderSection = true}));
  EXPECT_EQ(again.Graph().headerFields, fields);
  EXPECT_EQ(again.Save(), graph.Save());
}

TEST(TransmitData, AFailedSaveLeavesTheOldFile) {
  const TemporaryFolder folder;
  const Dtk_string path = folder / "body.x_b";
  const XMT_Resaver graph(SketchedBox());
  EXPECT_EQ(graph.SaveToFile(folder / "missing/body.x_b"), -28);
  ASSERT_EQ(graph.SaveToFile(path), 0);
  // This setting outlasts the call, so it has to be taken back before the file is read and other
  // tests run. The failing save is therefore checked with EXPECT, as ASSERT would leave the test
  // before the reset.
  Dtk_OutputFile::FailWritesAfter(100);
  EXPECT_EQ(graph.SaveToFile(path, {.isText = true}), -28);
  Dtk_OutputFile::FailWritesAfter(std::nullopt);
  // The failed save was to be text, but the path still holds the binary data of the save before
  // it.
  EXPECT_EQ(XMT_Resaver(path).Save(), graph.Save());
}

}  // namespace
