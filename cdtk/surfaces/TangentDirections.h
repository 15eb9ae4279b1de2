// What CDtk3d_Surf::TangentContactDirections compares: how each surface bends at the contact.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/surfaces/SurfaceValues.h"

// The curves kA x^2 + kB y^2 = 1 (plus) and = -1 (minus) in the tangent plane, with x along dA and
// y along dB: two lines, an ellipse, two pairs of hyperbola branches, or none where it is flat.
struct CDtk3d_DupinIndicatrix {
  double kA = 0, kB = 0;  // one that is a thousand times smaller than the other is 0
  Dtk_dir dA, dB;
  std::vector<std::unique_ptr<CDtk2d_Curve>> plus, minus;
};

// From second derivatives. Curvatures are positive towards the reference. None without a normal.
std::optional<CDtk3d_DupinIndicatrix> BuildDupinIndicatrix(const CDtk3d_SurfPoint& at,
                                                           const Dtk_dir& referenceNormal);

// Of the parts that two vectors have along a normal; less than 1e-7 is zero.
enum class SecondFormSigns { kBothZero = 8, kSame = 16, kOpposite = 32, kOneZero = 64 };
SecondFormSigns ClassifySecondFormSigns(const Dtk_dir& normal, const Dtk_dir& a, const Dtk_dir& b);
