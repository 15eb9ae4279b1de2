// Curves that annotations keep together, with a number that says what they are.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/Handles.h"

struct Dtk_CurveSet {
  uint32_t kind = 0;
  Dtk_tab<Dtk_CurvePtr> curves;
};

// The target keeps its curves; copies of the source's follow them.
void dtk_AssignCurveSet(Dtk_CurveSet& target, const Dtk_CurveSet& source);
// The target's curves go; the source is left without any.
void dtk_MoveCurveSet(Dtk_CurveSet& target, Dtk_CurveSet& source);
