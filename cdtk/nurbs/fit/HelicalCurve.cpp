// Helices and spirals: quarter circles whose poles are widened, turned and lifted.
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/nurbs/fit/BezierChain.h"
#include "cdtk/nurbs/fit/SweptCurves.h"

namespace {

using namespace cdtk;

constexpr int kOrder = 6, kDegree = kOrder - 1;
constexpr double kQuarterTurn = kPi / 2;
constexpr double kMostTurns = 1e5;

// Everything here lies in the helix's own frame: it starts on the x axis and turns towards y. z
// runs along the axis.
using Piece = std::array<Dtk_pnt, kOrder>;

// The radius is the one at angle 0. Radius 5 with a growth of 4 in each turn has growth 4 / kTwoPi
// here, so RadiusAt a quarter turn gives 6.
struct Spiral {
  double radius;
  double rise, growth;  // in each radian

  double RadiusAt(double angle) const { return radius + angle * growth; }
  Dtk_pnt PointAt(double angle) const {
    return {RadiusAt(angle) * std::cos(angle), RadiusAt(angle) * std::sin(angle), angle * rise};
  }
};

CDtk3d_CNurbs::Ptr QuarterCircle(double radius) {
  CDtk3d_Circle circle(radius, Dtk_pnt{}, Dtk_dir(1, 0, 0), Dtk_dir(0, 1, 0));
  circle.SetRange(0, kQuarterTurn);
  CDtk3d_CNurbs quarter;
  return quarter.SetFromCircleBySegments(circle) ? quarter.RaiseOrder(kOrder) : nullptr;
}

// Each pole moves along its ray: the outer ones onto the spiral, their neighbours onto its
// tangents, and the inner two evenly between these.
Piece Widened(Piece piece, const Spiral& spiral, double startAngle) {
  const double first = spiral.RadiusAt(startAngle),
               last = spiral.RadiusAt(startAngle + kQuarterTurn);
  const auto ray = [&](size_t j) { return Dtk_dir(piece[j]).GetNormalized(); };
  // The distance along the ray of pole j to the upright plane that holds the tangent at the end;
  // it is negative where the pole has to move inwards.
  const auto wayTo = [&](size_t j, const Dtk_pnt& end, const Dtk_dir& tangent) {
    const Dtk_Plane wall{end, Dtk_dir(0, 0, 1).CrossProduct(tangent.GetNormalized())};
    return (Dtk_pnt{}.ProjectOnPlaneAlong(wall, ray(j)).point - piece[j]).DotProduct(ray(j));
  };
  piece.front() = {first, 0, 0};
  piece.back() = {0, last, 0};
  const double second = wayTo(1, piece.front(), {spiral.growth, first, 0});
  const double fifth = wayTo(4, piece.back(), {-last, spiral.growth, 0});
  // Both distances were taken before any inner pole moved. With 3 and 6 the four inner poles go
  // out by 3, 4, 5 and 6.
  for (size_t j = 1; j < kDegree; ++j)
    piece[j] += std::lerp(second, fifth, static_cast<double>(j - 1) / 3) * ray(j);
  return piece;
}

// The two neighbours of each joint go onto one line through it.
void SmoothJoints(std::vector<Dtk_pnt>& poles) {
  // The joints are poles 5, 10 and so on, and the last pole is none: three quarters with 16 poles
  // have joints at 5 and 10.
  for (size_t j = kDegree; j + 1 < poles.size(); j += kDegree) {
    const Dtk_Axis tangent{poles[j], (poles[j + 1] - poles[j - 1]).GetNormalized()};
    for (const size_t i : {j - 1, j + 1}) poles[i] = poles[i].ProjectOnLine(tangent);
  }
}

CDtk_NurbsData<Dtk_pnt> WholeQuarters(const CDtk3d_CNurbs& quarter, const Spiral& spiral,
                                      int count) {
  const bool grows = std::abs(spiral.growth) > kTolerance;
  Piece circle;
  std::ranges::copy(quarter.Shape().Poles(), circle.begin());
  CDtk_NurbsData<Dtk_pnt> data{.order = kOrder, .form = {.uniform = count == 1}};
  std::vector<double> breaks{0};
  for (int i = 0; i < count; ++i) {
    const double startAngle = i * kQuarterTurn;
    const Piece piece = grows ? Widened(circle, spiral, startAngle) : circle;
    // Each quarter gives five poles, as its sixth is the first of the next one; the very last is
    // added after the loop.
    for (size_t j = 0; j < kDegree; ++j) {
      Dtk_pnt& pole = data.poles.emplace_back(Dtk_dir(piece[j]).Rotate({0, 0, 1}, startAngle));
      pole.z = (startAngle + std::atan2(circle[j].y, circle[j].x)) * spiral.rise;
      data.weights.push_back(quarter.Shape().Weights()[j]);
    }
    breaks.push_back((i + 1) * quarter.End());
  }
  data.poles.push_back(spiral.PointAt(count * kQuarterTurn));
  data.weights.push_back(data.weights.front());
  data.knots = CDtk_MakeKnotsFromBreaks(kDegree, 0, breaks);
  // Seen along the axis, the neighbours of a joint are already in line with it. Growth makes their
  // distances from it unequal while their steps in height stay equal, so only growth and rise
  // together bend the line.
  if (grows && std::abs(spiral.rise) > kTolerance) SmoothJoints(data.poles);
  return data;
}

}  // namespace

CDtk3d_CNurbs::Ptr CDtk_HelicalCurve(const CDtk_Helix& helix) {
  constexpr int kSamplesInQuarter = 16;
  const bool isCircle = std::abs(helix.rise) < kTolerance && std::abs(helix.growth) < kTolerance;
  double angle = std::abs(helix.angle);
  if (isCircle && angle > kTwoPi - kTolerance) angle = kTwoPi;
  const Dtk_pnt centre = helix.start.ProjectOnLine(helix.axis);
  Dtk_dir x = helix.start - centre;
  // Normalize gives the distance from the axis as the radius and leaves x a unit vector. Rise and
  // growth come in for a whole turn.
  const Spiral spiral{x.Normalize(), helix.rise / kTwoPi, helix.growth / kTwoPi};
  // The negated form refuses a NaN too, and the limit on the turns keeps the count of quarters at
  // 400000 or less.
  if (!(kTolerance < angle && angle <= kMostTurns * kTwoPi && spiral.radius >= kTolerance))
    return nullptr;
  const CDtk3d_CNurbs::Ptr quarter = QuarterCircle(spiral.radius);
  if (!quarter || quarter->PoleCount() != kOrder) return nullptr;

  // A negative angle turns y round, so the curve still runs from x towards y and the code below
  // needs only the positive angle. The rise keeps to the direction of the axis.
  const Dtk_dir y = std::copysign(1, helix.angle) * helix.axis.direction.CrossProduct(x);
  const auto inSpace = [&](const Dtk_pnt& p) {
    return centre + p.x * x + p.y * y + p.z * helix.axis.direction;
  };
  // The tolerance keeps half a turn at two quarters when rounding puts it slightly above; 200
  // degrees need three.
  const int count = static_cast<int>(std::ceil((angle - kTolerance) / kQuarterTurn));
  CDtk_NurbsData<Dtk_pnt> data = WholeQuarters(*quarter, spiral, count);
  std::ranges::transform(data.poles, data.poles.begin(), inSpace);
  CDtk3d_CNurbs::Ptr curve = CDtk3d_CNurbs::Make(std::move(data));
  if (!curve) return nullptr;

  const double lastAngle = std::min(angle - (count - 1) * kQuarterTurn, kQuarterTurn);
  // The parameter of a rational quarter is not proportional to its angle, so it is looked up on
  // the circle: for 200 degrees, the point at 20 degrees tells where the third quarter ends.
  const double lastParam = quarter->ParamOfPoint(Spiral{spiral.radius, 0, 0}.PointAt(lastAngle));
  curve->SetSampleCount(kSamplesInQuarter * count);
  curve->SetRange(0, (count - 1) * quarter->End() + lastParam);
  curve->SetPole(inSpace(spiral.PointAt(angle)), curve->PoleCount() - 1);
  return curve;
}
