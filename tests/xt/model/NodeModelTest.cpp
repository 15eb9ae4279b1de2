// Nodes, their lists and attributes, and the bytes of single fields.
#include <gmock/gmock.h>

#include "sources/util/BaseTypes/session/Dtk_Configuration.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"
#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/model/DtkXtOutput.h"

namespace {

using testing::ElementsAre;

std::vector<int> Positions(const DtkXtNodeList& list) {
  std::vector<int> positions;
  for (const DtkXtNode& member : list) positions.push_back(member.index);
  return positions;
}

TEST(NodeList, KeepsItsOrderAndPassesOverRemovedNodes) {
  for (const bool isRing : {false, true}) {
    DtkXtModel model;
    const auto node = [&](size_t i) -> DtkXtNode& { return *model.GetNode(i); };
    // This reference is used while further nodes are created, so the model must not move its nodes
    // or their lists in memory when it grows.
    DtkXtNodeList& fins =
        model.CreateNode(kXmtEdge, nullptr).FindOrAddAttribute(XtChain::kAcross, XtList::kFins);
    for (int i = 1; i <= 4; ++i) fins.Append(&model.CreateNode(kXmtHalfedge, nullptr));
    // The edge is node 0 and the fins are 1 to 5. The list now runs 5, 1, 2, 3, 4. MoveAfter takes
    // the place first and the node to move second, so the next call puts 5 behind 4.
    fins.Prepend(&model.CreateNode(kXmtHalfedge, nullptr));
    fins.MoveAfter(node(4), node(5));  // the first behind the last
    EXPECT_THAT(Positions(fins), ElementsAre(1, 2, 3, 4, 5));
    if (isRing) fins.Close();
    fins.MoveAfter(node(1), node(5));  // the last into the middle
    EXPECT_THAT(Positions(fins), ElementsAre(1, 5, 2, 3, 4));

    for (const size_t removed : {1, 2, 4}) node(removed).Remove();
    EXPECT_THAT(Positions(fins), ElementsAre(5, 3));
    EXPECT_EQ(node(5).GetNext(XtChain::kAcross), &node(3));
    // Both 1 and 2 are gone between 5 and 3, so the neighbours have to be joined over them. In a
    // ring the last fin leads back to the first; in an open list it leads nowhere.
    EXPECT_EQ(node(3).GetNext(XtChain::kAcross), isRing ? &node(5) : nullptr);
    for (const size_t removed : {3, 5}) node(removed).Remove();
    EXPECT_TRUE(fins.IsEmpty());
    // The last nodes removed must not keep a way to each other, even where the list was a ring.
    EXPECT_EQ(node(3).GetNext(XtChain::kAcross), nullptr);
  }
}

TEST(NodeModel, FindsLiveNodesByTheirEntities) {
  DtkXtModel model;
  const Dtk_PointPtr named = Dtk_Point::Create({}), plain = Dtk_Point::Create({});
  named->EditInfo().SetId(17);
  DtkXtNode& first = model.CreateNode(kXmtPoint, named, XtIdMap::kOfOutput);
  // The last argument is the place in the order of nodes, so second comes to stand before first.
  // No id was given to its point, and the node gets 1.
  DtkXtNode& second = model.CreateNode(kXmtPoint, plain, XtIdMap::kOfBody, 0);
  EXPECT_THAT(model.Nodes(), ElementsAre(&second, &first));
  EXPECT_EQ(first.sourceId, 17);
  EXPECT_EQ(second.sourceId, 1);
  EXPECT_EQ(model.FindNodeByEntityId(*plain), &second);
  // Each map is cleared by itself: the node of the body can no longer be found, while the one in
  // the map of the output can.
  model.ClearIdMaps(XtIdMap::kOfBody);
  EXPECT_EQ(model.FindNodeByEntityId(*plain), nullptr);
  EXPECT_EQ(model.FindNodeByEntityId(*named), &first);
  // One node is kept, and that is second, as it stands in front. The node dropped must also leave
  // its map and let go of its entity, so only the variable here still holds the point.
  model.Truncate(1);
  EXPECT_EQ(model.FindNodeByEntityId(*named), nullptr);
  EXPECT_EQ(named->ReferenceCount(), 1);
}

TEST(NodeAttributes, NamesAreNarrowWhereTheyCanBe) {
  struct Case {
    Dtk_string text;
    std::string name;
    std::u16string wide;
    std::string persistent;
  };
  // The columns are the input, the narrow name, the wide name and the persistent name. A text goes
  // into either the narrow or the wide name, and the other stays empty. A tab makes the whole name
  // wide, while the persistent name replaces it by an underscore. A backslash becomes a slash in
  // both narrow forms.
  for (const Case& c : {Case{"a\\b", "a/b", u"", "a/b"},
                        {"Pièce", "Pièce", u"", "Pièce"},
                        {"a\tb", "", u"a\tb", "a_b"},
                        {"部品", "", u"部品", "部品"},
                        {"", "", u"", ""}}) {
    DtkXtNodeAttributes set;
    set.SetName(c.text);
    set.SetPersistentName(c.text);
    EXPECT_EQ(std::tie(set.name, set.wideName, set.persistentName),
              std::tie(c.name, c.wide, c.persistent));
  }
}

TEST(Context, TakesItsMarksOffAndMarksNoOtherFace) {
  const Dtk_PointPtr failed = Dtk_Point::Create({}), other = Dtk_Point::Create({});
  failed->EditInfo();
  // Both points now share one info. Marking the first must give it an info of its own, or the mark
  // would show on the second as well.
  other->SetInfo(failed->GetInfo());
  {
    // The inner block ends the life of the context, and its destructor has to take the mark off
    // again.
    DtkParasolidWriteContext context;
    context.MarkFailedFace(*failed);
    EXPECT_TRUE(failed->GetInfo()->GetAttributePtr("#DTK_OPENLOOP"));
    EXPECT_FALSE(other->GetInfo()->GetAttributePtr("#DTK_OPENLOOP"));
  }
  EXPECT_FALSE(failed->GetInfo()->GetAttributePtr("#DTK_OPENLOOP"));
}

TEST(Options, SettingsOverruleEachOther) {
  Dtk_Configuration settings;
  settings.MERGE_BODIES = 1;
  settings.HEALING = 0x4000 | 0x10 | 0x4;
  settings.offsetRepairSteps = 7;
  XtOptions options = XtOptions::From(settings);
  EXPECT_TRUE(options.isValueMode && options.preparation.sewsFaces &&
              options.preparation.mergesByLayer);
  // Of the bits 0x4000, 0x10 and 0x4, the lowest stays, 0x10 is dropped, and 0x4000 comes out as
  // 0x2000.
  EXPECT_EQ(options.preparation.healing, 0x2004u);
  EXPECT_EQ(options.preparation.steps, 7);

  // The settings from above still hold, so these two overrule them. Sewing is off although
  // MERGE_BODIES is still 1, the bit 0x4000 now stays as it is, and the 7 steps give way to 3.
  settings.healing = true;
  settings.SPLIT_PERIODIC_FACES = 1;
  options = XtOptions::From(settings);
  EXPECT_FALSE(options.preparation.sewsFaces);
  EXPECT_EQ(options.preparation.healing, 0x4004u);
  EXPECT_EQ(options.preparation.steps, 3);
  EXPECT_EQ(options.preparation.largestTolerance, 0.01);
}

TEST(Options, AreThoseOfTheSettings) {
  Dtk_Configuration settings;
  settings.SEWING_TOL_MIN = 0.02;
  settings.SEWING_TOL_MAX = 0.5;
  settings.SEWING_ITERATION_NUMBER = 4;
  settings.SPLIT_NOC2_FACES_MODE = settings.KEEP_NONMANIFOLD_TOPOLOGY = 1;
  settings.WRITE_FACES = 3;
  settings.FILAIRE = settings.SURFACE_TO_NUBS = settings.WRITE_MESH_MODE = 1;
  settings.WRITE_BODY_ATTRIBUTES = 0;
  const XtOptions options = XtOptions::From(settings);
  const XtPreparationOptions& repair = options.preparation;
  EXPECT_EQ(std::tuple(repair.tolerance, repair.largestTolerance, repair.steps),
            std::tuple(0.02, 0.5, 4));
  EXPECT_TRUE(repair.splitsFacesAtKinks && repair.keepsNonManifoldEdges);
  EXPECT_FALSE(repair.splitsPeriodicFaces || repair.sewsFaces);
  EXPECT_TRUE(options.writesFacesAsBodies && options.mergesOpenShells);
  // A setting alone does not always switch its option on: writesMeshes stays false here although
  // WRITE_MESH_MODE is 1.
  EXPECT_FALSE(options.writesFacelessBodies || options.writesMeshes || options.isValueMode);
  EXPECT_EQ(options.attributeLevel, kXtNamesAndColours);
  EXPECT_EQ(options.approximationLevel, 4);
}

std::string TextOf(const std::vector<std::byte>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

TEST(Output, BinaryFields) {
  using namespace std::string_literals;
  constexpr size_t kHead = 82;
  DtkXtOutput out(false, "", 0);
  out.Write(XtIndex{0}, XtIndex{32766}, XtIndex{32767}, 1.0, int16_t{-2}, true, 'S');
  // The head of 82 bytes is cut off. An index is stored plus one, so 0 gives 0001 and 32766 gives
  // 7FFF, while 32767 needs four bytes. The real takes eight bytes with the highest first, the
  // short two, and the flag and the character one each. Finish adds the terminator, 1 and 0, as
  // the last four bytes.
  EXPECT_EQ(TextOf(out.Finish()).substr(kHead),
            "\0\1\x7f\xff\xff\xff\0\1\x3f\xf0\0\0\0\0\0\0\xff\xfe\1S\0\1\0\1"s);
}

TEST(Output, TextRunsInLinesThatEndWithNoBlank) {
  DtkXtOutput out(true, "a/b.x_t", 0);
  out.Write(55, 1.0, kXtNullVector, true);
  out.WriteText(std::string(55, 'x') + " y ");
  // The first line has 79 characters up to 55. The blank behind it would be the 80th, so it opens
  // the next line instead. There the number, the question mark for the null vector, the T and the
  // 55 letters make 79 again. The blank of the text can still follow as the 80th, since WriteText
  // writes it as an underscore.
  EXPECT_THAT(
      TextOf(out.Finish()),
      testing::EndsWith(
          "*\nT51 : TRANSMIT FILE created by modeller version 180014117 SCH_1800141_180070 55\n"
          " 1.00000000000000e+00 ?T" +
          std::string(55, 'x') + "_\ny_1 0 \n"));
}

}  // namespace
