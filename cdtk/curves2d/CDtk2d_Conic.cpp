/*
 * Holds what the conics of the plane share: a frame that places the curve, and a shape that gives
 * its points in the frame's own coordinates. ToLocal takes a point into the frame, EvaluateShape
 * brings the shape's derivatives out of it. A move has to change frame, shape, offset, periods and
 * range together; scaling the shape returns what the range must be scaled by. Areas are a chord's
 * part plus a segment's, unless an offset calls for numeric integration.
 */
#include "cdtk/curves2d/CDtk2d_Conic.h"

#include "cdtk/curves/CurveRules.h"
#include "numeric/Quadrature.h"

CDtk2d_Conic::CDtk2d_Conic(const CDtk2d_Axis2& position, const ConicShape& shape)
    : m_position(position), m_shape(shape) {
  m_sampleCount = cdtk::kFullTurnSampleCount;
  // Only an ellipse closes on itself and so gets a range here.
  if (shape.form == ConicShape::kEllipse) MakeWholeTurn();
}

bool CDtk2d_Conic::IsEqual(const CDtk2d_Abs& other, double tolerance) const {
  if (!CDtk2d_Curve::IsEqual(other, tolerance)) return false;
  // The cast relies on the base comparison above to have refused other kinds of curve.
  const auto& conic = static_cast<const CDtk2d_Conic&>(other);
  return m_shape.IsEqual(conic.m_shape, tolerance) &&
         m_position.IsSameAxis(conic.m_position, m_periods, tolerance);
}

// Moves

void CDtk2d_Conic::Scale(const Dtk_2dpnt& centre, double factor) {
  m_position.Scale(centre, factor);
  ScaleOffsetAndPeriods(factor);
  // Scaling a parabola by -2 is done as half a turn of the frame and a scaling by 2. A negative
  // factor on its range would turn [1, 3] into [-2, -6], which falls.
  const bool flips = factor < 0 && m_shape.form == ConicShape::kParabola;
  if (flips) m_position = {m_position.origin, -m_position.X, -m_position.Y};  // t is a length
  ScaleRange(m_shape.Scale(flips ? -factor : factor));
}

void CDtk2d_Conic::Transform(const CDtk2d_Matrix& matrix) {
  // The root of the determinant is the change of lengths, 2 for a determinant of 4, if the matrix
  // stretches all directions alike. A mirroring matrix has a negative one, hence the absolute
  // value.
  ScaleRange(m_shape.Scale(cdtk::ScaleFactor(std::sqrt(std::abs(matrix.Determinant())))));
  m_position.Transform(matrix);
  TransformOffsetAndPeriods(matrix);
}

void CDtk2d_Conic::ScaleAxes(double sx, double sy) {
  // The signs go into the axes and the size into the shape, which takes it from sx alone: the two
  // factors are expected to differ in sign at most.
  const Dtk_2ddir signs(std::copysign(1, sx), std::copysign(1, sy));
  m_position = {cdtk::Stretched(m_position.origin, {sx, sy}),
                Dtk_2ddir(cdtk::Stretched(m_position.X, signs)),
                Dtk_2ddir(cdtk::Stretched(m_position.Y, signs))};
  ScaleRange(m_shape.Scale(std::abs(sx)));
  ScaleOffsetAndPeriods(sx, sy);
}

void CDtk2d_Conic::TurnOver() {
  // The other sense would put the offset on the other side, so its sign changes too and the curve
  // stays in place: 5 - 2 and 5 - (-1) * (-2) are both 3. The range is left to the caller.
  m_position.Y.Reverse();
  m_offset = -m_offset;
}

// Points

std::optional<Dtk_2ddir> CDtk2d_Conic::ToLocal(const Dtk_2dpnt& point) const {
  const Dtk_2ddir rest = (point - m_position.origin).WithoutWholePeriods(m_periods);
  if (rest.Norm() < cdtk::kTolerance) return std::nullopt;
  const Dtk_2ddir plain(rest.DotProduct(m_position.X), rest.DotProduct(m_position.Y));
  if (m_periods.IsNull(cdtk::kTolerance)) return plain;

  // The conic may lie on either side of its centre, and be wider than half a period.
  const auto distanceTo = [&](const Dtk_2ddir& local) {
    return cdtk::Distance(m_shape.Derivatives(m_shape.ParamOf(local))[0], local);
  };
  Dtk_2ddir nearest = plain;
  // One period back towards the other side of the centre. With period 10, a point at 4 is also at
  // -6, which is the better fit for a circle of radius 6.
  const Dtk_2ddir back(-std::copysign(std::max(m_periods.x, 0.0), rest.x),
                       -std::copysign(std::max(m_periods.y, 0.0), rest.y));
  for (const Dtk_2ddir& shift : {Dtk_2ddir(back.x, 0), Dtk_2ddir(0, back.y), back}) {
    const Dtk_2ddir v = rest + shift, local(v.DotProduct(m_position.X), v.DotProduct(m_position.Y));
    // The margin keeps the unshifted point when two places fit equally well.
    if (distanceTo(local) < distanceTo(nearest) - cdtk::kTolerance) nearest = local;
  }
  return nearest;
}

void CDtk2d_Conic::EvaluateShape(const ConicShape& shape, CDtk2d_CurvePoint& at, double t) const {
  const auto d = shape.Derivatives(t);
  // Only the point gets the origin added; the derivatives are directions and are merely turned
  // into the plane.
  at = {t, m_position.origin + FromLocal(d[0]), FromLocal(d[1]), FromLocal(d[2]), FromLocal(d[3])};
}

bool CDtk2d_Conic::EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int, Beyond) const {
  // The bare shape, so the offset has no part in it.
  EvaluateShape(m_shape, at, t);
  return true;
}

// Area

double CDtk2d_Conic::ShapeAreaIntegral(const ConicShape& shape, const Dtk_2dpnt& reference,
                                       AreaAxis axis) const {
  // The area between the arc and its chord, positive when the curve runs counterclockwise. The two
  // axes measure the same area with opposite signs, so it is added for one and taken off for the
  // other.
  const double segment = m_position.Sense() * shape.SegmentArea(m_end - m_start);
  return ChordAreaIntegral(StartPoint(), EndPoint(), reference, axis) +
         (axis == AreaAxis::kX ? segment : -segment);
}

double CDtk2d_Conic::AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const {
  if (!IsBounded()) return 0;
  if (!HasOffset()) return ShapeAreaIntegral(m_shape, reference, axis);
  // The curve beside a conic is none, and its area has no closed form.
  const auto term = [&](double t) {
    CDtk2d_CurvePoint at;
    Evaluate(at, t, 1);
    const Dtk_2ddir p = at.P - reference;
    // Round a closed counterclockwise curve -y dx adds up to the area and -x dy to minus the area,
    // which agrees with the signs in ShapeAreaIntegral.
    return axis == AreaAxis::kX ? -p.y * at.D1.x : -p.x * at.D1.y;
  };
  return IntegrateToTolerance(term, m_start, m_end, cdtk::kTolerance).value;
}
