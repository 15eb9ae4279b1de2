// Free curves and points, rebuilt from the numbers in the saved part.
#include <gmock/gmock.h>

#include <numbers>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"
#include "tests/ugw/writer/SampleContent.h"
#include "tests/ugw/writer/StoredSplines.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/ReferenceSets.h"
#include "ugw/writer/session/PartWriting.h"

namespace Dtk_Ugw {
namespace {

using namespace Sample;
using namespace Stored;
using namespace UGS;
using std::numbers::pi;
using testing::ElementsAre;

// In both placements the order is origin, normal, first axis.
const Dtk_ConicPlacement kFlat{{0, 0, 0}, {0, 0, 1}, {1, 0, 0}};
// These directions are exactly unit length and at right angles (0.8 * 0.6 - 0.6 * 0.8 = 0), so a
// difference found later does not come from the input.
const Dtk_ConicPlacement kTilted{{1, 2, 3}, {0, 0.8, -0.6}, {0, 0.6, 0.8}};

// Trims the curve it is given, not a copy, and hands back the same pointer so that the call fits
// inside a list of curves. A start above the end is allowed and makes the curve run backwards.
template <class Curve>
Curve Trimmed(const Curve& curve, double start, double end) {
  EXPECT_EQ(curve->TrimByParameters(start, end), 0);
  return curve;
}

// Of radius 5 around the origin, a quarter between each two of the parameters 2 to 6.
Dtk_NurbsCurvePtr NurbsCircle() {
  // The weight of a middle pole is the cosine of half the quarter's angle, which makes each
  // quadratic piece an exact arc.
  const double w = std::sqrt(0.5);
  // Nine poles of degree 2 need 9 + 2 + 1 = 12 knots. The parameters start at 2, while the stored
  // spline is read from 0 to 1, so parameter t is found at (t - 2) / 4: 5 becomes 0.75, the point
  // (0, -5, 0).
  return Dtk_NurbsCurve::Create(
      2, {2, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 6},
      {{5, 0}, {5, 5}, {0, 5}, {-5, 5}, {-5, 0}, {-5, -5}, {0, -5}, {5, -5}, {5, 0}},
      {1, w, 1, w, 1, w, 1, w, 1});
}

// Adds up straight chords between evenly spaced parameters from 0 to 1. The sum falls slightly
// short of the true length, so callers must compare with a tolerance.
double LengthOf(const BCURVE& spline) {
  constexpr int kChords = 4000;
  double length = 0;
  // The counter is a double so that both divisions keep their fractions; as integers they would
  // give 0 for nearly every step.
  for (double i = 0; i < kChords; ++i) {
    length += (PointOf(spline, (i + 1) / kChords) - PointOf(spline, i / kChords)).Norm();
  }
  return length;
}

// Each test gets a fresh part in the format of its parameter. Tests with several bodies call
// AddWire themselves and save once at the end; the others pass their single body to Save.
struct Wires : testing::TestWithParam<int> {
  SavedPart Save(const Dtk_BodyPtr& body) {
    // An ASSERT cannot stand in a function that returns a value, so a failed write is recorded
    // here and the part is saved all the same.
    EXPECT_EQ(AddWire(*part, body), 0);
    return part.Save();
  }

  TestPart part{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Formats, Wires, testing::Values(45, 60));

// Writes two bodies into one part, then follows each curve twice: through the part's list for its
// kind, and from its feature back to the same record.
TEST_P(Wires, EachKindHasItsListAndItsFeature) {
  // Parameters of this line are shares of its length, so 1 to 0.5 runs from (10, 20, 0) back to
  // (5, 10, 0). The stored ends keep that direction.
  const Dtk_CurvePtr line = Trimmed(Dtk_Line::Create({0, 0, 0}, {10, 20, 0}), 1, 0.5);
  ASSERT_EQ(AddWire(*part, WireBody({line, Dtk_Ellipse::Create(kFlat, 5, 3)},
                                    {Dtk_Point::Create(1, 2, 3)})),
            0);
  // An ellipse made with two equal radii is expected as an ARC, the one with radii 5 and 3 as an
  // ELLIPSE.
  const SavedPart saved = Save(WireBody({NurbsCircle(), Dtk_Ellipse::CreateCircle(kFlat, 5)}));
  EXPECT_EQ(saved.ForeignFindings(), "");

  const auto lines = saved.All<WireFrame::Line>();
  EXPECT_THAT(lines.at(0)->ends, ElementsAre(10, 20, 0, 5, 10, 0));
  EXPECT_THAT(saved.Listed(PartList::kLines), ElementsAre(lines[0]));
  EXPECT_THAT(saved.Listed(PartList::kEllipses), ElementsAre(saved.All<ELLIPSE>().at(0)));
  EXPECT_THAT(saved.Listed(PartList::kArcs), ElementsAre(saved.All<ARC>().at(0)));
  EXPECT_THAT(saved.Listed(PartList::kSplines), ElementsAre(saved.All<BCURVE>().at(0)));
  // Taking the last entry keeps the check independent of points that may stand in the list before
  // it.
  const auto point = DynamicCast<POINT>(saved.Listed(PartList::kPoints).back());
  EXPECT_THAT(point->coordinates, ElementsAre(1, 2, 3));

  // Five entities give four features: the ellipse has a record and a place in its list, but no
  // feature.
  EXPECT_THAT(FeatureKinds(saved), ElementsAre("LINE", "POINT", "SPLINE", "ARC"));
  Objects reached;
  for (const auto& feature : FeaturesOf(saved)) {
    // The casts to references throw when a feature has other parameters than those of a curve,
    // which fails the test.
    reached.push_back(
        Behind(dynamic_cast<FEATURE_CURVE_PARMS&>(*feature->parameters.GetObject()).tail));
  }
  EXPECT_THAT(reached, ElementsAre(lines[0], point, saved.All<BCURVE>()[0], saved.All<ARC>()[0]));
}

TEST_P(Wires, SplinesKeepShapeAndTrim) {
  const SavedPart saved =
      Save(WireBody({NurbsCircle(), Trimmed(NurbsCircle(), 2, 3), Trimmed(NurbsCircle(), 4, 3),
                     Trimmed(NurbsCircle(), 5, 7)}));
  const auto splines = saved.All<BCURVE>();
  ASSERT_EQ(splines.size(), 4u);
  // This also proves that the weights survive. With equal weights the middle of the first quarter
  // would be (3.75, 3.75), about 5.3 from the centre instead of 5.
  for (int i = 0; i < 1000; ++i) EXPECT_NEAR(PointOf(*splines[0], i / 999.0).Norm(), 5, 1e-12);
  EXPECT_EQ(PointOf(*splines[0], 0.75), (Dtk_pnt{0, -5, 0}));

  // A quarter of the circumference: 2 * pi * 5 / 4.
  EXPECT_NEAR(LengthOf(*splines[1]), 7.853982, 1e-6);
  EXPECT_EQ(PointOf(*splines[1], 0), (Dtk_pnt{5, 0, 0}));
  EXPECT_EQ(PointOf(*splines[2], 0), (Dtk_pnt{-5, 0, 0}));  // backwards
  EXPECT_EQ(PointOf(*splines[2], 1), (Dtk_pnt{0, 5, 0}));
  // Parameters 5 to 7 cover the last quarter and, past the end at 6, the first one again. They run
  // from (0, -5) to (0, 5), with the seam exactly halfway.
  EXPECT_EQ(PointOf(*splines[3], 0.5), (Dtk_pnt{5, 0, 0}));  // over the seam
  // The same number of chords now spans two quarters, so each is longer and the sum falls further
  // short; the tolerance is wider for that.
  EXPECT_NEAR(LengthOf(*splines[3]), 2 * 7.853982, 1e-5);
}

// Rebuilds points from the stored numbers: centre in the matrix's frame (0 to 2), radius (3), then
// the two angles (4 and 5). The stored angles must rise even for a circle trimmed from 2 to 0.5,
// yet each angle must still give the same point in space.
TEST_P(Wires, ArcsKeepTheirPointsInSpaceAndRunUpwards) {
  const Dtk_Range ranges[] = {{0, 2 * pi}, {0.5, 2}, {2, 0.5}, {-1, 1}};
  Dtk_tab<Dtk_CurvePtr> circles;
  for (const Dtk_Range& range : ranges) {
    circles.PushBack(Trimmed(Dtk_Ellipse::CreateCircle(kTilted, 5), range.start, range.end));
  }
  const SavedPart saved = Save(WireBody(circles));
  const auto arcs = saved.All<ARC>();
  ASSERT_EQ(arcs.size(), circles.Count());
  for (size_t i = 0; i < arcs.size(); ++i) {
    const auto& values = arcs[i]->values;
    // The names refer to the elements of ranges itself, since minmax returns references;
    // temporaries here would dangle.
    const auto [start, end] = std::minmax(ranges[i].start, ranges[i].end);
    EXPECT_THAT((std::array{values[4], values[5]}), AreNear({start, end}));
    const Dtk_transfo toSpace = arcs[i]->orientation.GetTarget()->GetTransfo();
    // The angle 1 lies within all four ranges, so it can serve as a further sample for each of
    // them.
    for (const double t : {start, 1.0, end}) {
      const Dtk_pnt stored{values[0] + values[3] * std::cos(t), values[1] + values[3] * std::sin(t),
                           values[2]};
      EXPECT_EQ(toSpace.TransformPoint(stored), *circles[i]->EvaluatePoint(t)) << i << " at " << t;
    }
  }
}

// The point of a stored arc or ellipse at a share of its angles, from 0 to 1.
Dtk_pnt PointOnConic(const CONIC& conic, double share) {
  if (const auto* arc = dynamic_cast<const ARC*>(&conic)) {
    const auto& v = arc->values;
    const double t = std::lerp(v[4], v[5], share);
    return arc->orientation.GetTarget()->GetTransfo().TransformPoint(
        {v[0] + v[3] * std::cos(t), v[1] + v[3] * std::sin(t), v[2]});
  }
  const std::vector<double> v = DoublesOf(conic);
  const double t = std::lerp(v.at(0), v.at(1), share);
  return OrientationOf(conic)->GetTransfo().TransformPoint(
      {v.at(7) + v.at(9) * std::cos(t), v.at(8) + v.at(10) * std::sin(t), v.at(2)});
}

TEST_P(Wires, ConicsStayWhereTheyAre) {
  const Dtk_CurvePtr overTheSeam = Dtk_Ellipse::CreateCircle(kTilted, 5);
  // From angle 5 to angle 1 the circle passes the full turn at 2 * pi, so the end lies numerically
  // below the start unless a turn is added.
  overTheSeam->SetTrimmingPoints(*overTheSeam->EvaluatePoint(5), *overTheSeam->EvaluatePoint(1));
  const Dtk_CurvePtr reversed = Trimmed(Dtk_Ellipse::Create(kTilted, 5, 3), 5, 7);
  reversed->Reverse();
  // Directions of four digits are not quite at right angles.
  const Dtk_ConicPlacement rounded{
      {4000, -2000, 7000}, {0.2673, 0.5345, 0.8018}, {0.9487, 0, -0.3162}};
  // In the rounded placement the two directions miss a right angle by about 6e-5. The centre is
  // some 8300 from the origin, so treating the axes as exact could shift the curve by up to about
  // 0.5, far above the tolerance of 1e-7.
  const struct {
    const char* name;
    Dtk_CurvePtr curve;
  } cases[] = {
      {"over the seam", overTheSeam},
      {"reversed", reversed},
      {"second radius the larger", Trimmed(Dtk_Ellipse::Create(kTilted, 3, 5), 0.5, 2)},
      {"far circle, rounded", Dtk_Ellipse::CreateCircle(rounded, 5)},
      {"far ellipse, rounded", Dtk_Ellipse::Create(rounded, 5, 3)},
  };
  for (const auto& [name, curve] : cases) {
    // The name is the key by which the record is found again below, so it must differ from case to
    // case.
    curve->SetName(name);
    ASSERT_EQ(AddWire(*part, WireBody({curve})), 0);
  }
  const SavedPart saved = part.Save();
  for (const auto& [name, curve] : cases) {
    const auto conic = RecordNamed<CONIC>(saved, name);
    for (const double share : {0.0, 0.3, 1.0}) {
      // Curve and record are compared at equal shares of their ranges, so a conic stored in the
      // opposite direction fails even if it covers the same points.
      const double t = std::lerp(curve->GetParamMin(), curve->GetParamMax(), share);
      EXPECT_LT((PointOnConic(*conic, share) - *curve->EvaluatePoint(t)).Norm(), 1e-7) << name;
    }
  }
}

// With a range of exactly pi the two ends lie opposite each other across the centre.
TEST_P(Wires, HalfEllipsesEndOnTheEllipse) {
  const Dtk_CurvePtr tilted = Trimmed(Dtk_Ellipse::Create(kTilted, 5, 3), 1 + pi, 1);
  const SavedPart saved =
      Save(WireBody({Trimmed(Dtk_Ellipse::Create(kFlat, 5, 3), 1, 1 + pi), tilted}));
  const auto ellipses = saved.All<ELLIPSE>();
  const std::vector<double> flat = DoublesOf(*ellipses.at(0));
  ASSERT_EQ(flat.size(), 13u);
  // Each number is the index of an end's x, with its y right after. The centre is the origin, so
  // both ends must satisfy x * x / 25 + y * y / 9 = 1.
  for (const size_t x : {3, 5}) {
    EXPECT_NEAR(flat[x] * flat[x] / 25 + flat[x + 1] * flat[x + 1] / 9, 1, 1e-12);
  }

  const std::vector<double> values = DoublesOf(*ellipses.at(1));
  const Dtk_transfo toSpace = OrientationOf(*ellipses[1])->GetTransfo();
  // The curve was trimmed from 1 + pi down to 1 but is stored with rising angles, so the first
  // stored end is the curve's end point and the second its start point.
  EXPECT_LT(values[0], values[1]);
  EXPECT_EQ(toSpace.TransformPoint({values[3], values[4], values[2]}), tilted->EndPoint());
  EXPECT_EQ(toSpace.TransformPoint({values[5], values[6], values[2]}), tilted->StartPoint());
}

TEST_P(Wires, CurvesThatBecomeSplinesKeepTheirAttributes) {
  const Dtk_tab<Dtk_CurvePtr> curves = {Dtk_Polyline::Create({{0, 0, 0}, {1, 0, 0}, {1, 2, 3}}),
                                        Trimmed(Dtk_Hyperbola::Create(kTilted, 3, 2), -1, 4),
                                        Trimmed(Dtk_Parabola::Create(kTilted, 2), -1, 4)};
  for (const Dtk_CurvePtr& curve : curves) {
    curve->EditInfo().SetLayer(7);
    curve->EditInfo().SetColor({255, 0, 0});
    curve->SetName("red");
  }
  const SavedPart saved = Save(WireBody(curves));
  const auto splines = saved.All<BCURVE>();
  ASSERT_EQ(splines.size(), curves.Count());
  // The splines are expected in the order of the curves, so one index serves both lists.
  for (size_t i = 0; i < splines.size(); ++i) {
    SCOPED_TRACE(i);
    EXPECT_EQ(splines[i]->layer, 7);
    EXPECT_EQ(splines[i]->color, kRed);
    EXPECT_EQ(NameOf(*splines[i]), "red");
    EXPECT_EQ(PointOf(*splines[i], 0), curves[i]->StartPoint());
    EXPECT_EQ(PointOf(*splines[i], 1), curves[i]->EndPoint());
  }
  EXPECT_THAT(FeatureKinds(saved), ElementsAre("SPLINE", "SPLINE", "SPLINE"));
}

// Each body pairs an endless curve with a circle. The writer must report the error and still write
// the circle, so three bodies leave three arcs and nothing else.
TEST(WireRecords, CurvesWithoutEndStayOutAndAreAnswered) {
  const Dtk_CurvePtr endless[] = {Dtk_Parabola::Create(kFlat, 2),
                                  Dtk_Hyperbola::Create(kFlat, 3, 2),
                                  Dtk_Line::CreateFromPointDirection({{0, 0, 0}, {1, 0, 0}})};
  TestPart part;
  for (const Dtk_CurvePtr& curve : endless) {
    EXPECT_EQ(WriteDtkBody(*part, WireBody({curve, Dtk_Ellipse::CreateCircle(kFlat, 1)})),
              dtkErrorCannotCompute);
  }
  const SavedPart saved = part.Save();
  EXPECT_EQ(saved.All<WireFrame::Curve>().size(), 3u);
  EXPECT_THAT(FeatureKinds(saved), ElementsAre("ARC", "ARC", "ARC"));
}

// A record takes the NXNAME attribute first, then the entity's own name, then that of its body. A
// feature takes only the entity's own name.
TEST(WireRecords, Names) {
  const struct {
    const char *forNx, *own, *ofBody;  // null: not given
    const char *record, *feature;
  } cases[] = {{"nx", "own", "body", "nx", "own"},
               {nullptr, "own", "body", "own", "own"},
               {nullptr, nullptr, "body", "body", ""},
               {"", "own", "body", "", "own"},
               {nullptr, nullptr, nullptr, "", ""}};
  for (const auto& c : cases) {
    // Each case has its own part, so the first line and the last point are those of this case.
    TestPart part;
    const Dtk_LinePtr line = Dtk_Line::Create({0, 0, 0}, {1, 0, 0});
    const Dtk_PointPtr point = Dtk_Point::Create(1, 2, 3);
    for (const Dtk_EntityPtr& entity : {Dtk_EntityPtr(line), Dtk_EntityPtr(point)}) {
      // The pointer is tested, not the text: null leaves the attribute out.
      if (c.forNx) entity->EditInfo().AddAttribute("NXNAME", Dtk_string(c.forNx));
      if (c.own) entity->SetName(c.own);
    }
    const Dtk_BodyPtr body = WireBody({line}, {point});
    if (c.ofBody) body->SetName(c.ofBody);
    ASSERT_EQ(AddWire(*part, body), 0);
    const SavedPart saved = part.Save();
    EXPECT_EQ(NameOf(*saved.Listed(PartList::kLines).at(0)), c.record);
    EXPECT_EQ(NameOf(*saved.Listed(PartList::kPoints).back()), c.record);
    for (size_t i = 0; i < 2; ++i) EXPECT_EQ(NameOf(*FeaturesOf(saved).at(i)), c.feature);
  }
}

// One line object is given in two bodies and written once for each. The set named by the first
// body must hold the record made for that body, not the other one.
TEST(WireRecords, SetsAndGroupsOfABodyReachItsOwnCurvesOnly) {
  TestPart part;
  const Dtk_LinePtr line = Dtk_Line::Create({0, 0, 0}, {1, 0, 0});  // in both bodies
  line->EditInfo().SetLayer(7);
  const Dtk_BodyPtr member = WireBody({line}, {Dtk_Point::Create(1, 2, 3)});
  // The backslash ends the name and is not part of it: the saved set is called "frame".
  member->EditInfo().AddAttribute("NXREFERENCESET", Dtk_string("frame\\"));
  member->EditInfo().AddAttribute("NXGROUPS", Dtk_string("group\\"));
  ASSERT_EQ(AddWire(*part, member), 0);
  ASSERT_EQ(AddWire(*part, WireBody({line})), 0);
  const SavedPart saved = part.Save();

  const auto lines = saved.All<WireFrame::Line>();
  EXPECT_EQ(lines.at(0)->layer, 7);
  // The set made for the body is taken from the end, whatever sets stand before it.
  const auto set = saved.All<Assy::ReferenceSet>().back();
  ASSERT_EQ(NameOf(*set), "frame");
  EXPECT_THAT(TargetsOf(set->solidBodies.GetTarget()->members),
              ElementsAre(lines[0], saved.Listed(PartList::kPoints).back()));
  EXPECT_EQ(NameOf(*saved.Listed(PartList::kGroups).at(0)), "group");
}

}  // namespace
}  // namespace Dtk_Ugw
