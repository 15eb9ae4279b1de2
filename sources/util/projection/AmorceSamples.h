// Start values ("amorces") for the projection of a point onto a curve: a few samples of the curve,
// more of them where the foot must lie, and the choice among them.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/projection/ProjectionFlags.h"

namespace Dtk_GeometricalTools {

struct AmorceSample {
  double U = -1;
  Dtk_pnt Point{};
  Dtk_dir Tangent{};  // the derivative
  double Dist2 = -1;  // from the target; negative until it is known
};

// Whether the foot of the target passes between the two.
bool IsBracketing(const AmorceSample& a, const AmorceSample& b, const Dtk_pnt& target);
// The parameter of the target's foot on their chord; nothing when they are one point.
std::optional<double> ChordEstimate(const AmorceSample& a, const AmorceSample& b,
                                    const Dtk_pnt& target);
void Dtk_SortSamples(std::span<AmorceSample> samples);  // by rising U

struct AmorceSettings {
  std::optional<Dtk_pnt> target{};  // with it the samples are refined about its feet
  int densifyPasses = 0;            // each halves all intervals
  Dtk_Extension extension{};
  bool extendEnds = false;  // a NURBS curve gets a sample a thousandth beyond each end
  ProjectionFlags flags = 0;
};

// What is sampled, rising: the trim, or with kWholeCurve the domain.
Dtk_Range AmorceRange(const Dtk_Curve& curve, ProjectionFlags flags);

enum class SeedChoice { kNearest, kBracketing };

// The curve must outlive its samples. A place that can't be evaluated gives no sample.
class AmorceSamples {
 public:
  AmorceSamples(const Dtk_Curve& curve, const AmorceSettings& settings)
      : m_Curve(curve), m_Settings(settings) {}

  // Samples lines, ellipses and NURBS curves; they are sorted afterwards, and there is one at
  // least. dtkWarningDegeneratePoint for other kinds and for a range without length,
  // dtkErrorCannotCompute for a curve that is one point, or the code of the evaluation.
  int AmorceSwitchCurve();

  // The sample nearest to the target. With kBracketing, where several intervals hold a foot, the
  // start of the one that is nearest to `u`.
  double ChooseSeed(double u, const Dtk_pnt& target, SeedChoice choice);

  const std::vector<AmorceSample>& Samples() const { return m_Samples; }

 private:
  void AmorceLine();
  void AmorceEllipse();
  int AmorceNurbs();
  void AmorceHugeNurbsQuick();
  int AffineAccelerate(const Dtk_Range& range, double length);
  void AddEvenly(size_t count);
  void RefineBracketing();
  void SubdivideByAngle(AmorceSample a, AmorceSample b);
  void AddChordEstimates(const AmorceSample& a, const AmorceSample& b);
  std::vector<AmorceSample> SplitAtKnots(const AmorceSample& a, const AmorceSample& b);
  void Densify();
  void SortByParameter() { Dtk_SortSamples(m_Samples); }
  void ComputeDistances(const Dtk_pnt& target);
  double ChooseNearest() const;
  double ChooseBracketing(double u, const Dtk_pnt& target) const;

  std::optional<AmorceSample> SampleOnCurve(double u);
  std::optional<AmorceSample> SampleExtended(double u);
  void Add(const std::optional<AmorceSample>& sample);

  const Dtk_Curve& m_Curve;
  AmorceSettings m_Settings;
  std::vector<AmorceSample> m_Samples;
  int m_EvaluationFailure = dtkNoError;  // the last one
};

}  // namespace Dtk_GeometricalTools
