// One point of a curve on a surface, seen in the parameter plane and in space.
#pragma once

#include <optional>
#include <vector>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/projection/ParameterPlane.h"

enum class CurveSpace { kUV, k3D };

// Derivatives are by the parameter of the curve that the sample comes from.
struct ConversionSample {
  explicit ConversionSample(double parameter = 0) : Param(parameter) {}

  // Fills that space's fields from the curve. A failure, the curve's own, leaves them.
  int ComputeFromCurve(CurveSpace space, const Dtk_Curve& curve, Dtk_Extension extension);
  // Lifts the sample onto the surface, unless it has its tangent in space already. The surface's
  // own failure, or dtkErrorCannotCompute for a point that isn't finite.
  int Compute3DFrom2D(const Dtk_Surface& surface, Dtk_Extension extension);
  // Moves the sample in the plane, with the tangent that belongs there to its own in space.
  void Recompute2D(const Dtk_Surface& surface, const Dtk_2dVector& place);

  const Dtk_pnt& PointIn(CurveSpace space) const {
    return space == CurveSpace::kUV ? Point2D : Point3D;
  }
  // For the fit, which chooses a tangent itself where this is zero.
  Dtk_dir TangentIn(CurveSpace space) const;
  bool IsFree(Along along) const { return along == Along::kU ? UFree : VFree; }
  void SetFree(Along along) { (along == Along::kU ? UFree : VFree) = true; }

  double Param;
  Dtk_pnt Point2D, Point3D;
  std::optional<Dtk_dir> Tang2D, Tang3D;
  std::optional<Dtk_dir> Deriv2D2, Deriv3D2;
  bool WantDeriv2 = false;
  bool UFree = false, VFree = false;  // on a collapsed side: any value of that parameter would do
};

void MergeSortPoints(
    std::vector<ConversionSample>& samples);  // of equal parameters the later first

// Drops each sample that lies within the distance of the one before it. The two ends stay.
void RemoveClosePoints(std::vector<ConversionSample>& samples, CurveSpace space, double distance);

// Of 20 samples or more, drops those that lie within the threshold of a chord in space.
void ThinPoints3D(std::vector<ConversionSample>& samples, double threshold);

double PolylineLength3D(const std::vector<ConversionSample>& samples);
