// The lines and conics of the table of curves.
#pragma once

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CDtk3d_OpenConics.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_OpenConics.h"
#include "tests/cdtk/CurveTable.h"

namespace conic_rows {

// Turns one list of bounded lines and conics into test rows, in the plane and again in z = 0. A
// case gives sizes, range, offset and handedness; `Make` builds the curve from it, while
// `EquationOf` works out an implicit equation in the same frame without asking the curve. Both row
// functions set the offset after `Make` has set the range, then hand the curve on as const.
enum Shape { kLine, kCircle, kEllipse, kHyperbola, kParabola };

struct Case {
  const char* name;
  Shape shape;
  double a, b;  // along X and Y; a parabola's focal length
  // Not ascending in every row: {5, 2} on an ellipse and {5, -8} on a parabola. `ExpectImage` asks
  // for Start() < End(), so `SetRange` has to bring such a pair into order.
  Dtk_Range range;
  double offset = 0;
  bool leftHanded = false;
};

inline constexpr double kDegree = cdtk::kPi / 180, kTurn = cdtk::kTwoPi;
inline const Case kCases[] = {
    {"Segment", kLine, 0, 0, {5, 12}},
    {"OffsetSegment", kLine, 0, 0, {-3, 4}, 0.5},
    {"Arc1", kCircle, 10, 10, {0, kDegree}},
    {"Arc150OverSeam", kCircle, 10, 10, {5, 5 + 150 * kDegree}},
    {"Arc200Clockwise", kCircle, 10, 10, {1, 1 + 200 * kDegree}, 0, true},
    {"Arc359", kCircle, 10, 10, {-0.5, 359 * kDegree - 0.5}},
    {"Circle", kCircle, 10, 10, {0, kTurn}},
    {"CircleFrom5", kCircle, 10, 10, {5, 5 + kTurn}, -1},
    {"OffsetArcClockwise", kCircle, 10, 10, {2, 4}, 1, true},
    {"NegativeArc", kCircle, -10, -10, {1, 5}, 1},
    {"NegativeCircle", kCircle, -10, -10, {1, 1 + kTurn}},
    {"Ellipse", kEllipse, 10, 5, {0, kTurn}},
    {"EllipseFrom5", kEllipse, 10, 5, {5, 5 + kTurn}, 0, true},
    {"TallEllipseOverSeam", kEllipse, 5, 10, {5, 2}},
    {"EllipseBeyondTurn", kEllipse, 10, 5, {7, 8}},
    {"NegativeEllipse", kEllipse, -10, -5, {1, 4}},
    {"OffsetEllipse", kEllipse, 10, 5, {1, 5}, 0.5},
    {"OffsetEllipseClockwise", kEllipse, 10, 5, {0, kTurn}, 0.5, true},
    {"Hyperbola", kHyperbola, 4, 3, {-1, 1.5}},
    {"NegativeHyperbola", kHyperbola, -4, -3, {0.5, 2}, 0, true},
    {"OffsetHyperbola", kHyperbola, 4, 3, {-1, 1.5}, -0.4},
    {"Parabola", kParabola, 2, 0, {-5, 9}},
    {"OffsetParabolaClockwise", kParabola, 2, 0, {5, -8}, 0.4, true},
};

inline const Dtk_2dpnt kOrigin{3, -4};
inline const Dtk_2ddir kX(0.6, 0.8);
// Negating the normal turns the frame over, so the same parameters run the other way round.
inline Dtk_2ddir YOf(const Case& c) { return c.leftHanded ? -kX.Normal() : kX.Normal(); }

// Zero on the curve; none for the curves beside a conic, which have no simple one.
inline std::function<double(Dtk_2dpnt)> EquationOf(const Case& c) {
  // The parallel of a line or a circle is again one, so those keep an equation. An empty function
  // makes `ExpectPointsAndDerivatives` skip that check.
  if (c.offset != 0 && c.shape > kCircle) return {};
  return [c](Dtk_2dpnt p) {
    // Coordinates in the curve's own frame.
    const double x = (p - kOrigin).DotProduct(kX), y = (p - kOrigin).DotProduct(YOf(c));
    switch (c.shape) {
      case kLine:
        return y - c.offset;
      case kCircle:
        // The offset changes its sign with the frame: radius 10 with offset 1 clockwise gives |10
        // + 1| = 11, and -10 with offset 1 gives |-10 - 1| = 11.
        return std::hypot(x, y) - std::abs(c.a - (c.leftHanded ? -c.offset : c.offset));
      case kEllipse:
        return std::hypot(x / c.a, y / c.b) - 1;
      case kHyperbola:
        // Holds on one branch, the one on the side of `a`: for a = 4 the point (4, 0) gives 0, but
        // (-4, 0) gives -2.
        return x / c.a - std::hypot(1, y / c.b);
      default:
        return 4 * c.a * x - y * y;
    }
  };
}

// One of the five shapes must match, as the pointer is used right after the branches.
template <class Line, class Circle, class Ellipse, class Hyperbola, class Parabola, class Curve>
std::shared_ptr<Curve> Make(const Case& c, const auto& origin, const auto& x, const auto& y) {
  std::shared_ptr<Curve> curve;
  if (c.shape == kLine) curve = std::make_shared<Line>(origin, x);
  if (c.shape == kCircle) curve = std::make_shared<Circle>(c.a, origin, x, y);
  // The size along y goes first, here and for the hyperbola.
  if (c.shape == kEllipse) curve = std::make_shared<Ellipse>(c.b, c.a, origin, x, y);
  if (c.shape == kHyperbola) curve = std::make_shared<Hyperbola>(c.b, c.a, origin, x, y);
  if (c.shape == kParabola) curve = std::make_shared<Parabola>(c.a, origin, x, y);
  curve->SetRange(c.range.start, c.range.end);
  return curve;
}

// An ellipse's form in the plane has the offset in its radii.
inline double FormTolerance(const Case& c) {
  // Radii changed by the offset don't give the parallel curve, so an offset of 0.5 allows a miss
  // of about 0.17. It must be positive for an ellipse, as no distance lies below a negative bound.
  return c.shape == kEllipse && c.offset != 0 ? c.offset / 3 : 1e-7;
}

}  // namespace conic_rows

inline std::vector<CurveRow<CDtk2d_Curve>> ConicRowsInPlane() {
  using namespace conic_rows;
  std::vector<CurveRow<CDtk2d_Curve>> rows;
  for (const Case& c : kCases) {
    const auto curve = Make<CDtk2d_Line, CDtk2d_Circle, CDtk2d_Ellipse, CDtk2d_Hyperbola,
                            CDtk2d_Parabola, CDtk2d_Curve>(c, kOrigin, kX, YOf(c));
    curve->SetOffset(c.offset);
    rows.push_back({c.name, curve, EquationOf(c), 1e-7, FormTolerance(c)});
  }
  return rows;
}

// The same curves in z = 0.
inline std::vector<CurveRow<CDtk3d_Curve>> ConicRowsInSpace() {
  using namespace conic_rows;
  using cdtk::InSpace;
  std::vector<CurveRow<CDtk3d_Curve>> rows;
  for (const Case& c : kCases) {
    const auto curve =
        Make<CDtk3d_Line, CDtk3d_Circle, CDtk3d_Ellipse, CDtk3d_Hyperbola, CDtk3d_Parabola,
             CDtk3d_Curve>(c, InSpace(kOrigin), InSpace(kX), InSpace(YOf(c)));
    // The z axis as reference puts the offset on the same side as in the plane, which the shared
    // equation relies on.
    if (c.offset != 0) curve->SetOffset(c.offset, {0, 0, 1});
    rows.push_back({c.name, curve, {}, 1e-7, FormTolerance(c)});
    // Wrapping an empty function would give one that looks set and throws when called.
    if (const auto equation = EquationOf(c)) {
      rows.back().equation = [=](Dtk_pnt p) { return std::hypot(equation(cdtk::InPlane(p)), p.z); };
    }
  }
  return rows;
}
