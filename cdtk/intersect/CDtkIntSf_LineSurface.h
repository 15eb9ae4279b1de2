// Where a straight line meets a surface. The constructors do all the work.
//
// Planes, cylinders, cones, spheres and tori are met in closed form, as whole shapes; a point on
// the seam of a cylinder, cone or sphere comes twice, once for each side. Other surfaces are met
// through the triangles of their sample grid, so a line that only grazes one may miss it; their
// results are sorted by t.
#pragma once

#include <vector>

#include "cdtk/surfaces/CDtk3d_Surf.h"

struct CDtkIntSf_SectionPoint {
  Dtk_2dpnt uv;
  double t = 0;  // along the line
};

class CDtkIntSf_LineSurface {
 public:
  enum class Contact : uint32_t { kCrosses = 0, kTouches = 1, kMisses = 2, kLiesOn = 3 };
  enum class Axis { kX, kY, kZ };

  // Directions have length 1.
  CDtkIntSf_LineSurface(const CDtk3d_Surf& surface, const Dtk_Axis& line, double tolerance);
  // A line along an axis that passes the surface's box by misses the surface.
  CDtkIntSf_LineSurface(const CDtk3d_Surf& surface, const Dtk_pnt& point, Axis axis,
                        double tolerance);
  // The one common point near a start, or none.
  CDtkIntSf_LineSurface(const CDtk3d_Surf& surface, const Dtk_Axis& line,
                        const CDtkIntSf_SectionPoint& start, double tolerance);

  Contact Status() const { return m_outcome.status; }
  int Count() const { return static_cast<int>(Records().size()); }
  const std::vector<CDtkIntSf_SectionPoint>& Records() const { return m_outcome.records; }
  // What the last refinement left between line and surface.
  double Residual() const { return m_outcome.residual; }

  // A common point near the start, else the place near it where line and surface come closest.
  struct Refined {
    CDtkIntSf_SectionPoint at;
    double residual = kUnbounded;
  };
  static Refined RefinePoint(const CDtk3d_Surf& surface, const Dtk_Axis& line,
                             const CDtkIntSf_SectionPoint& start);

  struct Outcome {
    Contact status = Contact::kMisses;
    std::vector<CDtkIntSf_SectionPoint> records{};
    double residual = 0;
  };

 private:
  Outcome m_outcome;
};
