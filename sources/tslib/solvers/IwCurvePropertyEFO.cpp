/*
 * Turns a question about a curve into a function of its parameter, returned with its derivative so
 * that a solver can step towards the answer. Evaluate checks that the question is complete, takes
 * as many derivatives of the curve as the property needs and passes them to one formula. Some
 * answers are zeros of the function, such as a plane crossing; others are minima, such as the
 * least speed. To find a greatest value as a minimum, the reciprocal is returned. Where a formula
 * has no meaning, for instance where the curve stands still, the result is an error.
 */
#include "sources/tslib/solvers/FunctionObjects.h"

namespace {

using enum IwProperty;
using Value = IwResult<IwFunctionValue>;

constexpr Value kUnusable{IwStatus::kError};
constexpr double kGrazing = 1e-6;  // a product with the tangent below it counts as none

Value Plain(double value, double derivative) { return {.value = {value, derivative}}; }

// A slope of zero alone is just the extreme that is looked for. Only when its derivative vanishes
// too is the coordinate taken as constant here.
bool IsFlat(double value, double derivative) {
  return std::abs(value) < kIwZero && std::abs(derivative) < kIwZero;
}

// The function's own derivative needs one order more than its value: curvature is made from P' and
// P'', so its slope takes P''' as well.
size_t OrderOf(IwProperty property) {
  switch (property) {
    case kPlaneCrossing:
    case kDistanceFromAxis:
    case kThroughPoint:
      return 1;
    case kInflection:
    case kRadius:
    case kNormalPerpendicular:
    case kNormalAcrossPoint:
    case kLeastRadius:
    case kGreatestRadius:
      return 3;
    default:
      return 2;
  }
}

// |P' x P''|^2
IwFunctionValue SquaredArea(const IwJet& jet) {
  // The derivative of P' x P'' is P' x P''', because P'' x P'' drops out.
  const IwVector3d area = jet.d1.CrossProduct(jet.d2);
  return {area.LengthSquared(), 2 * IwTripleProduct(area, jet.d1, jet.d3)};
}

Value SquaredCurvature(const IwJet& jet, double leastSquaredArea) {
  const double s = jet.d1.LengthSquared();
  const IwFunctionValue area = SquaredArea(jet);
  if (s < kIwZero || area.value < leastSquaredArea) return kUnusable;
  const double cube = s * s * s;
  // The squared curvature is |P' x P''|^2 / |P'|^6, and this is the quotient rule with s' = 2
  // P'.P''. On a circle of radius 2 run through by its angle, the area squared is 16 and s is 4,
  // which gives 16 / 64 = 1/4.
  return Plain(area.value / cube,
               (area.derivative - 6 * area.value * jet.d1.Dot(jet.d2) / s) / cube);
}

Value Reciprocal(const Value& f) {
  // Makes a maximum of a positive function a minimum. A value of 4 with derivative 8 becomes 0.25
  // with -0.5, and a failure is passed on as it is.
  return f ? Plain(1 / f->value, -f->derivative / (f->value * f->value)) : f;
}

Value CurvatureBeyond(const IwJet& jet, double radius, double tolerance) {
  const Value squared = SquaredCurvature(jet, kIwZero);
  const double curvature = std::sqrt(squared->value);
  if (!squared || curvature < kIwZeroSquared) return kUnusable;
  // The derivative follows from (k^2)' = 2 k k'. Convergence is judged on the radius, since the
  // tolerance is a length: at radius 100 an error of 0.01 changes the curvature by only about
  // 1e-6.
  return {.value = {curvature - 1 / radius, squared->derivative / (2 * curvature),
                    std::abs(1 / curvature - radius) < tolerance}};
}

Value SpeedBeyond(const IwJet& jet, double wanted, double tolerance) {
  if (jet.d1.IsZero()) return kUnusable;
  const double speed = jet.d1.Length();
  return {
      .value = {speed - wanted, jet.d1.Dot(jet.d2) / speed, std::abs(speed - wanted) < tolerance}};
}

Value SquaredSineTo(const IwJet& jet, const IwVector3d& direction) {
  if (jet.d1.IsZero()) return kUnusable;
  // The square is the same for a tangent along the direction and against it, and can't be
  // negative, so a parallel tangent is both a zero and a minimum.
  const IwVector3d sine = jet.d1.CrossProduct(direction) / jet.d1.Length();
  return Plain(sine.LengthSquared(),
               2 * IwTripleProduct(sine, IwUnitDerivative(jet.d1, jet.d2), direction));
}

// The part of the unit second derivative across the tangent, times a vector that changes along the
// curve.
Value NormalAlong(const IwJet& jet, const IwVector3d& vector, const IwVector3d& vectorChange) {
  if (jet.d1.LengthSquared() < kIwZero || std::abs(vector.Dot(jet.d1)) < kGrazing ||
      jet.d2.LengthSquared() < kIwZero) {
    return kUnusable;
  }
  const IwVector3d tangent = IwUnit(jet.d1);
  const IwVector3d bend = IwUnit(jet.d2);
  const IwVector3d binormal = tangent.CrossProduct(bend);
  // If both derivatives are parallel, the curve has no plane of bending here and so no normal.
  if (binormal.LengthSquared() < kIwZero) return kUnusable;
  const IwVector3d tangentChange = IwUnitDerivative(jet.d1, jet.d2);
  const IwVector3d binormalChange =
      tangent.CrossProduct(IwUnitDerivative(jet.d2, jet.d3)) + tangentChange.CrossProduct(bend);
  // This equals the bend minus its part along the tangent. Its length is the sine of the angle
  // between the two, not 1, which doesn't move the zeros.
  const IwVector3d normal = binormal.CrossProduct(tangent);
  const IwVector3d normalChange =
      binormal.CrossProduct(tangentChange) + binormalChange.CrossProduct(tangent);
  return Plain(vector.Dot(normal), vector.Dot(normalChange) + vectorChange.Dot(normal));
}

Value CoordinateSlope(const IwJet& jet, size_t axis) {
  return IsFlat(jet.d1[axis], jet.d2[axis]) ? kUnusable : Plain(jet.d1[axis], jet.d2[axis]);
}

// The product of the coordinates' slopes, without a coordinate that is constant.
Value ProductOfSlopes(const IwJet& jet) {
  const auto without = [&](size_t axis) {
    const size_t a = (axis + 1) % 3;
    const size_t b = (axis + 2) % 3;
    return Plain(jet.d1[a] * jet.d1[b], jet.d2[a] * jet.d1[b] + jet.d1[a] * jet.d2[b]);
  };
  const Value yz = without(0);
  Value product = Plain(jet.d1.x * yz->value, jet.d2.x * yz->value + jet.d1.x * yz->derivative);
  // A constant coordinate would make the whole product zero everywhere, so it is left out: a curve
  // in a plane of constant z uses x'y'. If a second coordinate is constant as well, the remaining
  // product is flat too and there is no answer.
  for (size_t axis = 0; axis < 3; ++axis) {
    if (!IsFlat(jet.d1[axis], jet.d2[axis])) continue;
    product = without(axis);
    if (IsFlat(product->value, product->derivative)) return kUnusable;
  }
  return product;
}

double HeightOver(const IwJet& jet, const IwPropertyQuestion& plane) {
  // The value is the constant term of the plane's equation, so the plane z = 5 has the direction
  // (0, 0, 1) and the value -5, and a point at z = 7 has the height 2.
  return plane.reference.direction.Dot(jet.point) + *plane.value;
}

// Whether the curve runs along the plane here, or turns back on it close by.
bool GrazesPlane(const IwJet& jet, const IwPropertyQuestion& plane) {
  const double height = HeightOver(jet, plane);
  const double slope = plane.reference.direction.Dot(jet.d1);
  const double bend = plane.reference.direction.Dot(jet.d2);
  if (std::abs(height) >= kGrazing || bend == 0) return false;
  // The second test estimates the height at the turning point from a parabola. With height 5e-7,
  // slope 1e-3 and bend 1 it is 5e-7 - 1e-6 / 2 = 0, so the curve touches the plane a short step
  // away.
  return std::abs(slope) < kGrazing || std::abs(height - slope * slope / (2 * bend)) <
                                           IwZeroBeside(jet.point.LargestCoordinate());
}

// Where the curve grazes the plane, its slope stands in: that has a simple zero there.
Value HeightOrSlope(const IwJet& jet, const IwPropertyQuestion& plane) {
  const IwVector3d& normal = plane.reference.direction;
  IwFunctionValue height{HeightOver(jet, plane), normal.Dot(jet.d1)};
  if (GrazesPlane(jet, plane)) height = {height.derivative, normal.Dot(jet.d2)};
  height.converged = std::abs(height.value) < kIwZero;
  return {.value = height};
}

Value TurnAboutAxis(const IwJet& jet, const IwReference& axis) {
  const IwVector3d arm = jet.point - axis.point;
  // Zero where the curve moves straight towards the axis, away from it or along it, so that its
  // angle about the axis stands still. In the derivative the term P' x P' drops out.
  return Plain(IwTripleProduct(arm, jet.d1, axis.direction),
               IwTripleProduct(arm, jet.d2, axis.direction));
}

Value MoveFromAxis(const IwJet& jet, const IwReference& axis) {
  const IwVector3d radial = IwRadialVector(axis, jet.point);
  const IwVector3d speed = IwAcrossAxis(jet.d1, axis.direction);
  // Half the derivative of the squared distance, which vanishes at the nearest and the farthest
  // point alike. The function doesn't tell them apart.
  return Plain(speed.Dot(radial),
               IwAcrossAxis(jet.d2, axis.direction).Dot(radial) + speed.LengthSquared());
}

Value SquaredRadiusBeyond(const IwJet& jet, const IwReference& axis, double radius) {
  const IwVector3d radial = IwRadialVector(axis, jet.point);
  // Squares avoid a root, whose derivative would break down on the axis. At distance 5 from the
  // axis and with radius 3 the value is 16.
  return Plain(radial.LengthSquared() - radius * radius,
               2 * IwAcrossAxis(jet.d1, axis.direction).Dot(radial));
}

Value PropertyAt(const IwJet& jet, const IwPropertyQuestion& question) {
  const IwReference& reference = question.reference;
  const double squaredSpeed = jet.d1.LengthSquared();
  const IwVector3d arm = jet.point - reference.point;
  switch (question.property) {
    case kTangentPerpendicular:
      if (squaredSpeed < kIwZero) return kUnusable;
      return Plain(reference.direction.Dot(jet.d1), reference.direction.Dot(jet.d2));
    case kInflection: {
      const IwFunctionValue area = SquaredArea(jet);
      return {.value = {area.value, area.derivative, area.value < question.tolerance}};
    }
    case kRadius:
      return CurvatureBeyond(jet, *question.value, question.tolerance);
    case kSpeed:
      return SpeedBeyond(jet, *question.value, question.tolerance);
    case kTangentParallel:
      return SquaredSineTo(jet, reference.direction);
    case kNormalPerpendicular:
      return NormalAlong(jet, reference.direction, {});
    case kNormalAcrossPoint:
      // The arm starts at a fixed point, so it changes by P' along the curve. For a fixed
      // direction the change is zero.
      return NormalAlong(jet, arm, jet.d1);
    case kExtremeX:
      return CoordinateSlope(jet, 0);
    case kExtremeY:
      return CoordinateSlope(jet, 1);
    case kExtremeZ:
      return CoordinateSlope(jet, 2);
    case kExtremeCoordinate:
      return ProductOfSlopes(jet);
    case kLeastSpeed:
      return Plain(squaredSpeed, 2 * jet.d1.Dot(jet.d2));
    case kGreatestSpeed:
      if (squaredSpeed < kIwZero) return kUnusable;
      return Reciprocal(Plain(squaredSpeed, 2 * jet.d1.Dot(jet.d2)));
    case kLeastRadius:
      // The least radius is where the curvature is greatest. The reciprocal of its square is the
      // squared radius, which has a minimum there.
      return Reciprocal(SquaredCurvature(jet, kIwZeroSquared));
    case kGreatestRadius:
      return SquaredCurvature(jet, kIwZeroSquared);
    case kPlaneCrossing:
      return HeightOrSlope(jet, question);
    case kLeastElevation:
    case kLeastSignedAngle:
    case kLeastAngle:
      return TurnAboutAxis(jet, reference);
    case kNearestToAxis:
    case kFarthestFromAxis:
      return MoveFromAxis(jet, reference);
    case kDistanceFromAxis:
      return SquaredRadiusBeyond(jet, reference, *question.value);
    case kThroughPoint:  // half the derivative gives the step for the distance itself
      return squaredSpeed < kIwZero ? kUnusable : Plain(arm.LengthSquared(), jet.d1.Dot(arm));
    default:
      return kUnusable;
  }
}

}  // namespace

bool IwCurvePropertyEFO::CanAnswer(const IwPropertyQuestion& question) {
  const IwProperty p = question.property;
  const bool needsValue =
      p == kRadius || p == kSpeed || p == kPlaneCrossing || p == kDistanceFromAxis;
  // The range comparison relies on the order of the enumerators: any property placed between these
  // two is required to have a direction. PropertyAt reads the optional value without a test and
  // depends on this check.
  const bool needsDirection = p == kTangentPerpendicular || p == kTangentParallel ||
                              p == kNormalPerpendicular ||
                              (p >= kPlaneCrossing && p <= kDistanceFromAxis);
  return (!needsValue || question.value) &&
         !(needsDirection && question.reference.direction.IsZero());
}

IwResult<IwFunctionValue> IwCurvePropertyEFO::Evaluate(double t) {
  if (!CanAnswer(m_question)) return kUnusable;
  IwResult<IwJet> jet = IwEvaluateJet(m_curve, t, OrderOf(m_question.property));
  // An offset curve has no second derivative, and does without.
  if (jet && m_question.property == kPlaneCrossing &&
      std::abs(HeightOver(*jet, m_question)) < kGrazing) {
    // The second derivative matters only near the plane, where GrazesPlane has to tell a touch
    // from a crossing. If it can't be had, the first jet stays in use.
    if (const IwResult<IwJet> bent = IwEvaluateJet(m_curve, t, 2)) jet = bent;
  }
  if (!jet) return {jet.status};
  return PropertyAt(*jet, m_question);
}
