#include "sources/util/curves/Dtk_Parabola.h"

#include <algorithm>
#include <cmath>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

Dtk_ParabolaPtr Dtk_Parabola::Create(const Dtk_ConicPlacement& placement, double focalDistance) {
  return new Dtk_Parabola(placement, focalDistance);
}

void Dtk_Parabola::SetFocalDistance(double focalDistance) {
  m_focalDistance = focalDistance;
  UpdateTrimPoints();
}

size_t Dtk_Parabola::GetSize() const {
  return Dtk_Curve::GetSize() + sizeof(Dtk_Parabola) - sizeof(Dtk_Curve);
}

// The unit axes become two vectors p and q, at any angle. The parabola (y^2 / 4 f) p + y q has its
// vertex where it runs at a right angle to p.
int Dtk_Parabola::Transform(const Dtk_transfo& transform) {
  const double f = m_focalDistance;
  const Dtk_dir p = transform.TransformDir(GetXDirection());
  const Dtk_dir q = transform.TransformDir(GetYDirection());
  const double slope = -p.DotProduct(q) / p.SquareNorm();
  const Dtk_dir atVertex = q + slope * p;

  Dtk_Conic::Transform(transform);
  const Dtk_pnt vertex = GetCenterPoint() + f * slope * slope * p + 2 * f * slope * q;
  SetPlacement({vertex, p.CrossProduct(atVertex), p});
  m_focalDistance = f * atVertex.SquareNorm() / p.Norm();
  UpdateTrimParameters();
  return dtkNoError;
}

int Dtk_Parabola::Serialize(Dtk_SerialFile& file) {
  Dtk_Conic::Serialize(file);
  file.Transfer(m_focalDistance);
  return file.Status();
}

Dtk_Result<Dtk_Range> Dtk_Parabola::GetDomain() const {
  return {dtkNoError, {-kUnbounded, kUnbounded}};
}

// With w = sqrt((4 f)^2 + t^2), x is t^2 / w, and y is t sqrt(4 f / w).
Dtk_Result<Dtk_pnt> Dtk_Parabola::EvaluatePoint(double t) const {
  const double w = std::hypot(4 * m_focalDistance, t);
  return {dtkNoError, PointAt(t / w * t, t * std::sqrt(4 * m_focalDistance / w))};
}

Dtk_Result<Dtk_dir> Dtk_Parabola::EvaluateDerivative(double t, int order, Dtk_Extension) const {
  const double w = std::hypot(4 * m_focalDistance, t);
  const double r = t / w;  // its square runs from 0 at the vertex to 1
  const double height = std::sqrt(4 * m_focalDistance / w);
  switch (order) {
    case 0:
      return {dtkNoError, Dtk_dir(EvaluatePoint(t).value)};
    case 1:
      return {dtkNoError, VectorAt(r * (2 - r * r), height * (1 - r * r / 2))};
    case 2:
      return {dtkNoError, VectorAt((2 - 5 * r * r + 3 * r * r * r * r) / w,
                                   height * r * (5 * r * r - 6) / (4 * w))};
    default:
      return {dtkErrorNotYetImplemented};
  }
}

// Near the vertex y tells the place exactly, farther out x does. Behind the vertex it is 0.
Dtk_Result<double> Dtk_Parabola::GetParameterOfPoint(const Dtk_pnt& point) const {
  const double f = m_focalDistance;
  const Dtk_dir place = point - GetCenterPoint();
  const double y = place.DotProduct(GetYDirection());
  double x = place.DotProduct(GetXDirection());
  x = std::abs(x) < f && std::abs(y) < 2 * f ? y * y / (4 * f) : std::max(x, 0.0);
  return {dtkNoError, std::copysign(std::sqrt(x * (x + std::hypot(8 * f, x)) / 2), y)};
}

Dtk_pnt Dtk_Parabola::GetStartPoint() const {
  return IsTrimmed() ? StartPoint() : PointAt(m_focalDistance, 0);
}

Dtk_pnt Dtk_Parabola::GetEndPoint() const {
  return IsTrimmed() ? EndPoint() : PointAt(m_focalDistance, 0);
}
