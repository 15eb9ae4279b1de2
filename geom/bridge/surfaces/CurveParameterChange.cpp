#include "geom/bridge/surfaces/CurveParameterChange.h"

#include <cmath>

#include "cdtk/curves/CDtk3d_Line.h"
#include "sources/util/curves/Dtk_Line.h"

namespace {

bool CanBeStretched(const Dtk_Range& range) {
  return std::abs(range.start) < kUnbounded && std::abs(range.end) < kUnbounded &&
         range.Length() != 0;
}

}  // namespace

CurveParameterChange CurveParameterChange::Between(const Dtk_Range& from, const Dtk_Range& to) {
  if (!CanBeStretched(from) || !CanBeStretched(to)) return {};
  const double scale = to.Length() / from.Length();
  return {to.start / scale - from.start, scale};
}

CurveParameterChange CurveParameterChange::Of(const Dtk_Curve& source,
                                              const CDtk3d_Curve& converted) {
  const auto* line = converted.As<CDtk3d_Line>();
  if (!line || !source.IsOfType(Dtk_Line::kTypeId)) {
    const Dtk_Range from{source.GetParamMin(), source.GetParamMax()};
    Dtk_Range to = converted.Range();
    // Rounded ends of a whole turn may lie farther apart than that. Angles stay angles.
    const bool isTurn =
        converted.Kind() == CDtk3d_Kind::kCircle || converted.Kind() == CDtk3d_Kind::kEllipse;
    if (isTurn && source.IsOfType(DTK_TYPE_ELLIPSE)) to.end = to.start + std::abs(from.Length());
    return Between(from, to);
  }
  const auto& given = static_cast<const Dtk_Line&>(source);
  const double scale = given.GetDirection().DotProduct(line->Direction());
  return {line->FootParameter(given.GetOrigin()) / scale, scale};
}
