// A sphere and a cylinder.
#include <algorithm>

#include "cdtk/intersect/pairs/Routines.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"

namespace cdtk::section {
namespace {

// The loops are sampled round the cylinder, by the angle from the side of the sphere's centre.
class SphereBesideAxis {
 public:
  explicit SphereBesideAxis(Section& section)
      : section_(section),
        cylinder_(section.As<CDtk3d_Cylinder>(kMinor)),
        sphere_(section.As<CDtk3d_Sphere>(kMajor)),
        pin_(cylinder_.TotalRadius()),
        ball_(sphere_.TotalRadius()),
        frame_(CDtk3d_Axis3::TowardsPoint(sphere_.Centre().ProjectOnLine(cylinder_.Axis()),
                                          sphere_.Centre(), cylinder_.Position().Z)),
        apart_(Distance(frame_.origin, sphere_.Centre())),
        steps_(StepCount(std::max(pin_, ball_), kPi / 4)) {}

  Status Intersect() {
    if (apart_ > ball_ + pin_ - kTolerance || apart_ < pin_ - ball_ + kTolerance) return kNone;
    // The cosine of the angle up to which generators meet the sphere.
    const double limit = (pin_ * pin_ + apart_ * apart_ - ball_ * ball_) / (2 * pin_ * apart_);
    if (IsZero(limit + 1)) {
      AddTouchingLoops();
    } else if (limit < -1) {
      for (const double sign : {1, -1})
        AddLoop(section_.SeedsAt(Arc(kPi, sign, /*endsMeet=*/false)), Result::kClosed);
    } else {
      const double widest = std::acos(std::min(limit, 1.0));
      std::vector<Dtk_pnt> points = Arc(widest, 1, /*endsMeet=*/true);
      const std::vector<Dtk_pnt> lower = Arc(widest, -1, /*endsMeet=*/true);
      points.insert(points.end(), lower.begin() + 1, lower.end());
      AddLoop(section_.SeedsAt(points), Result::kClosed);
    }
    return section_.Outcome();
  }

 private:
  // Above the centre or below it, by the sign; level with it for 0.
  Dtk_pnt PointAt(double angle, double sign) const {
    const double x = pin_ * std::cos(angle), y = pin_ * std::sin(angle);
    return frame_.FromLocal({x, y, sign * Leg(ball_, std::hypot(x - apart_, y))});
  }

  // Next to a pole the sphere's pcurve turns much faster than the curve, so a step is halved there.
  void AppendInnerPoints(std::vector<Dtk_pnt>& points, const Dtk_Range& step, double sign,
                         int halvings = 6) const {
    constexpr double kWidestTurn = 0.25;
    const auto longitude = [&](double angle) {
      return sphere_.ParamOfPoint(PointAt(angle, sign)).y;
    };
    if (halvings == 0 ||
        std::abs(std::remainder(longitude(step.end) - longitude(step.start), kTwoPi)) < kWidestTurn)
      return;
    const double middle = (step.start + step.end) / 2;
    AppendInnerPoints(points, {step.start, middle}, sign, halvings - 1);
    points.push_back(PointAt(middle, sign));
    AppendInnerPoints(points, {middle, step.end}, sign, halvings - 1);
  }

  // Above the centre with rising angles, or below it with falling ones. With endsMeet both start
  // and end level with the centre.
  std::vector<Dtk_pnt> Arc(double widest, double sign, bool endsMeet) const {
    const double step = sign * widest / steps_;
    std::vector<Dtk_pnt> points;
    for (int i = -steps_; i <= steps_; ++i) {
      points.push_back(PointAt(i * step, endsMeet && std::abs(i) == steps_ ? 0 : sign));
      if (i < steps_) AppendInnerPoints(points, {i * step, (i + 1) * step}, sign);
    }
    return points;
  }

  // Through the double point, each loop runs on into the other.
  void AddTouchingLoops() {
    const double next = kPi - kPi / steps_;
    for (const double sign : {1, -1}) {
      Seeds seeds = section_.SeedsAt(Arc(kPi, sign, /*endsMeet=*/true));
      SetEndTangents(seeds, PointAt(-next, 1) - PointAt(next, -1),
                     PointAt(next, 1) - PointAt(-next, -1));
      AddLoop(seeds, Result::kBetweenDoublePoints);
    }
  }

  // Where the cylinder's pcurve passes poles of the sphere, between its ends.
  std::vector<double> PolesOn(const CDtk2d_Curve& polygon) const {
    constexpr double kThroughPole = 0.01;
    std::vector<double> params;
    for (const double sign : {1, -1}) {
      const Dtk_pnt pole = sphere_.Centre() + sign * ball_ * sphere_.Position().Z;
      if (!IsZero(Distance(pole, pole.ProjectOnLine(cylinder_.Axis())) - pin_)) continue;
      const Dtk_2dpnt uv = section_.Unwrapped(kMinor, section_.ParamOf(kMinor, pole),
                                              polygon.ComputeBoundingBox().Center());
      const CDtk2d_Foot foot = polygon.ProjectPoint(uv, std::nullopt);
      if (foot.found && Distance(foot.P, uv) < kThroughPole &&
          foot.t > polygon.Start() + kTolerance && foot.t < polygon.End() - kTolerance)
        params.push_back(foot.t);
    }
    std::ranges::sort(params);
    return params;
  }

  // At a pole the longitude jumps, so the loop is cut there.
  void AddLoop(const Seeds& seeds, uint32_t flags) {
    const auto polygon = PolygonThrough(seeds, kMinor);
    std::vector<double> cuts = polygon ? PolesOn(*polygon) : std::vector<double>();
    const auto cubic = cuts.empty() ? nullptr : CubicThrough(seeds);
    if (!cubic) {
      section_.AddOriented(section_.Traced(seeds, flags));
      return;
    }
    cuts.insert(cuts.begin(), polygon->Start());
    cuts.push_back(polygon->End());
    for (size_t k = 1; k < cuts.size(); ++k) {
      Result piece = section_.Retraced(RoughPiece(*cubic, *polygon, {cuts[k - 1], cuts[k]}));
      if (!piece.IsComplete()) continue;
      bool startsLoop = k == 1, endsLoop = k + 1 == cuts.size();
      if (section_.RunsBackwards(*piece.curve)) {
        piece.Reverse();
        std::swap(startsLoop, endsLoop);
      }
      const bool touches = flags == Result::kBetweenDoublePoints;
      piece.flags = (touches && startsLoop ? Result::kStartsAtDoublePoint : Result::kStartsAtCut) |
                    (touches && endsLoop ? Result::kEndsAtDoublePoint : Result::kEndsAtCut);
      section_.AddResult(std::move(piece));
    }
  }

  Result RoughPiece(const CDtk3d_Curve& cubic, const CDtk2d_Curve& polygon,
                    const Dtk_Range& range) const {
    Result piece{cubic.Clone(), {polygon.Clone(), nullptr}};
    piece.curve->SetLimits(cylinder_.PointAt(polygon.PointAt(range.start)),
                           cylinder_.PointAt(polygon.PointAt(range.end)));
    piece.pcurves[kMinor]->SetRange(range.start, range.end);
    piece.pcurves[kMajor] = sphere_.ProjectCurve(*piece.curve, section_.Tolerance(), kTolerance);
    return piece;
  }

  Section& section_;
  const CDtk3d_Cylinder& cylinder_;
  const CDtk3d_Sphere& sphere_;
  const double pin_, ball_;   // the radii
  const CDtk3d_Axis3 frame_;  // on the cylinder's axis, with X towards the sphere's centre
  const double apart_;
  const int steps_;
};

}  // namespace

Status IntersectSphereCylinder(Section& section) {
  if (IsOnAxis(section.As<CDtk3d_Sphere>(kMajor).Centre(),
               section.As<CDtk3d_Cylinder>(kMinor).Axis()))
    return IntersectProfiles(section);
  return SphereBesideAxis(section).Intersect();
}

}  // namespace cdtk::section
