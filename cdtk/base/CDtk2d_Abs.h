// The root of all geometry in a plane: placements and curves. It is made, owned and used like
// CDtk3d_Abs.
#pragma once

#include <cstdint>

#include "cdtk/base/CDtk2d_Matrix.h"
#include "cdtk/base/CDtk_Kinds.h"
#include "cdtk/base/Dtk_2dpnt.h"

class CDtkTools_BrepFile;

// The numbers stand in dump files.
enum class CDtk2d_Kind : int32_t {
  kAxis1 = 11,
  kLine = 12,
  kAxis2 = 13,
  kCircle = 14,
  kCNurbs = 15,
  kEllipse = 16,
  kHyperbola = 17,
  kParabola = 18,
  kHermite = 19,
  kPolygon = 49,
};

class CDtk2d_Abs : public CDtk_OfKind<CDtk2d_Kind> {
 public:
  // After a move each point of a curve is the image of an old one, offset included.
  virtual void Scale(const Dtk_2dpnt& centre, double factor) = 0;  // a negative factor too
  void Move(const Dtk_2dpnt& from, const Dtk_2dpnt& to) { Translate(to - from); }
  virtual void Translate(const Dtk_2ddir& vector) = 0;
  virtual void Rotate(const Dtk_2dpnt& centre, double angle) = 0;  // counter-clockwise
  // About the origin. Kinds that can't be distorted need a matrix that keeps angles.
  virtual void Transform(const CDtk2d_Matrix& matrix) = 0;
  void TransformAndTranslate(const CDtk2d_Matrix& matrix, const Dtk_2ddir& vector) {
    Transform(matrix);
    Translate(vector);
  }

  // Here: the kinds are the same. Each class goes on with its own data.
  virtual bool IsEqual(const CDtk2d_Abs& other, double tolerance) const;
  // Here: the head of the record, which says how many shapes hold the object. Each class appends.
  virtual void Write(CDtkTools_BrepFile& file, int owners) const;
};

// Gives the class Self, which derives from it, its moved copies.
template <class Self>
class CDtk2d_Copies {
 public:
  Self Scaled(const Dtk_2dpnt& centre, double factor) const {
    return cdtk::CopyAfter(self(), &Self::Scale, centre, factor);
  }
  Self Moved(const Dtk_2dpnt& from, const Dtk_2dpnt& to) const { return Translated(to - from); }
  Self Translated(const Dtk_2ddir& vector) const {
    return cdtk::CopyAfter(self(), &Self::Translate, vector);
  }
  Self Rotated(const Dtk_2dpnt& centre, double angle) const {
    return cdtk::CopyAfter(self(), &Self::Rotate, centre, angle);
  }
  Self Transformed(const CDtk2d_Matrix& matrix) const {
    return cdtk::CopyAfter(self(), &Self::Transform, matrix);
  }

 private:
  const Self& self() const { return static_cast<const Self&>(*this); }
};
