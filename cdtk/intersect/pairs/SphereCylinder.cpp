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
      : m_section(section),
        m_cylinder(section.As<CDtk3d_Cylinder>(kMinor)),
        m_sphere(section.As<CDtk3d_Sphere>(kMajor)),
        m_pin(m_cylinder.TotalRadius()),
        m_ball(m_sphere.TotalRadius()),
        m_frame(CDtk3d_Axis3::TowardsPoint(m_sphere.Centre().ProjectOnLine(m_cylinder.Axis()),
                                           m_sphere.Centre(), m_cylinder.Position().Z)),
        m_apart(Distance(m_frame.origin, m_sphere.Centre())),
        m_steps(StepCount(std::max(m_pin, m_ball), kPi / 4)) {
    for (const double sign : {1, -1}) {
      const Dtk_pnt pole = m_sphere.Centre() + sign * m_ball * m_sphere.Position().Z;
      const double distance = Distance(pole, pole.ProjectOnLine(m_cylinder.Axis()));
      if (std::abs(distance - m_pin) < kAtPole) m_polesOnWall.push_back(pole);
    }
  }

  Status Intersect() {
    if (m_apart > m_ball + m_pin - kTolerance || m_apart < m_pin - m_ball + kTolerance)
      return kNone;
    // The cosine of the angle up to which generators meet the sphere.
    const double limit =
        (m_pin * m_pin + m_apart * m_apart - m_ball * m_ball) / (2 * m_pin * m_apart);
    if (IsZero(limit + 1)) {
      AddTouchingLoops();
    } else if (limit < -1) {
      for (const double sign : {1, -1})
        AddLoop(m_section.SeedsAt(Arc(kPi, sign, /*endsMeet=*/false)), Result::kClosed);
    } else {
      const double widest = std::acos(std::min(limit, 1.0));
      std::vector<Dtk_pnt> points = Arc(widest, 1, /*endsMeet=*/true);
      const std::vector<Dtk_pnt> lower = Arc(widest, -1, /*endsMeet=*/true);
      points.insert(points.end(), lower.begin() + 1, lower.end());
      AddLoop(m_section.SeedsAt(points), Result::kClosed);
    }
    return m_section.Outcome();
  }

 private:
  // Millimetres: a loop that passes a pole more closely goes through it.
  static constexpr double kAtPole = 0.001;

  // Above the centre or below it, by the sign; level with it for 0.
  Dtk_pnt PointAt(double angle, double sign) const {
    const double x = m_pin * std::cos(angle), y = m_pin * std::sin(angle);
    return m_frame.FromLocal({x, y, sign * Leg(m_ball, std::hypot(x - m_apart, y))});
  }

  // Next to a pole the sphere's pcurve turns much faster than the curve, so a step is halved there.
  void AppendInnerPoints(std::vector<Dtk_pnt>& points, const Dtk_Range& step, double sign,
                         int halvings) const {
    constexpr double kWidestTurn = 0.25;
    const auto longitude = [&](double angle) {
      return m_sphere.ParamOfPoint(PointAt(angle, sign)).y;
    };
    if (halvings == 0 ||
        std::abs(std::remainder(longitude(step.end) - longitude(step.start), kTwoPi)) < kWidestTurn)
      return;
    const double middle = step.Middle();
    AppendInnerPoints(points, {step.start, middle}, sign, halvings - 1);
    points.push_back(PointAt(middle, sign));
    AppendInnerPoints(points, {middle, step.end}, sign, halvings - 1);
  }

  // Above the centre with rising angles, or below it with falling ones. With endsMeet both start
  // and end level with the centre.
  std::vector<Dtk_pnt> Arc(double widest, double sign, bool endsMeet) const {
    // More points would disturb a loop that is cut at a pole.
    const int halvings = m_polesOnWall.empty() ? 16 : 6;
    const double step = sign * widest / m_steps;
    std::vector<Dtk_pnt> points;
    for (int i = -m_steps; i <= m_steps; ++i) {
      points.push_back(PointAt(i * step, endsMeet && std::abs(i) == m_steps ? 0 : sign));
      if (i < m_steps) AppendInnerPoints(points, {i * step, (i + 1) * step}, sign, halvings);
    }
    return points;
  }

  // Through the double point, each loop runs on into the other.
  void AddTouchingLoops() {
    const double next = kPi - kPi / m_steps;
    for (const double sign : {1, -1}) {
      Seeds seeds = m_section.SeedsAt(Arc(kPi, sign, /*endsMeet=*/true));
      SetEndTangents(seeds, PointAt(-next, 1) - PointAt(next, -1),
                     PointAt(next, 1) - PointAt(-next, -1));
      AddLoop(seeds, Result::kBetweenDoublePoints);
    }
  }

  // Where the cylinder's pcurve passes poles of the sphere, between its ends.
  std::vector<double> PolesOn(const CDtk2d_Curve& polygon) const {
    constexpr double kThroughPole = 0.01;
    std::vector<double> params;
    for (const Dtk_pnt& pole : m_polesOnWall) {
      const Dtk_2dpnt uv = m_section.Unwrapped(kMinor, m_section.ParamOf(kMinor, pole),
                                               polygon.ComputeBoundingBox().Center());
      const CDtk2d_Foot foot = polygon.ProjectPoint(uv, std::nullopt);
      const bool isAtEnd = Distance(m_cylinder.PointAt(polygon.StartPoint()), pole) < kAtPole;
      if (foot.found && Distance(foot.P, uv) < kThroughPole && !isAtEnd &&
          foot.t > polygon.Start() + kTolerance && foot.t < polygon.End() - kTolerance)
        params.push_back(foot.t);
    }
    std::ranges::sort(params);
    return params;
  }

  bool IsAtPole(const Dtk_pnt& point) const {
    return std::ranges::any_of(
        m_polesOnWall, [&](const Dtk_pnt& pole) { return Distance(point, pole) < kAtPole; });
  }

  // At a pole only the way into the loop tells the longitude.
  void SetEndLongitudes(Seeds& seeds) const {
    const auto set = [&](CDtkIntSf_Point& end, const Dtk_dir& inwards,
                         const CDtkIntSf_Point& next) {
      Dtk_2dpnt& uv = end.uv[kMajor];
      if (!IsAtPole(end.point)) return;
      uv.y = m_section.ParamOf(kMajor, end.point + inwards).y;
      uv = m_section.Unwrapped(kMajor, uv, next.uv[kMajor]);
    };
    set(seeds.front(), seeds.front().tangent, seeds[1]);
    set(seeds.back(), -seeds.back().tangent, seeds[seeds.size() - 2]);
  }

  // At a pole the longitude jumps, so the loop is cut there.
  void AddLoop(Seeds seeds, uint32_t flags) {
    SetEndLongitudes(seeds);
    const auto polygon = PolygonThrough(seeds, kMinor);
    std::vector<double> cuts = polygon ? PolesOn(*polygon) : std::vector<double>();
    const auto cubic = cuts.empty() ? nullptr : CubicThrough(seeds);
    if (!cubic) {
      m_section.AddOriented(m_section.Traced(seeds, flags));
      return;
    }
    cuts.insert(cuts.begin(), polygon->Start());
    cuts.push_back(polygon->End());
    for (size_t k = 1; k < cuts.size(); ++k) {
      Result piece = m_section.Retraced(RoughPiece(*cubic, *polygon, {cuts[k - 1], cuts[k]}));
      if (!piece.IsComplete()) continue;
      bool startsLoop = k == 1, endsLoop = k + 1 == cuts.size();
      if (m_section.RunsBackwards(*piece.curve)) {
        piece.Reverse();
        std::swap(startsLoop, endsLoop);
      }
      const bool touches = flags == Result::kBetweenDoublePoints;
      piece.flags = (touches && startsLoop ? Result::kStartsAtDoublePoint : Result::kStartsAtCut) |
                    (touches && endsLoop ? Result::kEndsAtDoublePoint : Result::kEndsAtCut);
      m_section.AddResult(std::move(piece));
    }
  }

  Result RoughPiece(const CDtk3d_Curve& cubic, const CDtk2d_Curve& polygon,
                    const Dtk_Range& range) const {
    Result piece{cubic.Clone(), {polygon.Clone(), nullptr}};
    piece.curve->SetLimits(m_cylinder.PointAt(polygon.PointAt(range.start)),
                           m_cylinder.PointAt(polygon.PointAt(range.end)));
    piece.pcurves[kMinor]->SetRange(range.start, range.end);
    piece.pcurves[kMajor] = m_sphere.ProjectCurve(*piece.curve, m_section.Tolerance(), kTolerance);
    return piece;
  }

  Section& m_section;
  const CDtk3d_Cylinder& m_cylinder;
  const CDtk3d_Sphere& m_sphere;
  const double m_pin, m_ball;  // the radii
  const CDtk3d_Axis3 m_frame;  // on the cylinder's axis, with X towards the sphere's centre
  const double m_apart;
  const int m_steps;
  std::vector<Dtk_pnt> m_polesOnWall;  // of the cylinder
};

}  // namespace

Status IntersectSphereCylinder(Section& section) {
  if (IsOnAxis(section.As<CDtk3d_Sphere>(kMajor).Centre(),
               section.As<CDtk3d_Cylinder>(kMinor).Axis()))
    return IntersectProfiles(section);
  return SphereBesideAxis(section).Intersect();
}

}  // namespace cdtk::section
