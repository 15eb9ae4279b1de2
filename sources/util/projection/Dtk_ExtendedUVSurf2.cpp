/*
 * Evaluates a place on a surface that may be shifted along its normal. The surface's type picks
 * the path: offset surfaces add their distance and pass the work to their base, planes and turned
 * surfaces use formulas, and for the rest the flags and the offset decide how many derivatives are
 * computed. Results enter the state after the evaluations they depend on have succeeded, so a
 * failure leaves the earlier values.
 */
#include "sources/util/projection/Dtk_ExtendedUVSurf2.h"

#include <array>
#include <cmath>

#include "sources/util/BaseTypes/geometry/SurfaceNormal.h"
#include "sources/util/projection/ParameterPlane.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_TurnedSurface.h"
#include "sources/util/surfaces/SurfaceClosure.h"

namespace Dtk_GeometricalTools {
namespace {

using namespace ProjectionFlag;

constexpr double kLargestParameter = 1e81;  // for second derivatives
constexpr double kNoNormal = 1e-10;         // a shorter Su x Sv has no derivatives of its direction
constexpr double kNoOffset = 1e-10;         // of a cone

using Table = std::array<Dtk_dir, 9>;  // room for kSecondDerivatives

int Evaluate(const Dtk_Surface& surface, const Dtk_ExtendedUVSurf2& state,
             const DerivativeOrders& orders, Table& table) {
  return surface.EvaluateDerivatives(state.m_U, state.m_V, orders, table, state.m_ExtensionMode);
}

void TakeFirstDerivatives(Dtk_ExtendedUVSurf2& state, const DerivativeOrders& orders,
                          const Table& table) {
  state.m_Point = table[0];
  state.m_Su = table[orders.IndexOf(1, 0)];
  state.m_Sv = table[orders.IndexOf(0, 1)];
  state.m_Normal = state.m_Su.CrossProduct(state.m_Sv);
  state.m_Normal.TryNormalize();
}

void TakeNormalDerivatives(Dtk_ExtendedUVSurf2& state, const Table& table) {
  const NormalDerivatives turning = ComputeNormalDerivatives(table).value;
  state.m_Nu = turning.alongU;
  state.m_Nv = turning.alongV;
}

// Differentiating P + d * N gives Su + d * Nu, and likewise for v, so the normal and its
// derivatives must be filled before. On a sphere of radius 10 with its normal outwards Nu is Su /
// 10, and an offset of 2 makes Su 1.2 times as long.
void MoveAlongNormal(Dtk_ExtendedUVSurf2& state, double offset) {
  state.m_Point += offset * state.m_Normal;
  state.m_Su += offset * state.m_Nu;
  state.m_Sv += offset * state.m_Nv;
}

// --- Kinds with a formula: they fill all fields ---

int EvaluatePlaneExtended(Dtk_ExtendedUVSurf2& state, double offset) {
  if (const int status = state.ComputeUVFromDerivatives(*state.m_Surface)) return status;
  // The flags may not have asked for the normal's derivatives. These fields could then hold old
  // values, which the move would add in.
  state.m_Nu = state.m_Nv = Dtk_dir();
  MoveAlongNormal(state, offset);
  return dtkNoError;
}

// Cylinders, cones, spheres and tori. Their parameter lines are lines of curvature: along u the
// normal turns about the axis, along v as the profile bends. That holds at the poles too.
int EvaluateAnalyticExtended(Dtk_ExtendedUVSurf2& state, double offset) {
  const auto& surface = static_cast<const Dtk_TurnedSurface&>(*state.m_Surface);
  Table table;
  if (const int status = Evaluate(surface, state, kSecondDerivatives, table)) return status;
  TakeFirstDerivatives(state, kSecondDerivatives, table);
  // Replaces the normalized cross product, which vanishes at a pole or an apex, where Su is zero.
  state.m_Normal = surface.EvaluateNormal(state.m_U, state.m_V).value;
  const double speed = state.m_Sv.SquareNorm();
  const double bend = state.m_Normal.DotProduct(table[kSecondDerivatives.IndexOf(0, 2)]);
  state.m_Nu = surface.GetFrame().TurningAxis().CrossProduct(state.m_Normal);
  // From N . Sv = 0 follows Nv . Sv = -N . Svv, and on a line of curvature Nv is parallel to Sv.
  // On a sphere of radius 10 with v an angle and the normal outwards, speed is 100 and bend is
  // -10, so Nv is Sv / 10.
  state.m_Nv = speed > 0 ? -bend / speed * state.m_Sv : Dtk_dir();
  MoveAlongNormal(state, offset);
  return dtkNoError;
}

// --- All other kinds ---

int EvaluatePointExtended(Dtk_ExtendedUVSurf2& state) {
  const Dtk_Result<Dtk_dir> point =
      state.m_Surface->EvaluateDerivative(state.m_U, state.m_V, 0, 0, state.m_ExtensionMode);
  if (point) state.m_Point = *point;
  return point.status;
}

// Only the point gets the offset. At a pole it goes along the normal of the places around.
int EvaluateFirstOrderExtended(Dtk_ExtendedUVSurf2& state, double offset) {
  Table table;
  if (const int status = Evaluate(*state.m_Surface, state, kFirstDerivatives, table)) return status;
  // A copy, because the search for a nearby normal can still fail and the state must then stay as
  // it was.
  Dtk_ExtendedUVSurf2 found = state;
  TakeFirstDerivatives(found, kFirstDerivatives, table);
  if (offset != 0 && !found.HasNormal()) {
    const Dtk_Result<Dtk_dir> nearby = Dtk_LimitNormal(*state.m_Surface, state.m_U, state.m_V);
    if (!nearby) return nearby.status;
    found.m_Normal = *nearby;
  }
  // Su and Sv stay those of the unmoved surface. EvaluateGenericExtended therefore sends a nonzero
  // offset here only if neither derivatives nor a normal are wanted.
  found.m_Point += offset * found.m_Normal;
  state = found;
  return dtkNoError;
}

int EvaluateRegularExtended(Dtk_ExtendedUVSurf2& state, double offset) {
  if (std::abs(state.m_U) > kLargestParameter || std::abs(state.m_V) > kLargestParameter)
    return dtkErrorCannotCompute;
  Table table;
  if (const int status = Evaluate(*state.m_Surface, state, kSecondDerivatives, table))
    return status;
  Dtk_dir normal =
      table[kSecondDerivatives.IndexOf(1, 0)].CrossProduct(table[kSecondDerivatives.IndexOf(0, 1)]);
  // Tested before the state is touched, so a place without a normal leaves the fields alone and
  // EvaluateSecondOrderExtended can still try the ring.
  if (normal.Normalize() < kNoNormal) return dtkWarningDegeneratePoint;
  TakeFirstDerivatives(state, kSecondDerivatives, table);
  TakeNormalDerivatives(state, table);
  state.m_Normal = normal;
  MoveAlongNormal(state, offset);
  return dtkNoError;
}

// How the unit normal turns along a collapsed side, where the surface has no tangent to tell it.
Dtk_dir TurningAlongSide(const Dtk_Surface& surface, const Dtk_2dVector& place, Along along) {
  constexpr double kStep = 1e-4;  // of the side
  const Dtk_Range side = RangeOf(surface.GetDomain(), along);
  const double t = Coordinate(place, along), step = kStep * side.Length();
  const bool isClosed = surface.IsClosed(along);
  // An open side isn't left: at its start the difference runs from t to t + step, and the division
  // below uses the real distance. A closed side goes on past its seam. For a side from 0 to 6 the
  // step is 0.0006.
  const double before = isClosed || t - step > side.start ? t - step : t,
               after = isClosed || t + step < side.end ? t + step : t;
  const auto normalAt = [&](double value) {
    const Dtk_2dVector at = PlaceAt(along, value, Coordinate(place, Across(along)));
    return Dtk_LimitNormal(surface, at.u, at.v).value;
  };
  return (normalAt(after) - normalAt(before)) / (after - before);
}

// Where a surface is pointed, its offset makes a ring of the pole: the normal there depends on the
// direction in which one comes. The tangent inwards is that of a place just inside.
int EvaluateRingExtended(Dtk_ExtendedUVSurf2& state, double offset) {
  constexpr double kJustInside = 1e-4;  // of the domain
  constexpr double kNoTurning = 1e-4;   // an angle, over the whole side
  const Dtk_Surface& surface = *state.m_Surface;
  Dtk_ExtendedUVSurf2 pole = state;
  if (const int status = pole.ComputeUVFromDerivatives(surface)) return status;
  // The derivative along a collapsed side is the shorter one, so it tells which parameter runs
  // around the pole.
  const Along along = pole.m_Su.SquareNorm() < pole.m_Sv.SquareNorm() ? Along::kU : Along::kV;
  const Dtk_dir turning = TurningAlongSide(surface, state.UV(), along);
  // At a smooth pole the normal is the same from all directions, so the product is near zero and
  // there is no ring. The negated comparison also catches NaN.
  if (!(turning.Norm() * RangeOf(surface.GetDomain(), along).Length() > kNoTurning))
    return dtkWarningDegeneratePoint;

  const Dtk_Range inwards = RangeOf(surface.GetDomain(), Across(along));
  Dtk_2dVector place = state.UV();
  double& across = Coordinate(place, Across(along));
  // Steps towards the middle of the domain, which leads inwards from either end. For v from 0 to
  // 10 and a pole at 0, the place becomes v = 0.001.
  across += (across <= inwards.Middle() ? kJustInside : -kJustInside) * inwards.Length();
  Dtk_ExtendedUVSurf2 inside = state;
  inside.SetUV(place);
  if (const int status = EvaluateRegularExtended(inside, offset)) return status;
  // The inward derivatives are kept from the place just inside, and the rest is set for the pole.
  // There the unmoved derivative along the side is zero, so the moved one is the offset times the
  // turning.
  inside.SetUV(state.UV());
  (along == Along::kU ? inside.m_Nu : inside.m_Nv) = turning;
  (along == Along::kU ? inside.m_Su : inside.m_Sv) = offset * turning;
  inside.m_Normal = Dtk_LimitNormal(surface, state.m_U, state.m_V).value;
  inside.m_Point = pole.m_Point + offset * inside.m_Normal;
  state = inside;
  return dtkNoError;
}

int EvaluateSecondOrderExtended(Dtk_ExtendedUVSurf2& state, double offset) {
  const int status = EvaluateRegularExtended(state, offset);
  // Without an offset a pole stays a single point, so the warning stands.
  return status == dtkWarningDegeneratePoint && offset != 0 ? EvaluateRingExtended(state, offset)
                                                            : status;
}

int EvaluateGenericExtended(Dtk_ExtendedUVSurf2& state, double offset) {
  const bool wantsDirections = HasAny(state.m_Flags, kDerivatives | kNormal);
  // Moved derivatives need those of the normal, hence second derivatives. Moving just the point
  // needs the normal, hence first ones.
  if (HasAny(state.m_Flags, kNormalDerivatives) || (wantsDirections && offset != 0))
    return EvaluateSecondOrderExtended(state, offset);
  if (wantsDirections || offset != 0) return EvaluateFirstOrderExtended(state, offset);
  return EvaluatePointExtended(state);
}

int EvaluateOffsetExtended(Dtk_ExtendedUVSurf2& state, double offset) {
  const auto& surface = static_cast<const Dtk_OffsetSurface&>(*state.m_Surface);
  // The state names the base during the call, and nested distances add up: 2 on top of 3 reaches
  // the innermost base as 5. The pointer is put back after a failure too, or the caller's state
  // would name another surface.
  state.m_Surface = surface.GetBaseSurface().get();
  const int status = EvaluateExtendedSurface(state, offset + surface.GetDistance());
  state.m_Surface = &surface;
  return status;
}

}  // namespace

int Dtk_ExtendedUVSurf2::ComputeUV() { return EvaluateExtendedSurface(*this, 0); }

int Dtk_ExtendedUVSurf2::ComputeUVFromDerivatives(const Dtk_Surface& surface) {
  const auto* offset = dtk_Cast<Dtk_OffsetSurface>(&surface);
  const bool wantsTurning = HasAny(m_Flags, kNormalDerivatives);
  const DerivativeOrders& orders = wantsTurning && !offset ? kSecondDerivatives : kFirstDerivatives;
  Table table, ofBase;
  // Both evaluations come before any field is filled, so a failure in either changes nothing.
  if (const int status = Evaluate(surface, *this, orders, table)) return status;
  if (wantsTurning && offset) {  // its normals are those of its base
    if (const int status = Evaluate(*offset->GetBaseSurface(), *this, kSecondDerivatives, ofBase))
      return status;
  }
  TakeFirstDerivatives(*this, orders, table);
  if (wantsTurning) TakeNormalDerivatives(*this, offset ? ofBase : table);
  return dtkNoError;
}

int EvaluateExtendedSurface(Dtk_ExtendedUVSurf2& state, double offset) {
  switch (state.m_Surface->GetType()) {
    case DTK_TYPE_PLANE:
      return EvaluatePlaneExtended(state, offset);
    case DTK_TYPE_CONICAL_SURFACE:
      return EvaluateAnalyticExtended(state, std::abs(offset) < kNoOffset ? 0 : offset);
    case DTK_TYPE_CYLINDRICAL_SURFACE:
    case DTK_TYPE_SPHERICAL_SURFACE:
    case DTK_TYPE_TOROIDAL_SURFACE:
      return EvaluateAnalyticExtended(state, offset);
    case DTK_TYPE_OFFSET_SURFACE:
      return EvaluateOffsetExtended(state, offset);
    default:
      return EvaluateGenericExtended(state, offset);
  }
}

}  // namespace Dtk_GeometricalTools
