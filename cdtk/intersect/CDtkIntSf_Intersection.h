// The curves along which two surfaces meet. The constructors do all the work; the surfaces aren't
// changed, and aren't needed afterwards.
//
// Pairs of analytic surfaces, and planes with swept ones, have closed forms for their usual
// positions; everything else is searched for. Lines, conics and iso-curves are exact. Traced and
// fitted curves, and the images of pcurves, stray by up to three times the tolerance. Curves run
// along N0 x N1, except curves of contact and the search's iso-curves and two-point pieces. They
// end at seams, and a curve on a seam comes once for each side. Closed forms may reach beyond the
// surfaces' ranges.
#pragma once

#include <vector>

#include "cdtk/intersect/CDtkIntSf_Result.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

struct IntersectionRequest {
  std::array<const CDtk3d_Surf*, 2> surfaces{};
  CDtk3d_OffsetPair offsets{};  // on top of the surfaces' own
  // The result nearest to it comes first and, when that is closed, has its ends far from it.
  const Dtk_pnt* reference = nullptr;
  double tolerance = 0.01;    // a thin cylinder, sphere or torus lowers it
  bool fullSurfaces = false;  // their natural extent in place of their ranges
  bool analyticOnly = false;  // no search
};

class CDtkIntSf_Intersection {
 public:
  explicit CDtkIntSf_Intersection(const IntersectionRequest& request);
  // The intersection along a curve that runs near it. kNone when that is exact already.
  CDtkIntSf_Intersection(const CDtk3d_Surf& surface0, const CDtk2d_Curve& pcurve0,
                         const CDtk3d_Surf& surface1, const CDtk2d_Curve& pcurve1,
                         const CDtk3d_Curve& curve, double tolerance);

  CDtkIntSf_Status Status() const { return m_status; }
  int Count() const { return static_cast<int>(m_results.size()); }
  // Each has all three curves, and its pcurves have their surfaces' periods.
  const std::vector<CDtkIntSf_Result>& Results() const { return m_results; }
  std::vector<CDtkIntSf_Result> TakeResults() && { return std::move(m_results); }

  // With kOffsetRefused: the surfaces that can't bear their offsets. Else 0.
  enum Refusal : uint32_t { kFirstRefuses = 32, kSecondRefuses = 64 };
  uint32_t FailureMark() const { return m_failureMark; }

 private:
  bool Init(const IntersectionRequest& request);  // false when a surface collapses
  void LimitTolerance(const CDtk3d_Surf& surface);
  void Compute();
  CDtkIntSf_Status IntersectGeneral();  // appends to the results
  void PutNearestResultFirst(const Dtk_pnt& reference);
  void MoveClosureAwayFrom(const Dtk_pnt& reference);

  // Only for the constructors. Its surfaces have the extra offsets in them already.
  IntersectionRequest m_request;
  std::vector<CDtkIntSf_Result> m_results;
  CDtkIntSf_Status m_status = CDtkIntSf_Status::kNone;
  uint32_t m_failureMark = 0;
};
