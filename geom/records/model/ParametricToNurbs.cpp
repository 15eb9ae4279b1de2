/*
 * Turns records of polynomial pieces into NURBS by way of B-spline records, whose splines are then
 * handed to the model. For curves the conversion itself is told how to read the pieces'
 * parameters; for surfaces the patches' intervals are adjusted here first. A surface is also
 * marked as closed where its opposite borders meet.
 */
#include "geom/records/model/ParametricToNurbs.h"

#include "geom/records/conversion/ParametricToBSpline.h"
#include "geom/records/surfaces/ParametricSurfaces.h"
#include "sources/util/surfaces/SurfaceClosure.h"

namespace records {

namespace {

constexpr double kClosingGap = 1e-4;  // between the first and the last row of a closed surface

std::optional<BSplineSurface> SplineOfPatches(const parametric_surface& surface,
                                              bool runFromZeroToOne) {
  // A working copy of the patches alone, so that their intervals can be changed without touching
  // the caller's record.
  parametric_surface read;
  read.patches = surface.patches;
  if (runFromZeroToOne)
    for (auto& row : read.patches)
      for (parametric_patch& patch : row) {
        // On an interval of length 1 the polynomials run from 0 to 1: a patch from 2 to 5 is read
        // as 2 to 3.
        patch.u_end = patch.u_start + 1;
        patch.v_end = patch.v_start + 1;
      }
  const auto form = parametric_surface_to_b_spline_with_knots(read);
  if (!form) return std::nullopt;
  // Puts back the true ends, which the shortened intervals would have moved: for a single patch
  // from 2 to 5, the last knot goes from 3 to 5.
  form->u_knots.back() = surface.patches.back()[0].u_end;
  form->v_knots.back() = surface.patches[0].back().v_end;
  return spline_of_surface(*form);
}

}  // namespace

Dtk_Result<Dtk_NurbsCurvePtr> parametric_curve_to_nurbs(const parametric_curve& curve,
                                                        bool keep_segment_parameters) {
  const nurbs_curve_ptr form = parametric_curve_on_own_knots(
      curve, keep_segment_parameters ? segment_parameters::keep : segment_parameters::rescale);
  const Dtk_NurbsCurvePtr made = form ? Dtk_NurbsCurve::Create(*to_spline(*form)) : nullptr;
  return {made ? 0 : kNoPolynomialPieces, made};
}

Dtk_Result<Dtk_NurbsSurfacePtr> parametric_surface_to_nurbs(const parametric_surface& surface,
                                                            bool keep_segment_parameters) {
  const auto spline = SplineOfPatches(surface, keep_segment_parameters);
  const Dtk_NurbsSurfacePtr made = spline ? Dtk_NurbsSurface::Create(*spline) : nullptr;
  if (!made) return {kNoPolynomialPieces};
  // Measured on the finished surface, as the record's patches aren't compared with each other.
  const Dtk_Closure closure = Dtk_CheckNurbsSurfaceClosure(*made, kClosingGap);
  made->SetUClosed(closure.inU);
  made->SetVClosed(closure.inV);
  return {dtkNoError, made};
}

}  // namespace records
