#include "geom/bridge/curves/CurveSource.h"

#include <algorithm>
#include <cmath>

#include "sources/util/GeometryCopy.h"

namespace bridge {

RisingTrim RisingTrimOf(const Dtk_Curve& curve) {
  const double from = curve.GetParamMin(), to = curve.GetParamMax();
  if (from > to) return {{to, from}, curve.EndPoint(), curve.StartPoint(), true};
  return {{from, to}, curve.StartPoint(), curve.EndPoint(), false};
}

bool IsUsable(const Dtk_Ellipse& ellipse) {
  const double a = std::abs(ellipse.GetMajorRadius()), b = std::abs(ellipse.GetMinorRadius());
  const double turn = std::abs(ellipse.GetParamMax() - ellipse.GetParamMin());
  const double yLength = ellipse.GetYDirection().Norm();
  // The library would take an arc without length for the whole turn.
  const bool endsMeet = ellipse.StartPoint().IsEqual(ellipse.EndPoint(), cdtk::kTolerance);
  if (turn < cdtk::kPi && (endsMeet || a * turn < cdtk::kTolerance)) return false;
  return std::isfinite(a + b + turn + yLength + ellipse.GetCenterPoint().Norm()) &&
         std::max(a, b) >= cdtk::kTolerance && std::min(turn, yLength) > cdtk::kTolerance;
}

std::optional<NurbsSource> ReadNurbs(const Dtk_NurbsCurve& curve) {
  if (!dtk_IsNurbsCurveValid(curve)) return std::nullopt;
  const Dtk_NurbsCurvePtr copy = Dtk_NurbsCurve::CreateCopy(curve);
  Dtk_TrimNurbsCurveToDomain(*copy);
  bool backwards = false;
  if (curve.IsTrimmed() && !copy->IsTrimmed()) {  // clamping has taken the trim away
    const RisingTrim given = RisingTrimOf(curve);
    copy->SetTrimmingPoints(given.first, given.last);
    backwards = given.backwards;
  }
  if (!copy->IsTrimmed()) return NurbsSource{CDtk_TablesOf(copy->Spline()), {}, backwards};

  const RisingTrim trim = RisingTrimOf(*copy);
  const bool passesSeam = trim.range.start < DomainStart(copy->Spline()) - kNoTrim ||
                          trim.range.end > DomainEnd(copy->Spline()) + kNoTrim;
  if (!passesSeam)
    return NurbsSource{CDtk_TablesOf(copy->Spline()), trim, backwards != trim.backwards};
  std::optional<NurbsSource> cut = CutNurbs(*copy);
  if (cut) cut->backwards = backwards;
  return cut;
}

std::optional<NurbsSource> CutNurbs(const Dtk_NurbsCurve& curve) {
  const Dtk_NurbsCurvePtr cut = curve.ToNurbs();
  if (!cut) return std::nullopt;
  return NurbsSource{CDtk_TablesOf(cut->Spline()), {}, false};
}

}  // namespace bridge
