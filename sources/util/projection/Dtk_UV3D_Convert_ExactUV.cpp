// Curves in space whose curve in the parameter plane is known: all on a plane, and those that are
// straight there. Each case answers null where it doesn't apply.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "numeric/ClampedAcos.h"
#include "numeric/NearestPoint.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/PolarAngle.h"
#include "sources/util/curves/ConicToNurbs.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/AnalyticFeet.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"
#include "sources/util/projection/Dtk_SNURBS_Projector.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"
#include "sources/util/projection/FastDiscretisation.h"
#include "sources/util/projection/TangentToUV.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"

namespace {

using namespace ProjectionFlag;
using std::numbers::pi;

// Directions within about 2.6 degrees of each other count as parallel.
constexpr double kParallelCosine = 0.999;
constexpr ProjectionFlags kPlaceOnSurface = kParameters | kOnSurface;

// Two control points make a NURBS curve straight whatever its weights. One with more points isn't
// recognised, even if they lie on a line.
bool IsStraightByKind(const Dtk_Curve& curve) {
  const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(&curve);
  return nurbs ? nurbs->GetNumPoints() == 2 : curve.GetType() == DTK_TYPE_LINE;
}

const Dtk_Ellipse* AsCircle(const Dtk_Curve& curve) {
  const auto* ellipse = dtk_Cast<Dtk_Ellipse>(&curve);
  // The radii must be exactly equal; an ellipse that is round only within a tolerance isn't taken
  // for a circle.
  return ellipse && ellipse->GetMajorRadius() == ellipse->GetMinorRadius() ? ellipse : nullptr;
}

// Needs a turned surface, because of the cast. Only directions are compared, in either sense: a
// circle whose centre lies off the axis passes here and is left for CheckedSegment to refuse.
bool IsCoaxialCircle(const Dtk_Curve& curve, const Dtk_Surface& surface) {
  constexpr double kSameDirection = 1e-5;  // radians
  const Dtk_Ellipse* circle = AsCircle(curve);
  const Dtk_dir axis = static_cast<const Dtk_TurnedSurface&>(surface).UnitAxis();
  return circle &&
         Dtk_ClampedAcos(std::abs(circle->GetZDirection().DotProduct(axis))) < kSameDirection;
}

Dtk_pnt WithPositiveAngle(const Dtk_GeometricalTools::Dtk_PointProjSurf2& foot) {
  // Moves a negative angle up by one turn, so -pi/2 becomes 3 pi/2 and two ends can be compared
  // directly.
  return {foot.m_U < 0 ? foot.m_U + 2 * pi : foot.m_U, foot.m_V, 0};
}

// Whether the curve is the profile with each control point i moved to move(curve, profile, i).
template <class Move>
bool IsMovedCopy(const Dtk_Curve& curve, const Dtk_Curve& profile, double tolerance,
                 const Move& move) {
  const auto *copy = dtk_Cast<Dtk_NurbsCurve>(&curve),
             *original = dtk_Cast<Dtk_NurbsCurve>(&profile);
  // Equal structure comes first: it makes index i valid in both curves, and with the same knots
  // and weights, control points that agree within the tolerance keep the curves as near.
  if (!copy || !original || !Dtk_UV3D_Convert::IsSameNurbsStructure(*copy, *original)) return false;
  for (size_t i = 0; i < copy->GetNumPoints(); ++i)
    if ((move(*copy, *original, i) - copy->GetPoint(i)).Norm() > tolerance) return false;
  return true;
}

}  // namespace

// Tries the straight line first. If that gives null, the surface's kind still gets its turn, which
// is how a line on a plane reaches Convert3DtoUVOnPlane. A null at the end means that no exact
// form was found.
Dtk_CurvePtr Dtk_UV3D_Convert::Convert3DtoUVSpecial() {
  if (IsStraightByKind(*m_Curve)) {
    if (const Dtk_CurvePtr line = LineToUV()) return line;
  }
  switch (m_Surface.GetType()) {
    case DTK_TYPE_PLANE:
      return Convert3DtoUVOnPlane();
    case DTK_TYPE_CYLINDRICAL_SURFACE:
      return CircleOnCylinderToUV();
    case DTK_TYPE_CONICAL_SURFACE:
    case DTK_TYPE_SPHERICAL_SURFACE:
      return CircleOnAxisToUV();
    case DTK_TYPE_TOROIDAL_SURFACE:
      return CircleOnTorusToUV();
    case DTK_TYPE_STANDARD_REVOLUTION_SURFACE:
      return CurveOnRevolutionToUV();
    case DTK_TYPE_LINEAR_EXTRUSION_SURFACE:
      return CurveOnExtrusionToUV();
    case DTK_TYPE_NURBS_SURFACE:
      return CurveOnNurbsToUV();
    default:
      return nullptr;
  }
}

// The segment, if between its ends it keeps as near to the curve as they do.
Dtk_CurvePtr Dtk_UV3D_Convert::CheckedSegment(const UVSegment& segment) const {
  const auto* ellipse = dtk_Cast<Dtk_Ellipse>(m_Curve.get());
  // An ellipse takes the rational form, which is exact, so the distances measured below aren't
  // those to an approximation.
  const Dtk_NurbsCurvePtr form =
      ellipse ? Dtk_EllipseToRationalNurbs(*ellipse) : m_Curve->ToNurbs();
  if (!form) return nullptr;
  const NearestPointOnCurve search(form->Spline(), Rational{form->IsRational()});
  // The distance from the surface point at this fraction of the segment to the nearest point of
  // the curve, at whatever parameter that lies. The test therefore compares shapes, not
  // parametrisations.
  const auto gapAt = [&](double fraction) -> std::optional<double> {
    const Dtk_Result<Dtk_pnt> image =
        ImageOf(segment.start + fraction * (segment.end - segment.start));
    const auto nearest =
        image ? search.Find(std::array{image->x, image->y, image->z}) : std::nullopt;
    return nearest ? std::optional(nearest->distance) : std::nullopt;
  };
  const std::optional<double> atStart = gapAt(0), atEnd = gapAt(1);
  // Without both end gaps there is no measure for the points between them.
  if (!atStart || !atEnd) return nullptr;
  // A curve beside the surface can still pass, since its ends set the scale: gaps of 0.0004 and
  // 0.0002 with a tolerance of 0.001 allow 0.0014 between them. The second fraction catches curves
  // that meet the segment at its middle by symmetry.
  for (const double fraction : {0.5, kOffMiddle})
    if (gapAt(fraction).value_or(kAnyDistance) > std::max(*atStart, *atEnd) + m_Options.tolerance)
      return nullptr;
  return MakeSegment(segment.start, segment.end);
}

// --- Any curve on a plane ---

Dtk_CurvePtr Dtk_UV3D_Convert::Convert3DtoUVOnPlane() {
  // Once inverted, the plane's frame turns points in space into coordinates whose x and y are u
  // and v. A frame without an inverse has no such coordinates, and the answer is null.
  Dtk_transfo intoPlane = FrameOf(static_cast<const Dtk_PlaneSurface&>(m_Surface));
  const Dtk_TypeId type = m_Curve->GetType();
  if (type == DTK_TYPE_INTERSECTION_CURVE || type == DTK_TYPE_SP_CURVE || intoPlane.Invert() != 0)
    return nullptr;
  // Trim and transform change the curve in place, and m_Curve has to stay in space.
  const Dtk_CurvePtr curve = Dtk_CloneCurve(m_Curve);
  if (curve->IsTrimmed()) {
    const bool hasFeet =
        type == DTK_TYPE_LINE || type == DTK_TYPE_ELLIPSE || type == DTK_TYPE_NURBS_CURVE;
    // The trim is restated as a range of parameters while the curve still lies in space, before
    // the transform changes its shape.
    const Dtk_Range range =
        hasFeet ? Dtk_RangeOfTrim(*curve) : Dtk_Range{curve->GetParamMin(), curve->GetParamMax()};
    curve->TrimByParameters(range.start, range.end);
  }
  curve->Transform(intoPlane);
  const auto* ellipse = dtk_Cast<Dtk_Ellipse>(curve.get());
  // Measured after the transform, against the plane's normal. A circle tilted by 60 degrees casts
  // a shadow half as wide as it is long, which its own radii don't tell; the control points of a
  // NURBS form do.
  const bool isTilted = ellipse && std::abs(ellipse->GetZDirection().z) < kParallelCosine;
  return isTilted || (type == DTK_TYPE_NURBS_CURVE && curve->IsTrimmed())
             ? Dtk_CurvePtr(curve->ToNurbs())
             : curve;
}

// --- Straight lines ---

Dtk_CurvePtr Dtk_UV3D_Convert::LineToUV() const {
  constexpr double kSameU = 1e-7, kOtherV = 0.001;
  switch (m_Surface.GetType()) {
    case DTK_TYPE_CYLINDRICAL_SURFACE:
    case DTK_TYPE_CONICAL_SURFACE:
      return CheckedSegment(ProjectLineEnds());
    case DTK_TYPE_LINEAR_EXTRUSION_SURFACE: {
      const auto [start, end] = ProjectLineEnds();
      // The line has to keep its u and really move along v. Ends less than 0.001 apart in v are
      // too close to show a direction.
      const bool isRuling =
          std::abs(end.x - start.x) < kSameU && std::abs(end.y - start.y) > kOtherV;
      // The ends found above only decide the case; ConvertIsoCurve finds its own, with the heading
      // at the start.
      return isRuling ? ConvertIsoCurve(Along::kV) : nullptr;
    }
    case DTK_TYPE_STANDARD_REVOLUTION_SURFACE:
      return LineOnTurnedLineToUV();
    default:
      return nullptr;
  }
}

// Ends that lie on either side of the seam both get the start's u.
Dtk_UV3D_Convert::UVSegment Dtk_UV3D_Convert::ProjectLineEnds() const {
  UVSegment segment{WithPositiveAngle(FootOf(m_Curve->StartPoint(), kPlaceOnSurface)),
                    WithPositiveAngle(FootOf(m_Curve->EndPoint(), kPlaceOnSurface))};
  if (m_Surface.GetType() == DTK_TYPE_CONICAL_SURFACE) FitToCone(segment);
  // With u = 0.01 and 6.27 the ends lie on one ruling at the seam, and both get 0.01. A cone's
  // ends are at most a quarter turn apart by now, so this acts on the other kinds.
  if (std::abs(segment.end.x - segment.start.x) > pi) segment.end.x = segment.start.x;
  return segment;
}

// At the apex an end has no u of its own, and it may have landed just beyond.
void Dtk_UV3D_Convert::FitToCone(UVSegment& segment) const {
  constexpr double kJustBeyond = 0.01;  // of the segment; more of it truly runs through the apex
  const auto& cone = static_cast<const Dtk_ConicalSurface&>(m_Surface);
  const Dtk_pnt first = m_Curve->StartPoint(), last = m_Curve->EndPoint();
  auto& [start, end] = segment;
  // Every ruling meets the apex, so the foot's u is arbitrary there and the other end's is the one
  // that fits. This must come before the ends are compared.
  if (Dtk_IsConeApex(cone, first, m_Options.tolerance))
    start.x = end.x;
  else if (Dtk_IsConeApex(cone, last, m_Options.tolerance))
    end.x = start.x;
  // Ends more than a quarter turn apart can belong to a line through the apex or to one at the
  // seam. The middle of the line then gives one u for both.
  if (std::abs(end.x - start.x) > pi / 2)
    start.x = end.x = WithPositiveAngle(FootOf(first + (last - first) / 2, kParameters)).x;

  for (const DomainSide side : {DomainSide::kVMin, DomainSide::kVMax}) {
    const double apex = ValueOn(m_Sides.box, side);
    // Looks only at a collapsed side that the segment touches or crosses; a positive product means
    // that both ends lie on the same side of the apex.
    if (!m_Sides.collapsed[side] || (start.y - apex) * (end.y - apex) > 0) continue;
    double& nearer = std::abs(end.y - apex) <= std::abs(start.y - apex) ? end.y : start.y;
    // With the apex at 0 and ends at -0.005 and 1, the overshoot is within a hundredth of the
    // length and becomes 0. An end at -0.2 stays, as that line does go through.
    if (std::abs(nearer - apex) <= kJustBeyond * std::abs(end.y - start.y)) nearer = apex;
  }
}

// For a straight profile, with u along the profile and v as the angle. It tries the feet as they
// are, then a start that lies on the end's ruling beyond the apex.
Dtk_CurvePtr Dtk_UV3D_Convert::LineOnTurnedLineToUV() const {
  if (static_cast<const Dtk_TurnedSurface&>(m_Surface).GetRevolvedCurve()->GetType() !=
      DTK_TYPE_LINE)
    return nullptr;
  Foot start = FootOf(m_Curve->StartPoint(), kPlaceOnSurface | kNormal);
  Foot end = FootOf(m_Curve->EndPoint(), kPlaceOnSurface | kNormal);
  const auto isOnAxis = [](const Foot& foot) {
    // On the axis the angle is arbitrary, so such an end takes over the angle of the other one.
    return !foot.HasNormal() || HasAny(foot.m_Flags, kArbitraryV);
  };
  if (isOnAxis(start))
    start.m_V = end.m_V;
  else if (isOnAxis(end))
    end.m_V = start.m_V;
  // Brings the start to the end's side of the seam: 0.1 beside 6.2 becomes 6.383, and the segment
  // stays short.
  start.m_V = *ShiftToPeriodNear(start.m_V, end.m_V, 2 * pi);
  if (const Dtk_CurvePtr segment = CheckedSegment({AsPoint(start.UV()), AsPoint(end.UV())}))
    return segment;

  // A line that runs through the axis starts on the same ruling as it ends, beyond the apex.
  const Dtk_pnt origin = m_Surface.EvaluatePoint(0, end.m_V).value;
  // The direction is the step from u = 0 to u = 1, so the parameter on this axis is u itself, also
  // outside the surface's range.
  const Dtk_Axis ruling{origin, m_Surface.EvaluatePoint(1, end.m_V).value - origin};
  const double u = Dtk_LineParameterOfPoint(ruling, start.m_Target);
  // The start must lie on this ruling within the tolerance, or the line isn't one of the surface.
  // The negated form refuses a result that isn't a number as well.
  if (!((origin + u * ruling.direction - start.m_Target).Norm() < m_Options.tolerance))
    return nullptr;
  return CheckedSegment({{u, end.m_V, 0}, AsPoint(end.UV())});
}

// --- Circles ---

Dtk_CurvePtr Dtk_UV3D_Convert::CircleOnCylinderToUV() const {
  const Dtk_Ellipse* circle = AsCircle(*m_Curve);
  if (!circle) return nullptr;
  const Dtk_dir axis = static_cast<const Dtk_TurnedSurface&>(m_Surface).GetFrame().TurningAxis();
  const double cosine = circle->GetZDirection().DotProduct(axis);
  if (std::abs(cosine) < kParallelCosine) return nullptr;
  // The sweep comes from the circle's range, because the feet of a whole circle coincide and would
  // give none. It is negative when the circle turns against the axis: a half turn then runs from u
  // to u - pi.
  const double sweep = std::copysign(circle->GetParamMax() - circle->GetParamMin(), cosine);
  const Foot start = FootOf(circle->StartPoint(), kParameters),
             end = FootOf(circle->EndPoint(), kParameters);
  // The start gives u and each foot its own v. A slight tilt is thus allowed so far, and
  // CheckedSegment decides whether it is small enough.
  return CheckedSegment({AsPoint(start.UV()), {start.m_U + sweep, end.m_V, 0}});
}

Dtk_CurvePtr Dtk_UV3D_Convert::CircleOnAxisToUV() const {
  if (!IsCoaxialCircle(*m_Curve, m_Surface)) return nullptr;
  // The varying direction is the one in which this surface counts its angle, which isn't the same
  // for each turned kind.
  return ConvertIsoCurve(static_cast<const Dtk_TurnedSurface&>(m_Surface).AngleDirection());
}

// A parallel, or a circle round the tube. Where that one's start tells nothing, its middle does.
Dtk_CurvePtr Dtk_UV3D_Convert::CircleOnTorusToUV() const {
  const auto& torus = static_cast<const Dtk_ToroidalSurface&>(m_Surface);
  const Dtk_Ellipse* circle = AsCircle(*m_Curve);
  const double tolerance = m_Options.tolerance;
  // With a radius below the tolerance, one of the two angles no longer moves the point noticeably,
  // so feet can't give it.
  if (!circle ||
      std::min(std::abs(torus.GetMajorRadius()), std::abs(torus.GetMinorRadius())) < tolerance)
    return nullptr;
  if (IsCoaxialCircle(*circle, torus)) return CircleOnAxisToUV();
  // A circle round the tube must have the tube's radius. Its position isn't tested here; that is
  // left to CheckedSegment.
  if (!(std::abs(torus.GetMinorRadius() - circle->GetMajorRadius()) < tolerance)) return nullptr;
  if (const Dtk_CurvePtr meridian = ConvertIsoCurve(Along::kV)) return meridian;

  // The fallback works outwards from the middle of the arc, half its angle to each side. A whole
  // circle with its middle at v = pi thus runs from 0 to 2 pi, or back if the tangent points to
  // falling v.
  const Dtk_Range arc{circle->GetParamMin(), circle->GetParamMax()};
  const Dtk_PointAndTangent middle = circle->EvaluatePointAndTangent(arc.Middle()).value;
  const Foot foot = FootOf(middle.point, kPlaceOnSurface | kDerivatives);
  const double half =
      std::copysign(arc.Length() / 2, Dtk_Tang3Dto2D(middle.tangent, {foot.m_Su, foot.m_Sv})->v);
  return CheckedSegment({{foot.m_U, foot.m_V - half, 0}, {foot.m_U, foot.m_V + half, 0}});
}

// --- Copies of a profile ---

Dtk_CurvePtr Dtk_UV3D_Convert::CurveOnRevolutionToUV() const {
  // A coaxial circle is a parallel and is tried first. What remains is a profile turned as a
  // whole, which runs along u.
  if (const Dtk_CurvePtr parallel = CircleOnAxisToUV()) return parallel;
  const auto& revolution = static_cast<const Dtk_TurnedSurface&>(m_Surface);
  const Dtk_RevolutionFrame& frame = revolution.GetFrame();
  const auto turned = [&](const Dtk_NurbsCurve& copy, const Dtk_NurbsCurve& profile, size_t i) {
    // The copy's first control point gives one angle for the whole curve. A true copy then has its
    // other points where the turned profile has them, and a different curve fails at one of them.
    const double angle = Dtk_PolarAngleInFrame(
        {frame.origin, frame.x, frame.axis.CrossProduct(frame.x)}, copy.GetPoint(0));
    return profile.GetPoint(i).RotateAroundAxis({frame.origin, frame.axis}, angle);
  };
  return IsMovedCopy(*m_Curve, *revolution.GetRevolvedCurve(), m_Options.tolerance, turned)
             ? ConvertIsoCurve(Along::kU)
             : nullptr;
}

Dtk_CurvePtr Dtk_UV3D_Convert::CurveOnExtrusionToUV() const {
  const auto& extrusion = static_cast<const Dtk_LinearExtrusionSurface&>(m_Surface);
  const Dtk_dir& direction = extrusion.GetDirection();
  const auto shifted = [&](const Dtk_NurbsCurve& copy, const Dtk_NurbsCurve& profile, size_t i) {
    // The shift is measured once, between the two first control points, and applied to each point.
    // If the copy's first point lies 5 along a unit direction, the whole profile is moved by 5.
    return profile.GetPoint(i) +
           Dtk_LineParameterOfPoint({profile.GetPoint(0), direction}, copy.GetPoint(0)) * direction;
  };
  return IsMovedCopy(*m_Curve, *extrusion.GetCurve(), m_Options.tolerance, shifted)
             ? ConvertIsoCurve(Along::kU)
             : nullptr;
}

// --- A curve that runs along a long helix, or across one of its ends ---

Dtk_CurvePtr Dtk_UV3D_Convert::CurveOnNurbsToUV() {
  constexpr size_t kLongNet = 50;                    // points
  constexpr double kNoTravel = 1e-5, kAtEnd = 0.01;  // in parameters
  const auto& net = static_cast<const Dtk_NurbsSurface&>(m_Surface);
  // The cheap tests stand first, since SampleCurve evaluates the curve and fills m_Points, which
  // the loop below needs.
  if (std::max(net.GetNumUPoints(), net.GetNumVPoints()) < kLongNet ||
      !Dtk_GeometricalTools::Dtk_SNURBS_Projector::IsHelixLike(net) ||
      SampleCurve(CurveSpace::k3D, *m_Curve) != dtkNoError)
    return nullptr;
  Search search = UsualSearch();
  Dtk_2dVector travel;
  // Each foot is the seed for the next sample. Neighbouring turns of a helix can lie close
  // together, and the seed keeps the search on the turn it is following.
  for (CU3_P& sample : m_Points) {
    const bool isEnd = &sample == &m_Points.front() || &sample == &m_Points.back();
    if (Compute2DFrom3DAt(sample, search, isEnd ? Position::kAtEnd : Position::kInside) !=
        dtkNoError)
      return nullptr;
    // The first sample has no step unless the usual search already brings a seed.
    const Dtk_dir step = sample.Point2D - search.seed.value_or(sample.Point2D);
    // Steps are added without their signs, so a path that goes 0.2 forth and 0.2 back counts as
    // 0.4 and not as standing still.
    travel = {travel.u + std::abs(step.x), travel.v + std::abs(step.y)};
    search.seed = sample.Point2D;
  }
  const Dtk_Domain box = net.GetNaturalDomain().value;
  const bool staysAtEnds = std::ranges::all_of(m_Points, [&](const CU3_P& sample) {
    return std::abs(sample.Point2D.x - box.uMin) < kAtEnd ||
           std::abs(sample.Point2D.x - box.uMax) < kAtEnd;
  });
  // Goes on if one direction hardly travels, or if the feet stay near the ends of u, where a small
  // drift in both is accepted.
  if (std::min(travel.u, travel.v) >= kNoTravel && !staysAtEnds) return nullptr;
  return CheckedSegment({m_Points.front().Point2D, m_Points.back().Point2D});
}

// --- A curve that is known to be a parameter line: from the feet of its ends ---

Dtk_CurvePtr Dtk_UV3D_Convert::ConvertIsoCurve(Along varying) const {
  // This foot follows the caller's extension, unlike those of FootOf. Its derivatives are needed
  // to read the curve's tangent in parameters.
  Foot first(m_Surface, m_Curve->StartPoint(), m_Options.tolerance, kPlaceOnSurface | kDerivatives,
             m_Options.extension);
  const Dtk_Result<Dtk_dir> tangent = m_Curve->EvaluateDerivative(m_Curve->GetParamMin(), 1);
  if (first.Projection() != dtkNoError || !tangent) return nullptr;
  // Only the sign counts later: it tells which way round a closed surface the curve sets off,
  // which the two ends alone can't.
  const double heading =
      Coordinate(Dtk_Tang3Dto2D(*tangent, {first.m_Su, first.m_Sv}).value, varying);
  const std::optional<double> period = PeriodAlong(varying);
  Dtk_pnt start = AsPoint(first.UV()), end = start;
  // References into start and end, so a change to either moves the segment itself.
  double &from = Coordinate(start, varying), &to = Coordinate(end, varying);

  // Ends that meet leave two cases: a whole turn, or a curve too short to have a direction, which
  // gives null.
  if ((m_Curve->EndPoint() - m_Curve->StartPoint()).Norm() < m_Options.tolerance) {
    const double length = m_Curve->GetParamMax() - m_Curve->GetParamMin();
    // The range has to be comparable to the curve's whole domain. On a domain of 2 pi, a full
    // range differs by 0 and passes, while an arc of 0.001 differs by about 6.28 and fails.
    const bool isWholeTurn =
        m_Curve->IsClosed() && std::abs(length - m_Curve->GetDomain()->Length()) < length;
    if (!isWholeTurn || heading == 0) return nullptr;
    // Both ends have the same foot, so the end is moved by a full period, or by the box's length
    // where the surface isn't closed.
    to += std::copysign(period.value_or(RangeOf(m_Sides.box, varying).Length()), heading);
    return CheckedSegment({start, end});
  }

  Foot last(m_Surface, m_Curve->EndPoint(), m_Options.tolerance, kPlaceOnSurface,
            m_Options.extension);
  last.Projection();  // also a failed one leaves the nearest place
  end = AsPoint(last.UV());
  // ShiftNear moves both coordinates, but only the fixed one should go to the start's side of the
  // seam. The varying one is put back, as its nearest period could be the wrong way round.
  const double unshifted = to;
  ShiftNear(end, start);
  to = unshifted;
  // With a period of 2 pi, a rising curve from 6 to 0.5 ends at 6.783. A falling one from 0.5 to 6
  // has its start raised instead, so neither runs backwards.
  if (period && to < from && heading > 0) to += *period;
  if (period && to > from && heading < 0) from += *period;
  const bool startsOnAxis = HasAny(first.m_Flags, kArbitraryV),
             endsOnAxis = HasAny(last.m_Flags, kArbitraryV);
  // On the axis the foot's v is arbitrary, so it is taken from the other end. If both ends lie
  // there, neither can help and both stay.
  if (startsOnAxis && !endsOnAxis) start.y = end.y;
  if (endsOnAxis && !startsOnAxis) end.y = start.y;
  return CheckedSegment({start, end});
}
