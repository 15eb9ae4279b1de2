#include "host/zovuviz/NXDTKAnnotationExporter.h"

#include <gmock/gmock.h>

#include <random>

#include "host/common/AnnotationFrame.h"
#include "sources/util/DrawingPmi/Dtk_Fdt.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "tests/host/zovuviz/ExporterTest.h"

namespace ZEK {
namespace {

using namespace PMI3DAExtensionData;
using testing::ElementsAre;
using testing::HasSubstr;
using LocatorType = AnnotationLabelExtensionData::LocatorType;

TEST(AnnotationFrame, IsRightHandedForAnyLeader) {
  std::mt19937 random(7);
  std::uniform_real_distribution<double> coordinate(-100, 100);
  std::uniform_int_distribution<size_t> count(0, 6);
  for (int i = 0; i < 1000; ++i) {
    std::vector<Dtk_pnt> points(count(random));
    for (Dtk_pnt& point : points) {
      point = {coordinate(random), coordinate(random), coordinate(random)};
      // Some leaders are straight, nearly so, or stand upright.
      if (i % 4 == 1) point = {point.x, 2 * point.x, 3 * point.x};
      if (i % 4 == 2) point = {point.x, 2 * point.x, 3 * point.x + 1e-6 * point.y};
      if (i % 4 == 3) point = {1, 2, point.z};
    }
    Dtk_transfo frame = NXDTKAnnotationFrame(points);
    const Dtk_dir x = frame.GetXdir(), y = frame.GetYdir(), z = frame.GetZdir();
    for (double deviation :
         {x.Norm() - 1, y.Norm() - 1, x.DotProduct(y), (x.CrossProduct(y) - z).Norm()}) {
      EXPECT_NEAR(deviation, 0, 1e-12);
    }
    const Dtk_pnt point{coordinate(random), coordinate(random), coordinate(random)};
    const Dtk_pnt moved = frame.TransformPoint(point);
    frame.Invert();
    EXPECT_TRUE(frame.TransformPoint(moved).IsEqual(point, 1e-12));
  }
  const std::vector<Dtk_pnt> onePlace(4, {1, 2, 3});
  EXPECT_TRUE(NXDTKAnnotationFrame(onePlace).IsIdentity());
}

TEST(AnnotationFrame, RunsAlongTheLeader) {
  const std::vector<Dtk_pnt> points{{3, 0, 0}, {0, 0, 0}, {6, 0, 0}, {0, 0, 5}};
  const Dtk_transfo frame = NXDTKAnnotationFrame(points);
  EXPECT_EQ(frame.GetXdir(), Dtk_dir(1, 0, 0));
  EXPECT_EQ(frame.GetYdir(), Dtk_dir(0, 0, -1));
}

class Callouts : public ExporterTest {
 protected:
  static ALTextItem Text(std::vector<UTF8String> lines) {
    ALTextItem text;
    text.lines = std::move(lines);
    text.origin = {30, 20, 0};
    return text;
  }
  static ALLeaderItem Leader(std::vector<Position> points) {
    ALLeaderItem leader;
    leader.lineBreaks.emplace_back();
    for (size_t i = 1; i < points.size(); ++i) {
      leader.lineBreaks[0].push_back({points[i - 1], points[i]});
    }
    return leader;
  }
  const MemoryAnnotationCallout& Callout(LocatorType type, std::vector<ALDataItem> items) {
    auto& callout = source.Add<MemoryAnnotationCallout>(u"Callout");
    callout.label.emplace().locatorType = type;
    callout.label->items = std::move(items);
    return callout;
  }
  static const Dtk_Fdt& Placed(const NXDTKGeometryProxyPtr& proxy) {
    return *std::get<Dtk_FdtPtr>(proxy->GetContent());
  }
  static const Dtk_Symbol& Drawn(const NXDTKGeometryProxyPtr& proxy) {
    return *dtk_Cast<Dtk_Symbol>(Placed(proxy).GetObject().get());
  }
  // In the model's coordinates.
  static std::vector<Dtk_pnt> LeaderOf(const NXDTKGeometryProxyPtr& proxy) {
    std::vector<Dtk_pnt> points;
    const Dtk_CurvePtr line = Drawn(proxy).GetLeader(0)->GetLeaderCurve();
    for (const Dtk_pnt& point : dtk_Cast<Dtk_Polyline>(line.get())->GetPoints()) {
      points.push_back(Placed(proxy).GetTransfo().TransformPoint(point));
    }
    return points;
  }
};

TEST_F(Callouts, BecomeSymbolsWithTheirTextsAndLeader) {
  ALTextItem text = Text({"Ø8 H7", "4 ×"});
  text.textColor = {1, 0, 0};
  text.textJustification = ALTextItem::TextJustification::kRight;
  ALArrowItem arrow;
  arrow.arrowType = ALArrowItem::ArrowType::kCross;
  const Dtk_pnt besideText{30, 20, 0}, knee{20, 20, 0}, tip{0, 0, 0};
  const auto proxy =
      NXDTKAnnotationExporter(model,
                              Callout(LocatorType::kLabel,
                                      {text, Leader({{30, 20, 0}, {20, 20, 0}, {0, 0, 0}}), arrow}))
          .Export();
  ASSERT_TRUE(proxy);
  EXPECT_EQ(proxy->Info().GetName(), u"Callout");
  EXPECT_EQ(proxy->Info().GetColor(), (Dtk_RGB{0, 0, 0}));

  const Dtk_Text& drawn = Drawn(proxy).GetText()[0];
  EXPECT_EQ(drawn.text, u"Ø8 H7\n4 ×\n");
  EXPECT_EQ(drawn.style.font.name, u"Tahoma");
  EXPECT_EQ(drawn.style.char_height, 11);
  EXPECT_EQ(drawn.style.justification, Dtk_TextStyle::JustificationRight);
  EXPECT_EQ(drawn.GetInfo()->GetColor(), (Dtk_RGB{255, 0, 0}));
  EXPECT_EQ(drawn.GetInfo()->FindAttribute("NX_AlignmentPosition")->GetInt(), 4);
  EXPECT_EQ(drawn.GetInfo()->FindAttribute("NX_LineGapFactor")->GetDouble(), 1.0);

  ASSERT_EQ(Drawn(proxy).GetNumLeaders(), 1);
  const Dtk_Leader::ArrowHead& head = Drawn(proxy).GetLeader(0)->GetArrowHead();
  EXPECT_EQ(head.type, TerminatorTypeCrossArrow);
  EXPECT_DOUBLE_EQ(head.Width(), 1.87);
  EXPECT_EQ(head.info->FindAttribute("NX_ArrowAngle")->GetDouble(), 28.648);
  EXPECT_THAT(LeaderOf(proxy), ElementsAre(tip, knee, besideText));
}

TEST_F(Callouts, PointWithoutArrowWhereTheLeaderEnds) {
  const Position origin{30, 20, 0}, tip{0, 20, 0};
  const struct {
    std::vector<ALDataItem> items;
    Dtk_pnt tip;
  } cases[] = {{{Text({"A"}), Leader({origin, tip})}, {0, 20, 0}},
               {{Text({"A"}), Leader({tip, origin})}, {0, 20, 0}},
               {{Text({"A"})}, {30, 19.5, 0}}};
  for (const auto& expected : cases) {
    const auto proxy =
        NXDTKAnnotationExporter(model, Callout(LocatorType::kLabel, expected.items)).Export();
    EXPECT_EQ(LeaderOf(proxy)[0], expected.tip);
  }
}

TEST_F(Callouts, FollowTheirTransformAndTheUnitOfThePart) {
  options.SetNXUnits(NXConsumerOptions::NXUnitsEnum::kInches);
  CollectedModel inInches("out/root.prt", options);
  auto& note = source.Add<MemoryAnnotationCallout>();
  note.label.emplace().locatorType = LocatorType::kNote;
  note.label->items = {Text({"A", "B"}), ALArrowItem()};
  note.label->transform = Matrix3d({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 5});
  const auto proxy = NXDTKAnnotationExporter(inInches, note).Export();
  EXPECT_EQ(Drawn(proxy).GetNumLeaders(), 0);
  const Dtk_Text& text = Drawn(proxy).GetText()[0];
  EXPECT_EQ(text.inner_box.bottom_left, (Dtk_pnt{-20, 30 - 1 / 25.4, 5}));
  EXPECT_DOUBLE_EQ(text.style.char_height, 11 / 25.4);
}

TEST_F(Callouts, AreNamedWhenTheyCannotBeSaved) {
  options.SetNXVersion(NXConsumerOptions::NXVersionEnum::kFormat45);
  CollectedModel format45("out/root.prt", options);
  for (const MemoryAnnotationCallout* callout :
       {&Callout(LocatorType::kNote, {Text({"A"})}), &Callout(LocatorType::kUnknown, {Text({"A"})}),
        &Callout(LocatorType::kLabel, {Leader({{}, {1, 0, 0}})}),
        &Callout(LocatorType::kLabel, {})}) {
    EXPECT_FALSE(NXDTKAnnotationExporter(format45, *callout).Export());
  }
  EXPECT_THAT(Losses(), ElementsAre(HasSubstr("notes"), HasSubstr("neither"), HasSubstr("text")));
}

TEST_F(Callouts, AStraightLeaderRunsFromTheTipToTheTextWithoutAStub) {
  const Position text{30, 20, 0}, tip{0, 20, 0};
  for (const ALLeaderItem& leader : {Leader({text, tip}), Leader({tip, text})}) {
    const auto proxy =
        NXDTKAnnotationExporter(model, Callout(LocatorType::kLabel, {Text({"A"}), leader}))
            .Export();
    EXPECT_THAT(LeaderOf(proxy),
                testing::ElementsAre(Dtk_pnt{0, 20, 0}, Dtk_pnt{30, 20, 0}, Dtk_pnt{30, 20, 0}));
  }
}

}  // namespace
}  // namespace ZEK
