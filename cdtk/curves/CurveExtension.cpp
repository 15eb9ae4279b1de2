// Any curve in space as a NURBS curve that is longer or shorter: by lengths, or to other
// parameters.
#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/nurbs/NurbsExtend.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

namespace {

using namespace cdtk;
using Ptr = CDtk3d_CNurbs::Ptr;

enum class Side { kStart, kEnd };

// Its knot range is its range.
Ptr ClampedForm(const CDtk3d_Curve& curve, Beyond beyond) {
  Ptr nurbs = CDtk3d_CNurbs::FromCurve(curve);
  auto shape = nurbs ? nurbs->ShapeOverRange(beyond) : std::nullopt;
  if (!shape) return nullptr;
  nurbs->SetShape(std::move(*shape));
  return nurbs;
}

// Applies what prolongs a curve's end to either side. The old points keep their parameters.
Ptr Prolonged(const CDtk3d_CNurbs& curve, Side side, auto prolongEnd) {
  if (side == Side::kEnd) return prolongEnd(curve);
  CDtk3d_CNurbs reversed = curve;
  reversed.Reverse();
  Ptr longer = prolongEnd(reversed);
  if (!longer) return nullptr;
  const double gain = longer->GetEndParameter() - curve.GetEndParameter();
  longer->Reverse();
  auto shifted = longer->Shape().Reparametrized(curve.Start() - gain, curve.End());
  if (!shifted) return nullptr;
  longer->SetShape(std::move(*shifted));
  return longer;
}

// --- By lengths ---

// The piece starts at that side of the curve and leads away from it.
Ptr WithPiece(const CDtk3d_CNurbs& curve, Side side, std::unique_ptr<CDtk3d_Curve> piece) {
  if (piece && side == Side::kStart) piece->Reverse();
  const Ptr nurbs = piece ? CDtk3d_CNurbs::FromCurve(*piece) : nullptr;
  if (!nurbs) return nullptr;
  const auto joined = side == Side::kStart ? nurbs->Join(curve) : curve.Join(*nurbs);
  return joined ? CDtk3d_CNurbs::FromCurve(*joined) : nullptr;
}

// The segment belongs to the carrier; the offset applies to the whole.
Ptr AlongTangent(const CDtk3d_CNurbs& curve, Side side, double length) {
  const CDtk3d_CNurbs carrier(curve.Shape());
  const CDtk3d_CurvePoint end =
      curve.EvaluateBase(side == Side::kStart ? curve.Start() : curve.End(), 1);
  const Dtk_dir way = (side == Side::kStart ? -length : length) * end.D1.GetNormalized();
  Ptr longer = WithPiece(carrier, side, CDtk3d_Line::Through(end.P, end.P + way));
  if (longer) longer->SetOffset(curve.OffsetDistance(), curve.OffsetDirection());
  return longer;
}

// Where the curve leaves its side, in (u, v).
std::optional<Dtk_2dAxis> WayOut(const CDtk3d_Curve& curve, Side side,
                                 const CDtk3d_Extension& how) {
  const auto paramOf = [&](const CDtk_CurveState& of) {
    return side == Side::kStart ? of.Start() : of.End();
  };
  const Dtk_2dpnt uv = how.pcurve ? how.pcurve->PointAt(paramOf(*how.pcurve))
                                  : how.surface->ParamOfPoint(curve.PointAt(paramOf(curve)));
  const std::optional<Dtk_2ddir> along =
      how.pcurve ? how.pcurve->TangentAt(paramOf(*how.pcurve))
                 : how.surface->ParamDirFromTangent(
                       curve.DerivativeAt(paramOf(curve)).GetNormalized(), uv);
  if (!along) return std::nullopt;
  return Dtk_2dAxis{uv, (side == Side::kStart ? -*along : *along).Normalized()};
}

// How far a way in (u, v) leads until it meets the surface's bounds; a little beyond them when it
// starts there.
double Reach(const CDtk3d_Surf& surface, const Dtk_2dAxis& way) {
  constexpr double kFarthestBound = 1e4, kNoBound = 1e5;
  constexpr double kOnBound = 0.001, kBeyondBound = 0.01;  // a distance; a part of the range
  constexpr double kNoReach = 1e-4;
  const auto reachAlong = [&](Along along) {
    const double step = Coordinate(way.direction, along);
    if (std::abs(step) <= kTolerance) return kNoBound;
    const double low = std::clamp(surface.Range(along).boundMin, -kFarthestBound, kFarthestBound);
    const double high = std::clamp(surface.Range(along).boundMax, -kFarthestBound, kFarthestBound);
    const double left = (step > 0 ? high : low) - Coordinate(way.point, along);
    return (std::abs(left) < kOnBound ? kBeyondBound * (high - low) : left) / step;
  };
  const double inU = reachAlong(kU), inV = reachAlong(kV);
  const double reach = kOnBound < inV && inV < inU ? inV : inU;
  return reach < kNoReach ? 1 : reach;
}

std::unique_ptr<CDtk3d_Curve> PieceOnSurface(const CDtk3d_Curve& curve, Side side, double length,
                                             const CDtk3d_Extension& how) {
  const std::optional<Dtk_2dAxis> way = WayOut(curve, side, how);
  const auto line = way ? CDtk2d_Line::Through(
                              way->point, way->point + Reach(*how.surface, *way) * way->direction)
                        : nullptr;
  auto piece = line ? how.surface->Make3dCurve(*line, kCoarseTolerance) : nullptr;
  if (piece)
    piece->SetRange(piece->Start(), piece->ParamAtLength(piece->Start(), length, kCoarseTolerance));
  return piece;
}

// `curve` is the form of `source` so far. Null when it can't be made longer.
Ptr Lengthened(const CDtk3d_Curve& source, const CDtk3d_CNurbs& curve, Side side, double length,
               const CDtk3d_Extension& how) {
  if (how.surface && how.surface->Kind() != CDtk3d_Kind::kPlan)
    return WithPiece(curve, side, PieceOnSurface(source, side, length, how));
  const auto byLength = [&](const CDtk3d_CNurbs& shorter) {
    return shorter.ExtendedByLength(length);
  };
  Ptr longer = how.lineOnly ? nullptr : Prolonged(curve, side, byLength);
  return longer ? std::move(longer) : AlongTangent(curve, side, length);
}

void Shorten(CDtk3d_CNurbs& curve, Side side, double length) {
  const double left = curve.GetLength(kCoarseTolerance) - length;
  if (left <= kTolerance) return;
  const double t =
      curve.ParamAtLength(curve.Start(), side == Side::kStart ? length : left, kCoarseTolerance);
  curve.SetRange(side == Side::kStart ? t : curve.Start(), side == Side::kStart ? curve.End() : t);
}

// --- To parameters ---

Ptr WithEndPoleAt(const CDtk3d_CNurbs& curve, const Dtk_pnt& pole, double t) {
  CDtk_NurbsData<Dtk_pnt> data = curve.Shape().Tables();
  data.poles.back() = pole;
  std::fill(data.knots.end() - data.order, data.knots.end(), t);
  Ptr longer = curve.Copy();
  return longer->Init(std::move(data)) ? std::move(longer) : nullptr;
}

// Null when the curve stands still behind its end, unless all of it is tiny.
Ptr ProlongedBy(const CDtk3d_CNurbs& curve, double amount, double tinyAmount, Beyond beyond) {
  constexpr double kStandsStill = 1e-6, kSameWeight = 1e-12;
  const CDtk3d_NurbsShape& shape = curve.Shape();
  const double t = curve.End() + amount;
  const Dtk_pnt target =
      (beyond == Beyond::kStraight ? EvaluateGoingStraight(shape, t, 0) : shape.Evaluate(t, 0)).P;
  // Between unequal weights, moving the pole would give the old points other parameters.
  const int last = curve.PoleCount() - 1;
  const bool endsEvenly = curve.Order() == 2 && std::abs(curve.GetWeight(last) -
                                                         curve.GetWeight(last - 1)) <= kSameWeight;
  if (endsEvenly || amount < tinyAmount) return WithEndPoleAt(curve, target, t);
  if (Distance(target, shape.LastPole()) < kStandsStill) {
    const bool isTiny = curve.GetLength(kCoarseTolerance) <= kCoarseTolerance;
    return isTiny ? WithEndPoleAt(curve, shape.LastPole(), t) : nullptr;
  }
  Ptr longer = curve.ExtendedByParameter(amount, beyond);
  return longer ? std::move(longer) : curve.ExtendedByParameter(amount, Beyond::kStraight);
}

}  // namespace

std::unique_ptr<CDtk3d_Curve> CDtk3d_Curve::Extend(double atStart, double atEnd,
                                                   const CDtk3d_Extension& how) const {
  Ptr curve = std::isfinite(atStart + atEnd) ? ClampedForm(*this, how.beyond) : nullptr;
  if (!curve) return nullptr;
  for (const auto& [side, length] : {std::pair{Side::kStart, atStart}, {Side::kEnd, atEnd}}) {
    if (length < -kTolerance) Shorten(*curve, side, -length);
    if (length <= kTolerance) continue;
    if (Ptr longer = Lengthened(*this, *curve, side, length, how)) curve = std::move(longer);
  }
  return curve;
}

Ptr CDtk3d_Curve::ExtendAsNurbs(double t1, double t2, Beyond beyond) const {
  constexpr double kTinyPart = 1e-6;  // of the range: only the end pole moves
  Ptr curve = -kUnbounded < t1 && t1 < t2 && t2 < kUnbounded ? ClampedForm(*this, beyond) : nullptr;
  if (!curve) return nullptr;
  const Dtk_Range old = curve->Range();
  const double slack = kTolerance * std::min(1.0, old.Length());
  const auto prolong = [&](Side side, double amount) {
    if (!curve || amount <= slack) return;
    curve = Prolonged(*curve, side, [&](const CDtk3d_CNurbs& shorter) {
      return ProlongedBy(shorter, amount, kTinyPart * old.Length(), beyond);
    });
  };
  prolong(Side::kStart, old.start - t1);
  prolong(Side::kEnd, t2 - old.end);
  const bool cutsStart = t1 > old.start + slack, cutsEnd = t2 < old.end - slack;
  if (curve && (cutsStart || cutsEnd))
    curve->SetRange(cutsStart ? t1 : curve->Start(), cutsEnd ? t2 : curve->End());
  return curve;
}
