// The curves of a NURBS surface along which one parameter is constant.
#include <algorithm>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"

using namespace cdtk;

namespace {

// The curve has to be a CDtk3d_CNurbs, as the result of the cast is dereferenced at once.
// Straightness is tested before roundness, and a curve that passes neither test goes back to the
// caller as it came.
std::unique_ptr<CDtk3d_Curve> AsLineOrCircle(std::unique_ptr<CDtk3d_Curve> curve) {
  constexpr double kExact = 1e-8;
  const CDtk3d_CNurbs& nurbs = *curve->As<CDtk3d_CNurbs>();
  if (nurbs.IsStraight(kExact)) return CDtk3d_Line::Through(nurbs.StartPoint(), nurbs.EndPoint());
  const std::optional<CDtk3d_CircleData> round = nurbs.IsCircle(kExact);
  if (!round) return curve;
  auto circle = std::make_unique<CDtk3d_Circle>(round->radius, round->centre, round->X, round->Y);
  // The recognized circle is cut to the arc between the ends of the NURBS curve.
  circle->SetLimits(nurbs.StartPoint(), nurbs.EndPoint());
  return circle;
}

}  // namespace

CDtk3d_CNurbs::Ptr CDtk3d_SNurbs::IsoNurbs(Along fixed, double value) const {
  // A value outside the domain is pulled to its nearer end, so this gives the boundary curve
  // there.
  return CDtk3d_CNurbs::Make(
      IsoCurvePoles(fixed, std::clamp(value, GetDomainStart(fixed), GetDomainEnd(fixed))));
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_SNurbs::IsoCurve(Along fixed, double value, double from,
                                                      double to, bool approximate) const {
  constexpr double kOnDomain = 1e-10;
  if (value <= GetDomainStart(fixed) - kOnDomain || value >= GetDomainEnd(fixed) + kOnDomain ||
      std::abs(m_offset) > kTolerance) {
    return ApproximateIsoCurve(*this, fixed, value, from, to, approximate);
  }
  const Along along = Across(fixed);
  const Dtk_Range asked = Dtk_Range{from, to}.Rising();
  // Only an open direction is prolonged. Without a longer net the curve over the domain has to
  // serve.
  const bool leavesDomain = !Range(along).closed && EndsOutside(asked, m_net.Domain(along)) > 0;
  const auto longer = leavesDomain ? m_net.Prolonged(along, asked) : std::nullopt;
  const auto whole =
      longer ? CDtk3d_CNurbs::Make(longer->IsoCurvePoles(fixed, value)) : IsoNurbs(fixed, value);
  if (!whole || whole->IsDegenerate() || from == to) return nullptr;
  auto piece = PieceOfCurve(*whole, from, to);
  return piece ? AsLineOrCircle(std::move(piece)) : nullptr;
}
