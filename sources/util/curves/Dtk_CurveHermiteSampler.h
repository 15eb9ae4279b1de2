// Any curve that has first derivatives as a cubic one that follows it closely.
#pragma once

#include <vector>

#include "sources/util/curves/Dtk_Curve.h"

// Samples lie where the curve needs them. The cubic curve has the samples' points and derivatives
// at the same parameters.
class Dtk_CurveHermiteSampler {
 public:
  // Starts with five samples, even over the rising range. The curve must outlive the sampler.
  Dtk_CurveHermiteSampler(const Dtk_Curve& curve, const Dtk_Range& range);

  // Halves each interval up to so many times, as long as the cubic curve strays farther there.
  void Refine(double tolerance, int depth);

  // Null where the refinement broke off: a curve that needs more than 20,000 samples isn't sound.
  Dtk_NurbsCurvePtr BuildNurbs() const;

 private:
  struct Sample {
    double parameter;
    Dtk_pnt point;
    Dtk_dir derivative;
  };

  bool HasTooMany() const;
  Sample At(double t) const;
  // Appends the samples that are needed between the last one and the end, then the end.
  void Append(const Sample& end, double tolerance, int depth);
  bool Strays(const Sample& start, const Sample& end, double tolerance) const;

  const Dtk_Curve& m_curve;
  std::vector<Sample> m_samples;  // rising
};
