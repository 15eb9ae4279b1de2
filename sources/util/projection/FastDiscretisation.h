// Parameters at which to sample a curve as trimmed: its ends, its knots, and enough between them to
// follow its shape. No deviation is measured. They rise, also where the trim falls, and the curve
// doesn't change.
#pragma once

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/Handles.h"

// Kinds without a rule of their own give the parameters of their NURBS form; none without one.
Dtk_tab<double> Dtk_FastDiscretisation(const Dtk_Curve& curve);

Dtk_tab<double> FastDiscretisation_Line(const Dtk_Line& line);  // its two ends
// Evenly: for a whole turn 8 steps below a radius of 1, 80 above 10, else 20.
Dtk_tab<double> FastDiscretisation_Ellipse(const Dtk_Ellipse& ellipse);
// The knots that lie a thousandth of the domain apart, and degree - 1 values between each two.
Dtk_tab<double> FastDiscretisation_Nurbs(const Dtk_NurbsCurve& curve);

// The trim's range, rising. Where it misses the trim's points by more than 0.01, their feet decide.
Dtk_Range Dtk_RangeOfTrim(const Dtk_Curve& curve);
