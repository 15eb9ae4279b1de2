/*
 * Sums the products of the points' offsets from their centroid and takes the eigenvectors of that
 * matrix as the plane's axes. A second pass over the points then measures their distances from the
 * plane.
 */
#include "cdtk/tools/CDtkTools_FitPlane.h"

#include <algorithm>
#include <array>

#include "cdtk/tools/CDtkTools_Solve.h"

CDtkTools_FittedPlane CDtkTools_FitPlaneToPoints(std::span<const Dtk_pnt> points) {
  CDtkTools_FittedPlane plane;
  if (points.size() < 3) return plane;
  const auto count = static_cast<double>(points.size());
  for (const Dtk_pnt& point : points) plane.centroid += Dtk_dir(point);
  plane.centroid /= count;

  // Packed as JacobiEigen reads a lower triangle: xx, xy, yy, xz, yz, zz.
  std::array<double, 6> spread{};
  for (const Dtk_pnt& point : points) {
    const Dtk_dir d = point - plane.centroid;
    const std::array terms{d.x * d.x, d.x * d.y, d.y * d.y, d.x * d.z, d.y * d.z, d.z * d.z};
    std::ranges::transform(spread, terms, spread.begin(), std::plus());
  }
  // The default order is falling, so the third vector has the least spread and becomes the normal.
  const std::vector<double> axes = CDtkTools_JacobiEigen(spread, 3).vectors;
  plane.axis1 = {axes[0], axes[1], axes[2]};
  plane.axis2 = {axes[3], axes[4], axes[5]};
  plane.normal = {axes[6], axes[7], axes[8]};

  plane.maxDistance = 0;
  for (const Dtk_pnt& point : points) {
    const double distance = std::abs((point - plane.centroid).DotProduct(plane.normal));
    plane.meanDistance += distance / count;
    plane.maxDistance = std::max(distance, plane.maxDistance);
  }
  return plane;
}
