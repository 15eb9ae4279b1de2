/*
 * Projects NURBS curves onto a plane: straight down, along a fixed direction, or along a way that
 * is tilted about the curve's own tangent. The first two are parallel projections, so moving the
 * poles is enough once an offset that wouldn't survive has been approximated. The tilted way
 * changes from point to point; there a walk samples the clamped curve, carries each sample with
 * its tangent, and a new curve is interpolated through them. The walk must have run with success
 * before its samples, end tangents or deviation are used.
 */
#include "cdtk/nurbs/PlaneProjection.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/curves/CurveSampling.h"
#include "cdtk/nurbs/fit/ThroughPoints.h"

namespace {

using namespace cdtk;
using Ptr = CDtk3d_CNurbs::Ptr;

// Samples of a clamped curve, carried onto the plane: as far apart as the curve allows, and one in
// each span that the walk would step over.
class TiltedWalk {
 public:
  TiltedWalk(const CDtk3d_CNurbs& curve, const Dtk_Plane& plane, double angle, double tolerance)
      : m_curve(curve), m_plane(plane), m_angle(angle), m_tolerance(tolerance) {}

  // False when a point can't be carried, or no step keeps the tolerance.
  bool Run() {
    constexpr double kFirstStep = 0.05;  // of a pole's share in the range
    // A range of length 10 with 10 poles starts with a step of 0.05; Advance then adapts it.
    m_step = kFirstStep * m_curve.Range().Length() / m_curve.PoleCount();
    double t = m_curve.Start();
    if (!Add(t)) return false;
    while (t < m_curve.End()) {
      const std::optional<double> next = Advance(t);
      // The samples of the skipped spans go in before the one at *next, which keeps the parameters
      // in rising order.
      if (!next || !AddSkippedSpans(t, *next) || !Add(*next)) return false;
      t = *next;
    }
    return true;
  }

  const CDtk3d_Samples& Samples() const { return m_samples; }
  CDtk_EndTangents<Dtk_dir> EndTangents() const { return {m_firstTangent, m_lastTangent}; }

  // Of a curve through the samples, half way between them.
  double Deviation(const CDtk3d_CNurbs& image) const {
    // The distance is measured to the nearest point of the image, so a mere shift in parameter
    // doesn't count. Middles that can't be carried are left out.
    double largest = 0;
    for (size_t i = 1; i < m_samples.params.size(); ++i) {
      const auto between = Carried((m_samples.params[i - 1] + m_samples.params[i]) / 2);
      if (!between) continue;
      const CDtk3d_Foot foot = image.ProjectPoint(between->point, std::nullopt, kTolerance);
      largest = std::max(largest, Distance(foot.P, between->point));
    }
    return largest;
  }

 private:
  std::optional<Dtk_Axis> Carried(double t) const {
    return CDtkTools_ProjectPointTilted(
        {m_curve.PointAt(t), m_curve.DerivativeAt(t)}, m_plane.normal,
        -m_plane.normal.DotProduct(Dtk_dir(m_plane.point)), m_angle);
  }

  bool Add(double t) {
    const std::optional<Dtk_Axis> carried = Carried(t);
    if (!carried) return false;
    // Set before the test for a repeated point: even when the last sample is dropped, the end
    // tangent belongs to the last parameter.
    m_lastTangent = carried->direction;
    if (m_samples.points.empty()) {
      m_firstTangent = carried->direction;
    } else if (Distance(m_samples.points.back(), carried->point) <= kTolerance) {
      return true;
    }
    m_samples.points.push_back(carried->point);
    m_samples.params.push_back(t);
    return true;
  }

  bool AddSkippedSpans(double from, double to) {
    const std::span<const double> knots = m_curve.GetKnots();
    // Visits the spans that lie wholly within the step. The step was judged at few places, so a
    // short span inside it could otherwise go without a sample.
    for (auto knot = std::ranges::lower_bound(knots, from);
         m_curve.PoleCount() > 2 && knot + 1 != knots.end() && knot[1] <= to; ++knot) {
      const double middle = (knot[0] + knot[1]) / 2;
      if (from < middle && middle < to - kTolerance && !Add(middle)) return false;
    }
    return true;
  }

  double Trial(double from, double steps) const {
    const double t = from + steps * m_step;
    // A step that would stop just short of the end goes to the end, so no sliver is left over.
    return t < m_curve.End() - kTolerance ? t : m_curve.End();
  }

  bool IsGood(double from, double to) const {
    const Dtk_pnt start = m_curve.PointAt(from);
    // The cross product with a unit vector is the distance of the step's end from the line through
    // its start and its middle. This is measured on the curve itself, not on its image.
    const Dtk_dir ahead = (m_curve.PointAt((from + to) / 2) - start).GetNormalized();
    return to > from && CrossNorm(ahead, m_curve.PointAt(to) - start) < m_tolerance;
  }

  std::optional<double> Advance(double from) {
    constexpr int kMostShrinkings = 60;
    constexpr double kShrinking = 0.75;
    // Shrinks the step until one step is good. Sixty shrinkings leave about 3e-8 of it; after that
    // the walk gives up.
    for (int i = 0; !IsGood(from, Trial(from, 1)); ++i, m_step *= kShrinking) {
      if (i == kMostShrinkings) return std::nullopt;
    }
    double steps = 1;
    while (Trial(from, steps) < m_curve.End() && IsGood(from, Trial(from, steps + 1))) ++steps;
    const double reached = Trial(from, steps);
    // The next call starts with the length that worked here: 4 good steps of 0.05 make a step of
    // 0.2. When one more step would touch the end, it starts with all that is left instead.
    m_step = Trial(from, steps + 1) < m_curve.End() ? steps * m_step : m_curve.End() - reached;
    return reached;
  }

  const CDtk3d_CNurbs& m_curve;
  Dtk_Plane m_plane;
  double m_angle, m_tolerance;
  double m_step = 0;
  CDtk3d_Samples m_samples;
  Dtk_dir m_firstTangent, m_lastTangent;
};

// The image may be a point, or closed where the curve is open.
Ptr Settled(Ptr image) {
  if (image->IsDegenerate()) return nullptr;
  if (!image->IsClosed()) image->CloseEnds(kTolerance);
  return image;
}

// With places half way between each end and its neighbour.
CDtk3d_Samples WithTangentPlaces(CDtk3d_Samples samples) {
  const auto addPlaces = [](auto& values) {
    // Needs three values or more, or the second insertion would measure from the place just added.
    // Parameters 0, 2, 6 become 0, 1, 2, 4, 6.
    const size_t last = values.size() - 1;
    values.insert(values.end() - 1, values[last] + 0.5 * (values[last - 1] - values[last]));
    values.insert(values.begin() + 1, values[0] + 0.5 * (values[1] - values[0]));
  };
  addPlaces(samples.points);
  addPlaces(samples.params);
  return samples;
}

}  // namespace

std::optional<Dtk_Axis> CDtkTools_ProjectPointTilted(const Dtk_Axis& tangent, const Dtk_dir& normal,
                                                     double constant, double angle) {
  const Dtk_dir direction = tangent.direction.GetNormalized();
  Dtk_dir way = normal;
  // The double cross product is the tangent's part in the plane, the axis of the tilt. A tangent
  // along the normal has no such part, so the way then stays upright.
  if (std::abs(angle) > kTolerance && CrossNorm(direction, normal) > kTolerance)
    way = normal.Rotate(normal.CrossProduct(direction.CrossProduct(normal)), angle);
  // A way that runs within the plane never meets it. Written as a negation, the test refuses NaN,
  // too.
  if (!(std::abs(normal.DotProduct(way)) >= kTolerance)) return std::nullopt;
  Dtk_dir wall = way.CrossProduct(direction);
  // The wall is spanned by the way and the tangent; the cross product of its normal with the
  // plane's gives the line in which the two meet.
  return Dtk_Axis{tangent.point.ProjectOnPlaneEquationAlong(normal, constant, way).point,
                  wall.Normalize() > kTolerance ? wall.CrossProduct(normal) : direction};
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_CNurbs::Project(
    const CDtk3d_Axis1& plane, const std::optional<Dtk_dir>& direction) const {
  if (direction && CrossNorm(*direction, plane.direction) > kTolerance)
    return ProjectAlong(plane.AsPlane(), *direction);
  // An offset about the plane's normal looks the same after the projection and can stay. Otherwise
  // it has to become part of the poles first.
  const bool keepsOffset =
      !HasOffset() || CrossNorm(m_offsetDirection, plane.direction) <= kTolerance;
  Ptr image = keepsOffset ? Copy() : ApproximateOffset(kCoarseTolerance);
  if (!image) return nullptr;
  image->MovePoles([&](const Dtk_pnt& pole) { return pole.ProjectOnPlane(plane.AsPlane()).point; });
  return Settled(std::move(image));
}

Ptr CDtk3d_CNurbs::ProjectAlong(const Dtk_Plane& plane, const Dtk_dir& direction) const {
  if (!(std::abs(plane.normal.DotProduct(direction)) >= kTolerance)) return nullptr;
  // A slanting projection stretches distances unevenly, so an offset is approximated here whatever
  // its direction.
  Ptr image = HasOffset() ? ApproximateOffset(kCoarseTolerance) : Copy();
  if (!image) return nullptr;
  image->MovePoles(
      [&](const Dtk_pnt& pole) { return pole.ProjectOnPlaneAlong(plane, direction).point; });
  return Settled(std::move(image));
}

Ptr CDtk3d_CNurbs::ProjectTilted(const Dtk_Plane& plane, double angle, double tolerance) const {
  if (!std::isfinite(angle)) return nullptr;
  // Without a tilt the poles can be projected exactly. An offset in another direction still takes
  // the walk, even at angle zero.
  if (std::abs(angle) < kTolerance &&
      (!HasOffset() || CrossNorm(m_offsetDirection, plane.normal) < kTolerance)) {
    const std::unique_ptr<CDtk3d_Curve> image = Project({plane.point, plane.normal});
    return image ? FromCurve(*image) : nullptr;
  }
  const Ptr clamped = WithShape(ShapeOverRange());
  if (!clamped) return nullptr;
  TiltedWalk walk(*clamped, plane, angle, tolerance);
  if (!walk.Run()) return nullptr;
  // With fewer than three samples there is no inner one for WithTangentPlaces to measure from.
  if (walk.Samples().points.size() < 3) return CDtk_Interpolate(walk.Samples().points, Order());

  const CDtk3d_Samples places = WithTangentPlaces(walk.Samples());
  Ptr image = std::ssize(places.points) > clamped->PoleCount()
                  ? CDtk_InterpolateWithKnots(places.points, Order(),
                                              clamped->BuildKnotsForParameters(places.params),
                                              walk.EndTangents())
                  : nullptr;
  // The curve's own knots may not suit the samples: it then swings out between them.
  const double deviation = image ? walk.Deviation(*image) : kUnbounded;
  if (deviation <= tolerance) return image;
  Ptr second = CDtk_InterpolateAtParams(places, Order(), walk.EndTangents());
  // The result may still miss the tolerance: the better of the two attempts is returned, and null
  // only when neither gave a curve.
  return second && walk.Deviation(*second) < deviation ? std::move(second) : std::move(image);
}
