// The NURBS curve in a plane: cutting it at its corners, and a polyline as a simpler curve.
#include <algorithm>
#include <cmath>

#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/NurbsCorners.h"

using cdtk::Distance;
using cdtk::kTolerance;

namespace {

using Walk = CornerWalk<Dtk_2dpnt>;
using Pcurve = std::unique_ptr<CDtk2d_Curve>;

constexpr double kDegree = cdtk::kPi / 180;

Junction JudgeJunction(const CDtk2d_NurbsShape& shape, int pole, double cornerAngle) {
  constexpr double kNoTurn = 1e-6;
  constexpr double kWidestSmoothed = 0.01 * kDegree;
  constexpr double kMostUnequalLegs = 5;
  constexpr double kShortestComparedLeg = 1e-4;
  const auto [shorter, longer, turn] = LegsAt(shape, pole);
  if (shorter < kTolerance || turn > cornerAngle) return Junction::kCorner;
  if (turn <= kNoTurn) return Junction::kLeftAlone;
  if (shorter > kShortestComparedLeg && longer > kMostUnequalLegs * shorter)
    return Junction::kCorner;
  return shape.Order() > 2 && turn < kWidestSmoothed ? Junction::kKink : Junction::kLeftAlone;
}

double CornerAngle(const CDtk2d_NurbsShape& shape, double angleInDegrees) {
  constexpr int kLongPolyline = 20;
  if (shape.Order() > 2) return angleInDegrees * kDegree;
  return shape.PoleCount() > kLongPolyline ? 25 * kDegree : 5 * kDegree;
}

// A knot that occurs more than order - 1 times has as many more poles on the curve.
void ExamineKnot(Walk& walk, int knot, int multiplicity, double cornerAngle) {
  constexpr double kMarginAtEnds = 1e-5;  // of the range that is left
  const CDtk2d_NurbsShape& shape = walk.Shape();
  const double t = shape.Knot(knot);
  const double margin = kMarginAtEnds * (shape.KnotEnd() - walk.LastCut());
  const bool mayCut = t > walk.LastCut() + margin && t < shape.KnotEnd() - margin;
  for (int pole = knot - 1; pole <= knot + multiplicity - shape.Order(); ++pole) {
    const Junction junction = JudgeJunction(shape, pole, cornerAngle);
    if (junction == Junction::kCorner && mayCut) return walk.CutAt(pole, t);
    if (junction == Junction::kKink) walk.Smooth(pole);
  }
}

Pcurve LineBetween(const Dtk_2dpnt& from, const Dtk_2dpnt& to, const Dtk_2ddir& periods) {
  Pcurve line = CDtk2d_Line::Through(from, to);
  if (line) line->SetPeriods(periods);
  return line;
}

// Pieces that follow each other without a gap.
struct Chain {
  void BridgeTo(const Dtk_2dpnt& point) {
    constexpr double kWidestGap = 1e-5;
    if (Distance(end, point) > kWidestGap) curves.push_back(LineBetween(end, point, periods));
  }

  void Append(CDtk2d_CNurbs::Ptr piece) {
    constexpr double kStraightness = 1e-6;
    const bool isStraight = piece->IsStraight(kStraightness).has_value();
    Pcurve curve = isStraight ? LineBetween(piece->StartPoint(), piece->EndPoint(), periods)
                              : std::move(piece);
    if (!curve || curve->GetLength(cdtk::kCoarseTolerance) <= kTolerance) return;
    BridgeTo(curve->StartPoint());
    end = curve->EndPoint();
    curves.push_back(std::move(curve));
  }

  Dtk_2dpnt end;
  Dtk_2ddir periods;
  std::vector<Pcurve> curves{};
};

}  // namespace

std::vector<Pcurve> CDtk2d_CNurbs::SplitAtCorners(double angleInDegrees) const {
  std::optional<Walk> walk = Walk::Along(ShapeOverRange());
  if (!walk) return {};
  const NurbsShape& shape = walk->Shape();
  const double cornerAngle = CornerAngle(shape, angleInDegrees);
  for (int i = shape.Order(); i < shape.PoleCount();) {
    const int multiplicity = walk->MultiplicityAt(i);
    if (walk->IsInside(i)) ExamineKnot(*walk, i, multiplicity, cornerAngle);
    i += multiplicity;
  }

  Chain chain{StartPoint(), m_periods};
  if (walk->HasCuts()) {
    for (NurbsShape& part : walk->Pieces()) {
      if (m_closed) CloseNearEnds(part);
      chain.Append(WithShape(std::move(part)));
    }
    chain.BridgeTo(EndPoint());
  } else if (walk->HasSmoothed()) {
    chain.curves.push_back(WithShape(shape));
  }
  return std::move(chain.curves);
}

Pcurve CDtk2d_CNurbs::ToPolygon(double angleLimit) const {
  const auto shape = Order() == 2 ? ShapeOverRange() : std::nullopt;
  if (!shape) return nullptr;
  for (int i = 1; i + 1 < shape->PoleCount(); ++i) {
    const Dtk_2ddir before = shape->Pole(i) - shape->Pole(i - 1);
    const Dtk_2ddir behind = shape->Pole(i + 1) - shape->Pole(i);
    if (std::min(before.Norm(), behind.Norm()) <= kTolerance) continue;
    if (behind.AngleFrom(before, kTolerance) > angleLimit) return nullptr;
  }
  Pcurve simpler = shape->PoleCount() == 2
                       ? Pcurve(CDtk2d_Line::Through(shape->FirstPole(), shape->LastPole()))
                       : CDtk2d_Polygon::Make(shape->Poles());
  if (!simpler) return nullptr;
  simpler->SetPeriods(m_periods);
  simpler->SetOffset(m_offset);
  return simpler;
}
