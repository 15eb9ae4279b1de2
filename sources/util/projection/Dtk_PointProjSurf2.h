// The foot of a point on a surface.
//
//   Dtk_PointProjSurf2 foot(*surface, point, 1e-3, ProjectionFlag::kAll, extension);
//   if (foot.Projection() == dtkNoError) Use(foot.UV(), foot.m_Point, foot.m_Normal);
#pragma once

#include "sources/util/BaseTypes/geometry/ProjectionStart.h"
#include "sources/util/projection/Dtk_ExtendedUVSurf2.h"

namespace Dtk_GeometricalTools {

struct Dtk_PointProjSurf2 : Dtk_ExtendedUVSurf2 {
  Dtk_PointProjSurf2(const Dtk_Surface& surface, const Dtk_pnt& target, double tolerance,
                     ProjectionFlags flags, Dtk_Extension extension)
      : Dtk_ExtendedUVSurf2(surface, {}, flags, extension),
        m_Target(target),
        m_Tolerance(tolerance) {}

  // Where the search begins. A foot that is found from there stands, also when another is nearer.
  void SetSeed(const Dtk_2dVector& seed) { SetSeed(ProjectionStart{seed.u, seed.v}); }
  void SetSeed(const ProjectionStart& start);
  bool HasSeed() const { return ProjectionFlag::HasAll(m_Flags, ProjectionFlag::kSeed); }
  Dtk_2dVector Seed() const { return {m_SeedU, m_SeedV}; }

  // Finds (u, v) and the fields that the flags ask for. The foot may lie beyond the surface's box;
  // on a cylinder u lies between -pi and pi. The surface doesn't change.
  //
  // dtkWarningDegeneratePoint: a whole circle of a torus is equally near, and the fields hold one
  //   of its points.
  // dtkErrorNullPointer: no foot was found, or none within the tolerance though kOnSurface says so.
  //   The fields hold the nearest place that was met.
  // dtkErrorCannotCompute for a mesh, dtkErrorNotYetImplemented for a kind without NURBS form.
  int Projection();
  double Distance() const { return (m_Point - m_Target).Norm(); }

  Dtk_pnt m_Target;
  double m_Tolerance = 0;
  double m_SeedU = 0, m_SeedV = 0;
  // Where a search is confined to a part of the surface: it stands for the surface's own box.
  Dtk_Domain m_Box;
};

// Projection for the surface moved by the offset along its normal.
int Project3DPointOnSurface(Dtk_PointProjSurf2& problem, double offset);

}  // namespace Dtk_GeometricalTools
