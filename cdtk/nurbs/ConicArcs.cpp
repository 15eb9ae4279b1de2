/*
 * Builds circle and ellipse arcs as rational B-splines of degree 2, and finds the apex and middle
 * weight of plane arcs given by a chord. The shapes are first made on the unit circle in
 * homogeneous points; OnConic then carries them over to the centre and the two axis vectors, which
 * need not be perpendicular. Whole turns and arcs in pieces have double knots at their joints,
 * while a smooth arc has single ones. The chord functions take the conic to be centred at the
 * origin, with its axes along x and y.
 */
#include "cdtk/nurbs/ConicArcs.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "numeric/PeriodicValue.h"
#include "numeric/RationalArc.h"

namespace {

// An arc of the unit circle, with the points (w*x, w*y, w), laid on the conic.
template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> OnConic(const BSpline& unit, const ConicArc<Pnt>& arc,
                                            bool uniform) {
  CDtk_NurbsData<Pnt> data{.order = 3, .knots = unit.knots, .form = {.uniform = uniform}};
  // The points are divided by their weight before they are mapped, and the weight itself is kept,
  // since an affine map doesn't change it. The middle point of a quarter, (0.707, 0.707, 0.707),
  // becomes centre + u + v.
  for (size_t i = 0; i < unit.points.size(); i += 3) {
    const double weight = unit.points[i + 2];
    data.poles.push_back(
        arc.centre + (arc.u * (unit.points[i] / weight) + arc.v * (unit.points[i + 1] / weight)));
    data.weights.push_back(weight);
  }
  return CDtk_NurbsShape<Pnt>::Make(std::move(data));
}

// In the conic's plane, with u along x: u is (length, 0), and v is (along, across).
struct Slant {
  double length, along, across;
};

// If u is zero or v is parallel to it, there is no ellipse to measure. The slant of a unit circle
// then avoids a division by zero and makes polar angle and parameter the same.
template <class Pnt>
Slant SlantOf(const ConicArc<Pnt>& arc) {
  const double length = arc.u.Norm();
  if (length == 0) return {1, 0, 1};
  const double along = arc.v.DotProduct(arc.u) / length;
  const double across = (arc.v - arc.u * (along / length)).Norm();
  return across > 0 ? Slant{length, along, across} : Slant{1, 0, 1};
}

double AngleOf(double x, double y) { return PositiveAngle(std::atan2(y, x)); }

// The inverse of PolarSweep: it writes the direction at this angle in terms of u and v. With
// length 2, along 0 and across 1, a polar angle of 45 degrees gives atan2(0.707, 0.354), a
// parameter of 63.4 degrees.
double ParameterAtPolarAngle(const Slant& slant, double angle) {
  const double sine = std::sin(angle) / slant.across;
  return AngleOf((std::cos(angle) - sine * slant.along) / slant.length, sine);
}

Dtk_2dpnt MiddleOf(const Chord2d& chord) { return chord.from + (chord.to - chord.from) * 0.5; }

// The point X with X . n = P . n for both ends P, where n is the ellipse's normal there.
struct Tangents {
  Tangents(const Chord2d& chord, double a, double b)
      : first(chord.from.x / (a * a), chord.from.y / (b * b)),
        second(chord.to.x / (a * a), chord.to.y / (b * b)),
        firstLevel(first.DotProduct(Dtk_2ddir(chord.from))),
        secondLevel(second.DotProduct(Dtk_2ddir(chord.to))) {}

  // The cross product of the normals. It is zero when the tangents are parallel, as at a half
  // turn, and Crossing divides by it.
  double Turn() const { return first.x * second.y - first.y * second.x; }
  // Cramer's rule for the two tangent equations. On the unit circle, the ends (1, 0) and (0, 1)
  // have levels 1 and turn 1, so the crossing is (1, 1).
  Dtk_2ddir Crossing() const {
    return {(firstLevel * second.y - secondLevel * first.y) / Turn(),
            (secondLevel * first.x - firstLevel * second.x) / Turn()};
  }

  Dtk_2ddir first, second;
  double firstLevel, secondLevel;
};

// How far the conic's point below the apex is from the chord's middle, and from the apex.
std::pair<double, double> ShoulderDistances(const Dtk_2dpnt& apex, const Chord2d& chord, double a,
                                            double b) {
  const Dtk_2dpnt shoulder = PutOnEllipse(apex, a, b);
  return {(shoulder - MiddleOf(chord)).Norm(), (shoulder - apex).Norm()};
}

}  // namespace

template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> WholeTurn(const ConicArc<Pnt>& arc) {
  BSpline unit = RationalArc(0, cdtk::kTwoPi, 4);
  // The knots are shares of the turn, doubled where quarters meet: 12 knots for 9 poles of order
  // 3.
  unit.knots = {0, 0, 0, 0.25, 0.25, 0.5, 0.5, 0.75, 0.75, 1, 1, 1};
  return OnConic(unit, arc, false);
}

template <class Pnt>
double PolarSweep(const ConicArc<Pnt>& arc) {
  const Slant slant = SlantOf(arc);
  const double sine = std::sin(arc.sweep);
  return AngleOf(slant.length * std::cos(arc.sweep) + slant.along * sine, slant.across * sine);
}

template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> ArcInPieces(const ConicArc<Pnt>& arc, ArcPieces pieces) {
  constexpr double kAngleRounding = 1e-12;
  // Written as a negation so that a sweep that is NaN is refused too.
  if (!(arc.sweep > 0 && arc.sweep < cdtk::kTwoPi)) return std::nullopt;
  const double polar = PolarSweep(arc);
  // The small addition lets a sweep that equals a limit but was rounded down still get the higher
  // number of pieces.
  const double reached = polar + kAngleRounding;
  const int count = reached < pieces.twoFrom ? 1 : reached < pieces.threeFrom ? 2 : 3;

  BSpline unit{.degree = 2, .dimension = 3, .knots = {0, 0, 0}, .points = {1, 0, 1}};
  double start = 0;
  for (int i = 1; i <= count; ++i) {
    const double share = static_cast<double>(i) / count;
    // The pieces are equal in polar angle, not in parameter. The last one ends at the sweep
    // itself, so the way through the polar angle and back can't shift the arc's end.
    const double end = i == count ? arc.sweep : ParameterAtPolarAngle(SlantOf(arc), share * polar);
    const BSpline piece = RationalArc(start, end - start, 1);
    // The first point of each piece is left out, because it is the end of the piece before. Two
    // pieces give 5 poles and the knots 0, 0, 0, 0.5, 0.5, 1, 1, 1.
    unit.points.insert(unit.points.end(), piece.points.begin() + unit.dimension,
                       piece.points.end());
    unit.knots.insert(unit.knots.end(), i == count ? 3 : 2, share);
    start = end;
  }
  return OnConic(unit, arc, count == 1);
}

std::optional<CDtk3d_NurbsShape> SmoothArc(const ConicArc<Dtk_pnt>& arc) {
  constexpr double kWidestSweep = 186 * cdtk::kPi / 180;
  if (!(arc.sweep > 0 && arc.sweep <= kWidestSweep)) return std::nullopt;
  // From a half turn on the middle weight isn't positive; with the two knots all weights are again.
  const double half = arc.sweep / 2;
  BSpline unit{.degree = 2,
               .dimension = 3,
               .knots = {0, 0, 0, 1, 1, 1},
               .points = {1, 0, 1, std::cos(half), std::sin(half), std::cos(half),
                          std::cos(arc.sweep), std::sin(arc.sweep), 1}};
  // Inserted while the points are still homogeneous, since at a half turn the middle point is (0,
  // 1, 0) and can't be divided by its weight. The weights 1, 0, 1 become 1, 2/3, 4/9, 2/3, 1.
  InsertKnot(unit, 1.0 / 3, 1);
  InsertKnot(unit, 2.0 / 3, 1);
  return OnConic(unit, arc, true);
}

// The radius isn't needed, as the levels carry its square: ends (2, 0) and (0, 2) give the apex
// (2, 2). The ends must not lie on one line with the centre.
Dtk_2ddir CDtkTools_ArcApex2d(const Chord2d& chord) { return Tangents(chord, 1, 1).Crossing(); }

Dtk_2ddir CDtkTools_EllipseArcApex2d(const Chord2d& chord, double a, double b) {
  const Tangents tangents(chord, a, b);
  const double size = std::max(a, b);
  // The factor makes the test independent of the ellipse's size. Besides parallel tangents, it
  // catches a chord whose turn is negative, and both get the chord's middle as apex.
  if (tangents.Turn() * size * size < cdtk::kTolerance) return Dtk_2ddir(MiddleOf(chord));
  return tangents.Crossing();
}

double CDtkTools_ArcMiddleWeight2d(const Dtk_2ddir& apex, const Chord2d& chord, double radius) {
  const auto [toChord, toApex] = ShoulderDistances(apex, chord, radius, radius);
  // For a quarter of the unit circle this is 0.293 / 0.414 = 0.707, the cosine of half the sweep.
  return toChord / toApex;
}

double CDtkTools_EllipseArcMiddleWeight2d(const Dtk_2ddir& apex, const Chord2d& chord, double a,
                                          double b) {
  const auto [toChord, toApex] = ShoulderDistances(apex, chord, a, b);
  if (toChord < cdtk::kTolerance || toApex < cdtk::kTolerance) return 1;
  // An apex at the centre makes both distances NaN. They pass the test above but fail this
  // comparison, so the weight is 1 here too.
  return toChord / toApex > cdtk::kTolerance ? toChord / toApex : 1;
}

// Moves the point along its ray from the centre, which is not the way to the nearest point of the
// ellipse. With a = 2 and b = 1, (2, 1) goes to (1.414, 0.707). The centre itself has no such ray.
Dtk_2dpnt PutOnEllipse(const Dtk_2dpnt& point, double a, double b) {
  const double scale = std::hypot(point.x / a, point.y / b);
  return {point.x / scale, point.y / scale};
}

template std::optional<CDtk3d_NurbsShape> WholeTurn(const ConicArc<Dtk_pnt>&);
template std::optional<CDtk2d_NurbsShape> WholeTurn(const ConicArc<Dtk_2dpnt>&);
template std::optional<CDtk3d_NurbsShape> ArcInPieces(const ConicArc<Dtk_pnt>&, ArcPieces);
template std::optional<CDtk2d_NurbsShape> ArcInPieces(const ConicArc<Dtk_2dpnt>&, ArcPieces);
template double PolarSweep(const ConicArc<Dtk_pnt>&);
template double PolarSweep(const ConicArc<Dtk_2dpnt>&);
