#include "sources/util/curves/Dtk_Hyperbola.h"

#include <cmath>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

Dtk_HyperbolaPtr Dtk_Hyperbola::Create(const Dtk_ConicPlacement& placement, double semiAxis,
                                       double semiImageAxis) {
  return new Dtk_Hyperbola(placement, semiAxis, semiImageAxis);
}

void Dtk_Hyperbola::SetSemiAxes(double semiAxis, double semiImageAxis) {
  m_semiAxis = semiAxis;
  m_semiImageAxis = semiImageAxis;
  UpdateTrimPoints();
}

size_t Dtk_Hyperbola::GetSize() const {
  return Dtk_Curve::GetSize() + sizeof(Dtk_Hyperbola) - sizeof(Dtk_Curve);
}

// The half axes become two vectors p and q, at any angle. The branch p cosh(u) + q sinh(u) has its
// vertex where it runs at a right angle to the way from the center.
int Dtk_Hyperbola::Transform(const Dtk_transfo& transform) {
  const Dtk_dir p = transform.TransformDir(m_semiAxis * GetXDirection());
  const Dtk_dir q = transform.TransformDir(m_semiImageAxis * GetYDirection());
  const double vertex = -std::atanh(2 * p.DotProduct(q) / (p.SquareNorm() + q.SquareNorm())) / 2;
  const Dtk_dir axis = std::cosh(vertex) * p + std::sinh(vertex) * q;
  const Dtk_dir imageAxis = std::sinh(vertex) * p + std::cosh(vertex) * q;

  Dtk_Conic::Transform(transform);
  SetAxes(axis, imageAxis);
  m_semiAxis = axis.Norm();
  m_semiImageAxis = imageAxis.Norm();
  UpdateTrimParameters();
  return dtkNoError;
}

int Dtk_Hyperbola::Serialize(Dtk_SerialFile& file) {
  Dtk_Conic::Serialize(file);
  file.Transfer(m_semiAxis);
  file.Transfer(m_semiImageAxis);
  return file.Status();
}

Dtk_Result<Dtk_Range> Dtk_Hyperbola::GetDomain() const { return TrimOrEndless(); }

Dtk_Result<Dtk_pnt> Dtk_Hyperbola::EvaluatePoint(double t) const {
  return {dtkNoError, PointAt(m_semiAxis * std::hypot(1, t / m_semiImageAxis), t)};
}

Dtk_Result<Dtk_dir> Dtk_Hyperbola::EvaluateDerivative(double t, int order, Dtk_Extension) const {
  const double stretch = std::hypot(1, t / m_semiImageAxis);
  const double slope = m_semiAxis / (m_semiImageAxis * m_semiImageAxis * stretch);
  switch (order) {
    case 0:
      return {dtkNoError, Dtk_dir(EvaluatePoint(t).value)};
    case 1:
      return {dtkNoError, VectorAt(slope * t, 1)};
    case 2:
      return {dtkNoError, VectorAt(slope / (stretch * stretch), 0)};
    default:
      return {dtkErrorNotYetImplemented};
  }
}

Dtk_Result<double> Dtk_Hyperbola::GetParameterOfPoint(const Dtk_pnt& point) const {
  return {dtkNoError, (point - GetCenterPoint()).DotProduct(GetYDirection())};
}

Dtk_pnt Dtk_Hyperbola::GetStartPoint() const { return IsTrimmed() ? StartPoint() : Dtk_pnt(); }
Dtk_pnt Dtk_Hyperbola::GetEndPoint() const { return IsTrimmed() ? EndPoint() : Dtk_pnt(); }
