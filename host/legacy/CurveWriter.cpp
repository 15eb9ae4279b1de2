/*
 * Visits a curve by its shape and creates the matching toolkit object: a line, an arc, an ellipse
 * or a B-spline. An edge, if given, supplies the ends or the range in place of the curve's own.
 * Each shape is checked before its object is created, and what fails is recorded as a loss, so
 * that one bad curve doesn't stop the others.
 */
#include "host/legacy/CurveWriter.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "host/common/ModelCurves.h"
#include "host/common/StorableNumbers.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace ZEK {
namespace {

using namespace MathUtil;

// What an edge uses of the curve, in the curve's direction, or all of it. Weights count only in a
// rational curve, and 0 as 1.
CurveOrFault UsedPiece(INurbsCurveData curve, const Edge* edge) {
  // Works on a copy, so the weights in the model stay as they are.
  for (auto& [position, weight] : curve.controlPoints) {
    if (!curve.isRational || IsEqual(weight, 0, kZEROTOLERANCE)) weight = 1;
  }
  if (!edge) return NXDTKMakeCurve(curve);
  // Takes over only the vertices and the range; what else the edge holds, its direction included,
  // is left at the default, so the piece runs as the curve does.
  const Edge forwards{{}, edge->startVertex, edge->endVertex, edge->range};
  return NXDTKMakeCurve(curve, &forwards);
}

std::vector<double> Normalised(std::vector<double> knots) {
  const double first = knots.front(), span = knots.back() - first;
  // Guards the division below against a span of nearly zero. Otherwise 2, 2, 4, 6, 6 becomes 0, 0,
  // 0.5, 1, 1. The list must not be empty.
  if (span < kPARAMTOLERANCE) return knots;
  for (double& knot : knots) knot = (knot - first) / span;
  return knots;
}

std::vector<double> WeightedPoles(const Dtk_NurbsCurve& curve) {
  std::vector<double> poles;
  for (size_t i = 0; i < curve.GetNumPoints(); ++i) {
    const Dtk_pnt& p = curve.GetPoint(i);
    const double w = curve.GetWeight(i);
    // The coordinates go out multiplied by the weight: (2, 4, 6) with weight 0.5 becomes 1, 2, 3,
    // 0.5.
    poles.insert(poles.end(), {p.x * w, p.y * w, p.z * w, w});
  }
  return poles;
}

class CurveWriter {
 public:
  CurveWriter(const Edge* edge, EntityObjects& objects)
      : edge_(edge), objects_(objects), part_(objects.part) {}

  void operator()(std::monostate) const { objects_.Lose("a curve without shape"); }
  // Visits the curve beneath with the same edge, so the piece is still cut by that edge.
  void operator()(const IIntCurveData& curve) const { std::visit(*this, curve.underlyingCurve); }

  void operator()(const IStraightData& data) const {
    const UGW_LINE line =
        edge_ ? UGW_LINE{edge_->startVertex, edge_->endVertex} : UGW_LINE{data.start, data.end};
    if (!IsStorable(line.start) || !IsStorable(line.end)) return objects_.Lose(kNotStorable);
    objects_.Take(part_.CreateLine(line), "a line");
  }

  void operator()(const IEllipseData& data) const {
    if (!IsStorable(data)) return objects_.Lose(kNotStorable);
    // Must come before ArcOf, which takes both ends of the range as numbers.
    if (!(edge_ ? edge_->range : data.range).IsFinite())
      return objects_.Lose("an arc without ends");
    const std::optional<UGW_ARC> arc = ArcOf(data);
    // ArcOf has already recorded the loss.
    if (!arc) return;
    if (IsEqual(data.ratio, 1, kLINEARTOLERANCE)) {
      objects_.Take(part_.CreateArc(*arc), "an arc");
    } else {
      objects_.Take(part_.CreateEllipse(Flattened(*arc, data.ratio)), "an ellipse");
    }
  }

  void operator()(const INurbsCurveData& data) const {
    const CurveOrFault piece = UsedPiece(data, edge_);
    if (const auto* fault = std::get_if<const char*>(&piece)) return objects_.Lose(*fault);
    const Dtk_NurbsCurvePtr clamped = std::get<Dtk_CurvePtr>(piece)->ToNurbs();
    if (!clamped) return objects_.Lose("a curve without length");
    const BSpline& spline = clamped->Spline();
    // The toolkit is given the order, one more than the degree: 4 for a cubic.
    objects_.Take(part_.CreateBSplineCurve({spline.degree + 1, Normalised(spline.knots),
                                            WeightedPoles(*clamped), data.isPeriodic}),
                  "a B-spline");
  }

 private:
  // On the circle of the major axis.
  std::optional<UGW_ARC> ArcOf(const IEllipseData& data) const {
    const Vector x = Normalize(data.majorAxis);
    // The y axis is normal × x, which makes the frame right-handed, so angles run from the major
    // axis the same way as in the model.
    const auto [matrixCode, matrix] =
        part_.CreateMatrix(x, CrossProduct(Normalize(data.normal), x));
    if (!objects_.Check(matrixCode, "the plane of an arc")) return std::nullopt;
    // Two steps, each using the result of the last: from absolute to work coordinates, then into
    // the matrix of the arc. If the first fails, the second is skipped and its code is the one
    // checked.
    auto centre = part_.MapPoint(kAbsoluteSystem, data.centre, kWorkSystem);
    if (centre.code == 0) centre = part_.PointInMatrix(centre.value, matrix);
    if (!objects_.Check(centre.code, "the centre of an arc")) return std::nullopt;

    const Interval& range = edge_ ? edge_->range : data.range;
    // The smaller angle always becomes the start: a range given as 3 to 1 goes out as 1 to 3.
    const auto [start, end] = std::minmax({range.StartPt(), range.EndPt()});
    return UGW_ARC{centre.value, VectorLength(data.majorAxis), start, end, matrix};
  }

  // Keeps the longer radius first. With radius 3 and ratio 2 the other radius is 6, so the radii
  // swap to 6 and 3 and the ellipse is turned by a quarter. Start and end go back by the same
  // quarter, so they mark the same points: 0 becomes -π/2.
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
