// A B-spline curve, polynomial or rational, of any degree.
#pragma once

#include <cstdint>
#include <span>

#include "geom/numeric/BSpline.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/curves/Dtk_Curve.h"

// What a curve is made of. The sum of the multiplicities is the number of points + degree + 1. No
// weights, or only zeros: a polynomial curve.
struct Dtk_NurbsDefinition {
  uint32_t degree = 0;
  Dtk_tab<double> knots;  // each distinct value once, rising
  Dtk_tab<uint8_t> multiplicities;
  Dtk_tab<Dtk_pnt> points;
  Dtk_tab<double> weights;
};

// Several files hold the class: construction and data here, evaluation in _Evaluate, knots and
// degree in _Knots, cutting and conversion in _Trim, joining in _Join.
class Dtk_NurbsCurve : public Dtk_Curve {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_NURBS_CURVE;

  // Null for what is no curve: counts that don't fit, knots that fall, a zero among the weights.
  static Dtk_NurbsCurvePtr CreateWithMultiplicities(const Dtk_NurbsDefinition& definition);
  static Dtk_NurbsCurvePtr Create(uint32_t degree, const Dtk_tab<double>& fullKnotVector,
                                  const Dtk_tab<Dtk_pnt>& points, const Dtk_tab<double>& weights);
  static Dtk_NurbsCurvePtr CreateCopy(const Dtk_NurbsCurve& other) {
    return new Dtk_NurbsCurve(other);
  }
  // The curves in chain order as one; null for none or for a gap that can't be closed.
  static Dtk_NurbsCurvePtr CreateByJoining(const Dtk_tab<Dtk_CurvePtr>& curves, double tolerance,
                                           bool reparametrize);
  static Dtk_NurbsCurvePtr CreateWithKnotReduction(const Dtk_NurbsCurve& source,
                                                   const Dtk_tab<double>& knots,
                                                   const Dtk_tab<uint8_t>& multiplicities);

  // --- Data; an index beyond the end throws "Out Of Range" ---
  uint32_t GetDegree() const;
  size_t GetNumKnots() const;  // distinct ones
  double GetKnotValue(size_t i) const;
  uint8_t GetKnotMultiplicity(size_t i) const;
  const Dtk_tab<double>& GetFullKnotVector() const;
  size_t GetNumPoints() const;
  const Dtk_pnt& GetPoint(size_t i) const;
  void SetPoint(size_t i, const Dtk_pnt& point);
  double GetWeight(size_t i) const;  // 1 for a polynomial curve
  bool IsRational() const;
  bool HasHighMultiplicityKnot() const;
  // The curve in the form of the numerical core: (w x, w y, w z, w) when it is rational.
  const BSpline& Spline() const;

  // The kind of curve that this is the form of; its own for a curve made as such.
  Dtk_TypeId GetKind() const { return m_kind; }
  void SetKind(Dtk_TypeId kind) { m_kind = kind; }
  void SetClosedFlag(bool closed);

  // --- Evaluation ---
  Dtk_Result<Dtk_Range> GetDomain() const override;
  bool IsClosed() const override;
  bool IsClosedWithTolerance(double tolerance) const override;
  Dtk_Result<Dtk_pnt> EvaluatePoint(double t) const override;
  Dtk_Result<Dtk_dir> EvaluateTangent(double t) const override;
  Dtk_Result<Dtk_PointAndTangent> EvaluatePointAndTangent(double t) const override;
  Dtk_Result<Dtk_dir> EvaluateDerivative(double t, int order, Dtk_Extension) const override;
  double EvaluateWeight(double t) const;
  Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt& point) const override;
  Dtk_pnt GetStartPoint() const override;
  Dtk_pnt GetEndPoint() const override;
  bool IsStraight() const override;
  Dtk_Result<Dtk_Box> GetBoundingBox(bool fromDiscretisation) const override;
  Dtk_PolylinePtr Discretize(int samples, double tolerance) const override;
  Dtk_NurbsCurvePtr ToNurbs() const override;

  // --- Knots and degree: the shape stays ---
  int InsertKnot(double knot, size_t times, double snapTolerance);
  uint32_t RemoveKnot(double knot, int times, double tolerance);  // how often it was removed
  int ElevateDegree(uint32_t degree);

  // --- Changes ---
  int TrimToRange(Dtk_Range& range, double knotTolerance);  // cuts; writes the range really left
  void Reparametrize(double start, double end);
  void Reverse() override;
  Dtk_NurbsCurvePtr GetTrimmedCopyLimitingMultiplicity() const;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Curve::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_EntityPtr Clone() const override { return CreateCopy(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;
  int Serialize(Dtk_SerialFile& file) override;

 private:
  Dtk_NurbsCurve() = default;

  Dtk_NurbsDefinition m_definition;
  Dtk_TypeId m_kind = kTypeId;
  uint8_t m_flags = 0;
};
