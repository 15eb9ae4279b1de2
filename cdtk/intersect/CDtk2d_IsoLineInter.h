// Where a pcurve meets a line of constant v or u, and on which side of it the curve lies there. The
// constructor does all the work.
//
// The line v = value runs along +u and the line u = value along +v; left and right are theirs. A
// closed curve whose seam lies on the line gives its start and its end. A circle that touches the
// line between its ends gives nothing, and a polygon goes by its chords.
#pragma once

#include <vector>

#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/intersect/HitFlags.h"

enum class IsoAxis { kConstantV = 0, kConstantU = 1 };

struct CDtk2d_IsoLineCrossing {
  double position = 0;  // along the line
  double param = 0;     // on the curve
  // IsoHit. kCrosses with kAtStart or kAtEnd: the other end lies one period away. None at all: the
  // curve would meet the line just beyond an end.
  uint32_t flags = 0;
};

class CDtk2d_IsoLineInter {
 public:
  // `period` is the surface's across the line, or 0.
  CDtk2d_IsoLineInter(const CDtk2d_Curve& curve, IsoAxis axis, double value, double tolerance,
                      double period = 0);

  // kParallel: an unbounded line, without crossings, or a segment on the line, with its two ends.
  CDtkIntCv_Status Status() const { return m_outcome.status; }
  int Count() const { return static_cast<int>(Crossings().size()); }
  const std::vector<CDtk2d_IsoLineCrossing>& Crossings() const { return m_outcome.crossings; }

  struct Outcome {
    CDtkIntCv_Status status = CDtkIntCv_Status::kNone;
    std::vector<CDtk2d_IsoLineCrossing> crossings{};
  };

 private:
  Outcome m_outcome;
};
