// Geometric conditions on curves as functions whose zeros the local solvers find. Each object
// borrows its curves and serves one solve. Where the geometry is degenerate it answers an error,
// without a report. Derivatives at a knot are those from the right.
#pragma once

#include "include/tslib/iwcurve.h"
#include "sources/tslib/solvers/IwLocalSolveNd.h"

// A curve's point and its derivatives; those beyond the order asked for are zero.
struct IwJet {
  IwVector3d point, d1, d2, d3;
};
IwResult<IwJet> IwEvaluateJet(const IwCurve& curve, double t, size_t order);

inline IwVector3d IwUnit(const IwVector3d& v) { return v / v.Length(); }  // of one that isn't zero
// The derivative of v / |v|.
inline IwVector3d IwUnitDerivative(const IwVector3d& v, const IwVector3d& derivative) {
  return IwPerpendicularComponent(derivative, IwUnit(v)) / v.Length();
}

// The part of v across the axis, times the axis's squared length.
inline IwVector3d IwAcrossAxis(const IwVector3d& v, const IwVector3d& axis) {
  return axis.CrossProduct(v).CrossProduct(axis);
}
// From the reference's axis to the point.
inline IwVector3d IwRadialVector(const IwReference& axis, const IwVector3d& point) {
  return IwAcrossAxis(point - axis.point, axis.direction);
}

class IwIntegFuncEvalObj {
 public:
  virtual ~IwIntegFuncEvalObj() = default;
  virtual IwResult<double> Evaluate(double t) const;  // reports an error
};

// The speed.
class IwLengthIFEO final : public IwIntegFuncEvalObj {
 public:
  explicit IwLengthIFEO(const IwCurve& curve) : m_curve(curve) {}
  IwResult<double> Evaluate(double t) const override;

 private:
  const IwCurve& m_curve;
};

// The function behind a property. A missing value or direction is an error.
class IwCurvePropertyEFO final : public IwEvalFunctionObject {
 public:
  IwCurvePropertyEFO(const IwCurve& curve, const IwPropertyQuestion& question)
      : m_curve(curve), m_question(question) {}
  static bool CanAnswer(const IwPropertyQuestion& question);  // it brings the data that it needs
  IwResult<IwFunctionValue> Evaluate(double t) override;

 private:
  const IwCurve& m_curve;
  IwPropertyQuestion m_question;
};

// The tangent is perpendicular to the way from a point. With kMinimum Newton's steps lead towards
// the point, with kMaximum away from it. The tolerance is a square.
class IwFindPCExtremaEFO final : public IwEvalFunctionObject {
 public:
  IwFindPCExtremaEFO(const IwCurve& curve, const IwVector3d& point, double tolerance,
                     IwSolveMode mode)
      : m_curve(curve), m_point(point), m_tolerance(tolerance), m_mode(mode) {}
  IwResult<IwFunctionValue> Evaluate(double t) override;

 private:
  const IwCurve& m_curve;
  IwVector3d m_point;
  double m_tolerance;
  IwSolveMode m_mode;
  std::optional<double> m_scale;  // tames a fast curve; fixed by the first evaluation
};

// A point at a squared distance. The variables are the parameter and the squares of the three
// coordinate differences.
class IwCPDistAtENFO final : public IwEvalNFunctionsObject {
 public:
  IwCPDistAtENFO(const IwCurve& curve, const IwVector3d& point, double squaredDistance)
      : m_curve(curve), m_point(point), m_squaredDistance(squaredDistance) {}
  IwResult<bool> Evaluate(std::span<const double> x, std::span<double> values,
                          IwMatrix* jacobian) override;

 private:
  const IwCurve& m_curve;
  IwVector3d m_point;
  double m_squaredDistance;
};

// Two equations in one parameter on each of two curves.
class IwTwoCurveENFO : public IwEvalNFunctionsObject {
 public:
  struct Equation {
    double value = 0;
    double byFirst = 0;
    double bySecond = 0;
  };
  struct Equations {
    Equation first, second;
    bool converged = false;
  };

  IwResult<bool> Evaluate(std::span<const double> x, std::span<double> values,
                          IwMatrix* jacobian) final;

 protected:
  IwTwoCurveENFO(const IwCurve& first, const IwCurve& second, size_t order,
                 double leastSquaredSpeed)
      : m_first(first), m_second(second), m_order(order), m_leastSquaredSpeed(leastSquaredSpeed) {}

 private:
  virtual IwResult<Equations> EquationsAt(const IwJet& p, const IwJet& q) = 0;

  const IwCurve& m_first;
  const IwCurve& m_second;
  size_t m_order;
  double m_leastSquaredSpeed;
};

// The two points agree along two directions.
class IwCCIntersectENFO final : public IwTwoCurveENFO {
 public:
  IwCCIntersectENFO(const IwCurve& first, const IwCurve& second,
                    const std::array<IwVector3d, 2>& directions)
      : IwTwoCurveENFO(first, second, 1, kIwZeroSquared), m_directions(directions) {}

 private:
  IwResult<Equations> EquationsAt(const IwJet& p, const IwJet& q) override;

  std::array<IwVector3d, 2> m_directions;
};

// The points agree, and the unit tangents have this dot product.
class IwCCTangentIntENFO final : public IwTwoCurveENFO {
 public:
  IwCCTangentIntENFO(const IwCurve& first, const IwCurve& second, double cosine)
      : IwTwoCurveENFO(first, second, 2, kIwZero), m_cosine(cosine) {}

 private:
  IwResult<Equations> EquationsAt(const IwJet& p, const IwJet& q) override;

  double m_cosine;
};

// A common normal, or what stands for it in the question's mode, whose tolerance is a square here.
class IwFindCCNormalENFO final : public IwTwoCurveENFO {
 public:
  IwFindCCNormalENFO(const IwCurve& first, const IwCurve& second, const IwQuestion& question)
      : IwTwoCurveENFO(first, second, 2, kIwZeroSquared), m_question(question) {}

 private:
  IwResult<Equations> EquationsAt(const IwJet& p, const IwJet& q) override;
  IwVector3d Gap(const IwJet& p, const IwJet& q);

  IwQuestion m_question;
  std::optional<bool> m_startedOnCrossing;
};
