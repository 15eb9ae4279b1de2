#include "cdtk/curves/CDtk3d_OpenConics.h"

#include <algorithm>

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CurveRules.h"
#include "cdtk/curves2d/CDtk2d_OpenConics.h"

using cdtk::InPlane;

void CDtk3d_OpenConic::SetRange(double t1, double t2) {
  StoreRange({std::min(t1, t2), std::max(t1, t2)});
  DropCaches();
}

void CDtk3d_OpenConic::Reverse() {
  TurnOver();
  SetRange(-m_end, -m_start);
}

double CDtk3d_OpenConic::ParamOfPoint(const Dtk_pnt& point) const {
  return ProjectPoint(point, std::nullopt, cdtk::kTolerance).t;
}

CDtk3d_Foot CDtk3d_OpenConic::ProjectPoint(const Dtk_pnt& point, std::optional<double> start,
                                           double tolerance) const {
  const double t = m_shape.ParamOf(InPlane(m_position.ToLocal(point)));
  if (!HasOffset()) return {t, PointAt(t), std::isfinite(t)};
  const auto search = [&](std::optional<double> from) {
    return CDtk3d_Curve::ProjectPoint(point, from, tolerance);
  };
  return start ? search(start) : cdtk::FootOnConic(*this, point, t, search);
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_OpenConic::FinishMake2d(
    std::unique_ptr<CDtk2d_Curve> carrier) const {
  carrier->SetRange(m_start, m_end);
  carrier->SetOffset(m_offsetDirection.z < 0 ? -m_offset : m_offset);
  return carrier;
}

// Hyperbola

std::unique_ptr<CDtk3d_Curve> CDtk3d_Hyperbola::Clone() const {
  return std::make_unique<CDtk3d_Hyperbola>(*this);
}

void CDtk3d_Hyperbola::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Curve::Write(file, owners);
  file.WriteDouble2(MinorRadius(), MajorRadius());
  m_position.Write(file);
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_Hyperbola::Make2d() const {
  return FinishMake2d(
      std::make_unique<CDtk2d_Hyperbola>(MinorRadius(), MajorRadius(), InPlane(m_position.origin),
                                         InPlane(m_position.X), InPlane(m_position.Y)));
}

// Parabola

std::unique_ptr<CDtk3d_Curve> CDtk3d_Parabola::Clone() const {
  return std::make_unique<CDtk3d_Parabola>(*this);
}

void CDtk3d_Parabola::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk3d_Curve::Write(file, owners);
  file.WriteDouble(Focal());
  m_position.Write(file);
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_Parabola::Make2d() const {
  return FinishMake2d(std::make_unique<CDtk2d_Parabola>(
      Focal(), InPlane(m_position.origin), InPlane(m_position.X), InPlane(m_position.Y)));
}
