// Points, normals and tangents of any surface.
#include <algorithm>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "cdtk/surfaces/OffsetDerivatives.h"

using cdtk::Coordinate;
using cdtk::kTolerance;

namespace {

// A shorter derivative, or a smaller sine between the two, gives no trustworthy normal.
constexpr double kWeakTangent = 0.001;

// The way from a place without a normal to one further inside.
double StepInside(const CDtk3d_ParamRange& range, double value) {
  constexpr double kPartOfRange = 0.01;
  // An infinite range has no length to take a share of, so the step there is a plain 0.01.
  const double step = kPartOfRange * (range.IsFinite() ? range.Length() : 1);
  // The step heads for the end that is further away, so it can't leave a finite range that holds
  // the value: in 0 to 10, a value of 9 gets -0.1 and a value of 2 gets +0.1.
  return std::abs(range.max - value) < std::abs(value - range.min) ? -step : step;
}

// The carrier with tangents of length 1, and its normal at any length.
CDtk3d_OrientedPoint CarrierFrame(const CDtk3d_Surf& surface, Dtk_2dpnt uv) {
  CDtk3d_OrientedPoint frame;
  CDtk3d_SurfPoint& at = frame.at;
  // The negative offset cancels the surface's own one, so this is the point on the carrier.
  surface.Evaluate(at, uv, 1, -surface.OffsetDistance());
  // Normalize returns the length from before the call. The lengths are kept because the unit
  // tangents no longer show which of them had nearly vanished.
  const std::array lengths{at.Du.Normalize(), at.Dv.Normalize()};
  // Both tangents have length 1 here, so the length of the product is the sine of the angle
  // between them.
  frame.normals.N = at.Du.CrossProduct(at.Dv);
  const bool pinched = frame.normals.N.Norm() < kWeakTangent;
  if (!pinched && std::ranges::min(lengths) >= kWeakTangent) return frame;

  // A short Du is cured by a step in v and a short Dv by a step in u: at a pole where every u
  // gives one point, only moving in v leads away from it. Parallel tangents don't tell which
  // direction is to blame, so both parameters step.
  for (const Along along : kBothDirections) {
    if (pinched || lengths[Across(along)] < kWeakTangent)
      Coordinate(uv, along) += StepInside(surface.Range(along), Coordinate(uv, along));
  }
  CDtk3d_SurfPoint inside;
  surface.Evaluate(inside, uv, 1, -surface.OffsetDistance());
  // Only the normal is borrowed from the place further inside; the point and tangents in the frame
  // stay those of the uv asked for. These derivatives are not normalized, so the length of N means
  // nothing here.
  frame.normals.N = inside.Du.CrossProduct(inside.Dv);
  return frame;
}

}  // namespace

std::optional<CDtk3d_SurfPoint> CDtk3d_Surf::Evaluated(const Dtk_2dpnt& uv, int order,
                                                       double extraOffset) const {
  // The point is built in place for Evaluate to fill, and dropped again if that fails, so a caller
  // never gets a half-filled one.
  std::optional<CDtk3d_SurfPoint> at(std::in_place);
  if (!Evaluate(*at, uv, order, extraOffset)) at.reset();
  return at;
}

Dtk_pnt CDtk3d_Surf::PointAt(const Dtk_2dpnt& uv, double extraOffset) const {
  CDtk3d_SurfPoint at;
  Evaluate(at, uv, 0, extraOffset);
  return at.P;
}

Dtk_dir CDtk3d_Surf::Normal(const Dtk_2dpnt& uv, bool unit) const {
  const Dtk_dir normal = CarrierFrame(*this, uv).normals.N;
  return unit ? normal.GetNormalized() : normal;
}

CDtk3d_OrientedPoint CDtk3d_Surf::EvaluateNormal(const Dtk_2dpnt& uv) const {
  CDtk3d_OrientedPoint frame = CarrierFrame(*this, uv);
  frame.normals.N.Normalize();
  // N must have length 1 before this line, or the point would move by the wrong distance. The
  // tangents remain the unit tangents of the carrier.
  frame.at.P += m_offset * frame.normals.N;
  return frame;
}

std::optional<CDtk3d_OrientedPoint> CDtk3d_Surf::EvaluateWithNormals(const Dtk_2dpnt& uv, int order,
                                                                     double extraOffset) const {
  // Any other order, negative ones included, counts as 2.
  if (order != 0 && order != 1) order = 2;
  CDtk3d_OrientedPoint result;
  // The normal is made of first derivatives, so each of its derivatives needs one order more of
  // the surface. The carrier is evaluated here, and the whole offset is added below.
  if (!Evaluate(result.at, uv, order + 1, -m_offset)) return std::nullopt;
  if (const auto normals = UnitNormalDerivatives(result.at, order))
    result.normals = *normals;
  else
    result.normals.N = Normal(uv);
  // The carrier came without any offset, so the surface's own distance and the extra one go on
  // together: 2 and -2 cancel, and the carrier's values are returned as they are.
  const double distance = m_offset + extraOffset;
  if (std::abs(distance) > kTolerance) ApplyOffset(result.at, result.normals, distance, order);
  return result;
}

std::optional<Dtk_dir> CDtk3d_Surf::TangentFromParamDir(const Dtk_2ddir& step, const Dtk_2dpnt& uv,
                                                        double extraOffset) const {
  const auto at = EvaluateD1(uv, extraOffset);
  if (!at) return std::nullopt;
  // By the chain rule, a step in the parameters moves the point along this sum.
  Dtk_dir tangent = step.x * at->Du + step.y * at->Dv;
  if (tangent.Normalize() >= kTolerance) return tangent;

  // Where the derivatives vanish or cancel out, the chord between two points close by on either
  // side still shows the direction.
  constexpr double kHalfChord = 0.001;
  const Dtk_2ddir reach = kHalfChord * step.Normalized();
  Dtk_dir chord = PointAt(uv + reach) - PointAt(uv - reach);
  if (chord.Normalize() >= kTolerance) return chord;
  return std::nullopt;
}

std::optional<Dtk_2ddir> CDtk3d_Surf::ParamDirFromTangent(const Dtk_dir& tangent,
                                                          const Dtk_2dpnt& uv,
                                                          double extraOffset) const {
  // A derivative that is shorter than this share of the other is about to vanish.
  constexpr double kVanishing = 1e-4;
  CDtk3d_SurfPoint at;
  if (!Evaluate(at, uv, 1, extraOffset)) return std::nullopt;
  const double lengthU = at.Du.Normalize(), lengthV = at.Dv.Normalize();
  const auto [shorter, longer] = std::minmax(lengthU, lengthV);
  // Dividing by such a length below would blow up the result. The second test is relative: lengths
  // of 100 and 0.005 fail it, since 0.005 is less than 0.01.
  if (shorter < kTolerance || shorter < kVanishing * longer) return std::nullopt;

  Dtk_dir normal = at.Du.CrossProduct(at.Dv);
  const double sine = normal.Normalize();
  if (sine < kTolerance) return std::nullopt;
  // The part along the normal is removed and the rest stretched back to the full length of the
  // tangent, so a tangent that leans off the surface isn't shortened.
  const Dtk_dir inPlane =
      tangent.Norm() * (tangent - tangent.DotProduct(normal) * normal).GetNormalized();
  // This solves inPlane = a * Du + b * Dv for the unit tangents; the sine comes from their cross
  // product. Dividing by the original lengths turns a and b into parameter steps: with Du of
  // length 2 at a right angle to Dv, a tangent of 4 along Du gives (2, 0).
  return Dtk_2ddir(Dtk_dir::TripleProduct(normal, inPlane, at.Dv) / (sine * lengthU),
                   Dtk_dir::TripleProduct(normal, at.Du, inPlane) / (sine * lengthV));
}

double CDtk3d_Surf::GetParamAspectRatio(const Dtk_2dpnt& uv) const {
  constexpr double kStep = 0.01;
  const Dtk_pnt point = PointAt(uv);
  const auto lengthOfStep = [&](Along along) {
    Dtk_2dpnt beside = uv;
    double& value = Coordinate(beside, along);
    // Close to the upper end the step goes backwards: in 0 to 1, a value of 0.995 is compared with
    // 0.985.
    value += Range(along).max - value > kStep ? kStep : -kStep;
    return cdtk::Distance(point, PointAt(beside));
  };
  const double inU = lengthOfStep(kU), inV = lengthOfStep(kV);
  // A direction in which the point doesn't move, as at a pole, has no usable ratio, so 1 is
  // returned instead of a quotient near zero or a division by zero.
  return inU <= kTolerance || inV <= kTolerance ? 1 : inU / inV;
}
