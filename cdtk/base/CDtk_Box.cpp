/*
 * Does the arithmetic of boxes once for space and plane, axis by axis through Coordinate. Most
 * changes of size or place come down to the Enlarge that takes a margin for each end, and its
 * check of valid protects them all. Scaling about a point has its own loop, since it must keep
 * missing sides missing.
 */
#include "cdtk/base/CDtk_Box.h"

#include "cdtk/base/Tolerances.h"

using cdtk::Coordinate;
using cdtk::kDimension;

namespace {

template <class Vector>
Vector AllEqual(double value) {
  Vector vector;
  for (int i = 0; i < kDimension<Vector>; ++i) Coordinate(vector, i) = value;
  return vector;
}

template <class Pnt>
bool OnEveryAxis(const auto& holds) {
  for (int i = 0; i < kDimension<Pnt>; ++i) {
    if (!holds(i)) return false;
  }
  return true;
}

template <class Pnt>
bool HasBothSides(const CDtk_Box<Pnt>& box, int axis) {
  return Coordinate(box.min, axis) > -kUnbounded && Coordinate(box.max, axis) < kUnbounded;
}

}  // namespace

template <class Pnt>
unsigned CDtk_Box<Pnt>::AddPoint(const Pnt& point) {
  // Each axis has two bits, so a shift by 2 * i turns the x bits into those of axis i: for y, 1
  // and 2 become 4 and 8.
  unsigned moved = 0;
  for (int i = 0; i < kDimension<Pnt>; ++i) {
    const double value = Coordinate(point, i);
    // The two tests aren't alternatives: the first point has to set both min and max.
    if (!valid || value < Coordinate(min, i)) {
      Coordinate(min, i) = value;
      moved |= kXMinSide << 2 * i;
    }
    if (!valid || value > Coordinate(max, i)) {
      Coordinate(max, i) = value;
      moved |= kXMaxSide << 2 * i;
    }
  }
  // Set only after the loop, or the first point's later axes would be compared with bounds that
  // mean nothing yet.
  valid = true;
  return moved;
}

template <class Pnt>
void CDtk_Box<Pnt>::Enlarge(double margin) {
  Enlarge(AllEqual<Vector>(margin));
}

template <class Pnt>
void CDtk_Box<Pnt>::Enlarge(const Vector& below, const Vector& above) {
  if (valid) Set(min - below, max + above);
}

template <class Pnt>
void CDtk_Box<Pnt>::Translate(const Vector& vector) {
  // A negative margin below raises min as far as max rises: a side from 1 to 3 moved by 5 runs
  // from 6 to 8.
  Enlarge(-vector, vector);
}

template <class Pnt>
void CDtk_Box<Pnt>::ScaleAbout(const Pnt& centre, double factor) {
  if (!valid) return;
  for (int i = 0; i < kDimension<Pnt>; ++i) {
    const double fixed = Coordinate(centre, i);
    for (double* bound : {&Coordinate(min, i), &Coordinate(max, i)}) {
      const bool missing = std::abs(*bound) >= kUnbounded;
      *bound =
          missing ? std::copysign(kUnbounded, *bound * factor) : (*bound - fixed) * factor + fixed;
    }
  }
  // A negative factor turns the order round on every axis at once, so whole corners can be
  // swapped. A side from 1 to 3 scaled by -2 about 0 gives -2 and -6, then runs from -6 to -2. A
  // missing max has become a missing min.
  if (factor < 0) std::swap(min, max);
}

template <class Pnt>
void CDtk_Box<Pnt>::ScaleAboutCenter(double factor) {
  ScaleAboutCenter(AllEqual<Vector>(factor));
}

template <class Pnt>
void CDtk_Box<Pnt>::ScaleAboutCenter(const Vector& factors) {
  Vector margins = max - min;
  for (int i = 0; i < kDimension<Pnt>; ++i) {
    // Half of the growth goes to each end: 2 to 6 with factor 3 gets margins of 4 and runs from -2
    // to 10. The sign of a factor is dropped, as mirroring a box about its own centre changes
    // nothing.
    Coordinate(margins, i) *=
        HasBothSides(*this, i) ? (std::abs(Coordinate(factors, i)) - 1) / 2 : 0;
  }
  Enlarge(margins);
}

template <class Pnt>
Pnt CDtk_Box<Pnt>::Center() const {
  return valid ? (min + Vector(max)) / 2 : Pnt{};
}

template <class Pnt>
double CDtk_Box<Pnt>::Diagonal() const {
  return valid ? cdtk::Distance(min, max) : 0;
}

template <class Pnt>
bool CDtk_Box<Pnt>::IsBounded() const {
  return valid && OnEveryAxis<Pnt>([&](int i) { return HasBothSides(*this, i); });
}

template <class Pnt>
bool CDtk_Box<Pnt>::ContainsPoint(const Pnt& point, double tolerance) const {
  return !valid ||
         OnEveryAxis<Pnt>([&](int i) { return Spans(i, Coordinate(point, i), tolerance); });
}

// Two opposite corners are enough, since the sides of both boxes run along the axes.
template <class Pnt>
bool CDtk_Box<Pnt>::Contains(const CDtk_Box& other, double tolerance) const {
  return !other.valid ||
         (ContainsPoint(other.min, tolerance) && ContainsPoint(other.max, tolerance));
}

// The boxes overlap when their ranges do on every axis. Touching counts, even with tolerance 0: 0
// to 1 meets 1 to 2.
template <class Pnt>
bool CDtk_Box<Pnt>::Intersects(const CDtk_Box& other, double tolerance) const {
  return !valid || !other.valid || OnEveryAxis<Pnt>([&](int i) {
    return Coordinate(min, i) - tolerance <= Coordinate(other.max, i) &&
           Coordinate(other.min, i) <= Coordinate(max, i) + tolerance;
  });
}

// The header declares these two as extern, so their members are compiled here. Another point type
// needs its own line.
template struct CDtk_Box<Dtk_pnt>;
template struct CDtk_Box<Dtk_2dpnt>;
