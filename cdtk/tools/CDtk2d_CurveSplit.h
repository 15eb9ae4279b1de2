// A curve in a plane, cut in two at a point. The curve isn't changed. The pieces are the caller's,
// keep its sense and periods, and may have other parameters.
//
// Lines and conics are cut at the point's foot. A line that is cut at an end gives a hundredth of
// itself there; an open conic gives no piece there, and a whole one is both pieces.
#pragma once

#include <memory>

#include "cdtk/curves2d/CDtk2d_Curve.h"

struct CDtk2d_CurveSplit {
  CDtk2d_CurveSplit(const CDtk2d_Curve& curve, const Dtk_2dpnt& point);

  std::unique_ptr<CDtk2d_Curve> firstPiece, secondPiece;  // up to the point, and from it

 private:
  void SplitLine(const CDtk2d_Curve& line, const Dtk_2dpnt& point);
  void SplitConic(const CDtk2d_Curve& conic, const Dtk_2dpnt& point);
  void SplitHermite(const CDtk2d_Curve& hermite, const Dtk_2dpnt& point);
  void SplitByLimits(const CDtk2d_Curve& curve, const Dtk_2dpnt& point);
};
