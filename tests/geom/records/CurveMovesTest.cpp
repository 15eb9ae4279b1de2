// One curve stays the same curve in the model, turned round, and under every kind of move.
#include "geom/records/boundary/Pcurves.h"
#include "geom/records/curves/CurveEnds.h"
#include "geom/records/curves/CurvePoint.h"
#include "geom/records/curves/CurveReversal.h"
#include "geom/records/curves/CurveToPolyline.h"
#include "geom/records/curves/ParameterRange.h"
#include "geom/records/model/RecordToCurve.h"
#include "geom/records/motion/RecordMotion.h"
#include "tests/geom/records/HandmadeRecords.h"

namespace records::handmade {
namespace {

using Formula = std::function<Dtk_pnt(double)>;

// One row: a maker for the record and the formula whose points it must cover between the two
// values. make is a function because the tests reverse and move records in place and need a fresh
// one each time. from may exceed to, for a curve run backwards.
struct Known {
  std::string name;
  std::function<std::shared_ptr<record>()> make;
  Formula at;
  double from = 0, to = 1;
};
// GoogleTest finds this by argument lookup, and PrintToStringParamName builds the test names from
// it, so names in the table must be unique and hold only letters, digits and underscores.
void PrintTo(const Known& known, std::ostream* stream) { *stream << known.name; }

const Dtk_pnt kA{1, 2, 3}, kB{4, -2, 5};
// One unit of t is the whole way from kA to kB, and values outside 0 to 1 run on along the line:
// OnLine(2) is (7, -6, 7).
Dtk_pnt OnLine(double t) { return kA + t * (kB - kA); }
Dtk_pnt OnCircle(double t) { return InFrame(kTilted, 2 * std::cos(t), 2 * std::sin(t)); }
Dtk_pnt OnEllipse(double t) { return InFrame(kTilted, 3 * std::cos(t), std::sin(t)); }
Dtk_pnt OnUnitCircle(double t) { return {std::cos(t), std::sin(t), 0}; }
Dtk_pnt OnCubic(double t) { return {t, t * t, t * t * t}; }

auto Line() { return new_line_from_points(kA, kB); }
auto Circle() { return new_circle_with_placement(kTilted, 2); }
template <class T>
auto Conic(const std::function<void(T&)>& fill) {
  auto made = Made<T>(fill);
  made->position = holding<axis2_placement>(new_placement_from_values(kTilted));
  return made;
}
auto Ellipse() {
  return Conic<ellipse>([](auto& r) { r.semi_axis_1 = 3, r.semi_axis_2 = 1; });
}
auto FlatCircle() {
  return Made<circle>([](auto& r) {
    r.radius = 1;
    r.position = holding<axis2_placement>(Made<axis2_placement_2d>([](auto& flat) {
      flat.ref_direction = {1, 0, 0};
    }));
  });
}
// These points make the cubic exactly (t, t^2, t^3): t^2 has Bezier coefficients 0, 0, 1/3, 1 and
// t^3 has 0, 0, 0, 1. End knots of multiplicity 4, degree plus one, put the curve's ends on its
// outer points.
template <class T>
auto Cubic() {
  return Spline<T>(3, {{}, {1. / 3, 0, 0}, {2. / 3, 1. / 3, 0}, {1, 1, 1}}, {0, 1}, {4, 4});
}
template <class T>
auto ThreeLegs() {
  return Spline<T>(1, {OnLine(0), OnLine(1), OnLine(2), OnLine(3)});
}

// from and to belong to the formula, not to the record: ExpectCurve compares places only, so
// QuarterCircle is listed by angle though its own range is 2 to 5. On closed conics they also tell
// the way round: trims 5.5 and 0.5 end at 0.5 + 2 pi going forwards but at 0.5 going backwards,
// equal trims make a full turn, and the ellipse run backwards from 1 to 4 ends at 4 - 2 pi.
const Known kCurves[] = {
    {"Line", Line, OnLine},
    {"LineWithoutEnd",
     [] {
       auto r = Line();
       r->end_point.reset();
       return r;
     },
     OnLine},
    {"PartOfLine", [] { return Trimmed(Line(), 0.2, 0.7); }, OnLine, 0.2, 0.7},
    {"BeyondLine", [] { return Trimmed(Line(), -1., 2.5); }, OnLine, -1, 2.5},
    {"LineWithOneTrim", [] { return Trimmed(Line(), 0.4, {}); }, OnLine, 0.4, 1},
    {"PartOfPolyline",
     [] {
       return Trimmed(Polyline({kA, kB, OnLine(2)}), 0.5, 1.8);
     },
     OnLine, 0.5, 1.8},
    {"PartOfUniform", [] { return Trimmed(ThreeLegs<uniform_curve>(), 0.5, 2.2); }, OnLine, 0.5,
     2.2},
    {"PartOfQuasiUniform", [] { return Trimmed(ThreeLegs<quasi_uniform_curve>(), 0.5, 2.2); },
     OnLine, 0.5, 2.2},
    {"PartOfRational", [] { return Trimmed(ThreeLegs<rational_b_spline_curve>(), 0.5, 2.2); },
     OnLine, 0.5, 2.2},
    {"PartOfBezier", [] { return Trimmed(Cubic<bezier_curve>(), 0.1, 0.6); }, OnCubic, 0.1, 0.6},
    {"FallingTrims", [] { return Trimmed(Cubic<general_curve>(), 0.9, 0.3, false); }, OnCubic, 0.9,
     0.3},
    {"Unclamped",
     [] {
       // With simple knots at degree 2 the curve exists only between the third and fourth knots, 0
       // and 1, and it ends midway between control points: (-0.5, 0) and (0.5, 0) give (0, 0),
       // then (0.5, 0) and (1.5, 2) give (1, 1).
       return Spline<b_spline_curve_with_knots>(2, {{-0.5, 0, 0}, {0.5, 0, 0}, {1.5, 2, 0}},
                                                {-2, -1, 0, 1, 2, 3}, {1, 1, 1, 1, 1, 1});
     },
     [](double t) {
       return Dtk_pnt{t, t * t, 0};
     }},
    {"Weighted", QuarterCircle, OnUnitCircle, 0, kPi / 2},
    {"Polynomials",
     [] {
       return TwistedCubic({-1, -0.7, 0.5, 1.5});
     },
     OnCubic, -1, 1.5},
    {"PolynomialsBackwards",
     [] {
       return Trimmed(TwistedCubic({-1, 0.5, 1.5}), 1.2, -0.3, false);
     },
     OnCubic, 1.2, -0.3},
    {"Arc", [] { return Trimmed(Circle(), 0.5, 2.); }, OnCircle, 0.5, 2},
    {"ArcAcrossStart", [] { return Trimmed(Circle(), 5.5, 0.5); }, OnCircle, 5.5, 0.5 + 2 * kPi},
    {"ArcBackwards", [] { return Trimmed(Circle(), 5.5, 0.5, false); }, OnCircle, 5.5, 0.5},
    {"FullTurn", [] { return Trimmed(Circle(), 1., 1.); }, OnCircle, 1, 1 + 2 * kPi},
    {"FlatArc", [] { return Trimmed(FlatCircle(), 0.5, 2.); }, OnUnitCircle, 0.5, 2},
    {"EllipseBackwards", [] { return Trimmed(Ellipse(), 1., 4., false); }, OnEllipse, 1,
     4 - 2 * kPi},
    {"ArcByPoints", [] { return Trimmed(Circle(), OnCircle(0), OnCircle(2)); }, OnCircle, 0, 2},
    {"EllipseByBoth", [] { return Trimmed(Ellipse(), 1., OnEllipse(4)); }, OnEllipse, 1, 4},
    {"ArcWithOneTrim", [] { return Trimmed(Circle(), {}, 2.); }, OnCircle, 0, 2},
    {"TallEllipse",
     [] {
       // The second axis is the longer one, yet the angle still counts from the first. Swapping
       // them to put the longer first would shift it by a quarter turn.
       return Trimmed(Conic<ellipse>([](auto& r) { r.semi_axis_1 = 1, r.semi_axis_2 = 3; }), 1.,
                      4.);
     },
     [](double t) { return InFrame(kTilted, std::cos(t), 3 * std::sin(t)); }, 1, 4},
    {"LineWithFurtherPoint",
     [] {
       auto r = Line();
       r->pnt = OnLine(0.1);
       return Trimmed(r, OnLine(0.2), OnLine(0.7));
     },
     OnLine, 0.2, 0.7},
    {"PolylineByPoints",
     [] {
       return Trimmed(Polyline({kA, kB, OnLine(2)}), OnLine(0.5), OnLine(1.8));
     },
     OnLine, 0.5, 1.8},
    {"BezierByPoints", [] { return Trimmed(Cubic<bezier_curve>(), OnCubic(0.1), OnCubic(0.6)); },
     OnCubic, 0.1, 0.6},
    {"PolynomialsByPoints",
     [] {
       return Trimmed(TwistedCubic({-1, 0.5, 1.5}), OnCubic(0.1), OnCubic(0.9));
     },
     OnCubic, 0.1, 0.9},
    {"PartOfLongerLine", [] { return Trimmed(Trimmed(Line(), -1., 3.), 0.25, 2.); }, OnLine, 0.25,
     2},
    {"ReplicaByPointsAcrossStart",
     [] {
       // The parent circle lies at z = -1 and the shift lifts it to z = 0, so the trimming points
       // lie on the replica and not on its parent. They also pass the circle's start.
       const auto lifted = Made<curve_replica>([](auto& r) {
         r.parent_curve = Curve(new_circle_with_placement({.location = {0, 0, -1}}, 1));
         r.transformation = holding<cartesian_transformation_operator>(Shift({0, 0, 1}));
       });
       return Trimmed(lifted, OnUnitCircle(5.5), OnUnitCircle(0.5));
     },
     OnUnitCircle, 5.5, 0.5 + 2 * kPi},
    {"Hyperbola",
     [] {
       return Trimmed(Conic<hyperbola>([](auto& r) { r.semi_axis = 2, r.semi_imag_axis = 1; }),
                      -0.5, 1.);
     },
     [](double t) { return InFrame(kTilted, 2 * std::cosh(t), std::sinh(t)); }, -0.5, 1},
    {"Parabola",
     [] { return Trimmed(Conic<parabola>([](auto& r) { r.focal_dist = 2; }), -0.5, 1.); },
     [](double t) { return InFrame(kTilted, 2 * t * t, 4 * t); }, -0.5, 1},
    {"Replica",
     [] {
       return Made<curve_replica>([](auto& r) {
         r.parent_curve = Curve(Line());
         r.transformation = holding<cartesian_transformation_operator>(Shift(kB - kA));
       });
     },
     OnLine, 1, 2},
};

// The ends are the formula's, and its points lie between them.
void ExpectCurve(const curve_entity& record, const Formula& at, double from, double to) {
  const Dtk_CurvePtr curve = dtk_CurveFromRecord(record);
  ASSERT_TRUE(curve);
  // Measured to the middle and not to the end, because a full turn ends where it starts and would
  // give 0, leaving the tolerances below without a scale.
  const double size = (at((from + to) / 2) - at(from)).Norm();
  EXPECT_THAT(curve->StartPoint(), IsAt(at(from), 1e-7 * size));
  EXPECT_THAT(curve->EndPoint(), IsAt(at(to), 1e-7 * size));
  // A full turn of radius 2 in 400 chords strays from the circle by about 6e-5, well inside the
  // limit used below, 3e-4 times a size of 4, or 1.2e-3.
  constexpr int kChords = 400;
  std::vector<Dtk_pnt> corners;
  for (int i = 0; i <= kChords; ++i)
    corners.push_back(*curve->EvaluatePoint(
        std::lerp(curve->GetParamMin(), curve->GetParamMax(), 1. * i / kChords)));
  // The curve's parameter may run at another pace than the formula's, so each expected point is
  // held against the whole chain. The direction of travel shows only in the two end checks above.
  for (int k = 1; k < 20; ++k) {
    const Dtk_pnt expected = at(std::lerp(from, to, k / 20.));
    double nearest = size;
    for (int i = 0; i < kChords; ++i) {
      const Dtk_dir chord = corners[i + 1] - corners[i];
      const double part =
          std::clamp(chord.DotProduct(expected - corners[i]) / chord.SquareNorm(), 0., 1.);
      nearest = std::min(nearest, (corners[i] + part * chord - expected).Norm());
    }
    ASSERT_LT(nearest, 3e-4 * size) << k;
  }
}

class OneCurve : public testing::TestWithParam<Known> {
  const Session m_session;
};

TEST_P(OneCurve, ArrivesInTheModelEitherWayRound) {
  const auto& [name, make, at, from, to] = GetParam();
  const auto curve = Curve(make());
  ExpectCurve(*curve, at, from, to);
  reverse_curve(*curve);
  ExpectCurve(*curve, at, to, from);
}

TEST_P(OneCurve, MovesAsItsPointsDo) {
  const Dtk_dir x(0, 0.6, 0.8), y(0, -0.8, 0.6), z(1, 0, 0);
  const Dtk_pnt origin{5, 6, 7};
  const std::pair<Dtk_transfo, transform_mode> moves[] = {
      {{x, y, z, origin}, {}},
      {{{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}}, {}},
      {{x, y, z, origin, -2}, {}},
      {{25.4 * x, 25.4 * y, 25.4 * z, origin}, {}},
      {{x, y, z, origin}, transform_mode::inverse_then_scaled},
  };
  for (auto [transfo, mode] : moves) {
    const auto curve = Curve(GetParam().make());
    ASSERT_EQ(transform_entity_by_transfo(transfo, 120, curve.get(), mode), 0);
    // In the inverse mode the record has been moved by the inverse, so the expected points need it
    // too. This has to follow the call, which takes the transformation as listed.
    if (mode != transform_mode::forward) transfo.Invert();
    ExpectCurve(
        *curve, [&](double t) { return transfo.TransformPoint(GetParam().at(t)); }, GetParam().from,
        GetParam().to);
  }
}

INSTANTIATE_TEST_SUITE_P(Shapes, OneCurve, testing::ValuesIn(kCurves),
                         testing::PrintToStringParamName());

// Three arcs hold one circle and cover 0 to 1, 1 to 2 and 2 to 3. Reversal must turn the arcs and
// their order but leave the circle alone: segment 0 then runs from 3 to 2, while the circle itself
// still goes from 0 to 2 pi.
TEST(CurveReversal, LeavesASharedBasisToItsOtherHolders) {
  const auto round = Circle();
  auto chain = new_composite_curve_with_segments(3);
  for (int i = 0; i < 3; ++i)
    chain->segments[i]->parent_curve = Curve(Trimmed(round, 1. * i, i + 1.));
  reverse_composite_curve(*chain, true);
  for (int i = 0; i < 3; ++i)
    ExpectCurve(*chain->segments[i]->parent_curve, OnCircle, 3 - i, 2 - i);
  ExpectCurve(*Curve(round), OnCircle, 0, 2 * kPi);
}

TEST(Arcs, AreMeasuredOnTheirOwnSide) {
  // With radius 2, going forwards from 5.5 to 0.5 sweeps 2 pi - 5 radians, a length of 4 pi - 10.
  // Going backwards sweeps 5 radians, a length of 10.
  EXPECT_NEAR(curve_entity_length(*Curve(Trimmed(Circle(), 5.5, 0.5)), 200), 4 * kPi - 10, 1e-3);
  EXPECT_NEAR(curve_entity_length(*Curve(Trimmed(Circle(), 5.5, OnCircle(0.5), false)), 200), 10,
              1e-3);
}

TEST(OffsetCurves, OfStraightOnesBecomePolylines) {
  const Session session;
  // The side is the tangent crossed with ref_direction: (1, 0, 0) gives (0, -1, 0) on the first
  // leg and (0, 1, 0) gives (1, 0, 0) on the last, hence the two ends expected below.
  const auto offset = Made<offset_curve_3d>([](auto& r) {
    r.basis_curve = Curve(Polyline({{}, {10, 0, 0}, {10, 10, 0}}));
    r.distance = 1;
    r.ref_direction = {0, 0, 1};
  });
  const auto chain = sample_curve_to_polyline_tol(*Curve(offset), {0, 2}, 0.01, kByChordDeviation);
  ASSERT_TRUE(chain);
  EXPECT_THAT(chain->points.front(), IsAt(Dtk_pnt{0, -1, 0}, 1e-3));
  EXPECT_THAT(chain->points.back(), IsAt(Dtk_pnt{11, 10, 0}, 1e-3));
}

TEST(CurveReversal, TurnsBothFormsOfACurveOnASurface) {
  const auto segment = build_pcurve(QuarterCircle());
  const auto both = Made<seam_curve>([&](auto& r) {
    r.curve_3d = Curve(Line());
    r.associated_geometry.emplace_back(holding<pcurve_or_surface>(segment->parent_curve->share()));
  });
  reverse_curve(*Curve(both));
  EXPECT_THAT(curve_start_point(*Curve(both)).value, IsAt(kB));
  EXPECT_THAT(curve_start_point(*segment->parent_curve).value, IsAt({0, 1, 0}));
}

TEST(OffsetCurves, KeepToTheirSide) {
  const auto offset = Made<offset_curve_3d>([](auto& r) {
    r.basis_curve = Curve(Line());
    r.distance = 2;
    r.ref_direction = {0, 0, 1};
  });
  // Works an offset end out from the record's present members, so each call shows what the last
  // change did. The basis must be a line. The first start is (-0.6, 0.8, 3).
  const auto at = [&](bool isEnd) {
    const line& basis = *offset->basis_curve->as<line>();
    return (isEnd ? line_end_point(basis) : basis.start_point) +
           offset->distance *
               basis.dir.orientation.CrossProduct(offset->ref_direction).GetNormalized();
  };
  const Dtk_pnt start = at(false);
  // Reversal turns the line's direction and with it the cross product, so another sign in the
  // record has to change as well, or the curve would jump to the other side.
  reverse_curve(*Curve(offset));
  EXPECT_THAT(at(true), IsAt(start));
  scale_entity(-3, 120, Curve(offset).get());
  EXPECT_THAT(at(true), IsAt(-3 * Dtk_dir(start)));

  // In the plane a positive distance lies to the left, so this offset starts at (0, 2, 0). The
  // move carries y into z and out of the plane, which the record can express only as an
  // offset_curve_3d; copying that into offset lets the lambda above read it.
  const auto toTheLeft = Curve(Made<offset_curve_2d>([](auto& r) {
    r.basis_curve = Curve(new_line_from_points({}, {1, 0, 0}));
    r.distance = 2;
  }));
  transform_curve(transfo_to_operator({{1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {}}), *toTheLeft);
  ASSERT_TRUE(toTheLeft->as<offset_curve_3d>());
  *offset = *toTheLeft->as<offset_curve_3d>();
  EXPECT_THAT(at(false), IsAt({0, 0, 2}));
}

}  // namespace
}  // namespace records::handmade
