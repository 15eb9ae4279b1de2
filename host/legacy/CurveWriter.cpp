#include "host/legacy/CurveWriter.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "host/common/StorableNumbers.h"
#include "numeric/BSpline.h"

namespace ZEK {
namespace {

using namespace MathUtil;

BSpline WithWeightedPoles(const INurbsCurveData& curve) {
  BSpline spline{curve.degree, 4, curve.knots, {}};
  for (const auto& [p, given] : curve.controlPoints) {
    const double w = curve.isRational && !IsEqual(given, 0, kZEROTOLERANCE) ? given : 1;
    spline.points.insert(spline.points.end(), {p.x * w, p.y * w, p.z * w, w});
  }
  return spline;
}

// Clamped at the ends of its domain, or of what an edge uses of it.
bool CutToUse(BSpline& spline, const Edge* edge) {
  const double start = DomainStart(spline), end = DomainEnd(spline);
  if (!edge) return CutToRange(spline, start, end);
  return CutToRange(spline, std::max(start, edge->range.StartPt()),
                    std::min(end, edge->range.EndPt()));
}

void NormaliseKnots(std::vector<double>& knots) {
  const double first = knots.front(), span = knots.back() - first;
  if (span < kPARAMTOLERANCE) return;
  for (double& knot : knots) knot = (knot - first) / span;
}

class CurveWriter {
 public:
  CurveWriter(const Edge* edge, EntityObjects& objects)
      : edge_(edge), objects_(objects), part_(objects.part) {}

  void operator()(std::monostate) const { objects_.Lose("a curve without shape"); }
  void operator()(const IIntCurveData& curve) const { std::visit(*this, curve.underlyingCurve); }

  void operator()(const IStraightData& data) const {
    const UGW_LINE line =
        edge_ ? UGW_LINE{edge_->startVertex, edge_->endVertex} : UGW_LINE{data.start, data.end};
    if (!IsStorable(line.start) || !IsStorable(line.end)) return objects_.Lose(kNotStorable);
    objects_.Take(part_.CreateLine(line), "a line");
  }

  void operator()(const IEllipseData& data) const {
    if (!IsStorable(data)) return objects_.Lose(kNotStorable);
    if (!(edge_ ? edge_->range : data.range).IsFinite())
      return objects_.Lose("an arc without ends");
    const std::optional<UGW_ARC> arc = ArcOf(data);
    if (!arc) return;
    if (IsEqual(data.ratio, 1, kLINEARTOLERANCE)) {
      objects_.Take(part_.CreateArc(*arc), "an arc");
    } else {
      objects_.Take(part_.CreateEllipse(Flattened(*arc, data.ratio)), "an ellipse");
    }
  }

  void operator()(const INurbsCurveData& data) const {
    if (!IsStorable(data)) return objects_.Lose(kNotStorable);
    BSpline spline = WithWeightedPoles(data);
    if (!IsValid(spline)) {
      return objects_.Lose("a NURBS curve whose degree, knots and control points make no curve");
    }
    if (!CutToUse(spline, edge_)) return objects_.Lose("a curve without length");
    NormaliseKnots(spline.knots);
    objects_.Take(part_.CreateBSplineCurve({spline.degree + 1, std::move(spline.knots),
                                            std::move(spline.points), data.isPeriodic}),
                  "a B-spline");
  }

 private:
  // On the circle of the major axis.
  std::optional<UGW_ARC> ArcOf(const IEllipseData& data) const {
    const Vector x = Normalize(data.majorAxis);
    const auto [matrixCode, matrix] =
        part_.CreateMatrix(x, CrossProduct(Normalize(data.normal), x));
    if (!objects_.Check(matrixCode, "the plane of an arc")) return std::nullopt;
    auto centre = part_.MapPoint(kAbsoluteSystem, data.centre, kWorkSystem);
    if (centre.code == 0) centre = part_.PointInMatrix(centre.value, matrix);
    if (!objects_.Check(centre.code, "the centre of an arc")) return std::nullopt;

    const Interval& range = edge_ ? edge_->range : data.range;
    const auto [start, end] = std::minmax({range.StartPt(), range.EndPt()});
    return UGW_ARC{centre.value, VectorLength(data.majorAxis), start, end, matrix};
  }

  static UGW_ELLIPSE Flattened(const UGW_ARC& arc, double ratio) {
    const double other = arc.radius * ratio;
    if (ratio < 1) return {arc.centre, arc.radius, other, arc.start, arc.end, 0, arc.matrix};
    const double turn = kPI / 2;
    return {arc.centre, other, arc.radius, arc.start - turn, arc.end - turn, turn, arc.matrix};
  }

  const Edge* edge_;  // null for free curves
  EntityObjects& objects_;
  UGW_PART& part_;
};

}  // namespace

void WriteCurve(const ICurveData& curve, const Edge* edge, EntityObjects& objects) {
  std::visit(CurveWriter(edge, objects), curve);
}

}  // namespace ZEK
