#include <gtest/gtest.h>

#include <numbers>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/DrawingPmi/Dtk_CurveSet.h"
#include "sources/util/DrawingPmi/Dtk_Fdt.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/entities/Dtk_Info.h"

namespace {

const Dtk_transfo kDouble({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 5}, 2);

Dtk_tab<Dtk_pnt> PointsOf(const Dtk_Leader& leader) {
  return Dtk_PolylinePtr::DynamicCastFrom(leader.GetLeaderCurve())->GetPoints();
}

TEST(Leader, RunsFromItsArrowThroughThePoints) {
  const Dtk_LeaderPtr leader =
      Dtk_Leader::Create({.width = 1.87, .height = 1}, {}, TerminatorTypeFillArrow, {{10, 0, 0}});
  EXPECT_EQ(leader->GetLeaderType(), Dtk_Leader::TypeLinear);
  EXPECT_EQ(leader->GetArrowHead().reference, Dtk_dir(1.87, 0, 0));
  EXPECT_EQ(leader->GetArrowHead().axis, Dtk_dir(0, 0.5, 0));
  EXPECT_EQ(PointsOf(*leader), (Dtk_tab<Dtk_pnt>{{0, 0, 0}, {10, 0, 0}}));

  leader->Transform(kDouble);
  EXPECT_DOUBLE_EQ(leader->GetArrowHead().Width(), 3.74);
  EXPECT_DOUBLE_EQ(leader->GetArrowHead().Height(), 2);
  EXPECT_EQ(leader->GetArrowHead().location, (Dtk_pnt{0, 0, 5}));
  EXPECT_EQ(PointsOf(*leader), (Dtk_tab<Dtk_pnt>{{0, 0, 5}, {20, 0, 5}}));
}

TEST(Leader, PointsAlongXWithoutALine) {
  for (const Dtk_tab<Dtk_pnt>& points : {Dtk_tab<Dtk_pnt>{}, {{4, 0, 1e-9}}}) {
    const auto leader = Dtk_Leader::Create({.width = 3}, {4, 0, 0}, TerminatorTypeNone, points);
    EXPECT_EQ(leader->GetArrowHead().reference, Dtk_dir(3, 0, 0));
    EXPECT_EQ(PointsOf(*leader).Count(), points.Count() + 1);
  }
}

TEST(Leader, SharesOnlyTheExtensionLineWithItsCopy) {
  const auto leader = Dtk_Leader::Create({.width = 1}, {}, TerminatorTypeNone, {{1, 0, 0}});
  leader->SetExtensionLinePoints({{0, 0, 0}, {0, 3, 0}});
  leader->SetExtensionLinePoints({});
  leader->SetRecordsThickness(0.25);
  const auto zone = Dtk_AxisSystem::Create();
  leader->SetApplicationZone({Dtk_ApplicationZone::AllOver, {zone}});

  const Dtk_LeaderPtr copy = leader->Clone();
  copy->GetInfo()->SetName("line");
  copy->GetArrowHead().info->SetName("arrow");
  copy->SetRecordsThickness(0.5);
  copy->Transform(kDouble);
  EXPECT_EQ(leader->GetInfo()->GetName(), "");
  EXPECT_EQ(leader->GetArrowHead().info->GetName(), "");
  EXPECT_EQ(leader->GetLeaderCurve()->GetInfo()->GetCurveThicknessInMM(), 0.25);
  EXPECT_EQ(PointsOf(*leader)[1], (Dtk_pnt{1, 0, 0}));
  EXPECT_EQ(zone->GetTransfo(), Dtk_transfo());
  EXPECT_EQ(leader->GetExtensionLinePoints()[1], (Dtk_pnt{0, 6, 5}));
}

TEST(Symbol, FlipsToTheOppositeAnchor) {
  for (unsigned code = 0; code <= 9; ++code) {
    const auto symbol = Dtk_Symbol::Create({}, static_cast<Dtk_anchor_type>(code));
    symbol->Flip();
    EXPECT_EQ(symbol->GetAnchor(), code <= 8 ? 8 - code : code);
    EXPECT_EQ(symbol->GetXAxis(), Dtk_dir(-1, 0, 0));
    EXPECT_EQ(symbol->GetYAxis(), Dtk_dir(0, -1, 0));
  }
}

TEST(Symbol, TurnsAsAnAnnotationOnly) {
  const auto symbol = Dtk_Symbol::Create();
  EXPECT_EQ(symbol->SetRotationAngle(1), dtkErrorNotYetImplemented);
  EXPECT_EQ(symbol->GetXAxis(), Dtk_dir(1, 0, 0));
  EXPECT_EQ(symbol->Dtk_Annotation::SetRotationAngle(std::numbers::pi / 2), 0);
  EXPECT_EQ(symbol->GetXAxis(), Dtk_dir(0, 1, 0));
  EXPECT_EQ(symbol->GetYAxis(), Dtk_dir(-1, 0, 0));
}

TEST(Symbol, MovesAllTextsButTheFirst) {
  const auto symbol = Dtk_Symbol::Create({1, 0, 0}, DTK_ANCHOR_TOP_LEFT);
  symbol->TextRef() = Dtk_CompositeText(Dtk_tab<Dtk_Text>(3));
  symbol->MoveTo({4, 5, 0});
  EXPECT_EQ(symbol->GetLocation(), (Dtk_pnt{4, 5, 0}));
  EXPECT_EQ(symbol->GetText()[0].outer_box.bottom_left, Dtk_pnt());
  EXPECT_EQ(symbol->GetText()[2].outer_box.bottom_left, (Dtk_pnt{3, 5, 0}));
}

TEST(Symbol, TransformsEverythingButItsLocation) {
  const auto leader = Dtk_Leader::Create({.width = 1}, {}, TerminatorTypeNone, {{1, 0, 0}});
  const auto geometry = Dtk_AxisSystem::Create(), extra = Dtk_AxisSystem::Create(),
             frame = Dtk_AxisSystem::Create();
  const auto symbol = Dtk_Symbol::Create({1, 0, 0}, DTK_ANCHOR_TOP_LEFT);
  symbol->AddLeader(leader);
  symbol->AddLeader(nullptr);
  symbol->AddGeometry(geometry);
  symbol->AddAdditionnalGeometries({extra, nullptr});
  symbol->SetFrame({DTK_FRAME_TYPE_CIRCLE, {frame}});
  symbol->TextRef().AddText({});

  const auto copy = Dtk_SymbolPtr::DynamicCastFrom(symbol->Clone());
  symbol->Transform(kDouble);
  EXPECT_EQ(symbol->GetLocation(), (Dtk_pnt{1, 0, 0}));
  EXPECT_EQ(symbol->GetXAxis(), Dtk_dir(1, 0, 0));
  EXPECT_EQ(symbol->GetText()[0].style.char_height, 7);
  EXPECT_EQ(leader->GetArrowHead().Width(), 2);
  for (const auto& moved : {geometry, extra}) EXPECT_EQ(moved->GetTransfo(), kDouble);

  EXPECT_EQ(copy->GetText()[0].style.char_height, 3.5);
  EXPECT_EQ(copy->GetNumLeaders(), 1u);
  EXPECT_EQ(copy->GetLeader(0), leader);
  const auto& copied = copy->GetAdditionnalGeometries();
  ASSERT_EQ(copied.Count(), 1u);
  EXPECT_EQ(dtk_Cast<Dtk_AxisSystem>(copied[0].get())->GetTransfo(), Dtk_transfo());
}

TEST(Fdt, PlacesASharedAnnotation) {
  const auto symbol = Dtk_Symbol::Create();
  const Dtk_transfo turned({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {1, 0, 0});
  const Dtk_FdtPtr fdt = Dtk_Fdt::Create(turned, symbol);
  const auto copy = Dtk_FdtPtr::DynamicCastFrom(fdt->Clone());
  copy->Transform(kDouble);
  EXPECT_EQ(copy->GetTransfo().TransformPoint({1, 0, 0}), (Dtk_pnt{2, 2, 5}));
  EXPECT_EQ(fdt->GetTransfo(), turned);
  EXPECT_EQ(copy->GetObject(), symbol);
  EXPECT_EQ(copy->GetObject()->GetType(), 870);
}

TEST(CurveSet, AddsCopiesToWhatItHolds) {
  const Dtk_CurvePtr line = Dtk_Polyline::Create({0, 0, 0}, {1, 0, 0});
  Dtk_CurveSet source{4, {line, nullptr}}, target{1, {line}};
  dtk_AssignCurveSet(target, source);
  dtk_AssignCurveSet(target, target);
  ASSERT_EQ(target.curves.Count(), 3u);
  EXPECT_EQ(target.kind, 4u);
  EXPECT_EQ(target.curves[0], line);
  EXPECT_NE(target.curves[1], line);
  EXPECT_EQ(target.curves[1]->GetEndPoint(), (Dtk_pnt{1, 0, 0}));
  EXPECT_FALSE(target.curves[2]);
  dtk_MoveCurveSet(target, source);
  EXPECT_EQ(target.curves.Count(), 2u);
  EXPECT_TRUE(source.curves.IsEmpty());
}

}  // namespace
