#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"

#include <cmath>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/GeometryReference.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"
#include "sources/util/surfaces/ProfileCurve.h"

namespace {

bool IsDirection(const Dtk_dir& direction) {
  constexpr double kShortest = 1e-8;
  return std::isfinite(direction.Norm()) && direction.Norm() >= kShortest;
}

}  // namespace

Dtk_LinearExtrusionSurfacePtr Dtk_LinearExtrusionSurface::Create(const Dtk_CurvePtr& curve,
                                                                 const Dtk_dir& direction) {
  if (!curve || !IsDirection(direction)) return nullptr;
  return new Dtk_LinearExtrusionSurface(curve, direction);
}

Dtk_LinearExtrusionSurface::Dtk_LinearExtrusionSurface(const Dtk_LinearExtrusionSurface& other)
    : Dtk_Surface(other), m_curve(Dtk_CloneCurve(other.m_curve)), m_direction(other.m_direction) {}

void Dtk_LinearExtrusionSurface::UnshareGeometry() { m_curve = Dtk_CloneCurve(m_curve); }

void Dtk_LinearExtrusionSurface::NormalizeDirection() {
  const double uFactor = Dtk_NormalizeProfile(m_curve);
  const double vFactor = m_direction.Normalize();
  if (HasDomain()) TrimByDomain(Stretched(GetDomain(), uFactor, vFactor));
  ReleaseForms();
}

size_t Dtk_LinearExtrusionSurface::GetSize() const {
  return Dtk_Surface::GetSize() + sizeof *this - sizeof(Dtk_Surface) + m_curve->GetSize();
}

int Dtk_LinearExtrusionSurface::Transform(const Dtk_transfo& transform) {
  Dtk_MoveProfile(m_curve, RangeOf(GetDomain(), Along::kU), transform);
  m_direction = transform.TransformDir(m_direction);
  if (GetInfo())
    if (const auto kept = Dtk_KernelData(*GetInfo()).GetField<Dtk_dir>(kKeptSweep))
      Dtk_KernelDataEditor::SetVectorField(*GetInfo(), kKeptSweep, transform.TransformDir(*kept));
  SetTransformedFlag();
  ReleaseForms();
  return dtkNoError;
}

int Dtk_LinearExtrusionSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_Surface::Serialize(file);
  file.Transfer(m_direction);
  if (!IsDirection(m_direction)) file.Fail();
  Dtk_SerializeRequiredRef(file, m_curve);
  return file.Status();
}

Dtk_Result<Dtk_Domain> Dtk_LinearExtrusionSurface::GetNaturalDomain() const {
  const Dtk_Domain box = HasDomain() ? GetDomain() : Dtk_Domain{0, 0, -kUnbounded, kUnbounded};
  return {dtkNoError, WithRange(box, Along::kU, Dtk_ProfileDomain(*m_curve))};
}

bool Dtk_LinearExtrusionSurface::IsUClosed() const { return m_curve->IsClosed(); }

Dtk_Result<Dtk_pnt> Dtk_LinearExtrusionSurface::EvaluatePoint(double u, double v) const {
  const Dtk_Result<Dtk_PointAndTangent> onCurve = m_curve->EvaluatePointAndTangent(u);
  if (!onCurve) return {onCurve.status};
  return {dtkNoError, onCurve->point + v * m_direction};
}

Dtk_Result<Dtk_dir> Dtk_LinearExtrusionSurface::EvaluateDerivative(double u, double v, int uOrder,
                                                                   int vOrder,
                                                                   Dtk_Extension extension) const {
  if (vOrder > 0) return {dtkNoError, uOrder == 0 && vOrder == 1 ? m_direction : Dtk_dir()};
  const Dtk_Result<Dtk_dir> ofCurve = m_curve->EvaluateDerivative(u, uOrder, extension);
  if (!ofCurve || uOrder > 0) return ofCurve;
  return {dtkNoError, *ofCurve + v * m_direction};
}
