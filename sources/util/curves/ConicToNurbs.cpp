#include "sources/util/curves/ConicToNurbs.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <vector>

#include "numeric/FitPlan.h"
#include "numeric/Interpolation.h"
#include "numeric/KnotVector.h"
#include "numeric/RationalArc.h"
#include "sources/util/curves/Dtk_CurveHermiteSampler.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/entities/Dtk_Info.h"

namespace {

constexpr double kShortest = 1e-8;    // parameter range of a form
constexpr double kTolerance = 0.001;  // of forms that are made for a curve without a fixed size

constexpr int kDegree = 5;

// Three parameters for each of n even pieces from 0 to 3 n, and one more beside either end.
Dtk_ConicInterpolation EvenPlaces(int segments) {
  const double ends[] = {0, 3.0 * segments};
  const FitPlan plan = PlanAtBreaks(Subdivided(ends, segments), kDegree);
  return {segments, plan.parameters, plan.knots};
}

// The system of n even pieces, for parameters from 0 to 3 n. It depends on n alone.
struct EvenPieces {
  std::vector<double> parameters;
  Interpolation system;
};

EvenPieces MakeEvenPieces(int segments) {
  const Dtk_ConicInterpolation places = EvenPlaces(segments);
  return {places.parameters, *Interpolation::Create(kDegree, places.knots, places.parameters)};
}

const EvenPieces& GetEvenPieces(int segments) {
  thread_local std::map<int, EvenPieces> made;
  const auto found = made.find(segments);
  return found != made.end() ? found->second
                             : made.emplace(segments, MakeEvenPieces(segments)).first->second;
}

// Looks between the points that the form shares with the curve.
bool IsNear(const Dtk_NurbsCurve& form, const Dtk_Curve& curve, int segments) {
  const std::vector<double>& parameters = GetEvenPieces(segments).parameters;
  const Dtk_Range range = form.GetDomain().value;
  for (size_t i = 1; i < parameters.size(); ++i) {
    const double middle = (parameters[i - 1] + parameters[i]) / 2 / parameters.back();
    const double t = range.start + middle * range.Length();
    const Dtk_dir gap = curve.EvaluatePoint(t).value - form.EvaluatePoint(t).value;
    if (!(gap.Norm() <= kTolerance)) return false;
  }
  return true;
}

Dtk_NurbsCurvePtr Sample(const Dtk_Curve& curve, const Dtk_Range& range) {
  constexpr int kMostHalvings = 30;
  constexpr double kRounding = 1e-12;  // of large coordinates, with a margin
  const double size = std::max(curve.EvaluatePoint(range.start).value.Norm(),
                               curve.EvaluatePoint(range.end).value.Norm());
  Dtk_CurveHermiteSampler sampler(curve, range);
  sampler.Refine(std::max(kTolerance, kRounding * size), kMostHalvings);
  return sampler.BuildNurbs();
}

// The length that decides how many pieces a conic needs; none for other curves.
std::optional<double> SizeOf(const Dtk_Curve& curve) {
  if (const auto* ellipse = dtk_Cast<Dtk_Ellipse>(&curve))
    return std::max(std::abs(ellipse->GetMajorRadius()), std::abs(ellipse->GetMinorRadius()));
  if (const auto* hyperbola = dtk_Cast<Dtk_Hyperbola>(&curve))
    return std::max(hyperbola->GetSemiAxis(), hyperbola->GetSemiImageAxis());
  if (const auto* parabola = dtk_Cast<Dtk_Parabola>(&curve)) return parabola->GetFocalDistance();
  return std::nullopt;
}

int SegmentCount(const Dtk_Conic& conic, const Dtk_Range& range) {
  constexpr int kFine = 20;  // for curves under a transform that isn't linear
  const Dtk_Val* mark =
      conic.GetInfo() ? conic.GetInfo()->GetAttributePtr("#IsNonLinearTransfoSurface") : nullptr;
  return mark && mark->GetInt() == 1 ? kFine : Dtk_ConicSegmentCount(*SizeOf(conic), range);
}

}  // namespace

int Dtk_ConicSegmentCount(double radius, const Dtk_Range& range) {
  constexpr double kSmallest = 1e-6;
  if (!(radius > kSmallest && radius < kUnbounded)) return 1;
  const double quarters = std::ceil(std::abs(range.Length()) / (M_PI / 2) - kShortest);
  const int segments = static_cast<int>(std::clamp(quarters, 1.0, 4.0));
  const int magnitude = static_cast<int>(std::log10(radius));
  return magnitude < 1 ? segments : 2 * magnitude * segments;
}

void Dtk_CloseSmoothly(Dtk_NurbsCurve& form) {
  const size_t last = form.GetNumPoints() - 1;
  const Dtk_pnt seam = form.GetPoint(0);
  const Dtk_dir along = (form.GetPoint(1) - form.GetPoint(last - 1)).GetNormalized();
  const double ahead = (form.GetPoint(1) - seam).DotProduct(along);
  const double behind = (seam - form.GetPoint(last - 1)).DotProduct(along);
  const Dtk_dir step = std::min(ahead, behind) * along;
  form.SetPoint(1, seam + step);
  form.SetPoint(last - 1, seam - step);
  form.SetPoint(last, seam);
}

Dtk_NurbsCurvePtr Dtk_InterpolateCurve(const Dtk_Curve& curve, const Dtk_Range& range,
                                       int segments) {
  const EvenPieces& pieces = GetEvenPieces(segments);
  std::vector<double> points;
  for (const double t : pieces.parameters) {
    const double fraction = t / pieces.parameters.back();
    const Dtk_pnt point = curve.EvaluatePoint(range.start + fraction * range.Length()).value;
    points.insert(points.end(), {point.x, point.y, point.z});
  }
  BSpline spline = pieces.system.Through(std::move(points), 3);
  MapKnots(spline.knots, range.start, range.end);
  const Dtk_NurbsCurvePtr form = Dtk_NurbsCurve::Create(std::move(spline));
  const bool isWhole = curve.IsClosed() && range.Length() > curve.GetDomain()->Length() - kShortest;
  if (form && isWhole) Dtk_CloseSmoothly(*form);
  return form;
}

Dtk_Result<Dtk_ConicInterpolation> Dtk_ConicInterpolationSetup(const Dtk_Curve* conic,
                                                               const Dtk_Range& range, double scale,
                                                               int segments) {
  if (!conic) return {dtkErrorNullPointer};
  const std::optional<double> size = SizeOf(*conic);
  if (!size) return {dtkTypeNotSupported};
  if (segments < 1) segments = Dtk_ConicSegmentCount(*size, range);
  Dtk_ConicInterpolation places = EvenPlaces(conic->IsClosed() ? segments : 2 * segments);
  const double end = places.parameters.back();
  for (std::vector<double>* values : {&places.parameters, &places.knots})
    for (double& t : *values) t = scale * std::lerp(range.start, range.end, t / end);
  return {dtkNoError, places};
}

Dtk_NurbsCurvePtr Dtk_EllipseToRationalNurbs(const Dtk_Ellipse& ellipse) {
  const auto [low, high] = std::minmax({ellipse.GetParamMin(), ellipse.GetParamMax()});
  const Dtk_dir p = ellipse.GetMajorRadius() * ellipse.GetXDirection();
  const Dtk_dir q = ellipse.GetMinorRadius() * ellipse.GetYDirection();
  const BSpline arc = RationalArc(low, high - low, 4);
  BSpline spline{arc.degree, 4, arc.knots, {}};
  for (size_t i = 0; i < arc.points.size(); i += 3) {
    const double weight = arc.points[i + 2];
    const Dtk_dir point =
        arc.points[i] * p + arc.points[i + 1] * q + weight * Dtk_dir(ellipse.GetCenterPoint());
    spline.points.insert(spline.points.end(), {point.x, point.y, point.z, weight});
  }
  const Dtk_NurbsCurvePtr form = Dtk_NurbsCurve::Create(std::move(spline));
  if (!form) return nullptr;
  if (ellipse.GetParamMin() > ellipse.GetParamMax()) form->Reverse();
  form->CopyInfo(ellipse);
  form->SetDimension(ellipse.GetDimension());
  return form;
}

Dtk_NurbsCurvePtr Dtk_Conic::ToNurbs() const {
  if (!KeptNurbs() && !IsEndless()) KeepNurbs(MakeNurbs());
  return CopyKeptNurbs();
}

// An arc without length becomes a line: a curve needs a range.
Dtk_NurbsCurvePtr Dtk_Conic::MakeNurbs() const {
  const auto [low, high] = std::minmax({GetParamMin(), GetParamMax()});
  if (high - low < kShortest) {
    const double end = low + kShortest;
    return Dtk_NurbsCurve::Create(1, {low, low, end, end}, {StartPoint(), EndPoint()}, {});
  }
  const Dtk_NurbsCurvePtr form = Convert({low, high});
  if (!form) return nullptr;
  form->SetKind(GetType());
  form->SetClosedFlag(!IsTrimmed());  // an ellipse: the others have ends
  if (GetParamMin() > GetParamMax()) form->Reverse();
  return form;
}

Dtk_NurbsCurvePtr Dtk_Ellipse::Convert(const Dtk_Range& rising) const {
  return Dtk_InterpolateCurve(*this, rising, SegmentCount(*this, rising));
}

// Even pieces can't follow a long parabola round its vertex.
Dtk_NurbsCurvePtr Dtk_Parabola::Convert(const Dtk_Range& rising) const {
  const int segments = 2 * SegmentCount(*this, rising);
  const Dtk_NurbsCurvePtr form = Dtk_InterpolateCurve(*this, rising, segments);
  return form && IsNear(*form, *this, segments) ? form : Sample(*this, rising);
}

Dtk_NurbsCurvePtr Dtk_Hyperbola::Convert(const Dtk_Range& rising) const {
  return Sample(*this, rising);
}
