// What curves hand back, in space and in the plane.
#pragma once

#include <vector>

#include "cdtk/base/Coordinates.h"

// How a NURBS curve goes on past its ends: along its end tangents, or by its last polynomials.
enum class Beyond { kStraight, kPolynomial };

// Filled up to the order asked for. t is the parameter as the evaluation left it, which may have
// folded it into a period: solvers go on from there.
template <class Pnt>
struct CDtk_CurvePoint {
  double t = 0;
  Pnt P{};
  CDtk_Vector<Pnt> D1{}, D2{}, D3{};
};

// The end of a search on a curve. When nothing was found, the best place that was seen.
template <class Pnt>
struct CDtk_Foot {
  double t = 0;
  Pnt P{};
  bool found = false;
};

// Points of a curve with their parameters, which rise.
template <class Pnt>
struct CDtk_Samples {
  std::vector<Pnt> points;
  std::vector<double> params;
};

using CDtk3d_CurvePoint = CDtk_CurvePoint<Dtk_pnt>;
using CDtk2d_CurvePoint = CDtk_CurvePoint<Dtk_2dpnt>;
using CDtk3d_Foot = CDtk_Foot<Dtk_pnt>;
using CDtk2d_Foot = CDtk_Foot<Dtk_2dpnt>;
using CDtk3d_Samples = CDtk_Samples<Dtk_pnt>;
using CDtk2d_Samples = CDtk_Samples<Dtk_2dpnt>;

// The sense and the deviation say something only as far as the comparison got.
struct CDtk_Coincidence {
  bool coincident = false;
  bool sameSense = true;
  double deviation = 0;

  explicit operator bool() const { return coincident; }
};

// A function whose zero is looked for, at one parameter.
struct CDtk_NewtonTerms {
  double value = 0, derivative = 0;
};
