// What reaches the writer when the legacy back end drives our own toolkit.
#include "host/legacy/toolkit/WriterToolkit.h"

#include <gmock/gmock.h>

#include <cmath>

#include "framework/Exceptions.h"
#include "framework/MemoryModel.h"
#include "framework/Translation.h"
#include "host/NXConsumer.h"
#include "host/common/FrameworkGeometry.h"
#include "host/legacy/NXConsumerCCEImpl.h"
#include "numeric/BSpline.h"
#include "sources/util/DrawingPmi/Dtk_Fdt.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "tests/host/RecordingWriter.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"
#include "tests/sources/util/mesh/MeshShapes.h"

namespace ZEK {
namespace {

using namespace testing;

// A model of one part.
struct Save {
  Save() { model.SetRoot(part); }

  bool Run() {
    const auto losses = std::make_shared<LossReport>();
    auto backEnd = std::make_unique<NXConsumerCCEImpl>(
        "Root.prt", options, std::make_unique<WriterToolkit>(losses), losses);
    return Translation::Run(std::move(model), std::make_unique<NXConsumer>(std::move(backEnd)));
  }

  template <class Pointer>
  Pointer Written(const char* function) {
    EXPECT_TRUE(Run());
    return Pointer::DynamicCastFrom(writer.CallsOf(function).at(0).entity);
  }

  MemoryModel model;
  MemoryPart& part = model.Add<MemoryPart>(u"Part");
  NXConsumerOptions options;
  RecordingWriter writer;
};

// The curve that the writer gets runs through the framework's from one end of the range to the
// other, at the same pace.
void ExpectEdgeKept(const Edge& edge, const std::function<Dtk_pnt(double)>& truth) {
  Save save;
  auto& body = save.model.AddTo<MemoryBrep>(save.part);
  body.kind = BodyKind::kWire;
  body.edges = {edge};
  const Dtk_ShellPtr shell = *save.Written<Dtk_BodyPtr>("WriteDtkBody")->GetOpenShell(0);
  const auto curve = Dtk_CurvePtr::DynamicCastFrom(shell->GetWireCurves(0).value[0]);
  const double start = curve->GetParamMin(), end = curve->GetParamMax();
  for (int i = 0; i <= 100; ++i) {
    ASSERT_THAT(
        curve->EvaluatePoint(std::lerp(start, end, i / 100.0)).value,
        IsNear(truth(std::lerp(edge.range.StartPt(), edge.range.EndPt(), i / 100.0)), 1e-10));
  }
}

TEST(WriterToolkit, KeepsArcsAndEllipses) {
  const Dtk_pnt centre{3, -4, 5};
  const Dtk_dir normal = Dtk_dir(2, 1, 2) / 3, major = 10 * Dtk_dir(1, 2, -2) / 3;
  for (const double ratio : {0.5, 1.0, 2.0}) {
    for (const Interval range : {Interval{0.3, 2}, Interval{-1, 4}, Interval{5, 7}}) {
      for (const bool isReversed : {false, true}) {
        SCOPED_TRACE(Message() << ratio << " from " << range.StartPt());
        const IEllipseData ellipse{NXDTKMakePosition(centre),
                                   NXDTKMakeVector(normal),
                                   NXDTKMakeVector(major),
                                   ratio,
                                   {0, 2 * MathUtil::kPI}};
        ExpectEdgeKept({ellipse, {}, {}, range, isReversed}, [&](double t) {
          return centre + std::cos(t) * major + ratio * std::sin(t) * normal.CrossProduct(major);
        });
      }
    }
  }
}

TEST(WriterToolkit, KeepsBSplinesThatAreNotClampedAndPiecesOfThem) {
  INurbsCurveData data{3, {0, 1, 2, 3, 4.5, 5, 6, 7, 8, 9}, {}, /*isRational=*/true};
  BSpline weighted{3, 4, data.knots, {}};
  for (int i = 0; i < 6; ++i) {
    const double x = 4.0 * i, y = i * i % 7, z = i % 2 * 9, w = 1 + i % 3;
    data.controlPoints.push_back({{x, y, z}, w});
    weighted.points.insert(weighted.points.end(), {x * w, y * w, z * w, w});
  }
  for (const Interval range : {Interval{3, 6}, Interval{3.7, 5.2}}) {
    ExpectEdgeKept({data, {}, {}, range}, [&](double t) {
      double point[3];
      EvaluateRational(weighted, t, 0, point);
      return Dtk_pnt{point[0], point[1], point[2]};
    });
  }
}

TEST(WriterToolkit, KeepsAnEdgeThatCrossesTheSeamOfAClosedBSpline) {
  const INurbsCurveData ring{
      .degree = 2,
      .knots = {-2, -1, 0, 1, 2, 3, 4, 5, 6},
      .controlPoints =
          {{{1, -1, 0}}, {{1, 1, 0}}, {{-1, 1, 0}}, {{-1, -1, 0}}, {{1, -1, 0}}, {{1, 1, 0}}},
      .isPeriodic = true};
  for (const Interval range : {Interval{3, 5}, Interval{-0.5, 2}, Interval{4.5, 6}}) {
    ExpectEdgeKept({ring, {}, {}, range}, [](double t) {
      const double quarter = std::floor(t), s = t - quarter, turn = quarter * MathUtil::kPI / 2;
      const double x = 1 - s * s, y = s * (2 - s);
      return Dtk_pnt{x * std::cos(turn) - y * std::sin(turn),
                     x * std::sin(turn) + y * std::cos(turn), 0};
    });
  }
}

TEST(WriterToolkit, CountsAWeightOfZeroAndThoseOfAPolynomialCurveAsOne) {
  for (const auto& [weight, isRational] : {std::pair(0.0, true), std::pair(5.0, false)}) {
    const INurbsCurveData parabola{
        2, {2, 2, 2, 4, 4, 4}, {{{0, 0, 0}}, {{1, 0, 0}, weight}, {{2, 4, 0}}}, isRational};
    ExpectEdgeKept({parabola, {}, {}, {2, 4}}, [](double t) {
      return Dtk_pnt{t - 2, (t - 2) * (t - 2), 0};
    });
  }
}

// JT data are wanted, and there is no encoder.
TEST(WriterToolkit, KeepsAMeshWithNormalsOnSomeFaces) {
  Save save;
  auto& cube = save.model.AddTo<MemoryPolygonMesh>(save.part);
  for (int i = 0; i < 8; ++i)
    cube.vertices.push_back({i & 1 ? 1.0 : 0, i & 2 ? 1.0 : 0, i & 4 ? 1.0 : 0});
  cube.normals = {{0, 0, -1}, {0, 0, 1}};
  cube.polygonSets = {
      {{0, 2, 1, 1, 2, 3, 4, 5, 6, 6, 5, 7}, {0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1}},
      {{0, 4, 2, 2, 4, 6, 1, 3, 5, 5, 3, 7, 0, 1, 4, 4, 1, 5, 2, 6, 3, 3, 6, 7}, {}}};
  EXPECT_NEAR(SignedVolume(*save.Written<Dtk_meshPtr>("WriteDtkMesh")), 1, 1e-12);
}

TEST(WriterToolkit, KeepsTheCornersOfAWorkPlane) {
  for (const Vector x : {Vector{1, 0, 0}, Vector{0, 0, -4}}) {
    Save save;
    auto& plane = save.model.AddTo<MemoryWorkPlane>(save.part);
    plane.origin = {1, 1, 5};
    plane.xDirection = x;
    plane.extent = {{-9, -19, 5}, {31, 2, 5}};
    const Dtk_ShellPtr shell = *save.Written<Dtk_BodyPtr>("WriteWorkGeometry")->GetOpenShell(0);
    const Dtk_SurfacePtr surface = shell->GetFace(0)->face->GetSurface();
    const auto [uMin, uMax, vMin, vMax] = surface->GetDomain();
    EXPECT_THAT(surface->EvaluatePoint(uMin, vMin).value, IsNear(Dtk_pnt{-9, -19, 5}, 1e-12));
    EXPECT_THAT(surface->EvaluatePoint(uMax, vMax).value, IsNear(Dtk_pnt{31, 2, 5}, 1e-12));
  }
}

TEST(WriterToolkit, KeepsALabelWhereItStandsInATiltedPlane) {
  using namespace PMI3DAExtensionData;
  const Position start{30, 5, 20}, knee{20, 5, 15}, tip{1, 2, 3};
  for (const bool hasFurtherArrow : {false, true}) {
    Save save;
    save.options.SetWantAnnotation(true);
    auto& label = save.model.AddTo<MemoryAnnotationCallout>(save.part).label.emplace();
    label.locatorType = AnnotationLabelExtensionData::LocatorType::kLabel;
    label.items = {ALTextItem{.lines = {"x"}, .origin = start, .textColor = {}},
                   ALLeaderItem{.lineBreaks = {{{start, knee}, {knee, tip}}}},
                   ALArrowItem{.origin = hasFurtherArrow ? knee : tip}, ALArrowItem{.origin = tip}};
    EXPECT_EQ(save.Run(), !hasFurtherArrow);

    const auto written =
        Dtk_FdtPtr::DynamicCastFrom(save.writer.CallsOf("WriteAnnotations").at(0).entity);
    const auto symbol = Dtk_SymbolPtr::DynamicCastFrom(written->GetObject());
    const Dtk_transfo& frame = written->GetTransfo();
    EXPECT_THAT(frame.TransformPoint(symbol->GetLeader(0)->GetArrowHead().location),
                IsNear(NXDTKMakePoint(tip), 1e-12));
    EXPECT_THAT(frame.TransformPoint(symbol->GetText()[0].inner_box.bottom_left),
                IsNear(NXDTKMakePoint(start) - 0.5 * frame.GetYdir(), 1e-12));
  }
}

TEST(WriterToolkit, PassesOnWhatTheWriterRefuses) {
  Save content;
  content.model.AddTo<MemoryPoint>(content.part);
  content.writer.answers["WriteDtkBody"] = dtkErrorNullPointer;
  EXPECT_FALSE(content.Run());
}

TEST(WriterToolkit, NamesThePartThatCannotBeSaved) {
  Save save;
  save.writer.answers["EndWriter"] = dtkErrorOutputFile;
  save.writer.failedPart = "full/disk.prt";
  EXPECT_THAT([&] { save.Run(); }, ThrowsMessage<FileException>(HasSubstr("full/disk.prt")));
}

TEST(WriterToolkit, RefusesWhatWouldSpoilAFile) {
  RecordingWriter writer;
  WriterToolkit toolkit(std::make_shared<LossReport>());
  ASSERT_EQ(toolkit.RegisterPSComponent({&ParasolidBridgePSComponent::PS_PART_transmit_b,
                                         &ParasolidBridgePSComponent::PS_MEMORY_block_f}),
            0);
  const auto create = [&](const char* path, int version = 43) {
    return toolkit.CreatePartFile(path, version, kUgwMillimetres).value;
  };
  UGW_PART *outer = create("outer.prt"), *inner = create("inner.prt"), *old = create("old.prt", 25);
  EXPECT_FALSE(create("no such folder/part.prt"));
  EXPECT_FALSE(create("inner.prt"));

  const UGW_TAG point = inner->CreatePoint({}).value;
  EXPECT_NE(outer->SetLayer(point, 2), 0) << "another part's";
  EXPECT_NE(outer->CreateGroup({"G", {point}}).code, 0);
  EXPECT_NE(inner->SetLayer(point, 257), 0);
  for (UGW_PART* part : {inner, old}) {
    UGW_TEXT text;
    text.font = part->FindFont("blockfont", false).value;
    EXPECT_EQ(part->GetAnnotation()->CreateNote(text, {}).code == 0, part != old);
  }

  EXPECT_EQ(outer->AddComponent("inner.prt", "", {}).code, 0);
  EXPECT_NE(inner->AddComponent("outer.prt", "", {}).code, 0) << "a ring";
  EXPECT_NE(outer->AddComponent("absent.prt", "", {}).code, 0);
  EXPECT_NE(outer->AddComponent("old.prt", "", {}).code, 0) << "of the other format";
  for (const double factor : {2, -1}) {
    Matrix3d placement;
    placement(0, 0) = factor;
    EXPECT_NE(outer->AddComponent("inner.prt", "", placement).code, 0) << factor;
  }

  EXPECT_TRUE(writer.calls.empty());
  EXPECT_EQ(toolkit.CloseAllParts().code, 0);
  EXPECT_THAT(writer.CallsOf("StartWriter"),
              ElementsAre(Field(&RecordingWriter::Call::format, 60),
                          Field(&RecordingWriter::Call::format, 45)));
  EXPECT_TRUE(create("inner.prt")) << "it is closed";
}

}  // namespace
}  // namespace ZEK
