// A NURBS surface made larger.
#include <utility>

#include "cdtk/surfaces/RangeRules.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"

using namespace cdtk;

namespace {

bool IsTooFarForPolynomials(const CDtk3d_NurbsNet& net, Along along, const Dtk_Range& range) {
  constexpr double kMostSpans = 100;
  const std::span<const double> knots = net.Knots(along);
  const size_t order = static_cast<size_t>(net.Order(along));
  return order > 2 &&
         (kMostSpans * (knots[order] - knots.front()) < knots.front() - range.start ||
          kMostSpans * (knots.back() - knots[knots.size() - order - 1]) < range.end - knots.back());
}

// The parameters that a length takes beyond an end of the curve; `sense` is -1 at its start.
double ParamsForLength(const CDtk3d_Curve& curve, double sense, double length, Beyond beyond) {
  constexpr double kProbe = 0.1;  // of the range
  const double end = sense < 0 ? curve.Start() : curve.End();
  const double step = kProbe * curve.Range().Length();
  const double way = Distance(curve.PointAt(end + sense * step, beyond), curve.PointAt(end));
  return length > kTolerance && way > kTolerance ? length * step / way : 0;
}

// One side of a surface that grows: where it lies, and the length that is still to come.
struct Side {
  double t = 0, margin = 0;
};

// Takes a margin out of what the surface has, from its side towards its natural bound or back along
// the iso-curve. `sense` is -1 at the start.
Side TakeMargin(const CDtk3d_SNurbs& surface, Along along, double across,
                const CDtk3d_Curve& inside, double sense, Side side) {
  const auto backAlong = [&](const CDtk3d_Curve& curve, double length) {
    const double from = sense < 0 ? curve.Start() : curve.End();
    const Dtk_pnt point =
        curve.PointAt(curve.ParamAtLength(from, -sense * length, kCoarseTolerance));
    return Side{Coordinate(surface.ParamOfPoint(point), along), 0};
  };
  if (side.margin < -kTolerance) return backAlong(inside, -side.margin);
  const double bound = sense < 0 ? surface.Range(along).boundMin : surface.Range(along).boundMax;
  if (side.margin <= kTolerance || sense * (bound - side.t) <= kTolerance) return side;
  const auto [from, to] = Dtk_Range{side.t, bound}.Rising();
  const auto spare = surface.IsoCurve(Across(along), across, from, to);
  if (!spare) return side;
  const double left = side.margin - spare->GetLength(kCoarseTolerance);
  if (left < -kTolerance) return backAlong(*spare, -left);
  return {bound, left < kTolerance ? 0 : left};
}

// Both ends if that works, else one, and the rest by the range alone.
void Lengthen(CDtk3d_SNurbs& surface, Along along, double before, double after, bool rangeOnly) {
  if (before <= kTolerance && after <= kTolerance) return;
  if (surface.ExtendByLength(along, before, after, rangeOnly)) return;
  if (before > kTolerance && after > kTolerance) {
    if (surface.ExtendByLength(along, before, 0, false)) {
      before = 0;
    } else if (surface.ExtendByLength(along, 0, after, false)) {
      after = 0;
    }
  }
  surface.ExtendByLength(along, before, after, true);
}

}  // namespace

bool CDtk3d_SNurbs::ExtendRows(Along along, const Dtk_Range& range, Beyond beyond) {
  std::optional<CDtk3d_NurbsNet> net = m_net.Prolonged(along, range, beyond);
  if (net) net = net->ExtractPiece(along, range);
  if (!net) return false;
  const Along across = Across(along);
  const bool isPeriodicAcross = Range(across).IsPeriodic();
  SetCutNet(std::move(*net), kClosingGap);
  if (!isPeriodicAcross) SetPeriodic(across, 0);  // its seam may have a corner
  return true;
}

bool CDtk3d_SNurbs::ExtendDirection(Along along, const Dtk_Range& range, Beyond beyond) {
  if (!(range.start > -kUnbounded && range.end < kUnbounded)) return false;
  if (beyond == Beyond::kPolynomial && IsTooFarForPolynomials(m_net, along, range)) return false;
  return ExtendRows(along, range, beyond);
}

bool CDtk3d_SNurbs::ExtendToRange(const std::array<Dtk_Range, 2>& ranges, Beyond beyond) {
  CDtk3d_SNurbs larger = *this;
  for (const Along along : kBothDirections) {
    if (EndsOutside(ranges[along], m_net.Domain(along)) > 0 &&
        !larger.ExtendDirection(along, ranges[along], beyond)) {
      return false;
    }
  }
  *this = std::move(larger);
  return true;
}

bool CDtk3d_SNurbs::ExtendByLength(Along along, double before, double after, bool rangeOnly,
                                   Beyond beyond) {
  const auto probe = IsoNurbs(Across(along), m_net.Domain(Across(along)).Middle());
  if (!probe) return rangeOnly;
  if (rangeOnly) {
    SetRange(along, Range(along).min - ParamsForLength(*probe, -1, before, beyond),
             Range(along).max + ParamsForLength(*probe, 1, after, beyond));
    return true;
  }
  const auto longer = probe->Extend(before, after, {.beyond = beyond});
  const auto* nurbs = longer ? longer->As<CDtk3d_CNurbs>() : nullptr;
  // More poles say that a piece was joined on, which gave the curve other parameters.
  if (!nurbs || (nurbs->Order() == probe->Order() && nurbs->PoleCount() != probe->PoleCount()))
    return false;
  return ExtendRows(along, {nurbs->GetStartParameter(), nurbs->GetEndParameter()}, beyond);
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SNurbs::CloneExtended(const CDtk3d_Margins& margins,
                                                          const Dtk_2dpnt& at,
                                                          bool rangesOnly) const {
  Ptr clone = Copy();
  std::array<std::optional<Dtk_Range>, 2> reached;
  for (const Along along : kBothDirections) {
    clone->SetRange(along, Range(along).boundMin, Range(along).boundMax);
    const Dtk_Range window = Window(along);
    const double across = Coordinate(at, Across(along));
    const auto inside = IsoCurve(Across(along), across, window.start, window.end);
    if (!inside) break;
    const auto take = [&](double sense, double t, const Dtk_2ddir& margin) {
      return TakeMargin(*this, along, across, *inside, sense, {t, Coordinate(margin, along)});
    };
    const Side first = take(-1, window.start, margins.before);
    const Side last = take(1, window.end, margins.after);
    if (Range(along).closed && std::max(first.margin, last.margin) > kTolerance) {
      reached[along] = InUse(clone->Range(along));
      continue;
    }
    const Dtk_Range range = RisingOr({first.t, last.t}, window);
    clone->SetRange(along, range.start, range.end);
    Lengthen(*clone, along, first.margin, last.margin, rangesOnly);
    // Prolonging one end has set the other one to its domain's.
    const Dtk_Range grown = InUse(clone->Range(along));
    clone->SetRange(along, first.margin > kTolerance ? grown.start : range.start,
                    last.margin > kTolerance ? grown.end : range.end);
    reached[along] = InUse(clone->Range(along));
  }
  // Prolonging v has set u to its domain.
  if (reached[kU]) clone->SetRange(kU, reached[kU]->start, reached[kU]->end);
  return clone;
}
