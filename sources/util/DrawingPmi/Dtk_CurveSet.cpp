/*
 * Copies or moves curves between sets.
 */
#include "sources/util/DrawingPmi/Dtk_CurveSet.h"

#include <utility>

#include "sources/util/GeometryCopy.h"

void dtk_AssignCurveSet(Dtk_CurveSet& target, const Dtk_CurveSet& source) {
  // Without this, the loop would append to the very list that it is reading.
  if (&target == &source) return;
  target.kind = source.kind;
  for (const Dtk_CurvePtr& curve : source.curves) target.curves.PushBack(Dtk_CloneCurve(curve));
}

void dtk_MoveCurveSet(Dtk_CurveSet& target, Dtk_CurveSet& source) {
  if (&target == &source) return;
  target.kind = source.kind;
  target.curves = std::exchange(source.curves, {});
}
