#pragma once

#include <optional>
#include <span>
#include <vector>

#include "numeric/BSpline.h"
#include "numeric/BandedMatrix.h"

// B-splines with given knots through points at given parameters. The system depends on knots and
// parameters alone: it is factored once and then serves any number of curves, or all rows of a
// surface's net as one curve.
//
// The C1 cubic through points with derivatives needs no system: see JoinSegments in PowerBasis.h.
class Interpolation {
 public:
  // Takes as many parameters as the curves will have points: one for each knot, less degree + 1.
  // Nothing comes back for another number of them, and when they don't determine the curve: some
  // part of it has too few.
  static std::optional<Interpolation> Create(int degree, std::vector<double> knots,
                                             std::span<const double> parameters);

  // The curve that is at points[i * dimension] onwards at the parameter i.
  BSpline Through(std::vector<double> points, int dimension) const;

 private:
  Interpolation(int degree, std::vector<double> knots, BandedMatrix factors);

  int degree_;
  std::vector<double> knots_;
  BandedMatrix factors_;
};
