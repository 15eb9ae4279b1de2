// NURBS surfaces: what they accept, what lies beyond their ranges, and changes of their knots.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numeric>
#include <vector>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/surfaces/DerivativeTable.h"
#include "sources/util/surfaces/SurfaceBasis.h"
#include "sources/util/surfaces/SurfaceClosure.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"
#include "tests/sources/util/surfaces/ShapeTable.h"
#include "tests/sources/util/surfaces/SurfaceStreams.h"

namespace {

using Side = Dtk_NurbsSurface::Side;

// Degree 3 from 0 to 4, degree 2 from 0 to 2.
Dtk_NurbsSurfaceArrays RandomArrays(RandomGeometry& random, bool isRational) {
  // The counts have to agree: 6 points with degree 3 need 10 knots in u, and 4 points with degree
  // 2 need 7 in v.
  Dtk_NurbsSurfaceArrays arrays{3, 2, {0, 0, 0, 0, 1, 2.5, 4, 4, 4, 4}, {0, 0, 0, 0.7, 2, 2, 2}};
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 4; ++j) {
      // The points go in with v running fastest, on a 5 mm grid that is shaken a little so that no
      // derivative vanishes by symmetry.
      arrays.points.PushBack(Dtk_pnt{5.0 * i, 5.0 * j, 0} + random.Vector(1.5));
      if (isRational) arrays.weights.PushBack(random.Number(0.7, 1.4));
    }
  return arrays;
}

// A tube that closes smoothly in u, on even knots from 0 to 10; it is complete from 3 to 7.
Dtk_NurbsSurfacePtr UnclampedTube() {
  // 7 points with degree 3 need 11 knots, and the net is complete from the fourth knot, 3, to the
  // eighth, 7. The points are a quarter turn apart, so the last three repeat the first three,
  // which is what closes the tube smoothly.
  Dtk_NurbsSurfaceArrays arrays{3, 1, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10}, {0, 0, 1, 1}};
  for (int i = 0; i < 7; ++i)
    for (const double z : {0, 10})
      arrays.points.PushBack({6 * std::cos(i * M_PI / 2), 6 * std::sin(i * M_PI / 2), z});
  return Dtk_NurbsSurface::Create(arrays);
}

// All over the part.
void ExpectSamePoints(const Dtk_Surface& part, const Dtk_Surface& whole, double tolerance) {
  // Both surfaces are evaluated at the same parameters. A change of knots therefore has to keep
  // the parameters of each point and not just the shape.
  const Dtk_Domain box = part.GetNaturalDomain().value;
  for (const double s : {0.0, 0.21, 0.5, 0.83, 1.0})
    for (const double t : {0.0, 0.37, 0.9, 1.0}) {
      const double u = std::lerp(box.uMin, box.uMax, s), v = std::lerp(box.vMin, box.vMax, t);
      ASSERT_THAT(*part.EvaluatePoint(u, v), IsNear(*whole.EvaluatePoint(u, v), tolerance))
          << u << " " << v;
    }
}

// The generator must be declared before the surfaces, since members are initialised in that order
// and both nets draw from it. Each test gets a new fixture and may change its surfaces freely;
// where one is changed, the other or a copy often serves as the reference.
class Dtk_NurbsSurfaceTest : public testing::Test {
 protected:
  RandomGeometry random;
  const Dtk_NurbsSurfacePtr polynomial = Dtk_NurbsSurface::Create(RandomArrays(random, false));
  const Dtk_NurbsSurfacePtr rational = Dtk_NurbsSurface::Create(RandomArrays(random, true));
};

}  // namespace

TEST_F(Dtk_NurbsSurfaceTest, RefusesWhatIsNoSurface) {
  using Definition = Dtk_NurbsSurfaceDefinition;
  // Here the knots are distinct values with multiplicities: {0, 1} with {3, 3} makes six knots,
  // right for degree 2 and three points.
  const Definition good{{2, {0, 1}, {3, 3}},
                        {1, {0, 1}, {2, 2}},
                        Dtk_tab<Dtk_tab<Dtk_pnt>>(3, Dtk_tab<Dtk_pnt>(2)),
                        Dtk_tab<Dtk_tab<double>>(3, {1, 1 + 1e-11})};
  const Dtk_NurbsSurfacePtr surface = Dtk_NurbsSurface::Create(good);
  ASSERT_TRUE(surface);
  // Weights that differ by 1e-11 count as equal, so the surface is polynomial. Its weight is then
  // 1 for whatever index, whereas a point index is checked.
  EXPECT_FALSE(surface->IsRational());
  EXPECT_EQ(surface->GetWeight(99, 99), 1);
  EXPECT_THROW(surface->GetPoint(0, 2), Dtk_Exception);

  // Each entry breaks the sound definition in one place: the degree, the order or number of the
  // knots, the shape of the net, a coordinate, or a weight that is surplus or zero.
  const std::function<void(Definition&)> faults[] = {[](Definition& d) { d.u.degree = 0; },
                                                     [](Definition& d) { d.u.degree = 7; },
                                                     [](Definition& d) { d.v.knots = {1, 0}; },
                                                     [](Definition& d) { d.v.knots.PushBack(2); },
                                                     [](Definition& d) { d.points.PopBack(); },
                                                     [](Definition& d) { d.points[2].PopBack(); },
                                                     [](Definition& d) { d.points[1][1].x = NAN; },
                                                     [](Definition& d) { d.weights[1].PushBack(1); },
                                                     [](Definition& d) { d.weights[1][0] = 0; }};
  for (const auto& fault : faults) {
    // A new copy for each round, so that one fault can't hide behind an earlier one.
    Definition bad = good;
    fault(bad);
    // The difference of the addresses is the index of the fault, as lambdas have no name to print.
    EXPECT_FALSE(Dtk_NurbsSurface::Create(bad)) << &fault - faults;
  }
}

TEST_F(Dtk_NurbsSurfaceTest, EndKnotsBeyondTheOrderBringIdlePoints) {
  const Dtk_NurbsSurfaceArrays sound = rational->GetArrays();
  // u gets a fifth 0 in front, and below v gets a fourth 2 at its end. Each surplus knot calls for
  // one more row or column of points, on which the surface doesn't depend.
  Dtk_NurbsSurfaceArrays arrays{3, 2, {0}, sound.vKnots};
  arrays.uKnots.Append(sound.uKnots);
  arrays.vKnots.PushBack(2);
  for (int i = -1; i < 6; ++i)
    for (int j = 0; j < 5; ++j) {
      // The idle points are the row before the first and the column after the last. They are put
      // far away at 99, so that any influence on the surface would show.
      const bool isIdle = i < 0 || j == 4;
      const size_t at = isIdle ? 0 : static_cast<size_t>(4 * i + j);
      arrays.points.PushBack(isIdle ? Dtk_pnt{99, 99, 99} : sound.points[at]);
      arrays.weights.PushBack(sound.weights[at]);
    }
  const Dtk_NurbsSurfacePtr surface = Dtk_NurbsSurface::Create(arrays);
  ASSERT_TRUE(surface);
  // The surplus points are dropped on creation, which brings the net back to 6 by 4.
  EXPECT_EQ(surface->GetNumUPoints(), 6u);
  EXPECT_EQ(surface->GetNumVPoints(), 4u);
  ExpectSamePoints(*surface, *rational, 1e-12);
}

TEST_F(Dtk_NurbsSurfaceTest, OnlyClosedDirectionsGoRound) {
  // A point slightly outside is taken from the edge, at -0.5 it is refused, and the derivative by
  // u is refused even at -1e-9.
  EXPECT_EQ(*polynomial->EvaluatePoint(-3e-5, 1), *polynomial->EvaluatePoint(0, 1));
  EXPECT_EQ(polynomial->EvaluatePoint(-0.5, 1).status, dtkErrorOutOfRange);
  EXPECT_EQ(polynomial->EvaluateUDerivative(-1e-9, 1).status, dtkErrorOutOfRange);
  // Marking the direction as closed is enough to make it periodic: -0.5 plus the length 4 is 3.5.
  // The points themselves aren't closed.
  polynomial->SetUClosed(true);
  EXPECT_EQ(*polynomial->EvaluatePoint(-0.5, 1), *polynomial->EvaluatePoint(3.5, 1));

  const Dtk_NurbsSurfacePtr tube = shapes::Cylinders().back().make()->ToNurbs();
  EXPECT_TRUE(tube->IsUClosed() && !tube->IsVClosed());
  EXPECT_EQ(*tube->EvaluateDerivative(1 + 2 * M_PI, 0.5, 1, 1),
            *tube->EvaluateDerivative(1, 0.5, 1, 1));
  // The side that is named stays in the tube and the other one is returned. Neither part goes all
  // the way round, so both lose their mark.
  const Dtk_NurbsSurfacePtr other = *tube->SplitAt(Along::kU, 2, Side::kLower, 1e-8);
  EXPECT_FALSE(tube->IsUClosed() || other->IsUClosed());
}

TEST_F(Dtk_NurbsSurfaceTest, GoesOnBeyondAnEdgeAndACorner) {
  using enum Dtk_Extension;
  const auto at = [&](double u, double v, int i, int j, Dtk_Extension extension = {}) {
    return *polynomial->EvaluateDerivative(u, v, i, j, extension);
  };
  // Beyond the edge the last cubic piece goes on. One unit past u = 4 its Taylor series, which
  // ends with the third derivative, gives the exact point.
  const Dtk_dir cubic = at(4, 1, 0, 0) + at(4, 1, 1, 0) + at(4, 1, 2, 0) / 2 + at(4, 1, 3, 0) / 6;
  EXPECT_EQ(at(5, 1, 0, 0), cubic);
  for (const Dtk_Extension extension : {kTangentLine, kOffset}) {
    // Two units beyond the edge lie on the tangent there: the edge point plus twice its
    // derivative.
    EXPECT_EQ(at(6, 1, 0, 0, extension), at(4, 1, 0, 0) + 2 * at(4, 1, 1, 0));
    EXPECT_EQ(at(6, 1, 0, 1, extension), at(4, 1, 0, 1) + 2 * at(4, 1, 1, 1));
    EXPECT_EQ(at(2, -1, 2, 0, extension), at(2, 0, 2, 0) - at(2, 0, 2, 1));
    // The extension is straight across the edge, so the second derivative in that direction is
    // zero.
    EXPECT_EQ(at(2, -1, 0, 2, extension), Dtk_dir());
  }
  // The nearest corner is (0, 2), with steps of -1 in u and 3 in v, so the tangent plane gives P -
  // Pu + 3 Pv.
  const Dtk_dir onPlane = at(0, 2, 0, 0) - at(0, 2, 1, 0) + 3 * at(0, 2, 0, 1);
  EXPECT_EQ(at(-1, 5, 0, 0, kTangentLine), onPlane);
  EXPECT_EQ(at(-1, 5, 1, 1, kTangentLine), Dtk_dir());
  // kOffset adds the mixed term with the product of the steps, -1 * 3 = -3. This is where it
  // departs from the plane of kTangentLine.
  EXPECT_EQ(at(-1, 5, 0, 0, kOffset), onPlane - 3 * at(0, 2, 1, 1));
  EXPECT_EQ(polynomial->EvaluateExtendedDerivative(NAN, 1, 1, 0).status, dtkWarningDegeneratePoint);
}

TEST_F(Dtk_NurbsSurfaceTest, WeightsHaveTheirLimits) {
  EXPECT_EQ(rational->EvaluateDerivative(1, 1, 2, 2).status, dtkErrorNotYetImplemented);
  // The weights are 2 at u = 0 and 1 at u = 1, so the denominator is 2 - u. It becomes zero at u =
  // 2, and there is no point to give.
  const Dtk_NurbsSurfacePtr pole =
      Dtk_NurbsSurface::Create(Dtk_NurbsSurfaceArrays{1,
                                                      1,
                                                      {0, 0, 1, 1},
                                                      {0, 0, 1, 1},
                                                      {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}, {1, 1, 0}},
                                                      {2, 2, 1, 1}});
  EXPECT_EQ(pole->EvaluateDerivative(2, 0.5, 0, 0).status, dtkErrorCannotCompute);
  // With this attribute the weights no longer count beyond the edge in u, and the net gives plain
  // (u, v, 0).
  pole->EditInfo().AddAttribute("_dtk_cancelUoverweight", 1);
  EXPECT_EQ(*pole->EvaluateDerivative(2, 0.5, 0, 0), Dtk_dir(2, 0.5, 0));
  // Beyond the edge in v the weights still count: at u = 0.5 the denominator is 1.5, and x = 0.5 /
  // 1.5 = 1 / 3.
  EXPECT_EQ(*pole->EvaluateDerivative(0.5, 2, 0, 0), Dtk_dir(1.0 / 3, 2, 0));
}

TEST_F(Dtk_NurbsSurfaceTest, UnclampedNetIsCutToWhereItIsComplete) {
  const Dtk_NurbsSurfacePtr tube = UnclampedTube(), cut = UnclampedTube();
  EXPECT_TRUE(tube->IsUClosed());
  EXPECT_EQ(*tube->EvaluatePoint(3, 0.5), (Dtk_pnt{0, 4, 5}));  // (P0 + 4 P1 + P2) / 6
  // The shortcut for a derivative by u doesn't handle unclamped knots, while EvaluateDerivative
  // below does.
  EXPECT_EQ(tube->EvaluateUDerivative(4, 0).status, dtkErrorNotYetImplemented);
  // Returns true when there was something to cut, and false for the clamped net at the end.
  EXPECT_TRUE(Dtk_TrimNurbsSurfaceToDomain(*cut));
  EXPECT_EQ(cut->GetNaturalDomain().value, (Dtk_Domain{3, 7, 0, 1}));
  EXPECT_TRUE(cut->IsClamped(Along::kU) && cut->IsUClosed());
  ExpectSamePoints(*cut, *tube, 1e-12);
  EXPECT_EQ(*cut->EvaluateDerivative(4.4, 0.3, 2, 0), *tube->EvaluateDerivative(4.4, 0.3, 2, 0));
  EXPECT_FALSE(Dtk_TrimNurbsSurfaceToDomain(*polynomial));
}

TEST_F(Dtk_NurbsSurfaceTest, ChainsOfChangesKeepThePoints) {
  for (int chain = 0; chain < 20; ++chain) {
    const Dtk_NurbsSurfacePtr surface = Dtk_NurbsSurface::Create(*rational);
    for (int step = 0; step < 6; ++step) {
      const Along along = random.Number(0, 1) < 0.5 ? Along::kU : Along::kV;
      const Dtk_Range range = RangeOf(surface->GetDomain(), along);
      // The cut falls 10 to 40 percent into what is left, so a cut of the same length at the other
      // end leaves a box that isn't empty.
      const double t = std::lerp(range.start, range.end, random.Number(0.1, 0.4));
      if (step % 3 == 0) {
        // Two knots go in and one comes out, so a knot stays behind and the later steps work on a
        // richer knot vector.
        ASSERT_EQ(surface->InsertKnot(along, t, 2, 1e-8), dtkNoError);
        ASSERT_EQ(surface->RemoveKnot(along, t, 1, 1e-7), 1);
      } else if (step % 3 == 1) {
        // The surface keeps the upper part and the lower one is returned, running from the old
        // start to t.
        const Dtk_NurbsSurfacePtr lower = *surface->SplitAt(along, t, Side::kUpper, 1e-8);
        ASSERT_EQ(RangeOf(lower->GetDomain(), along), (Dtk_Range{range.start, t}));
        ExpectSamePoints(*lower, *rational, 3e-10);
      } else {
        // Takes the same length off both ends, so the next step works on a smaller range.
        const Dtk_Domain box =
            WithRange(surface->GetDomain(), along, {t, range.end - (t - range.start)});
        surface->TrimToBox(box, 1e-8);
        ASSERT_EQ(surface->GetDomain(), box);
      }
      ExpectSamePoints(*surface, *rational, 3e-10);
    }
  }
}

TEST_F(Dtk_NurbsSurfaceTest, ChangesThatCannotBeLeaveItAlone) {
  // The bytes are compared after all the refusals, so that a change made halfway before an error
  // would show as well.
  const std::string before = BytesOf(rational);
  // The first three knots lie outside or on an end of the range from 0 to 4. Five knots at 2 are
  // too many for degree 3, and so are four at 1 + 1e-9, which is within the tolerance of the knot
  // that is already at 1.
  for (const auto& [knot, times] :
       {std::pair{-1.0, 1u}, {0.0, 1u}, {4.0, 1u}, {2.0, 5u}, {1 + 1e-9, 4u}})
    EXPECT_EQ(rational->InsertKnot(Along::kU, knot, times, 1e-8), dtkErrorCannotCompute) << knot;
  // The count of removed knots is 0 in each case: 0 is an end, 1 can't go without changing the
  // shape, and 1.5 isn't a knot.
  for (const double knot : {0.0, 1.0, 1.5})
    EXPECT_EQ(rational->RemoveKnot(Along::kU, knot, 1, 0.001), 0);
  for (const double t : {0.0, 2.0, 3.0})
    EXPECT_FALSE(rational->SplitAt(Along::kV, t, Side::kLower, 1e-8));
  EXPECT_EQ(rational->TrimToBox({1, 100, -100, 1}, 1e-8), (Dtk_Domain{1, 4, 0, 1}));
  EXPECT_NE(rational->SetVKnotVector(std::vector<double>{0, 0, 0, 3, 2, 2, 2}), dtkNoError);
  EXPECT_EQ(BytesOf(rational), before);

  // One row that needs the knot keeps it for all.
  polynomial->InsertKnot(Along::kU, 2, 1, 1e-8);
  // The knot just inserted could be removed again from a net left as it was. Moving one point by 1
  // mm makes that impossible within 0.001.
  polynomial->SetPoint(3, 3, polynomial->GetPoint(3, 3) + Dtk_dir(0, 0, 1));
  EXPECT_EQ(polynomial->RemoveKnot(Along::kU, 2, 1, 0.001), 0);
}

TEST_F(Dtk_NurbsSurfaceTest, KnotsMapOntoABox) {
  const Dtk_NurbsSurfacePtr mapped = rational->ToNurbs();
  mapped->MapKnotsOntoBox({10, 18, 0, 2});
  // The range from 0 to 4 is mapped to 10 to 18, so 1.5 becomes 10 + 2 * 1.5 = 13. The original
  // still answers at its old parameter, as ToNurbs gave a separate surface.
  EXPECT_EQ(*mapped->EvaluatePoint(13, 1), *rational->EvaluatePoint(1.5, 1));
}

TEST_F(Dtk_NurbsSurfaceTest, C0KnotsGoUnlessTheyAreCreases) {
  // With no C0 knot there is nothing to do, and no surface is returned.
  EXPECT_FALSE(polynomial->RemoveC0Knots(0.001));
  // Two more knots join the one at 1. That makes three, as many as the degree, and leaves the
  // knots there with no more than C0 continuity.
  polynomial->InsertKnot(Along::kU, 1, 2, 1e-8);
  polynomial->InsertKnot(Along::kV, 0.7, 2, 1e-8);
  const Dtk_NurbsSurfacePtr smooth = polynomial->RemoveC0Knots(0.001);
  ASSERT_TRUE(smooth);
  for (const Along along : kBothDirections)
    for (size_t i = 1; i + 1 < smooth->GetKnotValues(along).Count(); ++i)
      EXPECT_LT(smooth->GetKnotMultiplicities(along)[i], smooth->GetDegree(along));
  ExpectSamePoints(*smooth, *polynomial, 0.02);

  rational->InsertKnot(Along::kU, 1, 2, 1e-8);
  // With a triple knot at 1 the fourth point of a row lies on the surface at u = 1. Lifting it by
  // 5 makes a real crease, so the knots have to stay.
  rational->SetPoint(3, 1, rational->GetPoint(3, 1) + Dtk_dir(0, 0, 5));
  EXPECT_FALSE(rational->RemoveC0Knots(1e-6));
}

TEST_F(Dtk_NurbsSurfaceTest, FormOverABoxDoesNotDependOnEarlierQuestions) {
  const Dtk_Domain box{1, 3, 0.5, 2};
  // The trim sets the domain but not the form: without a box ToNurbs covers the whole knot range.
  // Asking for a part in between must not change that.
  rational->TrimByDomain(box);
  EXPECT_EQ(rational->ToNurbs()->GetNaturalDomain().value, (Dtk_Domain{0, 4, 0, 2}));
  EXPECT_EQ(rational->ToNurbs(box)->GetNaturalDomain().value, box);
  EXPECT_EQ(rational->ToNurbs()->GetNaturalDomain().value, (Dtk_Domain{0, 4, 0, 2}));
}

TEST_F(Dtk_NurbsSurfaceTest, RecordHasItsSizeAndIsChecked) {
  const Dtk_NurbsSurfacePtr surface =
      Dtk_NurbsSurface::Create(Dtk_NurbsSurfaceArrays{2,
                                                      3,
                                                      {0, 0, 0, 1, 1, 1},
                                                      {0, 0, 0, 0, 1, 1, 1, 1},
                                                      Dtk_tab<Dtk_pnt>(12),
                                                      {},
                                                      DTK_TYPE_RULED_SURFACE});
  const std::string bytes = BytesOf(surface);
  // A plane's record is a head followed by 12 doubles, which leaves the length of the head, where
  // the surface's own data begins.
  const size_t start =
      BytesOf(Dtk_PlaneSurface::Create({{}, {0, 0, 1}}, {1, 0, 0})).size() - 12 * sizeof(double);
  EXPECT_EQ(bytes.size() - start, 369u);
  EXPECT_EQ(SurfaceFrom(bytes)->ToNurbs()->GetTypeBeforeConversion(), DTK_TYPE_RULED_SURFACE);
  // The degree, the top byte of a count, the sign of the last knot.
  for (const size_t at : {start, start + 12, bytes.size() - 5}) {
    std::string damaged = bytes;
    // Flips the highest bit of one byte. A degree of 2 turns into 130, and the last knot becomes
    // negative and falls below the one before it.
    damaged[at] ^= '\x80';
    EXPECT_FALSE(SurfaceFrom(damaged)) << at;
  }
}

TEST(SurfaceBasis, SpansAndValues) {
  const std::vector<double> knots{0, 0, 0, 1, 2, 2, 2};
  // At an inner knot the two disagree: the search gives the span that ends at 1, the evaluator the
  // span that begins there.
  EXPECT_EQ(Dtk_FindKnotSpan(knots, 1), 2u);
  EXPECT_EQ(Dtk_NurbsDerivativeEvaluator(knots, 2, 1, 0).GetSpan(), 3u);
  // One row for each degree from 0 to 2, right-aligned, for the functions that are not zero at
  // 0.5. Each row adds up to 1; the last holds 0.5^2 = 0.25, 0.625 and 0.5^2 / 2 = 0.125.
  EXPECT_EQ(Dtk_ComputeBasisFunctions(knots, 2, 2, 0.5),
            (std::vector<double>{0, 0, 1, 0, 0.5, 0.5, 0.25, 0.625, 0.125}));
  // The derivatives add up to 0, as the functions add up to the constant 1.
  EXPECT_EQ(Dtk_ComputeBasisDerivatives(knots, 2, 2, 0.5), (std::vector<double>{-1, 0.5, 0.5}));
  EXPECT_EQ(Dtk_NurbsDerivativeEvaluator(knots, 2, 0.5, 1).Row(1, 1),
            (std::vector<double>{0, -1, 1}));
  // The last function is (u - 1)^2 from 1 on.
  EXPECT_EQ(Dtk_BSplineBasisValue(knots, 2, 3, 0.5), 0);
  EXPECT_EQ(Dtk_BSplineBasisValue(knots, 2, 3, 2), 1);
  // Outside the knots the value is 0, unless the inner polynomial is told to go on: (3 - 1)^2 = 4.
  EXPECT_EQ(Dtk_BSplineBasisValue(knots, 2, 3, 3), 0);
  EXPECT_EQ(Dtk_BSplineBasisValue(knots, 2, 3, 3, 1, Dtk_Extension::kInner), 4);
  EXPECT_EQ(Dtk_BSplineBasisValue(knots, 2, 3, 1.5, 3), 0);
}

// (u v, 0, 0) / (1 + u) at u = v = 1.
TEST(SurfaceBasis, QuotientRule) {
  // The entries are ordered (0,0), (0,1), (1,0), (1,1), with the order in v running fastest. For u
  // v all four are 1 at this point; for the weight 1 + u they are 2, 0, 1, 0. The mixed derivative
  // of the quotient is 1 / (1 + u)^2 = 0.25.
  const std::vector<Dtk_dir> numerator(4, {1, 0, 0});
  const std::vector<double> weight{2, 0, 1, 0};
  EXPECT_EQ(*Dtk_RationalDerivative(numerator, weight, {1, 1}, 1, 1), Dtk_dir(0.25, 0, 0));
  EXPECT_EQ(Dtk_RationalDerivative(numerator, weight, {1, 1}, 2, 2).status,
            dtkErrorNotYetImplemented);
}

TEST_F(Dtk_NurbsSurfaceTest, RowsReplacePointsAndWeights) {
  Dtk_tab<Dtk_tab<Dtk_pnt>> points;
  Dtk_tab<Dtk_tab<double>> weights;
  for (size_t i = 0; i < rational->GetNumUPoints(); ++i) {
    Dtk_tab<Dtk_pnt> pointRow;
    Dtk_tab<double> weightRow;
    for (size_t j = 0; j < rational->GetNumVPoints(); ++j) {
      pointRow.PushBack(rational->GetPoint(i, j));
      weightRow.PushBack(rational->GetWeight(i, j));
    }
    points.PushBack(pointRow);
    weights.PushBack(weightRow);
  }
  // Degrees and knots are the same in both surfaces, so points and weights are all that has to be
  // carried over. The points alone would still leave it polynomial.
  EXPECT_EQ(polynomial->SetControlNet(points), dtkNoError);
  EXPECT_EQ(polynomial->SetWeightsFromRows(weights), dtkNoError);
  ExpectSamePoints(*polynomial, *rational, 1e-12);
  EXPECT_THAT(*polynomial->EvaluateVDerivative(1.3, 0.4),
              IsNear(*rational->EvaluateDerivative(1.3, 0.4, 0, 1), 1e-12));
  // A net with one row too few doesn't fit the knots. It is refused as a whole, and the surface
  // keeps the points it had.
  points.PopBack();
  EXPECT_EQ(polynomial->SetControlNet(points), dtkErrorCannotCompute);
  ExpectSamePoints(*polynomial, *rational, 1e-12);
}
