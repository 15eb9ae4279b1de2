/*
 * Fills samples of a curve in 3D or in the parameters of a surface, carries them between the two
 * spaces, and thins lists of them. Param has to be set before a sample is read from its curve, and
 * Point2D before its 3D side is computed from the surface. Recomputing the 2D side relies on a 3D
 * tangent found earlier. The functions that drop samples work on neighbours in the list, so it
 * must follow the curve, and they keep its first and last sample.
 */
#include "sources/util/projection/ConversionSample.h"

#include <cmath>

#include "numeric/SortLaterFirst.h"
#include "sources/util/projection/Dtk_ExtendedUVSurf2.h"
#include "sources/util/projection/TangentToUV.h"

// All evaluations come before the first assignment, so a failure leaves the sample as it was.
int ConversionSample::ComputeFromCurve(CurveSpace space, const Dtk_Curve& curve,
                                       Dtk_Extension extension) {
  const Dtk_Result<Dtk_dir> point = curve.EvaluateDerivative(Param, 0, extension);
  if (!point) return point.status;
  if (!std::isfinite(point->Norm())) return dtkErrorCannotCompute;
  const Dtk_Result<Dtk_dir> tangent = curve.EvaluateDerivative(Param, 1, extension);
  if (!tangent) return tangent.status;
  const bool isUV = space == CurveSpace::kUV;
  if (WantDeriv2) {
    const Dtk_Result<Dtk_dir> second = curve.EvaluateDerivative(Param, 2, extension);
    if (!second) return second.status;
    (isUV ? Deriv2D2 : Deriv3D2) = *second;
  }
  (isUV ? Point2D : Point3D) = *point;
  (isUV ? Tang2D : Tang3D) = *tangent;
  return dtkNoError;
}

int ConversionSample::Compute3DFrom2D(const Dtk_Surface& surface, Dtk_Extension extension) {
  // A 3D tangent marks the sample as done. Without a 2D tangent only the point is filled, and a
  // later call computes it again.
  if (Tang3D) return dtkNoError;
  Dtk_GeometricalTools::Dtk_ExtendedUVSurf2 at(surface, AsPlace(Point2D),
                                               ProjectionFlag::kDerivatives, extension);
  if (const int status = at.ComputeUVFromDerivatives(surface)) return status;
  if (!std::isfinite(at.m_Point.Norm())) return dtkErrorCannotCompute;
  Point3D = at.m_Point;
  if (Tang2D) {
    // By the chain rule a 2D tangent (2, 1) becomes 2 * Su + Sv. If the result isn't finite, a
    // zero tangent is stored, which still counts as present.
    const Dtk_dir tangent = Tang2D->x * at.m_Su + Tang2D->y * at.m_Sv;
    Tang3D = std::isfinite(tangent.Norm()) ? tangent : Dtk_dir();
  }
  return dtkNoError;
}

void ConversionSample::Recompute2D(const Dtk_Surface& surface, const Dtk_2dVector& place) {
  Dtk_GeometricalTools::Dtk_ExtendedUVSurf2 at(surface, place, ProjectionFlag::kDerivatives,
                                               Dtk_Extension::kPolynomial);
  // The derivatives are only computed when there is a tangent to convert. The new place is taken
  // in either case, with a zero tangent if none can be told.
  const bool canTell = Tang3D && at.ComputeUV() == dtkNoError;
  Point2D = AsPoint(place);
  Tang2D =
      canTell ? Dtk_dir(AsPoint(Dtk_Tang3Dto2D(*Tang3D, {at.m_Su, at.m_Sv}).value)) : Dtk_dir();
}

// Zero stands both for a missing tangent and for a place where u or v is free.
Dtk_dir ConversionSample::TangentIn(CurveSpace space) const {
  if (UFree || VFree) return {};
  return (space == CurveSpace::kUV ? Tang2D : Tang3D).value_or(Dtk_dir());
}

void MergeSortPoints(std::vector<ConversionSample>& samples) {
  SortLaterFirst(std::span(samples), &ConversionSample::Param);
}

void RemoveClosePoints(std::vector<ConversionSample>& samples, CurveSpace space, double distance) {
  if (samples.size() < 3) return;
  std::vector<ConversionSample> kept{samples.front()};
  // Samples are measured against the last one kept, not their neighbour, so many small steps still
  // add up.
  const auto isApart = [&](const ConversionSample& sample) {
    return (sample.PointIn(space) - kept.back().PointIn(space)).Norm() > distance;
  };
  for (size_t i = 1; i + 1 < samples.size(); ++i)
    if (isApart(samples[i])) kept.push_back(samples[i]);
  // The last sample must stay, so a kept one too close to it gives way, but not the first. With
  // distance 1, the places 0, 0.6, 1.2, 2 leave 0 and 2.
  if (kept.size() > 1 && !isApart(samples.back())) kept.pop_back();
  kept.push_back(samples.back());
  samples = std::move(kept);
}

// The chord from the last sample that stays grows until the sample half way along leaves it. Then
// that one stays, and so does the chord's end. A sample stays where the curve runs back, which no
// chord would show.
void ThinPoints3D(std::vector<ConversionSample>& samples, double threshold) {
  constexpr size_t kFewestToThin = 20;
  constexpr double kPartOfLength = 0.01, kSmallestThreshold = 1e-6;
  if (samples.size() < kFewestToThin) return;
  // The threshold is held to a hundredth of the length: for length 5, 0.1 becomes 0.05. Tiny
  // curves keep the given one.
  if (const double part = kPartOfLength * PolylineLength3D(samples); part > kSmallestThreshold)
    threshold = std::min(threshold, part);
  std::vector<ConversionSample> kept{samples.front()};
  size_t start = 0;
  // A negative product means a turn of more than 90 degrees. It reads both neighbours, so i can be
  // neither end.
  const auto runsBackAt = [&](size_t i) {
    return (samples[i].Point3D - samples[i - 1].Point3D)
               .DotProduct(samples[i + 1].Point3D - samples[i].Point3D) < 0;
  };
  for (size_t i = 1; i + 1 < samples.size(); ++i) {
    if (runsBackAt(i)) {
      kept.push_back(samples[i]);
      start = i;
      continue;
    }
    // With start 0, the samples 1 and 2 are tested themselves, while for i = 6 it is sample 3.
    const ConversionSample& candidate = samples[i > start + 2 ? (start + i) / 2 : i];
    const Dtk_pnt from = kept.back().Point3D;
    const Dtk_dir chord = (samples[i + 1].Point3D - from).GetNormalized();
    // The chord has length 1, so the cross product's length is the candidate's distance from the
    // chord's line.
    if (!((candidate.Point3D - from).CrossProduct(chord).Norm() > threshold)) continue;
    kept.push_back(candidate);
    // The chord's end becomes the new start, and the loop goes on behind it. If that end is the
    // last sample, it is left to the line after the loop, which would otherwise add it twice.
    start = ++i;
    if (start + 1 < samples.size()) kept.push_back(samples[start]);
  }
  kept.push_back(samples.back());
  samples = std::move(kept);
}

double PolylineLength3D(const std::vector<ConversionSample>& samples) {
  double length = 0;
  for (size_t i = 1; i < samples.size(); ++i)
    length += (samples[i].Point3D - samples[i - 1].Point3D).Norm();
  return length;
}
