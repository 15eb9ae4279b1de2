#include "sources/util/surfaces/RevolutionToNurbs.h"

#include <algorithm>
#include <cmath>

#include "numeric/KnotVector.h"
#include "sources/util/curves/ConicToNurbs.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_TurnedSurface.h"
#include "sources/util/surfaces/ProfileCurve.h"

namespace {

constexpr int kDegree = 5;

Dtk_pnt FootOnAxis(const Dtk_RevolutionFrame& frame, const Dtk_pnt& point) {
  return point.ProjectOnLine({frame.origin, frame.TurningAxis()});
}

// --- Where the profile is sampled ---

std::vector<double> SpanLengths(const Dtk_NurbsCurve& curve) {
  std::vector<double> lengths;
  for (size_t i = 1; i < curve.GetNumKnots(); ++i)
    lengths.push_back(curve.GetKnotValue(i) - curve.GetKnotValue(i - 1));
  return lengths;
}

// The distinct knots, without those that follow another one closely.
std::vector<double> WorkingKnots(const Dtk_NurbsCurve& curve) {
  constexpr double kNegligibleSpan = 0.001;  // of the longest one
  const double shortest = kNegligibleSpan * std::ranges::max(SpanLengths(curve));
  std::vector<double> knots{curve.GetKnotValue(0)};
  for (size_t i = 1; i < curve.GetNumKnots(); ++i)
    if (curve.GetKnotValue(i) - knots.back() > shortest) knots.push_back(curve.GetKnotValue(i));
  knots.back() = curve.GetDomain()->end;
  return knots;
}

size_t FirstLongestSpan(const std::vector<double>& knots) {
  size_t longest = 0;
  for (size_t i = 1; i + 1 < knots.size(); ++i)
    if (knots[i + 1] - knots[i] > knots[longest + 1] - knots[longest]) longest = i;
  return longest;
}

// Very uneven spans of a low degree are divided, on standard surfaces.
int PartsOfSpan(const Dtk_TurnedSurface& surface, const Dtk_NurbsCurve& profile) {
  constexpr double kUneven = 100, kNoSpan = 1e-6;
  constexpr int kParts = 5;
  if (surface.AngleDirection() == Along::kU || profile.GetDegree() < 2 ||
      profile.GetDegree() >= kDegree)
    return 1;
  std::vector<double> lengths = SpanLengths(profile);
  std::erase_if(lengths, [](double length) { return length <= kNoSpan; });
  if (lengths.empty()) return 1;
  const auto [shortest, longest] = std::ranges::minmax(lengths);
  return longest > kUneven * shortest ? kParts : 1;
}

// --- Curves through samples ---

// The longer one of the outer spans becomes as short as the other.
void EvenOutEndSpans(std::vector<double>& knots) {
  DistinctKnots distinct = ToDistinctKnots(knots);
  std::vector<double>& values = distinct.values;
  const size_t last = values.size() - 1;
  const double first = values[1] - values[0], final = values[last] - values[last - 1];
  if (first > final) values[1] = values[0] + final;
  if (final > first) values[last - 1] = values[last] - first;
  knots = ToFullKnots(distinct);
}

Dtk_NurbsCurvePtr InterpolateAt(const Dtk_Curve& curve, const Dtk_InterpolationPlaces& places) {
  const std::optional<Interpolation> system = Dtk_BuildCollocationInverse(places);
  if (!system) return nullptr;
  std::vector<Dtk_pnt> points;
  for (const double t : places.parameters) {
    const Dtk_Result<Dtk_pnt> point = curve.EvaluatePoint(t);
    if (!point) return nullptr;
    points.push_back(*point);
  }
  return Dtk_InterpolateNurbsCurve(*system, points);
}

// The profile as a polynomial curve, and the parameters at which the two meet.
struct SmoothProfile {
  Dtk_NurbsCurvePtr curve;
  std::vector<double> parameters;
};

SmoothProfile InterpolateAnew(const Dtk_TurnedSurface& surface, const Dtk_NurbsCurve& form) {
  constexpr double kShortRange = 0.01;  // is worked on from 0 to 1
  const Dtk_Range range = form.GetDomain().value;
  const bool isShort = range.Length() < kShortRange;
  const Dtk_NurbsCurvePtr source = Dtk_NurbsCurve::CreateCopy(form);
  if (isShort) source->Reparametrize(0, 1);
  const Dtk_InterpolationPlaces places =
      Dtk_PrepareCurveInterpolation(*source, PartsOfSpan(surface, *source));
  SmoothProfile profile{InterpolateAt(*source, places), places.parameters};
  if (profile.curve && isShort) {
    profile.curve->Reparametrize(range.start, range.end);
    MapKnots(profile.parameters, range.start, range.end);
  }
  return profile;
}

// A smooth curve can't follow a corner, nor a jump in curvature.
bool Follows(const SmoothProfile& profile, const Dtk_Curve& original) {
  constexpr double kTolerance = 0.001;
  for (size_t i = 1; i < profile.parameters.size(); ++i) {
    const double t = (profile.parameters[i - 1] + profile.parameters[i]) / 2;
    if (!((profile.curve->EvaluatePoint(t).value - original.EvaluatePoint(t).value).Norm() <=
          kTolerance))
      return false;
  }
  return true;
}

// --- The net ---

// The unit circle about Z over the angles, as finely as the widest of the circles needs it.
Dtk_NurbsCurvePtr UnitArc(const Dtk_tab<Dtk_EllipsePtr>& circles, const Dtk_Range& angles,
                          int segments) {
  const Dtk_EllipsePtr widest = std::ranges::max(
      circles, {}, [](const Dtk_EllipsePtr& circle) { return circle->GetMajorRadius(); });
  const Dtk_EllipsePtr unit = Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, {1, 0, 0}}, 1);
  return InterpolateAt(*unit, Dtk_PrepareArcInterpolation(*widest, angles, segments));
}

// Turning is linear, and so is interpolation: the arcs through all points of the profile have the
// points that the unit arc gives for the profile's own points.
Dtk_NurbsSurfacePtr TurnNet(const Dtk_TurnedSurface& surface, const Dtk_NurbsCurve& profile,
                            const Dtk_NurbsCurve& arc) {
  const bool turnsInU = surface.AngleDirection() == Along::kU;
  const Dtk_NurbsCurve &alongU = turnsInU ? arc : profile, &alongV = turnsInU ? profile : arc;
  Dtk_NurbsSurfaceArrays arrays{.uDegree = alongU.GetDegree(),
                                .vDegree = alongV.GetDegree(),
                                .uKnots = alongU.GetFullKnotVector(),
                                .vKnots = alongV.GetFullKnotVector(),
                                .typeBeforeConversion = surface.GetType()};
  const Dtk_dir axis = surface.GetFrame().TurningAxis();
  for (size_t i = 0; i < alongU.GetNumPoints(); ++i)
    for (size_t j = 0; j < alongV.GetNumPoints(); ++j) {
      const size_t row = turnsInU ? j : i;
      const Dtk_pnt& onArc = arc.GetPoint(turnsInU ? i : j);
      const Dtk_pnt foot = FootOnAxis(surface.GetFrame(), profile.GetPoint(row));
      const Dtk_dir radial = profile.GetPoint(row) - foot;
      arrays.points.PushBack(foot + onArc.x * radial + onArc.y * axis.CrossProduct(radial));
      arrays.weights.PushBack(profile.GetWeight(row));
    }
  return Dtk_NurbsSurface::Create(std::move(arrays));
}

// In each direction in which the form covers the whole surface.
void CopyClosure(const Dtk_Surface& surface, Dtk_NurbsSurface& form) {
  constexpr double kSameBound = 1e-8;
  for (const Along along : kBothDirections) {
    const Dtk_Range range = RangeOf(surface.GetDomain(), along);
    const Dtk_Range whole = RangeOf(surface.GetNaturalDomain().value, along);
    if (std::abs(range.start - whole.start) < kSameBound &&
        std::abs(range.end - whole.end) < kSameBound)
      form.SetClosed(along, surface.IsClosed(along));
  }
}

}  // namespace

Dtk_Result<Dtk_EllipsePtr> Dtk_MakeRevolutionCircle(const Dtk_RevolutionFrame& frame,
                                                    const Dtk_Curve& profile,
                                                    const Dtk_Range& angles, double t) {
  const Dtk_Result<Dtk_pnt> point = profile.EvaluatePoint(t);
  if (!point) return {point.status};
  const Dtk_pnt centre = FootOnAxis(frame, *point);
  Dtk_dir radial = *point - centre;
  const double radius = radial.Norm();
  if (!radial.TryNormalize()) radial = frame.x;
  const Dtk_EllipsePtr circle =
      Dtk_Ellipse::CreateCircle({centre, frame.TurningAxis(), radial}, radius);
  circle->TrimByParameters(angles.start, angles.end);
  return {dtkNoError, circle};
}

Dtk_Result<Dtk_tab<Dtk_EllipsePtr>> Dtk_MakeRevolutionCircles(const Dtk_RevolutionFrame& frame,
                                                              const Dtk_Curve& profile,
                                                              const Dtk_Range& angles,
                                                              std::span<const double> parameters) {
  Dtk_tab<Dtk_EllipsePtr> circles;
  for (const double t : parameters) {
    const Dtk_Result<Dtk_EllipsePtr> circle = Dtk_MakeRevolutionCircle(frame, profile, angles, t);
    if (!circle) return {circle.status};
    circles.PushBack(*circle);
  }
  return {dtkNoError, std::move(circles)};
}

Dtk_InterpolationPlaces Dtk_PrepareCurveInterpolation(const Dtk_NurbsCurve& curve,
                                                      int partsOfSpan) {
  const auto [start, end] = curve.GetDomain().value;
  if (curve.GetDegree() == 1 && curve.GetNumKnots() == 2)
    return {1, {start, end}, {start, start, end, end}};

  const int degree = std::max(kDegree, static_cast<int>(curve.GetDegree()));
  const size_t order = static_cast<size_t>(degree) + 1;
  const std::vector<double> spans = WorkingKnots(curve);
  const size_t longest = FirstLongestSpan(spans);
  Dtk_InterpolationPlaces places{degree, {start}, std::vector<double>(order, start)};
  for (size_t i = 0; i + 1 < spans.size(); ++i) {
    const double length = (spans[i + 1] - spans[i]) / partsOfSpan;
    const double step = length / (degree - 1);
    if (i == longest) places.parameters.push_back(spans[i] + step / 2);
    for (int part = 0; part < partsOfSpan; ++part) {
      const double from = spans[i] + part * length;
      if (i > 0 || part > 0) places.knots.insert(places.knots.end(), order - 3, from);
      for (int k = 1; k < degree - 1; ++k) places.parameters.push_back(from + k * step);
    }
  }
  places.parameters.push_back(end);
  places.knots.insert(places.knots.end(), order, end);
  return places;
}

Dtk_InterpolationPlaces Dtk_PrepareArcInterpolation(const Dtk_Ellipse& circle,
                                                    const Dtk_Range& angles, int segments) {
  Dtk_ConicInterpolation places = Dtk_ConicInterpolationSetup(&circle, angles, 1, segments).value;
  return {kDegree, std::move(places.parameters), std::move(places.knots)};
}

std::optional<Interpolation> Dtk_BuildCollocationInverse(const Dtk_InterpolationPlaces& places) {
  return Interpolation::Create(places.degree, places.knots, places.parameters);
}

Dtk_NurbsCurvePtr Dtk_InterpolateNurbsCurve(const Interpolation& system,
                                            std::span<const Dtk_pnt> points) {
  constexpr double kEndsMeet = 1e-6;
  constexpr size_t kFewestClosed = 6;
  std::vector<double> coordinates;
  for (const Dtk_pnt& point : points)
    coordinates.insert(coordinates.end(), {point.x, point.y, point.z});
  BSpline spline = system.Through(std::move(coordinates), 3);
  const bool isClosed =
      points.size() >= kFewestClosed && (points.back() - points.front()).Norm() < kEndsMeet;
  if (isClosed) EvenOutEndSpans(spline.knots);
  const Dtk_NurbsCurvePtr curve = Dtk_NurbsCurve::Create(std::move(spline));
  if (curve && isClosed) Dtk_CloseSmoothly(*curve);
  return curve;
}

Dtk_NurbsSurfacePtr Dtk_TurnedSurface::MakeNurbs(const std::optional<Dtk_Domain>& box) const {
  constexpr int kFineSegments = 16;
  const Dtk_Domain domain = box.value_or(GetDomain());
  const Dtk_Range angles = RangeOf(domain, AngleDirection());
  if (!HasEnds(domain) || !(angles.start < angles.end)) return nullptr;
  const Dtk_NurbsCurvePtr exact = Dtk_ProfileForm(m_profile, RangeOf(domain, ProfileDirection()));
  if (!exact) return nullptr;
  const SmoothProfile smooth = InterpolateAnew(*this, *exact);
  if (!smooth.curve) return nullptr;
  const Dtk_NurbsCurve& profile = Follows(smooth, *m_profile) ? *smooth.curve : *exact;

  const auto circles = Dtk_MakeRevolutionCircles(m_frame, profile, angles, smooth.parameters);
  if (!circles) return nullptr;
  const bool isFine = AngleDirection() == Along::kU && WantsFineForm();
  const Dtk_NurbsCurvePtr arc = UnitArc(*circles, angles, isFine ? kFineSegments : 0);
  const Dtk_NurbsSurfacePtr form = arc ? TurnNet(*this, profile, *arc) : nullptr;
  if (form && !box) CopyClosure(*this, *form);
  return form;
}
