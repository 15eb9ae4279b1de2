// A curve that is copied with its owner. Never null, unless it has been moved away.
#pragma once

#include <memory>
#include <utility>

#include "cdtk/curves/CDtk3d_Curve.h"

class OwnedCurve {
 public:
  explicit OwnedCurve(std::unique_ptr<CDtk3d_Curve> curve) : m_curve(std::move(curve)) {}
  OwnedCurve(const OwnedCurve& other) : m_curve(other->Clone()) {}
  OwnedCurve(OwnedCurve&&) = default;
  OwnedCurve& operator=(OwnedCurve other) {
    m_curve = std::move(other.m_curve);
    return *this;
  }

  const CDtk3d_Curve& operator*() const { return *m_curve; }
  CDtk3d_Curve& operator*() { return *m_curve; }
  const CDtk3d_Curve* operator->() const { return m_curve.get(); }
  CDtk3d_Curve* operator->() { return m_curve.get(); }

 private:
  std::unique_ptr<CDtk3d_Curve> m_curve;
};
