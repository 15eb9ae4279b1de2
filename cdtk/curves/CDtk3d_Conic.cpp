#include "cdtk/curves/CDtk3d_Conic.h"

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CurveRules.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

using cdtk::kTolerance;
using cdtk::kTwoPi;

CDtk3d_Conic::CDtk3d_Conic(const CDtk3d_Axis3& position, const ConicShape& shape)
    : m_position(position), m_shape(shape) {
  m_sampleCount = cdtk::kFullTurnSampleCount;
  if (shape.form == ConicShape::kEllipse) MakeWholeTurn();
}

bool CDtk3d_Conic::IsEqual(const CDtk3d_Abs& other, double tolerance) const {
  if (!CDtk3d_Curve::IsEqual(other, tolerance)) return false;
  const auto& conic = static_cast<const CDtk3d_Conic&>(other);
  return m_shape.IsEqual(conic.m_shape, tolerance) &&
         m_position.IsEqual(conic.m_position, tolerance);
}

// Moves

void CDtk3d_Conic::Scale(const Dtk_pnt& centre, double factor) {
  m_position.Scale(centre, factor);
  ScaleOffset(factor);
  if (factor < 0 && m_shape.form == ConicShape::kParabola) {  // its parameter is a length along Y
    m_position.X.Reverse();
    m_position.Y.Reverse();
    factor = -factor;
  }
  ScaleRange(m_shape.Scale(factor));
}

void CDtk3d_Conic::Translate(const Dtk_dir& vector) {
  m_position.Translate(vector);
  DropCaches();
}

void CDtk3d_Conic::Rotate(const Dtk_Axis& axis, double angle) {
  m_position.Rotate(axis, angle);
  RotateOffset(axis.direction, angle);
}

void CDtk3d_Conic::Mirror(const Dtk_Plane& plane) {
  m_position.Mirror(plane);
  m_position.MakeRightHanded();
  MirrorOffset(plane.normal);
}

void CDtk3d_Conic::Transform(const CDtk3d_Matrix& matrix) {
  const double determinant = matrix.Determinant();
  ScaleRange(m_shape.Scale(cdtk::ScaleFactor(std::cbrt(std::abs(determinant)))));
  m_position.Transform(matrix);
  if (determinant < 0) m_position.MakeRightHanded();
  TransformOffset(matrix);
}

void CDtk3d_Conic::TurnOver() {
  m_position.Y.Reverse();
  m_position.Z.Reverse();
  m_offset = -m_offset;
  DropCaches();
}

void CDtk3d_Conic::SetLimits(const Dtk_pnt& first, const Dtk_pnt& last) {
  const double start = ParamOfPoint(first);
  SetRange(start, cdtk::Distance(first, last) < kTolerance ? start : ParamOfPoint(last));
}

// Evaluation

void CDtk3d_Conic::EvaluateShape(const ConicShape& shape, CDtk3d_CurvePoint& at, double t,
                                 int order) const {
  const auto local = shape.Derivatives(t);
  at.t = t;
  at.P = m_position.origin + FromLocal(local[0]);
  if (order >= 1) at.D1 = FromLocal(local[1]);
  if (order >= 2) at.D2 = FromLocal(local[2]);
  if (order >= 3) at.D3 = FromLocal(local[3]);
}

bool CDtk3d_Conic::Evaluate(CDtk3d_CurvePoint& at, double t, int order, Beyond) const {
  EvaluateShape(m_shape, at, t, order);
  if (HasOffset()) {
    const auto local = m_shape.Derivatives(t);
    const auto side = [&](size_t k) { return m_offsetDirection.CrossProduct(FromLocal(local[k])); };
    cdtk::AddOffset(at, {side(1), side(2), side(3), side(4)}, m_offset, order);
  }
  return true;
}

CDtk3d_Box CDtk3d_Conic::BoxOfPoles(const ConicShape& shape) const {
  constexpr double kWidestPiece = kTwoPi / 3;
  const bool isEllipse = shape.form == ConicShape::kEllipse;
  const bool isWhole = isEllipse && !(Range().Length() < kTwoPi - kTolerance);
  const Dtk_Range range = isWhole ? Dtk_Range{-shape.phase, kTwoPi - shape.phase} : Range();
  const int pieces = isWhole     ? 4
                     : isEllipse ? 1 + static_cast<int>(range.Length() / kWidestPiece)
                                 : 1;

  CDtk3d_Box box;
  const auto add = [&](const Dtk_2ddir& local) {
    box.AddPoint(m_position.origin + FromLocal(local));
  };
  const double step = range.Length() / pieces;
  for (int i = 0; i < pieces; ++i) {
    const double t = range.start + i * step;
    add(shape.Derivatives(t)[0]);
    add(shape.Apex({t, t + step}));
  }
  add(shape.Derivatives(range.end)[0]);
  return box;
}

CDtk3d_Box CDtk3d_Conic::ComputeBoundingBox() const {
  if (!IsBounded()) return {};
  CDtk3d_Box box = BoxOfPoles(m_shape);
  box.Enlarge(std::abs(m_offset));
  return box;
}

// Projection onto a plane

std::unique_ptr<CDtk3d_Curve> CDtk3d_Conic::Project(const CDtk3d_Axis1& plane,
                                                    const std::optional<Dtk_dir>& direction) const {
  const Dtk_dir& normal = plane.direction;
  const bool isOrthogonal = !direction || cdtk::CrossNorm(*direction, normal) < kTolerance;
  // An offset whose direction leans takes the curve out of the frame's plane.
  const bool isFlat =
      Kind() == CDtk3d_Kind::kCircle ||
      cdtk::CrossNorm(m_offsetDirection, m_position.Z) * std::abs(m_offset) < kTolerance;
  if (isOrthogonal && isFlat) {
    Dtk_dir hinge = m_position.Z.CrossProduct(normal);
    if (hinge.Normalize() * Reach() < kTolerance) {
      auto image = Clone();
      image->Move(m_position.origin, m_position.origin.ProjectOnPlane(plane.AsPlane()).point);
      return image;
    }
    if (std::abs(m_position.Z.DotProduct(normal)) * Reach() < kTolerance) {
      return ProjectEdgeOn(plane.AsPlane(), hinge);
    }
  }
  const auto nurbs = CDtk3d_CNurbs::FromCurve(*this);
  return nurbs ? nurbs->Project(plane, direction) : nullptr;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_Conic::ProjectEdgeOn(const Dtk_Plane& plane,
                                                          const Dtk_dir& along) const {
  if (!IsBounded()) return nullptr;
  const Dtk_2ddir local(along.DotProduct(m_position.X), along.DotProduct(m_position.Y));
  double low = kUnbounded, high = -kUnbounded;
  for (const double t : m_shape.ExtremeParams(local, Range())) {
    const double reach = (PointAt(t) - m_position.origin).DotProduct(along);
    low = std::min(low, reach);
    high = std::max(high, reach);
  }
  const Dtk_pnt origin = m_position.origin.ProjectOnPlane(plane).point;
  return CDtk3d_Line::Through(origin + low * along, origin + high * along);
}
