#include "cdtk/tools/CDtk2d_CurveSplit.h"

#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/curves2d/CDtk2d_Line.h"

namespace {

using cdtk::kTolerance;

constexpr double kEndPiecePart = 0.01;

std::unique_ptr<CDtk2d_Curve> PartOf(const CDtk2d_Curve& curve, double from, double to) {
  if (to - from < kTolerance) return curve.IsMarkedClosed() ? curve.Clone() : nullptr;
  auto part = curve.Clone();
  part->SetRange(from, to);
  return part;
}

std::unique_ptr<CDtk2d_Curve> Segment(const Dtk_2dpnt& from, const Dtk_2dpnt& to,
                                      const Dtk_2ddir& periods) {
  auto line = CDtk2d_Line::Through(from, to);
  if (line) line->SetPeriods(periods);
  return line;
}

}  // namespace

CDtk2d_CurveSplit::CDtk2d_CurveSplit(const CDtk2d_Curve& curve, const Dtk_2dpnt& point) {
  switch (curve.Kind()) {
    case CDtk2d_Kind::kLine:
      SplitLine(curve, point);
      break;
    case CDtk2d_Kind::kHermite:
      SplitHermite(curve, point);
      break;
    case CDtk2d_Kind::kCNurbs:
    case CDtk2d_Kind::kPolygon:
      SplitByLimits(curve, point);
      break;
    default:
      SplitConic(curve, point);
  }
}

void CDtk2d_CurveSplit::SplitLine(const CDtk2d_Curve& line, const Dtk_2dpnt& point) {
  if (!line.IsBounded()) return SplitConic(line, point);  // it has no ends to draw segments from
  const Dtk_2dpnt start = line.StartPoint(), end = line.EndPoint();
  const double endPiece = kEndPiecePart * (line.End() - line.Start());
  Dtk_2dpnt cut = line.PointAt(line.ParamOfPoint(point));
  if ((cut - start).Norm() < kTolerance) cut = line.PointAt(line.Start() + endPiece);
  firstPiece = Segment(start, cut, line.Periods());
  if ((cut - end).Norm() < kTolerance) cut = line.PointAt(line.End() - endPiece);
  secondPiece = Segment(cut, end, line.Periods());
}

void CDtk2d_CurveSplit::SplitConic(const CDtk2d_Curve& conic, const Dtk_2dpnt& point) {
  const double t = conic.ParamOfPoint(point);
  firstPiece = PartOf(conic, conic.Start(), t);
  secondPiece = PartOf(conic, t, conic.End());
}

void CDtk2d_CurveSplit::SplitHermite(const CDtk2d_Curve& hermite, const Dtk_2dpnt& point) {
  const double t = hermite.ParamOfPoint(point);
  firstPiece = hermite.Clone();
  firstPiece->As<CDtk2d_Hermite>()->Restrict(hermite.Start(), hermite.StartPoint(), t, point);
  secondPiece = hermite.Clone();
  secondPiece->As<CDtk2d_Hermite>()->Restrict(t, point, hermite.End(), hermite.EndPoint());
}

void CDtk2d_CurveSplit::SplitByLimits(const CDtk2d_Curve& curve, const Dtk_2dpnt& point) {
  firstPiece = curve.Clone();
  firstPiece->SetLimits(curve.StartPoint(), point);
  secondPiece = curve.Clone();
  secondPiece->SetLimits(point, curve.EndPoint());
}
