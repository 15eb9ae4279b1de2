/*
 * Trims the curve's NURBS form to its domain and rebuilds it from a cubic Hermite sampler refined
 * to the tolerance, with the attributes and dimension of the source.
 */
#include "sources/util/curves/PolynomialForm.h"

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_CurveHermiteSampler.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

Dtk_NurbsCurvePtr Dtk_ApproximateNonRational(const Dtk_Curve& curve, double tolerance) {
  constexpr int kMostHalvings = 16;
  const Dtk_NurbsCurvePtr form = curve.ToNurbs();
  if (!form) return nullptr;
  Dtk_TrimNurbsCurveToDomain(*form);
  Dtk_CurveHermiteSampler sampler(*form, form->GetDomain().value);
  // The second argument puts a bound on the refinement.
  sampler.Refine(tolerance, kMostHalvings);
  const Dtk_NurbsCurvePtr cubic = sampler.BuildNurbs();
  if (!cubic) return nullptr;
  cubic->CopyInfo(curve);
  cubic->SetDimension(curve.GetDimension());
  return cubic;
}
