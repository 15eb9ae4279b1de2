// NURBS curves in space from a few points and tangents, and through lists of points. All answer
// null for input that gives no curve. Unless it says otherwise, they run over [0, pole count].
#pragma once

#include <span>
#include <vector>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/nurbs/fit/PoleInterpolation.h"

// The curve of these tables, whose knots are not periodic, cut to [t1, t2].
CDtk3d_CNurbs::Ptr CDtk_NurbsOnRange(CDtk_NurbsData<Dtk_pnt> data, double t1, double t2);

// --- Arcs and blends ---

// A conic arc that leaves for the corner and arrives from it: a quarter circle when the two legs
// are equal and square to each other.
CDtk3d_CNurbs::Ptr CDtk_ThreePointArc(const Dtk_pnt& start, const Dtk_pnt& corner,
                                      const Dtk_pnt& end);

// The short arc about the centre, bent to end in the second point and to follow both unit tangents.
CDtk3d_CNurbs::Ptr CDtk_TangentArc(const Dtk_Axis& start, const Dtk_Axis& end,
                                   const Dtk_pnt& centre);

// Two conic spans from one point to another, or one span when the second tangent is zero.
struct CDtk_BlendEnd {
  Dtk_pnt point;
  Dtk_dir tangent;  // of length 1, pointing into the curve at both ends
  double weight = 1;
  double scale = 1;  // of the leg along the tangent
};
CDtk3d_CNurbs::Ptr CDtk_RationalBlend(const CDtk_BlendEnd& start, const CDtk_BlendEnd& end);

// --- Cubics, a span between each two points ---

// Along a unit tangent at each point; one shorter than 1e-4 is taken from the neighbours.
CDtk3d_CNurbs::Ptr CDtk_PiecewiseCubic(std::span<const Dtk_pnt> points,
                                       std::span<const Dtk_dir> tangents);
// At given parameters, over their range. A smooth seam gets equal legs on its two sides.
CDtk3d_CNurbs::Ptr CDtk_PiecewiseCubic(std::span<const Dtk_pnt> points,
                                       std::span<const Dtk_dir> tangents,
                                       std::span<const double> params);

// Through samples of a curve, with its derivatives there, over its range. More samples are taken
// wherever it would stray by more than the tolerance, so at corners, too; the gaps that an offset
// curve may have there are bridged. Ends within 1e-8 meet, and share their derivative where the
// seam is all but smooth.
CDtk3d_CNurbs::Ptr CDtk_CubicAlong(const CDtk3d_Curve& curve, double tolerance);

// --- Interpolation ---
// A pole for each point; PoleInterpolation.h says how tangents take the place of points, and which
// lists are too long to be passed. An order above the number of points is lowered, and order 2
// gives the open polyline. A periodic curve needs three points, each once, and ignores tangents.
// When a system is singular, there is a second try with averaged knots over the same range; and
// where the parameters are found here, also when the curve swings out between its points.

CDtk3d_CNurbs::Ptr CDtk_Interpolate(std::vector<Dtk_pnt> points, int order,
                                    const CDtk_EndTangents<Dtk_dir>& tangents = {},
                                    bool periodic = false);

// At rising parameters, over their range; a periodic curve's has one mean step more. Lists of fewer
// than five points get places for their tangents.
CDtk3d_CNurbs::Ptr CDtk_InterpolateAtParams(CDtk3d_Samples samples, int order,
                                            const CDtk_EndTangents<Dtk_dir>& tangents = {},
                                            bool periodic = false);

// At given parameters on given knots, over their range; without knots on uniform ones over [0, 1].
CDtk3d_CNurbs::Ptr CDtk_InterpolateOnKnots(std::vector<Dtk_pnt> points, CDtk_Collocation where);

// On given knots, over their range; the parameters are found.
CDtk3d_CNurbs::Ptr CDtk_InterpolateWithKnots(std::vector<Dtk_pnt> points, int order,
                                             std::vector<double> knots,
                                             const CDtk_EndTangents<Dtk_dir>& tangents = {},
                                             CDtk_NurbsForm form = {});
