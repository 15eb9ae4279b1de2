/*
 * Takes a curve from a surface's parameter plane into space or back. The two public entries refuse
 * missing input, mark seams that are almost shut as closed, and build a converter round a working
 * copy of the curve; when no such copy can be made, the answer is null. The result gets dimension
 * 3 in space and 2 in the plane. The converter keeps only a reference to the surface, so the
 * closed form has to outlive it. The remaining methods are the shared tools of both ways: points
 * on the surface, feet of points, and shifts by whole periods.
 */
#include "sources/util/projection/Dtk_UV3D_Convert.h"

#include <cmath>
#include <numbers>

#include "sources/util/BaseTypes/geometry/Similarity.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/projection/AnalyticFeet.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/SurfaceClosure.h"

namespace {

bool HasEnds(const Dtk_Curve& curve) {
  // The curve's range takes the place of u; v gets the finite range 0 to 0, so that only the curve
  // decides.
  return HasEnds(Dtk_Domain{curve.GetParamMin(), curve.GetParamMax(), 0, 0});
}

// A frame that distorts gives an ellipse new axes, and only a trimmed one keeps its start then.
// The first turn would count as no trim.
void PinStartOfWholeEllipse(Dtk_Curve& curve, const Dtk_PlaneSurface& plane) {
  constexpr double kTurn = 2 * std::numbers::pi;
  if (curve.GetType() != DTK_TYPE_ELLIPSE || curve.IsTrimmed()) return;
  Dtk_transfo frame = FrameOf(plane);
  // z is given the length of x and the origin is dropped, so a uniform scale within the plane
  // passes as a similarity. Only unequal or skewed x and y make the test fail.
  frame = {frame.GetXdir(), frame.GetYdir(), frame.GetXdir().Norm() * frame.GetZdir(), {}};
  if (!IsSimilarity(frame)) curve.TrimByParameters(kTurn, 2 * kTurn);
}

// The same arc in the same sense, as a curve whose range rises and that has true derivatives.
// Only a plane takes a curve without end, and leaves a polyline as it is.
Dtk_CurvePtr WorkingCopy(const Dtk_Curve& given, const Dtk_Surface& surface) {
  const bool isOnPlane = surface.GetType() == DTK_TYPE_PLANE;
  const Dtk_CurvePtr copy = Dtk_CurvePtr::DynamicCastFrom(given.Clone());
  if (!copy || (!isOnPlane && !HasEnds(*copy))) return nullptr;
  const double start = copy->GetParamMin(), end = copy->GetParamMax();
  const Dtk_TypeId type = copy->GetType();
  if (type == DTK_TYPE_LINE || type == DTK_TYPE_ELLIPSE) {
    // A range from 5 down to 2 is trimmed to 2 to 5 and then reversed, which keeps the sense of
    // travel. If the trim fails, the curve isn't reversed either.
    if (start > end && copy->TrimByParameters(end, start) == dtkNoError) copy->Reverse();
    if (isOnPlane) PinStartOfWholeEllipse(*copy, static_cast<const Dtk_PlaneSurface&>(surface));
    return copy;
  }
  const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(copy.get());
  // An unclamped curve starts or ends inside its knots: a cubic with the single knots 0 to 7 is
  // defined only from 3 to 4.
  const bool isUnclamped =
      nurbs && (DomainStart(nurbs->Spline()) != nurbs->Spline().knots.front() ||
                DomainEnd(nurbs->Spline()) != nurbs->Spline().knots.back());
  if (start <= end && !isUnclamped && (isOnPlane || type != DTK_TYPE_POLYLINE)) return copy;
  const Dtk_NurbsCurvePtr form = copy->ToNurbs();
  // After this the outer knots are the ends of the curve. A failed conversion stays null and
  // reaches the callers as a missing curve.
  if (form && isUnclamped) Dtk_TrimNurbsCurveToDomain(*form);
  return form;
}

// Times the gap of a seam: what is no wider has none.
constexpr double kNarrowStrip = 10;

// Whether the net leaves its first row by more than that, which a narrow strip doesn't.
bool IsWiderThan(double width, const Dtk_NurbsSurface& net, Along along) {
  for (size_t i = 0; i < net.GetNumUPoints(); ++i)
    for (size_t j = 0; j < net.GetNumVPoints(); ++j) {
      // The reference is the point with the same other index in the first row, so the test
      // measures how far the net reaches across the seam, not along it.
      const Dtk_pnt first = along == Along::kU ? net.GetPoint(0, j) : net.GetPoint(i, 0);
      if ((net.GetPoint(i, j) - first).Norm() > width) return true;
    }
  return false;
}

// Null when no direction needs a new flag. The copy is made at the first one that does, so the
// given surface stays as it is.
Dtk_SurfacePtr WithItsSeams(const Dtk_NurbsSurface& net, double gap) {
  const Dtk_Closure meets = Dtk_CheckNurbsSurfaceClosure(net, gap);
  Dtk_NurbsSurfacePtr closed;
  for (const Along along : kBothDirections) {
    const bool isOpen = !(along == Along::kU ? meets.inU : meets.inV);
    // A strip narrower than ten gaps has edges that meet within the gap merely because it is thin;
    // closing it would invent a period.
    if (isOpen || net.IsClosed(along) || !IsWiderThan(kNarrowStrip * gap, net, along)) continue;
    if (!closed) closed = Dtk_NurbsSurface::Create(net);
    closed->SetClosed(along, true);
  }
  return closed;
}

Dtk_SurfacePtr WithItsSeam(const Dtk_LinearExtrusionSurface& extrusion, double gap) {
  const auto* profile = dtk_Cast<Dtk_NurbsCurve>(extrusion.GetCurve().get());
  // The length plays the part that the width has for a net: at a gap of 0.001, a profile no longer
  // than 0.01 isn't closed.
  if (!profile || profile->IsClosed() || profile->IsTrimmed() ||
      !profile->IsClosedWithTolerance(gap) || profile->GetLength() <= kNarrowStrip * gap)
    return nullptr;
  const Dtk_LinearExtrusionSurfacePtr closed = Dtk_LinearExtrusionSurface::Create(extrusion);
  static_cast<Dtk_NurbsCurve&>(*closed->GetCurve()).SetClosedFlag(true);
  return closed;
}

// Curves pass a seam that is open by a hair, though the surface doesn't call itself closed there.
Dtk_SurfacePtr ClosedForm(const Dtk_SurfacePtr& surface, double tolerance) {
  constexpr double kWidestGap = 0.001;  // millimetres
  // A tolerance of 0.0001 still closes gaps of up to 0.001, while one of 0.01 widens the limit to
  // itself.
  const double gap = std::max(tolerance, kWidestGap);
  Dtk_SurfacePtr closed;
  if (const auto* net = dtk_Cast<Dtk_NurbsSurface>(surface.get())) closed = WithItsSeams(*net, gap);
  if (const auto* extrusion = dtk_Cast<Dtk_LinearExtrusionSurface>(surface.get()))
    closed = WithItsSeam(*extrusion, gap);
  return closed ? closed : surface;
}

Dtk_CurvePtr WithDimension(const Dtk_CurvePtr& curve, uint8_t dimension) {
  if (curve) curve->SetDimension(dimension);
  return curve;
}

}  // namespace

Dtk_CurvePtr Dtk_UV3D_Convert::UVCurveTo3D(const Dtk_SurfacePtr& surface,
                                           const Dtk_CurvePtr& uvCurve,
                                           const Dtk_ConversionOptions& options) {
  if (!surface || !uvCurve) return nullptr;
  // Must stay alive until the conversion ends, because the converter refers to it without owning
  // it.
  const Dtk_SurfacePtr closed = ClosedForm(surface, options.tolerance);
  Dtk_UV3D_Convert converter(*closed, *uvCurve, options);
  return converter.m_Curve ? WithDimension(converter.UVto3D(), 3) : nullptr;
}

Dtk_CurvePtr Dtk_UV3D_Convert::Curve3DToUV(const Dtk_SurfacePtr& surface, const Dtk_CurvePtr& curve,
                                           const Dtk_ConversionOptions& options) {
  if (!surface || !curve || surface->GetType() == DTK_TYPE_MESH_SURFACE) return nullptr;
  const Dtk_SurfacePtr closed = ClosedForm(surface, options.tolerance);
  Dtk_UV3D_Convert converter(*closed, *curve, options);
  return converter.m_Curve ? WithDimension(converter.Convert3DtoUV(), 2) : nullptr;
}

// The attributes come from the given curve, not from the working copy, which may be a new NURBS
// form or null.
Dtk_UV3D_Convert::Dtk_UV3D_Convert(const Dtk_Surface& surface, const Dtk_Curve& curve,
                                   const Dtk_ConversionOptions& options)
    : m_Surface(surface),
      m_Curve(WorkingCopy(curve, surface)),
      m_Info(curve.GetInfo()),
      m_Options(options),
      m_Sides(Dtk_GetSurfaceDegenerateSides(surface, options.tolerance, options.extension)) {}

// --- The surface ---

Dtk_Result<Dtk_pnt> Dtk_UV3D_Convert::SurfacePointAt(const Dtk_Surface& surface,
                                                     const Dtk_2dVector& place) {
  // The extension matters because a place can lie outside the surface's box, for instance on a
  // curve that went on across a seam.
  Dtk_GeometricalTools::Dtk_ExtendedUVSurf2 at(surface, place, ProjectionFlag::kPoint,
                                               Dtk_Extension::kOffset);
  const int status = at.ComputeUV();
  return {status, at.m_Point};
}

Dtk_Result<Dtk_pnt> Dtk_UV3D_Convert::ImageOf(const Dtk_pnt& uv) const {
  return SurfacePointAt(m_Surface, AsPlace(uv));
}

// The nearest place that the projection meets, whatever its code.
Dtk_UV3D_Convert::Foot Dtk_UV3D_Convert::FootOf(const Dtk_pnt& point, ProjectionFlags flags) const {
  // Uses kOffset whatever the options say; ConvertIsoCurve builds its own feet where the caller's
  // extension has to count.
  Foot foot(m_Surface, point, m_Options.tolerance, flags, Dtk_Extension::kOffset);
  foot.Projection();
  return foot;
}

// --- Periods ---

std::optional<double> Dtk_UV3D_Convert::PeriodAlong(Along along) const {
  if (!m_Surface.IsClosed(along)) return std::nullopt;
  // The period is the length of the natural range, and an open direction has none.
  return RangeOf(m_Surface.GetNaturalDomain().value, along).Length();
}

Dtk_Result<double> Dtk_UV3D_Convert::ShiftToPeriodNear(double value, double reference,
                                                       double period) {
  constexpr double kSameParameter = 1e-8, kMostPeriods = 1e9;
  // The small allowance leaves a value alone that is just half a period away, so rounding can't
  // throw it to the other side.
  if (std::abs(reference - value) < period / 2 + kSameParameter) return {dtkNoError, value};
  // With the value 0.1, the reference 6.2 and the period 6.283, this is 0.97, which rounds to one
  // period and gives 6.383.
  const double periods = (reference - value) / period;
  // Negated so that a quotient that isn't a number is refused too, as is the infinite one that a
  // period of zero gives.
  if (!(std::abs(periods) <= kMostPeriods)) return {dtkErrorCannotCompute, value};
  return {dtkNoError, value + std::round(periods) * period};
}

// Moves each closed direction on its own and leaves open ones alone. A shift that is refused hands
// back the value it was given.
void Dtk_UV3D_Convert::ShiftNear(Dtk_pnt& uv, const Dtk_pnt& reference) const {
  for (const Along along : kBothDirections)
    if (const std::optional<double> period = PeriodAlong(along))
      Coordinate(uv, along) =
          *ShiftToPeriodNear(Coordinate(uv, along), Coordinate(reference, along), *period);
}
