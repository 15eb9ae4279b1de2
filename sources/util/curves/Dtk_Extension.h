// What a derivative means beyond the range of a NURBS curve or surface. Other classes have no such
// range, or hand the choice on to what they are built of.
#pragma once

enum class Dtk_Extension {
  kPolynomial = 0,   // the outer polynomials go on
  kTangentLine = 1,  // straight on from the nearest end; from a surface's corner, as a plane
  kInner = 2,        // as kPolynomial, also for a surface whose ends are not clamped
  kOffset = 3,       // straight on in each direction by itself: surfaces keep a smooth normal
};

constexpr bool GoesStraightOn(Dtk_Extension extension) {
  return extension == Dtk_Extension::kTangentLine || extension == Dtk_Extension::kOffset;
}
