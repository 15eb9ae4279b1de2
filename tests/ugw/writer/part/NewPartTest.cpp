// An assembly that has content of every kind itself: what its blocks owe one another.
#include "ugw/writer/part/NewPart.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "tests/ugw/writer/AddSamples.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/writer/annotations/AnnotationSettings.h"
#include "ugw/writer/annotations/AnnotationWriting.h"
#include "ugw/writer/session/FinalizePart.h"

namespace Dtk_Ugw {
namespace {

using namespace Sample;
using namespace Stored;
using namespace UGS;

Dtk_BodyPtr Plane(bool isBounded) {
  const Dtk_PlaneSurfacePtr plane = Dtk_PlaneSurface::Create({{1, 2, 3}, {0, 3, 4}}, {1, 0, 0});
  if (isBounded) plane->TrimByDomain({0, 1, 0, 1});
  return FaceBody(plane);
}

// One entity of each kind, all with these attributes.
void AddEveryKind(NewPart& part, const Dtk_InfoPtr& info) {
  const Dtk_ConicPlacement tilted{{1, 2, 3}, {0, 0.8, -0.6}, {0, 0.6, 0.8}};
  for (const auto add : {AddSolid, AddMesh, AddJt, AddLine, AddPoint, AddWorkAxis, AddSystem}) {
    add(part, info);
  }
  AddCurve(part, Dtk_Ellipse::CreateCircle(tilted, 5), info);
  AddCurve(part, Dtk_Ellipse::Create(tilted, 5, 3), info);
  AddCurve(part, Dtk_Polyline::Create({{0, 0, 0}, {1, 0, 0}, {1, 2, 3}}), info);
  for (const Dtk_BodyPtr& datum : {Plane(false), Plane(true), PointBody()}) {
    AddDatum(part, datum, info);
  }
}

// Hears of every link that the records of a block write, and notes those that lead nowhere.
class LinkWatch : public BlockContext {
 public:
  explicit LinkWatch(StandardBloc& block) : m_block(block) {
    for (const auto& object : block.GetObjects()) {
      m_writer = object->GetClassName();
      WFlux(block.GetFile().format(), this)(*object);
    }
  }

  size_t links = 0;
  std::set<std::string> lost;  // "class -> class"

 private:
  int32_t IndexOf(const Serializable& target) override {
    ++links;
    const int32_t index = m_block.IndexOf(target);
    const auto* const node = dynamic_cast<const Tail2*>(&target);
    if (index == -1 || (node && !LeadsSomewhere(*node))) {
      lost.insert(std::string(m_writer) + " -> " + std::string(target.GetClassName()));
    }
    return index;
  }
  int32_t TagOf(const Serializable& target) override { return IndexOf(target); }

  // Other files aren't looked into.
  bool LeadsSomewhere(const Tail2& node) const {
    if (!node.object || !node.assocFile) return false;
    if (node.assocFile->GetFileName() != m_block.GetFileName()) return true;
    const StandardBloc* const block = node.assocFile->GetTargetBlock();
    return block && block->FindObjectByTag(node.object->GetTag()) == node.object;
  }

  // Of no interest here.
  ShaPtr<Serializable> Object(int32_t) override { return nullptr; }
  ShaPtr<Serializable> ObjectByTag(int32_t) override { return nullptr; }
  int16_t ClassIndex(std::string_view) override { return 0; }
  std::string_view ClassName(int16_t) override { return {}; }
  int32_t AttributeIndex(std::string_view) override { return 0; }
  std::string_view AttributeName(int32_t) override { return {}; }
  std::string_view ChainString(int32_t) override { return {}; }
  ShaPtr<Serializable> NewSubObject(std::string_view) override { return nullptr; }
  bool HasBlock(uint32_t) override { return true; }

  StandardBloc& m_block;
  std::string_view m_writer;
};

struct PartWithEverything : testing::TestWithParam<int> {
  // Several of each, so that the tags which bodies bring along lie among those of other features.
  PartWithEverything() {
    for (int i = 0; i < kRounds; ++i) {
      const Dtk_InfoPtr info =
          Info(name.c_str(), {{"NXGROUPS", "Out\\In\\"}, {"NXREFERENCESET", "Mine\\"}});
      info->SetColor({255, 0, 0});
      info->SetLayer(7);
      info->SetBlankedStatus(1);
      AddEveryKind(*part, info);
      EXPECT_EQ(WriteAnnotation(*part, MakeSampleAnnotation()), 0);
      EXPECT_EQ(part.Writer().OpenPart("outer", {}, nullptr), 0);
      if (i == 0) {
        EXPECT_EQ(part.Writer().OpenPart("inner", {}, nullptr), 0);
        EXPECT_EQ(part.Writer().ClosePart(), 0);
      }
      EXPECT_EQ(part.Writer().ClosePart(), 0);
    }
  }

  static constexpr int kRounds = 3;
  const std::string name = "Größe 歯車 😀 " + std::string(300, 'x');
  TestPart part{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Formats, PartWithEverything, testing::Values(45, 60));

// A link to an object that no record lists is written as none, and reads back without a word.
TEST_P(PartWithEverything, LosesNoLink) {
  ASSERT_EQ(FinalizeForSave(*part), 0);
  for (const auto& block : part->file.GetBlocs()) block->ArrangeObjects();
  size_t links = 0;
  for (const auto& block : part->file.GetBlocs()) {
    auto* const records = dynamic_cast<StandardBloc*>(block.get());
    if (!records) continue;
    const LinkWatch watch(*records);
    EXPECT_THAT(watch.lost, testing::IsEmpty()) << "block " << block->UGID();
    links += watch.links;
  }
  EXPECT_GT(links, 1000u);
}

TEST_P(PartWithEverything, EachKindHasItsNameAndLook) {
  const SavedPart saved = part.Save();
  std::map<std::string_view, int> counts;
  for (const auto& record : saved.All<RM_displayable_entity>()) {
    if (NameOf(*record) != name) continue;
    SCOPED_TRACE(record->GetClassName());
    ++counts[record->GetClassName().substr(5)];
    EXPECT_EQ(record->color, kRed);
    EXPECT_EQ(record->layer, 7);
    EXPECT_FALSE(record->isShown);
  }
  const decltype(counts) expected = {{"Solid::Body", kRounds},
                                     {"FACET_topology", kRounds},
                                     {"Facet::JT::Body", kRounds},
                                     {"WireFrame::Line", kRounds},
                                     {"ARC", kRounds},
                                     {"ELLIPSE", kRounds},
                                     {"BCURVE", kRounds},
                                     {"POINT", 2 * kRounds},
                                     {"DPLANE", 2 * kRounds},
                                     {"DAXIS", kRounds},
                                     {"CSYSTEM", kRounds}};
  EXPECT_EQ(counts, expected);
  EXPECT_EQ(saved.ForeignFindings(), "");
}

}  // namespace
}  // namespace Dtk_Ugw
