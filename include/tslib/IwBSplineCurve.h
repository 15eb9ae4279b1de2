// The kernel's NURBS curve: a clamped record, which it owns or borrows. Its natural interval is the
// knot range, and parameters outside it count as the nearer end. Lines and conics derive from it;
// they refuse the edits that would make the record another shape than their own.
#pragma once

#include "include/tslib/iwcurve.h"

enum class IwCurveForm : std::int32_t {
  kPolyline = 0,
  kCircularArc = 1,
  kEllipticArc = 2,
  kParabolicArc = 3,
  kHyperbolicArc = 4,
  kUnspecified = 5,
};

// From the weakest to the strongest.
enum class IwContinuityType : std::int32_t {
  kNone = 1,  // an end, or a gap
  kG0 = 2,
  kG1 = 3,  // within a degree
  kG2 = 5,
  kC1 = 6,
  kC1G2 = 7,
  kC2 = 8,
};
struct IwKnotContinuity {
  IwContinuityType lowest = IwContinuityType::kC2;  // of the inner knots
  std::vector<IwContinuityType> atKnots;            // for each distinct knot
};

struct IwControlPoints {
  std::vector<IwVector3d> points{};
  std::vector<double> weights{};  // none, or one for each point
};
struct IwBSplineData {
  std::uint32_t dimension = 3;
  int degree = 0;
  IwControlPoints poles{};
  gw_distinct_knots knots{};
  IwCurveForm form = IwCurveForm::kUnspecified;
  std::int32_t knotFlag = 1;  // kept for the caller; nothing here reads it
};

enum class IwPoleLayout : std::int32_t {
  kCartesian = 0,           // x, y, z
  kWeighted = 1,            // wx, wy, wz, w
  kCartesianAndWeight = 2,  // x, y, z, w
};
struct IwPole {
  IwVector3d point;
  double weight = 1;
};
struct IwEndPoles {
  IwPole start;
  IwPole end;
};
struct IwBSplineArrays {
  std::uint32_t dimension = 3;
  int degree = 0;
  IwCurveForm form = IwCurveForm::kUnspecified;
  std::span<const double> knots{};
  bool lacksOuterKnots = false;  // the first and the last are there once too seldom
  IwPoleLayout layout = IwPoleLayout::kCartesian;
  size_t stride = 3;
  std::span<const double> coordinates{};
};

// Another's record, which has to outlive the curve. An edit gives the curve a record of its own.
struct IwBorrowed {
  const gw_curve& record;
};

struct IwParameterPlace {
  bool inside = false;
  bool atEnd = false;
  double snapped = 0;
};

enum class IwEnd { kStart, kEnd };
enum class IwArcMode : std::int32_t { kQuadratic = 0, kQuintic = 1 };
enum class IwClosure { kOpen, kClosed };
enum class IwLineClass { kBSpline, kAnalytic };
enum class IwOrientation { kReversed, kKept };
enum class IwBlendKind : std::int32_t { kLinear = 1, kCosine = 2, kCubic = 3, kDoubleCosine = 4 };

// a x^2 + b xy + c y^2 + d x + e y + f = 0
struct IwConicEquation {
  double a, b, c, d, e, f;
};

struct IwTurn {
  IwLine3d axis{};
  double degrees = 0;
};
struct IwPoleRun {
  IwEnd end = IwEnd::kStart;  // from which it counts
  size_t count = 0;           // 0: all that follow
  bool fallsOff = false;      // the move fades along the run
};
enum class IwEndShape : std::int32_t {
  kPerpendicular = 1,  // to the first vector
  kDirection = 2,      // the curve runs out of this end along it
  kTangent = 3,        // and has its length, times the factor
  kFirstDerivative = 4,
  kSecondDerivative = 5,
  kThirdDerivative = 6,
};
struct IwWarp {
  IwVector3d startMove{};
  IwVector3d endMove{};
  IwTurn twist{};
  bool scales = false;  // to the new chord first
};
struct IwHermiteEnds {
  std::array<IwVector3d, 2> points{};
  std::array<IwVector3d, 2> tangents{};
  std::vector<IwVector3d> higher{};  // none, the two second derivatives, or the third ones too
};
enum class IwTangentLimit { kNone, kAvoidInflection };
enum class IwCrossingEnds { kFree, kOnOuterCutters };

class IwBSplineCurve : public IwCurve {
 public:
  IwBSplineCurve(IwContext* context, std::uint32_t dimension);  // without a record
  IwBSplineCurve(IwContext* context, std::uint32_t dimension, gw_curve record);
  IwBSplineCurve(IwContext* context, std::uint32_t dimension, IwBorrowed borrowed);
  IwBSplineCurve(IwContext* context, const IwBSplineCurve& source);  // plain, whatever the source
  ~IwBSplineCurve() override;

  IwType GetType() const override { return IwType::kBSplineCurve; }
  void Dump() const override;
  void CheckData() const override;

  // Creation. Arguments outside their limits are degenerate; angles are degrees, 0 to 360.

  // Clamped on the interval, which is the knots' domain unless given.
  static IwResult<IwBSplinePtr> CreateFromData(IwContext* context, const IwBSplineData& data,
                                               std::optional<IwExtent1d> interval = std::nullopt);
  static IwResult<IwBSplinePtr> CreateUniform(IwContext* context, std::uint32_t dimension,
                                              int degree, IwControlPoints poles, IwClosure closure);
  static IwResult<IwBSplinePtr> CreateDegenerate(IwContext* context, std::uint32_t dimension,
                                                 const IwVector3d& point);
  static IwResult<IwBSplinePtr> CreateLine(IwContext* context, std::uint32_t dimension,
                                           const IwSegment& segment,
                                           IwLineClass lineClass = IwLineClass::kBSpline);
  static IwResult<IwBSplinePtr> CreateCollapsedLine(IwContext* context, const IwVector3d& point);
  static IwResult<IwBSplinePtr> CreateArc(IwContext* context, std::uint32_t dimension,
                                          const IwArc& arc, IwArcMode mode = IwArcMode::kQuadratic);
  // The shorter way round, with the radius of the start.
  static IwResult<IwBSplinePtr> CreateArcThroughEnds(IwContext* context, const IwVector3d& centre,
                                                     const IwSegment& ends,
                                                     IwArcMode mode = IwArcMode::kQuadratic);
  // The arc's radius lies along X.
  static IwResult<IwBSplinePtr> CreateEllipticArc(IwContext* context, std::uint32_t dimension,
                                                  const IwArc& arc, double yRadius,
                                                  IwArcMode mode = IwArcMode::kQuadratic);
  // Point i has the parameter i. Tension 1 throughout gives the polyline.
  static IwResult<IwBSplinePtr> CreateCardinalSpline(IwContext* context,
                                                     std::vector<IwVector3d> points,
                                                     std::vector<double> tensions,
                                                     IwClosure closure);
  static IwResult<IwBSplinePtr> CreateConic(IwContext* context, const IwConicEquation& equation);
  static IwResult<IwBSplinePtr> ReadFromFile(IwContext* context, const std::string& path,
                                             size_t skippedCharacters);

  // The record.

  const gw_curve* GetCurveData() const;  // null when there is none, and none can be built
  bool IsBorrowed() const { return m_borrowed != nullptr; }
  IwCurveForm GetForm() const { return m_form; }
  IwStatus BuildCurveData() const override;
  IwResult<IwBSplineData> GetData() const;
  IwControlPoints GetControlPointsAndWeights() const;
  // Those that govern the interval.
  IwResult<std::vector<IwVector3d>> GetControlPointsInInterval(IwExtent1d interval) const;
  IwResult<IwPole> GetControlPoint(IwPoleLayout layout, size_t index) const;
  // A curve of dimension 2 leaves z out.
  IwStatus CopyControlPoints(IwPoleLayout layout, size_t first, size_t last, size_t stride,
                             std::span<double> out) const;
  IwStatus CopyKnots(size_t first, size_t last, std::span<double> out) const;
  virtual IwResult<IwEndPoles> GetEndPoints() const;
  virtual size_t GetControlPointCount() const;
  size_t GetBreakPointCount() const;
  int GetDegree() const override;
  IwExtent1d GetNaturalInterval() const override;
  virtual IwExtent1d GetAnalyticInterval() const { return GetNaturalInterval(); }
  gw_distinct_knots GetKnotsAndMultiplicities() const override;
  size_t GetKnotCount() const override;
  IwValidity PassesValidityCheck(int level) const override;  // only the levels 1 and 2 check

  // Queries.

  IwStatus Evaluate(double t, IwSide side, std::span<IwVector3d> out) const override;
  IwResult<IwVector3d> EvaluatePoint(double t) const override;
  IwResult<IwCurveBoxes> CalculateBoundingBox(IwExtent1d interval, IwBoxKinds kinds) const override;
  IwResult<IwPolyline> Tessellate(IwExtent1d interval,
                                  const IwTessellationLimits& limits) const override;
  virtual IwResult<IwKnotContinuity> GetContinuityAtKnots() const;
  // A parameter outside counts as the end whose point is within the tolerance of its own.
  IwResult<IwParameterPlace> ClassifyParameter(IwExtent1d interval, double tolerance,
                                               double t) const;
  bool IsRational() const override;
  IwResult<std::optional<IwLine3d>> IsLinear(std::uint32_t samples,
                                             double tolerance) const override;
  IwResult<std::optional<IwLine3d>> IsLinearOnInterval(IwExtent1d interval, std::uint32_t samples,
                                                       double tolerance) const;
  bool IsPlanar(double tolerance) const override;
  IwResult<IwPlaneTest> IsInPlane(const IwPlane3d& plane, double tolerance) const override;
  IwResult<bool> HasDegeneratePoint() const override;
  IwResult<std::vector<IwExtent1d>> GetDegenerateSpans() const override;

  // New curves.

  IwResult<IwCurvePtr> Copy(IwContext* context) const override;
  IwResult<IwCurvePtr> CopyMirrored(IwContext* context,
                                    const IwAxis2Placement& mirror) const override;
  IwResult<IwCurvePtr> CopyTrimmed(IwContext* context, IwExtent1d interval) const override;
  // A plain B-spline curve, trimmed. It costs what it holds, not what this curve holds.
  IwResult<IwBSplinePtr> CopyPiece(IwContext* context, IwExtent1d interval) const;
  IwResult<IwCurvePtr> ProjectOntoPlane(IwContext* context, IwProjection kind,
                                        const IwPlane3d& plane,
                                        const IwVector3d& directionOrEye) const override;
  IwResult<IwCurvePtr> RecognizeAnalyticCurve(IwContext* context,
                                              IwExtent1d interval) const override;
  // Cut at every knot whose continuity is the level or less.
  IwResult<std::vector<IwBSplinePtr>> SplitAtDiscontinuities(IwContext* context,
                                                             IwContinuityType level) const;

  // Each curve's end is the start of the next, and its knots follow on. The curves don't change.
  static IwResult<IwBSplinePtr> Join(IwContext* context,
                                     std::span<const IwBSplineCurve* const> curves,
                                     std::span<const IwOrientation> orientations = {});
  static IwResult<IwBSplinePtr> Join(IwContext* context, std::span<const IwBSplinePtr> curves);
  IwResult<IwBSplinePtr> MoveStart(IwContext* context, double t) const;  // of a closed curve
  // The piece between two old parameters comes to lie between the new ones. An old parameter
  // within the tolerance of a knot is that knot.
  IwResult<IwBSplinePtr> ReparametrizePiecewise(IwContext* context,
                                                std::span<const double> newParameters,
                                                std::span<const double> oldParameters,
                                                double tolerance) const;
  // Copies that meet cutter i at target i. Curves that meet them in falling order are reversed.
  static IwResult<std::vector<IwBSplinePtr>> AlignCurveCrossings(
      IwContext* context, std::span<IwBSplineCurve* const> curves,
      std::span<const IwCurve* const> cutters, std::vector<double> targets, IwCrossingEnds ends);
  IwResult<IwBSplinePtr> WarpEnds(IwContext* context, const IwWarp& warp) const;
  // Not supported: always an error.
  IwResult<IwBSplinePtr> Blend(IwContext* context, const IwBSplineCurve& other,
                               double weight) const;
  // Fills the entries that are null: with a copy where only one set has a curve, else by Blend.
  static IwStatus BlendSets(IwContext* context, IwExtent1d interval,
                            std::span<const IwBSplineCurve* const> first,
                            std::span<const IwBSplineCurve* const> second, IwBlendKind kind,
                            std::span<const double> parameters, std::span<IwBSplinePtr> blends);
  // The tangents get the length at which the three legs of the control polygon are equal.
  static IwResult<IwHermiteEnds> ScaleHermiteTangents(IwHermiteEnds ends, IwTangentLimit limit);

  // Changes.

  IwResult<IwExtent1d> Trim(IwExtent1d interval) override;
  IwStatus TrimWithinBounds(IwExtent1d interval) override;
  IwResult<IwExtent1d> Reverse(IwExtent1d interval) override;
  IwStatus Reparametrize(IwExtent1d interval) override;
  IwStatus Transform(const IwAxis2Placement& frame, const IwVector3d& scale = {1, 1, 1}) override;
  IwStatus MakeTwoDimensional() override;
  IwStatus MakeThreeDimensional() override;
  IwStatus ElevateDegree(int degree);
  IwStatus RemoveKnots(double tolerance);
  IwStatus SnapKnots(double tolerance);

  virtual IwStatus SetCurveData(gw_curve record);
  void AttachCurveData(gw_curve record);  // these two tell no attribute
  void AttachCurveData(IwBorrowed borrowed);
  // Form and knot flag stay as they are.
  IwStatus SetFromData(const IwBSplineData& data,
                       std::optional<IwExtent1d> interval = std::nullopt);
  IwStatus SetDataFromArrays(const IwBSplineArrays& arrays);

  // With a weight the point is taken as multiplied by it.
  virtual IwStatus SetEndControlPoint(const IwVector3d& point, IwEnd end,
                                      std::optional<double> weight = std::nullopt);
  IwStatus SetControlPoint(IwPoleLayout layout, size_t index, const IwPole& pole);
  // Turns the run that begins so many poles from its end, then shifts it.
  IwStatus MoveEndControlPoints(const IwPoleRun& run, size_t offset, const IwVector3d& shift,
                                const IwTurn& turn = {});
  IwStatus OffsetControlPointsFromAxis(double distance, const IwLine3d& axis);
  // Moves the end to the target, and then turns it. Shapes with derivatives are not supported.
  IwStatus ShapeEnd(IwEndShape shape, const IwPoleRun& run, const std::optional<IwVector3d>& target,
                    std::span<const IwVector3d> vectors, double lengthFactor = 1);
  IwStatus JoinWithCurve(IwEnd end, const IwBSplineCurve& other, IwEnd otherEnd);

  IwStatus WriteToFile(const std::string& path, IwFileHeader header) const override;
  void DebugDrawWithKnots() const;
  void DebugDrawControlPolygon() const override;

 protected:
  void SetForm(IwCurveForm form) { m_form = form; }
  // For a record that is derived from other data. An unset one is built again when needed.
  void KeepRecord(gw_curve record) const;
  bool HasRecord() const { return m_borrowed || !gw_curve_is_unset(m_record); }
  gw_curve& OwnRecord();  // to be changed

 private:
  IwBSplineCurve(IwContext* context, const IwBSplineCurve& source, gw_curve record);

  bool AllowsPoleEdits() const { return !IsAnalytic() && HasRecord(); }
  IwResult<IwPolyline> TessellateThroughCache(IwExtent1d interval,
                                              const IwTessellationLimits& limits) const;

  mutable gw_curve m_record;
  mutable const gw_curve* m_borrowed = nullptr;
  std::int32_t m_knotFlag = 1;
  IwCurveForm m_form = IwCurveForm::kUnspecified;
};

// The curve at this distance to the right of the basis, seen from the tip of the reference. Arcs
// about the reference stay exact. A basis with a kink is degenerate.
IwResult<IwBSplinePtr> IwApproximateOffsetCurve(const IwBSplineCurve& basis, IwContext* context,
                                                double tolerance, const IwVector3d& reference,
                                                double distance);
