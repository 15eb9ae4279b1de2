// The NURBS curve in a plane, the form that every other pcurve can take. CDtk_NurbsCurve.h has its
// poles, knots and cuts, and says what may be relied on.
//
// Beyond its knot range a periodic curve is folded back by one period, another closed one stays at
// its end, and an open one goes on along its end derivative, whatever `Beyond` says. Curves that
// are handed back have the offset and the periods of this one.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "cdtk/nurbs/CDtk_NurbsCurve.h"
#include "cdtk/nurbs/fit/PoleInterpolation.h"

class CDtk2d_Circle;
class CDtk2d_Ellipse;
class CDtk2d_Hermite;
class CDtk2d_Hyperbola;
class CDtk2d_Parabola;
class CDtk2d_Polygon;

class CDtk2d_CNurbs final : public CDtk_NurbsCurve<CDtk2d_Curve>,
                            public CDtk2d_Copies<CDtk2d_CNurbs> {
 public:
  using Ptr = std::unique_ptr<CDtk2d_CNurbs>;
  static constexpr CDtk2d_Kind kKind = CDtk2d_Kind::kCNurbs;

  // From tables

  explicit CDtk2d_CNurbs(NurbsShape shape = {}) : CDtk_NurbsCurve(std::move(shape)) {}
  static Ptr Make(NurbsData data);  // null for what CDtk_NurbsShape::Make refuses
  // On uniform knots over [0, pole count].
  static Ptr FromPoles(int order, std::vector<Dtk_2dpnt> poles, std::vector<double> weights = {},
                       bool periodic = false);

  // Through points. fit/PoleInterpolation.h says how tangents take the place of points.

  using Points = std::vector<Dtk_2dpnt>;
  using EndTangents = CDtk_EndTangents<Dtk_2ddir>;
  // Over [0, number of points]. More than 70 points without tangents become the poles. Null when
  // two neighbours are one point, and when no system can be solved.
  static Ptr Interpolate(Points points, int order, const EndTangents& tangents = {},
                         bool periodic = false);
  // Its steps. The parameters run from 0 to 1.
  static std::optional<std::vector<double>> ChordLengthParams(const Points& points, bool periodic);
  static std::optional<CDtk_Collocation> ComputeInterpolationParams(const Points& points, int order,
                                                                    bool periodic);
  static std::optional<Points> SolveInterpolation(const Points& points,
                                                  const CDtk_Collocation& where);
  static std::optional<Points> SolveInterpolationWithTangents(Points points,
                                                              const CDtk_Collocation& where,
                                                              const EndTangents& tangents);

  // From other curves

  // The same points from the same start to the same end, with the same periods. A NURBS curve is
  // copied; the others run over [0, pole count]. Lines and circles take their offset into the
  // poles. Null for a range without an end, and for a conic without length.
  static Ptr FromCurve(const CDtk2d_Curve& source);
  static Ptr FromLine(const CDtk2d_Line& line);
  static Ptr FromCircle(const CDtk2d_Circle& circle);
  static Ptr FromEllipse(const CDtk2d_Ellipse& ellipse);
  static Ptr FromHyperbola(const CDtk2d_Hyperbola& hyperbola);
  static Ptr FromParabola(const CDtk2d_Parabola& parabola);
  static Ptr FromHermite(const CDtk2d_Hermite& hermite);
  // The points become poles, where the curve then passes near each: within 0.01, and 1e-4 of the
  // polygon's length.
  static Ptr FromPolygon(const CDtk2d_Polygon& polygon);
  void CopyFrom(const CDtk2d_CNurbs& source) { *this = source; }
  // Makes this curve the points centre + cos(a) u + sin(a) v, from a = 0 on.
  bool SetFullCircle(const Dtk_2dpnt& centre, const Dtk_2ddir& u, const Dtk_2ddir& v);

  // As a curve

  CDtk2d_Kind Kind() const override { return kKind; }
  std::unique_ptr<CDtk2d_Curve> Clone() const override { return Copy(); }
  Ptr Copy() const { return std::make_unique<CDtk2d_CNurbs>(*this); }
  int GetPointCount() const override { return PoleCount(); }
  // Neither compares the knots; poles may be whole periods apart. IsEqual also compares weights.
  bool IsEqual(const CDtk2d_Abs& other, double tolerance) const override;
  bool IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const override;
  CDtk2d_Box ComputeBoundingBox() const override;
  double AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const override;  // along chords
  std::unique_ptr<CDtk3d_Curve> Make3d() const override;

  // Neither fails. The first leaves at.t as it was given; the second keeps to the knot range.
  bool Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond beyond = {}) const override;
  bool EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int order,
                         Beyond beyond = {}) const override;

  void Scale(const Dtk_2dpnt& centre, double factor) override;
  void Rotate(const Dtk_2dpnt& centre, double angle) override;
  void Transform(const CDtk2d_Matrix& matrix) override;
  void ScaleAxes(double sx, double sy) override;
  // The neighbouring pole keeps its distance along the direction, which has length 1. Fewer than
  // four poles are first made four or more, by a higher order.
  void SetEndPointAndTangent(const Dtk_2dpnt& point, const Dtk_2ddir& direction,
                             bool atStart) override {
    SetEnd(point, direction, atStart);
  }

  // What the curve in space has under other names

  void SetUniformKnots(bool periodic) { MakeUniformKnots(periodic); }
  void UpdatePeriodicity() { UpdateState(); }
  void NormalizeRange() { NormalizeToPoleCount(); }
  void ClampPeriodic() { MakeNonPeriodic(); }
  bool ReparametrizeByChordLength() { return ReparametrizeSegmentsByPolygon(); }
  bool IsParamInKnotRange(double t) const { return IsParameterInKnotRange(t); }
  void Segment(double t1, const Dtk_2dpnt& first, double t2, const Dtk_2dpnt& last) {
    Restrict(t1, first, t2, last);
  }
  bool ExtractPiece(int first, int last, double t1, double t2) {
    return KeepPoleRange(first, last, t1, t2);
  }

  // Questions

  bool AllPolesCoincide() const { return m_shape.IsDegenerate(); }
  // From the first pole to the last, moved by the offset, when all poles lie on that way.
  std::optional<Dtk_2dAxis> IsStraight(double tolerance) const;
  // A knot that occurs too often, a span below 1e-5, or spans that differ a thousandfold. Knots
  // within 1e-6, less on a knot range below 1, are made equal on the way.
  bool HasBadKnots();

  // Other tables

  std::vector<double> ElevatedKnots(int more) const;  // for an order that is so much higher
  // The carrier in them: see Refined and Interpolated of the shape.
  std::optional<NurbsShape> RefineKnots(std::vector<double> knots, bool periodic = false) const;
  std::optional<NurbsShape> ElevateDegree(int order, std::vector<double> knots,
                                          bool periodic = false) const;
  // The same curve. It is a plain copy for an order that isn't higher, and when it would have more
  // than 500 poles; but a polyline always goes to order 3.
  Ptr RaiseOrder(int order) const;

  // New curves

  // Two NURBS curves with one offset keep their shapes: the next is shifted to meet this one, and a
  // slight kink at the joint is smoothed by at most 0.01. The result runs over [0, 1].
  std::unique_ptr<CDtk2d_Curve> Join(const CDtk2d_Curve& next) const override;
  // The pieces between the corners that turn by more than the angle, or whose legs differ fivefold.
  // Straight pieces are lines, and so are the bridges over gaps. A polyline has angles of its own,
  // 5 degrees and from 21 poles on 25. Kinks below 0.01 degrees are smoothed, which alone gives one
  // piece. None when nothing had to change.
  std::vector<std::unique_ptr<CDtk2d_Curve>> SplitAtCorners(double angleInDegrees) const;
  // A polyline as a line or a polygon. Null for a higher order, and when it turns to the right, or
  // to the left by more than the angle.
  std::unique_ptr<CDtk2d_Curve> ToPolygon(double angleLimit) const;

 protected:
  void DropCaches() override {
    m_box = {};
    m_nearest.reset();
  }

 private:
  friend class CDtk3d_CNurbs;  // the two are each other's images

  Ptr WithShape(std::optional<NurbsShape> shape) const;

  mutable CDtk2d_Box m_box;
};
