// The mathematics of circles and conics, in the coordinates of their own frame. The classes of
// space and of the plane both stand on it.
#pragma once

#include <array>
#include <vector>

#include "cdtk/base/Dtk_2dpnt.h"
#include "cdtk/base/Tolerances.h"

struct ConicShape {
  enum Form {
    kEllipse,    // (a cos(t + phase), b sin(t + phase))
    kHyperbola,  // (a cosh t, b sinh t)
    kParabola,   // (t * t / (4 a), t)
  };
  Form form = kEllipse;
  double a = 0, b = 0;  // of either sign
  double phase = 0;

  // The point, then its first four derivatives.
  std::array<Dtk_2ddir, 5> Derivatives(double t) const;
  // Exact for a point of the conic. Else an ellipse's point on the same ray from the centre, from 0
  // to below 2 pi, and the others' point with the same y.
  double ParamOf(const Dtk_2ddir& point) const;
  // Where a finite arc may reach farthest along or against a direction: its ends, and where the
  // tangent is square to it.
  std::vector<double> ExtremeParams(const Dtk_2ddir& direction, const Dtk_Range& arc) const;
  // Where the end tangents of an arc meet. Not for half of an ellipse or more.
  Dtk_2ddir Apex(const Dtk_Range& arc) const;
  // Between an arc of this parameter length and its chord; positive when the arc turns left.
  double SegmentArea(double span) const;
  // The ellipse whose radii are those of this one moved to the left by the distance.
  ConicShape WithOffsetRadii(double distance) const;

  double Scale(double factor);  // returns the factor for the parameters
  bool IsEqual(const ConicShape& other, double tolerance) const;
};

namespace cdtk {

inline constexpr int kFullTurnSampleCount = 32;
int ArcSampleCount(double span);  // in proportion, at least 3

// The angle moved by whole turns into the range, or as near to it as can be. An end is taken for an
// angle that lies within `slack` of it.
double NearestTurn(double angle, const Dtk_Range& range, double slack);

// The counter-clockwise angle between two others: above 0, and a whole turn at most.
double SweepBetween(double from, double to);

// The range and phase of an elliptic arc, and what they become when its frame's Y is reversed and
// the arc is run backwards.
struct EllipticArc {
  Dtk_Range range;
  double phase = 0;

  EllipticArc Reversed(bool closed) const;
};

}  // namespace cdtk
