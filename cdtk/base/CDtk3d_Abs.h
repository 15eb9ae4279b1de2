// The root of all geometry in space: placements, curves and surfaces.
//
// Whatever makes geometry hands it over as std::unique_ptr, and null is its failure: an object that
// exists is usable. Topology shares geometry as std::shared_ptr. Objects keep results on demand
// even when they are const, so each is used by one thread at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "cdtk/base/CDtk_Kinds.h"
#include "sources/util/BaseTypes/geometry/CDtk3d_Matrix.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

class CDtk3d_Curve;
class CDtkTools_BrepFile;

// The numbers stand in dump files.
enum class CDtk3d_Kind : int32_t {
  kPoint = 10,
  kAxis1 = 11,
  kLine = 12,
  kAxis3 = 13,
  kCircle = 14,
  kEllipse = 15,
  kParabola = 16,
  kHyperbola = 17,
  kCNurbs = 19,
  kPlan = 50,
  kCylinder = 51,
  kCone = 52,
  kSphere = 53,
  kTorus = 54,
  kSExtrud = 55,
  kSRevol = 56,
  kSRuled = 57,
  kSNurbs = 59,
  kSMesh = 63,
};

class CDtk3d_Abs : public CDtk_OfKind<CDtk3d_Kind> {
 public:
  // After a move each point of a curve or surface is the image of an old one, offset included.
  virtual void Scale(const Dtk_pnt& centre, double factor) = 0;  // a negative factor too
  void Move(const Dtk_pnt& from, const Dtk_pnt& to) { Translate(to - from); }
  virtual void Translate(const Dtk_dir& vector) = 0;
  virtual void Rotate(const Dtk_Axis& axis, double angle) = 0;
  virtual void Mirror(const Dtk_Plane& plane) = 0;  // its normal has length 1
  // About the origin, p * M. Kinds that can't be distorted need a matrix that keeps angles.
  virtual void Transform(const CDtk3d_Matrix& matrix) = 0;
  // Kinds that can't be distorted stay as they are.
  virtual void ScaleAxes(const Dtk_dir& /*factors*/) {}
  virtual void ScaleInFrame(const Dtk_pnt::ScalingFrame& /*frame*/) {}

  // The object's outline as seen along the plane's normal, in that plane. Here: nothing.
  virtual std::vector<std::unique_ptr<CDtk3d_Curve>> ProjectOnPlane(const Dtk_Plane& plane) const;

  // Here: the kinds are the same. Each class goes on with its own data.
  virtual bool IsEqual(const CDtk3d_Abs& other, double tolerance) const;
  // Here: the head of the record, which says how many shapes hold the object. Each class appends.
  virtual void Write(CDtkTools_BrepFile& file, int owners) const;
};

// Gives the class Self, which derives from it, its moved copies.
template <class Self>
class CDtk3d_Copies {
 public:
  Self Scaled(const Dtk_pnt& centre, double factor) const {
    return cdtk::CopyAfter(self(), &Self::Scale, centre, factor);
  }
  Self Moved(const Dtk_pnt& from, const Dtk_pnt& to) const { return Translated(to - from); }
  Self Translated(const Dtk_dir& vector) const {
    return cdtk::CopyAfter(self(), &Self::Translate, vector);
  }
  Self Rotated(const Dtk_Axis& axis, double angle) const {
    return cdtk::CopyAfter(self(), &Self::Rotate, axis, angle);
  }
  Self Mirrored(const Dtk_Plane& plane) const {
    return cdtk::CopyAfter(self(), &Self::Mirror, plane);
  }
  Self Transformed(const CDtk3d_Matrix& matrix) const {
    return cdtk::CopyAfter(self(), &Self::Transform, matrix);
  }
  Self ScaledInFrame(const Dtk_pnt::ScalingFrame& frame) const {
    return cdtk::CopyAfter(self(), &Self::ScaleInFrame, frame);
  }

 private:
  const Self& self() const { return static_cast<const Self&>(*this); }
};
