// A curve that is copied with its owner. Never null, unless it has been moved away.
#pragma once

#include <memory>
#include <utility>

#include "cdtk/curves/CDtk3d_Curve.h"

class OwnedCurve {
 public:
  explicit OwnedCurve(std::unique_ptr<CDtk3d_Curve> curve) : curve_(std::move(curve)) {}
  OwnedCurve(const OwnedCurve& other) : curve_(other->Clone()) {}
  OwnedCurve(OwnedCurve&&) = default;
  OwnedCurve& operator=(OwnedCurve other) {
    curve_ = std::move(other.curve_);
    return *this;
  }

  const CDtk3d_Curve& operator*() const { return *curve_; }
  CDtk3d_Curve& operator*() { return *curve_; }
  const CDtk3d_Curve* operator->() const { return curve_.get(); }
  CDtk3d_Curve* operator->() { return curve_.get(); }

 private:
  std::unique_ptr<CDtk3d_Curve> curve_;
};
