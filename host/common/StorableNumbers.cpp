/*
 * Breaks each kind of geometry down to its coordinates, ratios, weights and sizes, and puts them
 * all through one comparison, AreStorable. The overloads rest on one another: curves, meshes and
 * work geometry on those for points and vectors, and a callout on the visitor IsItemStorable,
 * which handles the items of its label. They only answer yes or no, change nothing and report
 * nothing, so what becomes of a refused piece is up to the caller.
 */
#include "host/common/StorableNumbers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <variant>

#include "framework/ExtensionData.h"

namespace ZEK {
namespace {

using namespace PMI3DAExtensionData;

// NaN compares false with everything, so it fails this <= test; turned round into "not greater
// than", the test would let it pass. 1e39 fails as well, since the greatest float is about 3.4e38.
template <class... Numbers>
bool AreStorable(Numbers... numbers) {
  return ((std::abs(numbers) <= std::numeric_limits<float>::max()) && ...);
}

// Of the items of a label, whose points count where they lie in the model.
struct IsItemStorable {
  // A point can be small in the label and too large in the model: 1e30 under a scale of 1e10
  // becomes 1e40. So the transformed point is tested, not the given one.
  bool IsPlaceStorable(const Position& point) const {
    return IsStorable(point.TransformBy(toModel));
  }

  bool operator()(const ALTextItem& text) const {
    return IsPlaceStorable(text.origin) &&
           AreStorable(text.size, text.aspectRatio, text.gap, text.lineSpacing);
  }
  bool operator()(const ALLeaderItem& leader) const {
    // One bad end of a segment refuses the whole leader; a leader without segments passes.
    for (const auto& piece : leader.lineBreaks) {
      for (const auto& [first, second] : piece) {
        if (!IsPlaceStorable(first) || !IsPlaceStorable(second)) return false;
      }
    }
    return true;
  }
  bool operator()(const ALArrowItem& arrow) const {
    return IsPlaceStorable(arrow.origin) && AreStorable(arrow.width, arrow.includedAngle);
  }

  const Matrix3d& toModel;
};

}  // namespace

bool IsStorable(const Position& position) {
  return AreStorable(position.x, position.y, position.z);
}

bool IsStorable(const Vector& vector) { return AreStorable(vector.x, vector.y, vector.z); }

bool IsStorable(const IEllipseData& ellipse) {
  return IsStorable(ellipse.centre) && IsStorable(ellipse.normal) &&
         IsStorable(ellipse.majorAxis) && AreStorable(ellipse.ratio);
}

bool IsStorable(const INurbsCurveData& curve) {
  // Weights are tested whether or not the curve is rational. A curve without control points
  // passes.
  return std::ranges::all_of(curve.controlPoints, [](const INurbsCurveData::ControlPoint& point) {
    return IsStorable(point.position) && AreStorable(point.weight);
  });
}

bool IsStorable(const IPoint& point) { return IsStorable(point.Location()); }

bool IsStorable(const IPolygonMesh& mesh) {
  return std::ranges::all_of(mesh.Vertices(),
                             [](const Position& vertex) { return IsStorable(vertex); });
}

bool IsStorable(const IWorkPlane& plane) {
  // A plane without an extent is tested with default corners, so the empty optional is never read.
  const IWorkPlane::Corners extent = plane.Extent().value_or(IWorkPlane::Corners());
  return IsStorable(plane.Origin()) && IsStorable(plane.Normal()) && IsStorable(extent.first) &&
         IsStorable(extent.second);
}

bool IsStorable(const IWorkAxis& axis) {
  return IsStorable(axis.StartPoint()) && IsStorable(axis.EndPoint());
}

bool IsStorable(const IWorkPoint& point) { return IsStorable(point.Location()); }

bool IsStorable(const IAnnotationCallout& callout) {
  const auto* label = FindExtensionData<AnnotationLabelExtensionData>(callout);
  // A callout without a label, or whose label has no items, has nothing to test here and passes.
  return !label || std::ranges::all_of(label->items, [label](const ALDataItem& item) {
    return std::visit(IsItemStorable{label->transform}, item);
  });
}

}  // namespace ZEK
