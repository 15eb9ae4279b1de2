// Two surfaces while a closed form intersects them, and the results so far.
//
// The routines see the surfaces in the order of their kinds: minor, then major. Pcurves and (u, v)
// pairs are in that order, too, until the results are taken. Only the sense of the curves follows
// the caller's order throughout.
#pragma once

#include <vector>

#include "cdtk/intersect/CDtkIntSf_Intersection.h"
#include "cdtk/intersect/CDtkIntSf_Tracer.h"

namespace cdtk::section {

using Status = CDtkIntSf_Status;
using Result = CDtkIntSf_Result;
using Seeds = std::vector<CDtkIntSf_Point>;
using enum CDtkIntSf_Status;

enum Side : size_t { kMinor = 0, kMajor = 1 };
inline constexpr Side kBothSides[] = {kMinor, kMajor};
inline Side Opposite(Side side) { return side == kMinor ? kMajor : kMinor; }

// A stretch of a line of constant u or v on one of the surfaces.
struct IsoLine {
  Side side;
  Along fixed;
  double value;
  Dtk_Range run;
};

class Section {
 public:
  explicit Section(const IntersectionRequest& request);

  // The surfaces

  const CDtk3d_Surf& Surface(Side side) const { return *m_setting.surfaces[side]; }
  template <class Kind>
  const Kind& As(Side side) const {
    return static_cast<const Kind&>(Surface(side));
  }
  Dtk_Plane Plane() const;  // the minor surface, which is one, with its offset
  double Tolerance() const { return m_setting.chordTolerance; }
  bool TakesFullSurfaces() const { return m_fullSurfaces; }
  Dtk_Range RangeOf(Side side, Along along) const;
  Dtk_Range RangeOr(const Dtk_Range& full, Side side, Along along) const;  // for full surfaces
  // How far a parameter of an analytic surface goes in a whole turn; 0 when it doesn't come round.
  double Turn(Side side, Along along) const;

  void ExchangeSides();       // before there are results
  void ExtendMajorSurface();  // to its natural extent, if full surfaces are asked for

  // Points and directions

  Dtk_2dpnt ParamOf(Side side, const Dtk_pnt& point) const;  // 0 on a seam
  CDtk3d_ParamPair ParamsOf(const Dtk_pnt& point) const;
  Dtk_2dpnt Unwrapped(Side side, Dtk_2dpnt uv, const Dtk_2dpnt& near) const;  // by whole turns
  Dtk_dir Sense(const CDtk3d_ParamPair& uv) const;  // N0 x N1 of length 1, or zero
  Dtk_dir InCallersOrder(const Dtk_dir& product) const { return m_exchanged ? -product : product; }
  bool RunsBackwards(const CDtk3d_Curve& curve) const;

  // Making results. What can't be made is missing in them.

  // The plane's pcurve of a line in it. It is unbounded, and has the line's parameters.
  std::unique_ptr<CDtk2d_Curve> PlaneParamLine(Side side, const Dtk_Axis& line) const;
  // The whole line; each surface is a plane, or has it for a generator.
  Result LineResult(const Dtk_Axis& line, uint32_t flags) const;
  // The curve and its pcurve on the line's own surface; with kClosed where that holds. A curve of
  // contact isn't oriented.
  Result IsoResult(IsoLine line, uint32_t flags = 0) const;
  // The same on the major surface, with the plane's pcurve.
  Result IsoResultInPlane(Along fixed, double value, const Dtk_Range& run,
                          uint32_t flags = 0) const;
  // The pcurve of an arc that runs in that direction of the surface, over so much of it.
  std::unique_ptr<CDtk2d_Curve> LineAlong(Side side, Along along, const CDtk3d_Curve& arc,
                                          double length) const;

  // Common points in the order of a branch, with tangents along it and no jumps at seams.
  Seeds SeedsAt(std::span<const Dtk_pnt> points) const;
  // By the tracer, or else through the seeds as they are.
  Result Traced(const Seeds& seeds, uint32_t flags) const;
  // By the tracer along a rough result, or else that one.
  Result Retraced(Result rough) const;

  // Adding results. These three drop one that lacks a curve, and answer whether they didn't.

  bool AddResult(Result result);
  bool AddOriented(Result result);
  // Twice when its pcurve on that side is a line on which the parameter is 0.
  bool AddWithSeamCopy(Result result, Side side, Along along);
  bool IsOnSeam(const Result& result, Side side, Along along) const;
  Result AcrossSeam(const Result& result, Side side, Along along) const;

  Status Outcome() const { return m_results.empty() ? kNone : kDone; }

  // Cuts the results at seams, moves them into the first period, and joins what meets elsewhere.
  void PostProcess();
  std::vector<Result> TakeResults() &&;

 private:
  CDtkIntSf_Tracer::Setting m_setting;
  std::unique_ptr<CDtk3d_Surf> m_extended;
  bool m_fullSurfaces;
  bool m_exchanged = false;  // the minor surface is the caller's second
  std::vector<Result> m_results;
};

// Sampling

// The steps into which an angle is divided, `least` at least: each turns by what leaves a gap of
// 0.02 between the circle and its tangent's foot.
int StepCount(double radius, double angle, int least = 12);
// At a double point the normals tell no tangent. These are turned along the branch.
void SetEndTangents(Seeds& seeds, const Dtk_dir& first, const Dtk_dir& last);
std::unique_ptr<CDtk3d_Curve> CubicThrough(std::span<const CDtkIntSf_Point> seeds);
std::unique_ptr<CDtk2d_Curve> PolygonThrough(const Seeds& seeds, Side side);

// Small things

inline constexpr double kAngleSnap = 1e-8;
inline bool AreParallel(const Dtk_dir& a, const Dtk_dir& b) {
  return CrossNorm(a, b) < CDtkIntSf_AngularTolerance;
}
inline bool AreSquare(const Dtk_dir& a, const Dtk_dir& b) {
  return std::abs(a.DotProduct(b)) < CDtkIntSf_AngularTolerance;
}
// Whether an iso-curve lies in a plane that is turned against its own by an angle of that sine. The
// larger the curve, the farther it leaves the plane.
inline bool KeepsToPlane(double sine, double size) {
  constexpr double kOffPlane = 0.005;  // millimetres
  return std::abs(sine) < CDtkIntSf_AngularTolerance && std::abs(sine) * size < kOffPlane;
}
inline bool IsZero(double length) { return std::abs(length) < kTolerance; }
inline Dtk_dir TurnedAlong(const Dtk_dir& vector, const Dtk_dir& way) {
  return vector.DotProduct(way) < 0 ? -vector : vector;
}
// At the edge of a tolerance a square may come out just below 0.
inline double Root(double square) { return std::sqrt(std::max(square, 0.0)); }
inline double Leg(double hypotenuse, double other) {
  return Root((hypotenuse - other) * (hypotenuse + other));
}
inline double HeightAbove(const Dtk_Plane& plane, const Dtk_pnt& point) {
  return (point - plane.point).DotProduct(plane.normal);
}
// How far it is along the line to the plane.
inline double WayTo(const Dtk_Plane& plane, const Dtk_Axis& line) {
  return -HeightAbove(plane, line.point) / line.direction.DotProduct(plane.normal);
}
inline double ParamAtShare(const CDtk_CurveState& curve, double share) {
  return std::lerp(curve.Start(), curve.End(), share);
}
inline Dtk_pnt MeanPoint(const CDtk3d_PointPair& pair) {
  return pair[0].P + (pair[1].P - pair[0].P) / 2;
}

}  // namespace cdtk::section
