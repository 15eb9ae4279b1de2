// The foot of a point on a line, an ellipse or a NURBS curve.
//
//   Dtk_PointProjCurve2 foot(*curve, point, 1e-4, ProjectionFlag::kParameterU, extension);
//   if (foot.Projection() == dtkNoError) Use(foot.m_U, foot.m_Point, foot.m_Deriv);
#pragma once

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/projection/ProjectionFlags.h"

namespace Dtk_GeometricalTools {

// A place on a curve, or beyond its ends. A plain value that doesn't keep the curve alive: its
// caller does.
struct Dtk_ExtendedUCurve2 {
  Dtk_ExtendedUCurve2() = default;
  Dtk_ExtendedUCurve2(const Dtk_Curve& curve, double u, ProjectionFlags flags,
                      Dtk_Extension extension)
      : m_Curve(&curve), m_ExtensionMode(extension), m_Flags(flags), m_U(u) {}

  // Point and derivative at m_U. With Dtk_Extension::kPolynomial an open NURBS curve has none
  // beyond its ends. A failure gives the curve's code and leaves the fields.
  int ComputeU();

  const Dtk_Curve* m_Curve = nullptr;
  Dtk_Extension m_ExtensionMode{};
  ProjectionFlags m_Flags = ProjectionFlag::kAll;
  Dtk_pnt m_Point;
  Dtk_dir m_Deriv;
  double m_U = 0;
};

struct Dtk_PointProjCurve2 : Dtk_ExtendedUCurve2 {
  // What has given the answer. The names tell where the Newton search on a NURBS curve began.
  enum class Step {
    kNone,  // also for lines and ellipses
    kSeed,
    kNearestSample,
    kBeyondEnds,
    kBracket,
    kDenseBracket,
    kNearestPoint,  // the check behind the others
  };

  // The tolerance is that of Newton's last step, and of distances.
  Dtk_PointProjCurve2(const Dtk_Curve& curve, const Dtk_pnt& target, double tolerance,
                      ProjectionFlags flags, Dtk_Extension extension)
      : Dtk_ExtendedUCurve2(curve, 0, flags, extension), m_Target(target), m_Tolerance(tolerance) {}

  // Where the search begins. A foot that is found from there stands, also when another is nearer.
  void SetSeed(double u) {
    m_Flags |= ProjectionFlag::kSeedU;
    m_Seed = u;
  }

  // Finds m_U, m_Point and m_Deriv. The search starts within the trim, or anywhere on the curve
  // with kWholeCurve, but the foot may lie beyond both. The curve doesn't change.
  //
  // dtkWarningDegeneratePoint: no step was within the tolerance. The search ends at the first step
  //   below 1e-7, so with a finer tolerance a good foot can have this code.
  // dtkErrorOutOfRange: kCheckDistance is set, and the foot isn't at m_ExpectedDistance.
  //   After these two, the fields hold the best place that was met.
  // dtkErrorCannotCompute: the curve is a single point.
  // dtkErrorNotYetImplemented: another kind of curve, or ends that aren't clamped.
  int Projection();

  // One Newton search from m_U, with the same codes. Behind the iterate `divergenceStart` it ends
  // when the steps grow.
  int SolveOrtho(int divergenceStart);

  double Distance() const { return (m_Point - m_Target).Norm(); }

  Dtk_pnt m_Target;
  double m_ExpectedDistance = 0;
  double m_Tolerance = 0;
  double m_Seed = 0;
  Step m_Step = Step::kNone;
};

}  // namespace Dtk_GeometricalTools

// The direction may have any length. Without one the parameter is 0.
double Dtk_LineParameterOfPoint(const Dtk_Axis& line, const Dtk_pnt& point);
Dtk_pnt Dtk_ProjectPointOnLine(const Dtk_Axis& line, const Dtk_pnt& point);
