// The two surfaces as every stage of the general search sees them, and the solvers that put a point
// on both.
//
// When one is a plane without extra offset, and its ranges don't matter, both are moved so that it
// is z = 0. In this plane frame only the other one, the main surface, has parameters in play; those
// of the plane aren't kept up.
#pragma once

#include <memory>
#include <optional>
#include <span>

#include "cdtk/intersect/CDtkIntSf_Result.h"
#include "cdtk/intersect/search/MarchRecords.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

namespace cdtk::search {

struct Setting {
  std::array<const CDtk3d_Surf*, 2> surfaces{};  // they outlive the search
  CDtk3d_OffsetPair offsets{};                   // the part of their offsets that a caller added
  double tolerance = 0.01;
  bool fullSurfaces = false;
  bool allowPlaneFrame = true;
  double pointTolerance = CDtkIntSf_PointTolerance;
};

class SearchPair {
 public:
  explicit SearchPair(const Setting& setting);
  // Cuts directions without an end to what the other surface can reach, so that there are grids.
  void BoundRanges();

  const CDtk3d_Surf& Surface(size_t side) const { return *m_setting.surfaces[side]; }
  bool IsPlane(size_t side) const { return Surface(side).Kind() == CDtk3d_Kind::kPlan; }
  bool IsSameSurface() const { return m_sameSurface; }
  double Offset(size_t side) const { return m_setting.offsets[side]; }
  bool HasOffset() const;

  double Tolerance() const { return m_setting.tolerance; }
  double ChordTolerance() const { return m_hasPlanePartner ? Tolerance() / 2 : Tolerance(); }
  double PointTolerance() const { return m_setting.pointTolerance; }
  int FitOrder() const { return m_hasPlanePartner ? 3 : 4; }

  // The frame

  bool InPlaneFrame() const { return m_frame.has_value(); }
  size_t Main() const { return m_main; }
  std::span<const size_t> Sides() const;  // those in play
  std::span<const Param> Params() const;
  Dtk_pnt ToFrame(const Dtk_pnt& point) const;
  void MoveBack(CDtk3d_Curve& curve) const;

  // Parameters

  const CDtk3d_ParamRange& Range(Param p) const { return Surface(p.surface).Range(p.along); }
  bool IsClosed(Param param) const;  // the two ends of its range are one place
  bool IsOutside(const CDtk3d_ParamPair& uv, Param param) const;  // of its range
  // The end of the range that the parameter is at, or beyond.
  std::optional<double> ReachedBound(const CDtk3d_ParamPair& uv, Param param) const;
  // A share of the way, which is the short one across seams; inside the ranges.
  CDtk3d_ParamPair ParamsBetween(CDtk3d_ParamPair from, const CDtk3d_ParamPair& to,
                                 double share) const;
  // Puts the first parameter that is all but at an end of its range there, and marks the point.
  bool SnapToParamBoundary(Point& point) const;

  // N0 x N1 for normals of length 1, and its direction.
  Dtk_dir NormalProduct(const CDtk3d_ParamPair& uv) const;
  Dtk_dir IntersectionDirection(const CDtk3d_ParamPair& uv) const {
    return NormalProduct(uv).GetNormalized();
  }

  // Solvers. They start from the point's parameters.

  std::optional<Point> RefinePoint(const Point& start) const;
  // With a parameter held; in the plane frame, a second try holds the other one.
  std::optional<Point> SolveBoundaryPoint(const Point& start, Param fixed, int tries = 1) const;
  std::optional<Point> SolveContactPoint(const Point& start) const;  // where the surfaces touch

 private:
  struct Frame {
    Dtk_pnt origin;
    CDtk3d_Matrix axes;
  };
  using Records = CDtk3d_PointPair;
  using Record = CDtk3d_SurfPoint;

  CDtk3d_Surf& Own(size_t side);
  bool SnapToRangeEnds(Record& at, size_t side) const;
  bool HasJumped(const Dtk_2dpnt& from, const Dtk_2dpnt& to, size_t side) const;

  std::optional<Point> RefinePointTwoSurfaces(const Point& start) const;
  std::optional<Point> SolveConstrainedPoint(const Point& start, Param fixed) const;
  std::optional<Records> SolveTangentContact(const CDtk3d_ParamPair& start) const;
  std::optional<Point> StorePoint(Point point, Records at, bool tangential) const;
  std::optional<Point> StoreBoundaryPoint(Point point, Records at, Param fixed) const;
  ContactKind StoreContact(Point& point) const;

  std::optional<Point> RefinePlanePoint(const Point& start) const;
  class Brackets;
  enum class PlaneWalk { kArrives, kTouches, kMisses, kStuck, kFailed };
  PlaneWalk WalkToPlane(Record& at, Along free, Brackets& brackets) const;
  std::optional<Point> SolvePlaneBoundaryPoint(const Point& start, Along fixed, int tries) const;
  std::optional<Record> SolvePlaneTangency(Dtk_2dpnt uv) const;
  std::optional<Record> TangencyIfLevel(const Record& at, double limit) const;
  std::optional<Point> StorePlanePoint(const Point& point, Record at, bool tangential) const;
  std::optional<Point> StorePlaneBoundaryPoint(Point point, Record at) const;
  std::optional<Point> StoreOnPlane(Point point, Record at, bool tangential) const;

  Setting m_setting;
  std::array<std::unique_ptr<CDtk3d_Surf>, 2> m_clones;
  std::optional<Frame> m_frame;
  size_t m_main = 0;
  bool m_sameSurface;
  bool m_hasPlanePartner = false;
};

}  // namespace cdtk::search
