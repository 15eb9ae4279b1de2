// Shapes for the general search and the point marcher.
#pragma once

#include "cdtk/intersect/search/CDtkIntSf_GeneralIntersector.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "tests/cdtk/intersect/SurfacePairs.h"
#include "tests/cdtk/surfaces/Patches.h"

namespace pairs {

inline Shape AsNurbs(const Shape& shape) {
  return {CDtk3d_SNurbs::FromSurface(*shape.surface), shape.distance};
}

// A patch whose height is a function of x and y, near a level one.
inline Shape Graph(std::shared_ptr<CDtk3d_Surf> surface) {
  return {surface, [surface](const Dtk_pnt& point) {
            const Dtk_2dpnt uv = surface->ParamOfPoint(point);
            return (point - surface->PointAt(uv)).DotProduct(surface->Normal(uv));
          }};
}

inline Shape Level(double z, std::optional<double> half = {}) {
  const CDtk3d_Axis3 frame({0, 0, z}, {1, 0, 0}, {0, 1, 0});
  Shape plane = Plane(frame, half.value_or(1));
  if (!half) plane.surface = std::make_shared<CDtk3d_Plan>(frame);
  return plane;
}

inline CDtkIntSf_GeneralIntersector General(const Shape& first, const Shape& second) {
  return CDtkIntSf_GeneralIntersector({.surfaces = {first.surface.get(), second.surface.get()}});
}

struct SearchRow {
  const char* name;
  Shape inner, outer;  // the outer one reaches as far as they meet
  Dtk_pnt common;
  double length;
};

inline std::vector<SearchRow> SearchRows() {
  const auto at = [](const Dtk_pnt& local) { return kPosition.FromLocal(local); };
  const double quarter = cdtk::kPi / 4;
  return {
      {"cylinder, plane", Cylinder(2, At(), 5), Plane(At({}, {0, 1, 1})), at({0, 2, -2}), 15.2808},
      {"sphere, plane", Sphere(10, At()), Plane(At({0, 3.6, 4.8}, {0, 3, 4})), at({8, 3.6, 4.8}),
       16 * cdtk::kPi},
      {"cone, plane", Cone(quarter, 1, At(), {-0.5, 3}), Plane(At({0, 1, 0}, {0, 1, 0})),
       at({std::sqrt(3.0), 1, 1}), 0},
      {"two cylinders", Cylinder(6, At({}, {1, 0, 0}, {0, 1, 1})), Cylinder(10, At()),
       at({8, 6, 0}), 0},
      {"torus, plane", Torus(3, 1, At()), Plane(At({0, 0, 0.6})), at({0, 3.8, 0.6}),
       12 * cdtk::kPi},
  };
}

}  // namespace pairs
