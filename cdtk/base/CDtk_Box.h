// What the boxes of space and of the plane share. Their sides run along the axes.
//
// A fresh box is not valid: it says nothing about where its owner lies. So it passes every test of
// containment and overlap, which serve to reject cheaply, and no operation but AddPoint and Set
// changes it. A side at +-kUnbounded is missing. A tolerance widens this box on every side.
#pragma once

#include "cdtk/base/Coordinates.h"

enum BoxSide : unsigned {
  kXMinSide = 1,
  kXMaxSide = 2,
  kYMinSide = 4,
  kYMaxSide = 8,
  kZMinSide = 16,
  kZMaxSide = 32,
};

template <class Pnt>
struct CDtk_Box {
  using Vector = CDtk_Vector<Pnt>;

  Pnt min, max;
  bool valid = false;

  unsigned AddPoint(const Pnt& point);  // the BoxSide bits that moved: all for the first point
  void Set(const Pnt& low, const Pnt& high) { *this = {low, high, true}; }  // as they are given
  void Enlarge(double margin);
  void Enlarge(const Vector& margins) { Enlarge(margins, margins); }
  void Enlarge(const Vector& below, const Vector& above);
  void Translate(const Vector& vector);
  void ScaleAbout(const Pnt& centre, double factor);  // min stays below max
  // Axes with a missing side stay.
  void ScaleAboutCenter(double factor);
  void ScaleAboutCenter(const Vector& factors);

  // The origin and 0 when the box isn't valid.
  Pnt Center() const;
  double Diagonal() const;

  bool IsBounded() const;  // valid, and no side is missing
  bool ContainsPoint(const Pnt& point, double tolerance) const;
  bool Contains(const CDtk_Box& other, double tolerance) const;
  bool Intersects(const CDtk_Box& other, double tolerance) const;
  // These look at the bounds only, valid or not.
  bool ContainsX(double x, double tolerance) const { return Spans(0, x, tolerance); }
  bool ContainsY(double y, double tolerance) const { return Spans(1, y, tolerance); }

 protected:
  bool Spans(int axis, double value, double tolerance) const {
    return cdtk::Coordinate(min, axis) - tolerance <= value &&
           value <= cdtk::Coordinate(max, axis) + tolerance;
  }
};

extern template struct CDtk_Box<Dtk_pnt>;
extern template struct CDtk_Box<Dtk_2dpnt>;
