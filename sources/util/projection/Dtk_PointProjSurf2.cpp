/*
 * Sends a projection to the routine for the surface's kind. An offset surface is taken off layer
 * by layer: its distance joins the offset, and the search goes on with its base. A mesh is
 * refused, and a kind without a routine of its own is searched through its NURBS form, then
 * refined on the surface itself. The routines share one problem object, which brings target and
 * seed and takes the answer.
 */
#include "sources/util/projection/Dtk_PointProjSurf2.h"

#include "sources/util/projection/AnalyticFeet.h"
#include "sources/util/projection/Dtk_SNURBS_Projector.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"

namespace Dtk_GeometricalTools {
namespace {

int ProjectOnStandIn(Dtk_PointProjSurf2& problem, const Dtk_Surface& standIn, double offset) {
  const Dtk_Surface* own = std::exchange(problem.m_Surface, &standIn);
  const int status = Project3DPointOnSurface(problem, offset);
  problem.m_Surface = own;
  return status;
}

// A form may be closed where its surface isn't. A foot on that seam belongs on the seed's side.
Dtk_2dVector OnSideOfSeed(const Dtk_PointProjSurf2& problem, const Dtk_Surface& form) {
  constexpr double kOnSeam = 1e-4;  // of the period
  Dtk_2dVector place = problem.UV();
  for (const Along along : kBothDirections) {
    if (!problem.HasSeed() || !form.IsClosed(along) || problem.m_Surface->IsClosed(along)) continue;
    const Dtk_Range range = RangeOf(form.GetNaturalDomain().value, along);
    double& value = Coordinate(place, along);
    // With a form from 0 to 6.2832 the band is 0.00063 wide: a foot at 6.2830 goes to 0 for a seed
    // at 1, and to 6.2832 for a seed at 5.
    if (std::min(value - range.start, range.end - value) < kOnSeam * range.Length())
      value = Coordinate(problem.Seed(), along) < range.Middle() ? range.start : range.end;
  }
  return place;
}

// The form strays by some 1e-5 of its size, on a large surface by more than the tolerance. So its
// foot is the start of one more Newton run on the surface itself, and stands where that fails.
int ProjectThroughForm(Dtk_PointProjSurf2& problem, double offset) {
  const Dtk_NurbsSurface* form = problem.m_Surface->ReadNurbs();
  if (!form) return dtkErrorNotYetImplemented;
  const int status = ProjectOnStandIn(problem, *form, offset);
  const NewtonOrder order = offset == 0 ? NewtonOrder::kSecond : NewtonOrder::kFirst;
  Dtk_PointProjSurf2ace_Ortho2 solver(problem, OnSideOfSeed(problem, *form), order, offset, 0);
  solver.Solve(kSurfaceNewtonSteps, 1);
  if (solver.CheckBest(solver.m_Tolerance) != dtkNoError) return status;
  solver.CopyResult(problem);
  // The place is now the refined one, but a code from the form's search is cleared only where the
  // target lies within the tolerance.
  return problem.Distance() < problem.m_Tolerance ? dtkNoError : status;
}

}  // namespace

void Dtk_PointProjSurf2::SetSeed(const ProjectionStart& start) {
  // Flags are only added: a later start without u leaves an earlier u and its flag in force.
  if (start.u) {
    m_SeedU = *start.u;
    m_Flags |= ProjectionFlag::kSeedU;
  }
  if (start.v) {
    m_SeedV = *start.v;
    m_Flags |= ProjectionFlag::kSeedV;
  }
}

int Dtk_PointProjSurf2::Projection() { return Project3DPointOnSurface(*this, 0); }

int Project3DPointOnSurface(Dtk_PointProjSurf2& problem, double offset) {
  const Dtk_Surface& surface = *problem.m_Surface;
  switch (surface.GetType()) {
    case DTK_TYPE_PLANE:
      return Project3DPointOnPlane(problem, offset);
    case DTK_TYPE_CYLINDRICAL_SURFACE:
      return Project3DPointOnCylinder(problem, offset);
    case DTK_TYPE_CONICAL_SURFACE:
      return Project3DPointOnCone(problem, offset);
    case DTK_TYPE_SPHERICAL_SURFACE:
      return Project3DPointOnSphere(problem, offset);
    case DTK_TYPE_TOROIDAL_SURFACE:
      return Project3DPointOnTore(problem, offset);
    case DTK_TYPE_RULED_SURFACE:
    case DTK_TYPE_NURBS_SURFACE:
    case DTK_TYPE_STANDARD_REVOLUTION_SURFACE:
    case DTK_TYPE_LINEAR_EXTRUSION_SURFACE:
      return Project3DPointOnSNurbs(problem, offset);
    case DTK_TYPE_OFFSET_SURFACE: {
      const auto& wrapper = static_cast<const Dtk_OffsetSurface&>(surface);
      // An offset by 2 of an offset by 3 comes back here with offset 2 and reaches the base with
      // 5.
      return ProjectOnStandIn(problem, *wrapper.GetBaseSurface(), offset + wrapper.GetDistance());
    }
    case DTK_TYPE_MESH_SURFACE:
      return dtkErrorCannotCompute;
    default:
      return ProjectThroughForm(problem, offset);
  }
}

}  // namespace Dtk_GeometricalTools
