// The interface of every curve of the kernel. A class has to answer Evaluate, EvaluatePoint and
// GetNaturalInterval; measuring, sampling, approximating and solving then work on it. What a class
// doesn't offer is reported and answered as an error. New curves belong to the caller.
//
// Every change goes between the events kBeforeChange and kAfterChange, so that nothing that was
// derived from a curve outlives its shape.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "include/tslib/IwSolution.h"
#include "include/tslib/gw_curve.h"
#include "sources/tslib/base/IwAObject.h"
#include "sources/tslib/geometry/Arcs.h"
#include "sources/tslib/geometry/IwPseudoBox.h"

class IwCurve;
class IwBSplineCurve;

using IwCurvePtr = std::unique_ptr<IwCurve>;
using IwBSplinePtr = std::unique_ptr<IwBSplineCurve>;
using IwCurveList = std::vector<IwCurvePtr>;

using IwSolutions = IwResult<IwSolutionArray>;
using IwLocalSolution = IwResult<std::optional<IwSolution>>;
// No array: the closed form doesn't decide the case, and a search has to.
using IwClosedForm = IwResult<std::optional<IwSolutionArray>>;

struct IwCurveSample {
  IwVector3d point;
  IwVector3d derivative;
};

enum class IwBoxKinds { kAligned, kOriented, kBoth };
struct IwCurveBoxes {  // one that wasn't asked for is empty
  IwExtent3d aligned;
  IwPseudoBox oriented;
};

struct IwTessellationLimits {  // 0 is no limit
  double chordHeight = 0;
  double degrees = 0;
  std::uint32_t steps = 0;  // at least about so many
};
struct IwPolyline {
  std::vector<double> parameters;
  std::vector<IwVector3d> points;
};

struct IwPointOnCurve {
  double parameter = 0;
  double distance = 0;
};

struct IwPlaneTest {
  bool inPlane = false;
  double largestDistance = 0;  // 0 when an end or the middle already lies too far off
};

enum class IwArcs { kAsCubics, kRecognize };
struct IwApproximation {
  IwBSplinePtr curve;
  double deviation = 0;  // the largest that was measured
};

enum class IwProjection : std::int32_t { kParallel = 0, kCentral = 1 };

enum class IwShapeKind : std::int32_t { kRationalArc = 0, kArc = 1, kStraight = 2, kPoint = 10 };
struct IwShape {
  std::optional<IwShapeKind> kind;
  double chord = 0;
  double radius = 0;
  double factor = 1;
};

enum class IwValidity : std::int32_t { kValid = 0, kBadRecord = 2 };
enum class IwFileHeader { kWith, kWithout };
enum class IwTravel { kForward, kBackward };
struct IwChordStep {
  double parameter = 0;
  bool leftInterval = false;
};

class IwCurve : public IwAObject {
 public:
  ~IwCurve() override;

  void NotifyAttributes(IwEvent event, IwObject* a = nullptr, IwObject* b = nullptr) override;
  IwType GetType() const override { return IwType::kCurve; }
  void Dump() const override;

  // Evaluation.

  // out[0] becomes the point, out[k] the k-th derivative; at a knot from the side asked for.
  virtual IwStatus Evaluate(double t, IwSide side, std::span<IwVector3d> out) const;
  virtual IwResult<IwVector3d> EvaluatePoint(double t) const;
  IwResult<IwCurveSample> EvaluateSample(double t, IwSide side = IwSide::kFromRight) const;
  // The same in the class's own parameter: for an ellipse the angle in degrees.
  virtual IwStatus EvaluateAnalytic(double t, IwSide side, std::span<IwVector3d> out) const;
  // Point, tangent, curvature vector and torsion vector, as many as there is room for.
  IwStatus EvaluateGeometric(double t, IwSide side, std::span<IwVector3d> out) const;
  double MapParameter(double t) const { return t; }
  double UnmapParameter(double t) const { return t; }

  // What the curve is.

  std::uint32_t GetDimension() const { return m_dimension; }
  IwObject* GetOwningTopology() const { return m_owningTopology; }
  virtual int GetDegree() const { return 3; }
  virtual IwExtent1d GetNaturalInterval() const;
  virtual gw_distinct_knots GetKnotsAndMultiplicities() const { return {}; }
  virtual size_t GetKnotCount() const { return 2; }
  virtual IwStatus BuildCurveData() const;
  virtual IwValidity PassesValidityCheck(int /*level*/) const { return IwValidity::kValid; }

  // Shape.

  virtual bool IsAnalytic() const { return false; }  // a line or a conic
  virtual bool IsBounded() const { return true; }
  virtual bool IsRational() const;
  // The ends meet, and the middle lies elsewhere. Tolerance 0 means rounding.
  virtual bool IsClosed(IwExtent1d interval, double tolerance = 0) const;
  bool IsClosedSmooth(IwExtent1d interval) const;  // and the tangents agree within a degree
  virtual bool IsDegenerate(double tolerance) const;
  // The start, and the vector from there to the end; none when the curve isn't straight.
  virtual IwResult<std::optional<IwLine3d>> IsLinear(std::uint32_t samples, double tolerance) const;
  virtual bool IsPlanar(double /*tolerance*/) const { return false; }
  virtual IwResult<IwPlaneTest> IsInPlane(const IwPlane3d& plane, double tolerance) const;
  virtual IwResult<bool> HasDegeneratePoint() const { return {}; }
  virtual IwResult<std::vector<IwExtent1d>> GetDegenerateSpans() const { return {}; }
  // X points to the start, so the arc begins at 0 degrees; it runs counter-clockwise about Z.
  std::optional<IwArc> IsCircularArc(std::uint32_t samples, double tolerance) const;
  // A free-form curve is an error.
  IwResult<IwShape> ClassifyShape(double tolerance) const;

  // Measures.

  virtual double ApproximateLength(IwExtent1d interval, std::uint32_t chords = 5) const;
  IwResult<double> GetLength(IwExtent1d interval, double tolerance) const;
  IwResult<double> GetParameterAtLength(double start, double signedLength) const;
  IwResult<IwChordStep> StepByChordLength(IwExtent1d interval, double start, IwTravel travel,
                                          double chord, double relativeTolerance) const;
  virtual IwResult<IwCurveBoxes> CalculateBoundingBox(IwExtent1d interval, IwBoxKinds kinds) const;
  virtual IwResult<IwPolyline> Tessellate(IwExtent1d interval,
                                          const IwTessellationLimits& limits) const;
  // How far samples of the other curve, from one parameter to another, lie from this one. With 0
  // samples it chooses them, and refines the maximum. It stops at the first beyond the bound.
  IwResult<double> GetMaxDeviation(IwExtent1d interval, const IwCurve& other, double otherStart,
                                   double otherEnd, std::uint32_t samples,
                                   std::optional<double> bound = std::nullopt) const;

  // New curves.

  virtual IwResult<IwCurvePtr> Copy(IwContext* context) const;
  virtual IwResult<IwCurvePtr> CopyMirrored(IwContext* context,
                                            const IwAxis2Placement& mirror) const;
  // What Copy and then Trim give.
  virtual IwResult<IwCurvePtr> CopyTrimmed(IwContext* context, IwExtent1d interval) const;
  virtual IwResult<IwCurvePtr> ProjectOntoPlane(IwContext* context, IwProjection kind,
                                                const IwPlane3d& plane,
                                                const IwVector3d& directionOrEye) const;
  // The line or circle that equals the curve over the interval, parameters too; or null.
  virtual IwResult<IwCurvePtr> RecognizeAnalyticCurve(IwContext*, IwExtent1d) const { return {}; }
  // Cubic spans with the curve's parameters and a knot at each of the rising breaks. A stretch
  // between two breaks is halved until the tolerance holds, down to a thousandth of it.
  IwResult<IwApproximation> ApproximateByBSpline(IwContext* context, std::span<const double> breaks,
                                                 double tolerance, IwArcs arcs) const;
  IwResult<IwBSplinePtr> CreatePolynomialBSpline(IwContext* context, double tolerance) const;
  IwResult<IwCurveList> SplitAtParameters(IwContext* context, std::span<const double> rising) const;
  // The parts on the side that the normal points to.
  IwResult<IwCurveList> ClipByPlane(IwContext* context, const IwPlane3d& plane) const;

  // Changes. One that fails leaves the curve as it was.

  virtual IwResult<IwExtent1d> Trim(IwExtent1d interval);  // answers the snapped one
  // For lines and conics the interval is the analytic one, and may make the curve longer.
  virtual IwStatus TrimWithinBounds(IwExtent1d interval);
  IwResult<IwCurvePtr> SplitAt(IwContext* context, double t);  // answers the part behind t
  virtual IwResult<IwExtent1d> Reverse(IwExtent1d interval);   // answers where that lies now
  virtual IwStatus Reparametrize(IwExtent1d interval);
  // Scales about the origin, then moves into the frame.
  virtual IwStatus Transform(const IwAxis2Placement& frame, const IwVector3d& scale = {1, 1, 1});
  virtual IwStatus MakeTwoDimensional();
  virtual IwStatus MakeThreeDimensional();
  // Replaces each smoothly closed curve by one that starts where it comes nearest to this one.
  IwStatus MoveSeamsToCrossings(IwContext* context, std::span<IwCurvePtr> curves) const;

  // Points.

  IwResult<std::optional<IwPointOnCurve>> FindPointParameter(
      IwExtent1d interval, const IwVector3d& point, double tolerance,
      std::optional<double> start = std::nullopt) const;
  // An end of the interval counts only when the direction leads from there into it.
  IwResult<std::optional<IwPointOnCurve>> FindPointParameterOriented(
      IwExtent1d interval, const IwVector3d& point, const std::optional<IwVector3d>& direction,
      double tolerance, std::optional<double> start = std::nullopt) const;
  virtual IwResult<double> GetParameterOfPoint(const IwVector3d& point) const;  // the analytic one
  // An error, without a report, where there is no closed form.
  virtual IwSolutions AnalyticPointSolve(IwExtent1d interval, const IwVector3d& point,
                                         const IwQuestion& question) const;
  // GlobalPointSolve in analytic parameters. It sets a line or an ellipse to the interval.
  virtual IwSolutions PointSolve(IwExtent1d interval, const IwVector3d& point,
                                 const IwQuestion& question);
  IwSolutions GlobalPointSolve(IwExtent1d interval, const IwVector3d& point,
                               const IwQuestion& question) const;
  IwLocalSolution LocalPointSolve(IwExtent1d interval, const IwVector3d& point,
                                  const IwQuestion& question, double start) const;

  // Properties.

  IwSolutions GlobalPropertySolve(IwExtent1d interval, const IwPropertyQuestion& question) const;
  IwLocalSolution LocalPropertySolve(IwExtent1d interval, const IwPropertyQuestion& question,
                                     double start) const;

  // Two curves. The first parameter of a solution lies on this one.

  IwSolutions GlobalCurveSolve(IwExtent1d interval, const IwCurve& other, IwExtent1d otherInterval,
                               const IwQuestion& question) const;
  IwLocalSolution LocalCurveSolve(IwExtent1d interval, const IwCurve& other,
                                  IwExtent1d otherInterval, const IwQuestion& question,
                                  IwParameterPair start) const;
  IwSolutions GlobalCurveIntersect(IwExtent1d interval, const IwCurve& other,
                                   IwExtent1d otherInterval, double tolerance) const;
  IwSolutions GlobalSelfIntersect(IwExtent1d interval, double tolerance) const;
  IwLocalSolution LocalCurveIntersect(IwExtent1d interval, const IwCurve& other,
                                      IwExtent1d otherInterval, double tolerance,
                                      IwParameterPair start) const;
  struct EndContacts {
    IwSolutionArray solutions;
    bool needsSearch = true;
  };
  IwResult<EndContacts> FindEndContactsAndOverlaps(IwExtent1d interval, const IwCurve& other,
                                                   IwExtent1d otherInterval,
                                                   double tolerance) const;
  IwSolutions FindEndOverlaps(IwExtent1d interval, const IwCurve& other, IwExtent1d otherInterval,
                              double tolerance, const IwPseudoBox* box = nullptr,
                              const IwPseudoBox* otherBox = nullptr) const;
  // Decides pairs of lines and circles, through the two that follow.
  IwClosedForm AnalyticCurveIntersect(IwExtent1d interval, const IwCurve& other,
                                      IwExtent1d otherInterval, double tolerance) const;
  virtual IwClosedForm IntersectWithLine(IwExtent1d interval, const IwCurve& line,
                                         IwExtent1d lineInterval, double tolerance) const;
  virtual IwClosedForm IntersectWithEllipse(IwExtent1d interval, const IwCurve& ellipse,
                                            IwExtent1d ellipseInterval, double tolerance) const;

  // Files and the debug display.

  virtual IwStatus WriteToFile(const std::string& path, IwFileHeader header) const;  // appends
  void DebugDraw() const;
  void DebugDrawDerivatives(double t, size_t order) const;
  void DebugDrawCurvatureComb(double scale, std::uint32_t steps) const;
  virtual void DebugDrawControlPolygon() const;

 protected:
  IwCurve(IwContext* context, std::uint32_t dimension)
      : IwAObject(context), m_dimension(dimension) {}
  IwCurve(IwContext* context, const IwCurve& source)
      : IwAObject(context, source), m_dimension(source.m_dimension) {}

  void SetDimension(std::uint32_t dimension) { m_dimension = dimension; }

  // Runs an edit between the two events.
  template <class Edit>
  void Change(const Edit& edit) {
    NotifyAttributes(IwEvent::kBeforeChange);
    edit();
    NotifyAttributes(IwEvent::kAfterChange);
  }

 private:
  std::uint32_t m_dimension;  // 2 in a parameter plane, else 3
  IwObject* m_owningTopology = nullptr;
};

// Stands for the computations that the kernel doesn't have: reports and answers an error.
IwStatus IwUnsupportedOperation();
