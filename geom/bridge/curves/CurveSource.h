// A curve of the model as both conversions read it, that into space and that into the plane: along
// its own direction, with a note when the result has to be turned round.
#pragma once

#include <memory>
#include <optional>

#include "cdtk/nurbs/NurbsRepair.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace bridge {

inline constexpr double kNoTrim = 1e-8;  // a shorter range of parameters leaves nothing of a line

struct RisingTrim {
  Dtk_Range range;
  Dtk_pnt first, last;
  bool backwards = false;
};
RisingTrim RisingTrimOf(const Dtk_Curve& curve);

// The trim as lengths along the converted line: by its points, or where these are one, by the
// model's parameters, which run at that speed.
template <class Line, class Pnt>
Dtk_Range RangeOnLine(const Line& converted, const Pnt& start, const Pnt& end, const Dtk_Line& line,
                      double speed) {
  if (cdtk::Distance(start, end) <= cdtk::kTolerance)
    return {speed * line.GetParamMin(), speed * line.GetParamMax()};
  return {converted.ParamOfPoint(start), converted.ParamOfPoint(end)};
}

// Its numbers are finite, it is more than a point, and a trim leaves something of it.
bool IsUsable(const Dtk_Ellipse& ellipse);

// Clamped. A trim that passes the seam is cut out already.
struct NurbsSource {
  CDtk_NurbsTables tables;
  std::optional<RisingTrim> trim;
  bool backwards = false;
};
std::optional<NurbsSource> ReadNurbs(const Dtk_NurbsCurve& curve);
// The trimmed part alone, along the trim.
std::optional<NurbsSource> CutNurbs(const Dtk_NurbsCurve& curve);

template <class Curve>
std::unique_ptr<Curve> Directed(std::unique_ptr<Curve> curve, bool backwards) {
  if (curve && backwards) curve->Reverse();
  return curve;
}

// A whole turn that starts inside the knot range gets its first pole there.
template <class Nurbs>
void MoveSeamToStart(Nurbs& curve) {
  if (!curve.IsClosed() || curve.Start() <= curve.GetStartParameter() + cdtk::kTolerance) return;
  if (auto turned = curve.ShapeOverRange()) curve.SetShape(std::move(*turned));
}

// Calls the conversion that suits the curve's kind.
template <class Result>
std::unique_ptr<Result> ConvertByKind(const Dtk_CurvePtr& curve, auto ofLine, auto ofEllipse,
                                      auto ofNurbs) {
  if (!curve) return nullptr;
  if (const auto line = Dtk_LinePtr::DynamicCastFrom(curve)) return ofLine(*line);
  if (const auto ellipse = Dtk_EllipsePtr::DynamicCastFrom(curve)) return ofEllipse(*ellipse);
  Dtk_NurbsCurvePtr nurbs = Dtk_NurbsCurvePtr::DynamicCastFrom(curve);
  if (!nurbs) nurbs = curve->ToNurbs();
  return nurbs ? ofNurbs(*nurbs) : nullptr;
}

}  // namespace bridge
