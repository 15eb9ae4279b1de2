/*
 * Gives hyperbolas and parabolas their common handling of range, box and foot points. The shape
 * works in a local frame, and the position carries its results into the plane. Without an offset a
 * foot comes straight from the shape's formula; with one, that value only starts a search on the
 * offset curve. The limits of a curve are found through the same projection.
 */
#include "cdtk/curves2d/CDtk2d_OpenConics.h"

#include <algorithm>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_OpenConics.h"
#include "cdtk/curves/CurveRules.h"

using cdtk::InSpace;

void CDtk2d_OpenConic::ScaleAxes(double sx, double sy) {
  // Signs are left out of the comparison, so a mirroring pair such as (2, -2) goes through.
  if (std::abs(std::abs(sx) - std::abs(sy)) < cdtk::kTolerance) CDtk2d_Conic::ScaleAxes(sx, sy);
}

void CDtk2d_OpenConic::SetRange(double t1, double t2) {
  StoreRange({std::min(t1, t2), std::max(t1, t2)});
}

void CDtk2d_OpenConic::SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) {
  // The order of the two points is lost, since SetRange sorts their parameters.
  SetRange(ParamOfPoint(first), ParamOfPoint(last));
}

void CDtk2d_OpenConic::Reverse() {
  TurnOver();
  // Both curves are even in t along X and odd along Y, so on the turned frame the range [1, 3]
  // becomes [-3, -1].
  SetRange(-m_end, -m_start);
}

CDtk2d_Box CDtk2d_OpenConic::ComputeBoundingBox() const {
  CDtk2d_Box box;
  // An unbounded curve gives a box to which no point was added.
  if (!IsBounded()) return box;
  for (const Dtk_2ddir& pole :
       {m_shape.Derivatives(m_start)[0], m_shape.Apex(Range()), m_shape.Derivatives(m_end)[0]}) {
    box.AddPoint(m_position.origin + FromLocal(pole));
  }
  // Points of the offset curve are at most this far from the curve itself.
  box.Enlarge(std::abs(m_offset));
  return box;
}

double CDtk2d_OpenConic::ParamOfPoint(const Dtk_2dpnt& point) const {
  return ProjectPoint(point, std::nullopt).t;
}

CDtk2d_Foot CDtk2d_OpenConic::ProjectPoint(const Dtk_2dpnt& point,
                                           std::optional<double> start) const {
  const auto local = ToLocal(point);
  const bool isCentre = !local && m_shape.form == ConicShape::kHyperbola && !HasOffset();
  // A point without local coordinates counts as the zero vector, save at a plain hyperbola's
  // centre.
  const double t = isCentre ? m_start : m_shape.ParamOf(local.value_or(Dtk_2ddir()));
  if (!HasOffset()) return {t, PointAt(t), std::abs(t) < kUnbounded};
  const auto search = [&](std::optional<double> from) {
    return CDtk2d_Curve::ProjectPoint(point, from);
  };
  // A given start overrules the formula's value.
  return start ? search(start) : cdtk::FootOnConic(*this, point, t, search);
}

// Hyperbola

std::unique_ptr<CDtk2d_Curve> CDtk2d_Hyperbola::Clone() const {
  return std::make_unique<CDtk2d_Hyperbola>(*this);
}

void CDtk2d_Hyperbola::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk2d_Curve::Write(file, owners);
  // The minor radius goes first, as in the constructor; a reader has to keep that order.
  file.WriteDouble2(MinorRadius(), MajorRadius());
  m_position.Write(file);
}

std::unique_ptr<CDtk3d_Curve> CDtk2d_Hyperbola::Make3d() const {
  auto hyperbola =
      std::make_unique<CDtk3d_Hyperbola>(MinorRadius(), MajorRadius(), InSpace(m_position.origin),
                                         InSpace(m_position.X), InSpace(m_position.Y));
  hyperbola->SetRange(m_start, m_end);
  return FinishMake3d(std::move(hyperbola));
}

// Parabola

std::unique_ptr<CDtk2d_Curve> CDtk2d_Parabola::Clone() const {
  return std::make_unique<CDtk2d_Parabola>(*this);
}

void CDtk2d_Parabola::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk2d_Curve::Write(file, owners);
  file.WriteDouble(Focal());
  m_position.Write(file);
}

std::unique_ptr<CDtk3d_Curve> CDtk2d_Parabola::Make3d() const {
  auto parabola = std::make_unique<CDtk3d_Parabola>(Focal(), InSpace(m_position.origin),
                                                    InSpace(m_position.X), InSpace(m_position.Y));
  // Shape and frame go over unchanged, so t means the same in space and the range can be copied.
  parabola->SetRange(m_start, m_end);
  return FinishMake3d(std::move(parabola));
}
