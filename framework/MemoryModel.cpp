#include "framework/MemoryModel.h"

#include <unordered_set>

#include "framework/Exceptions.h"

namespace ZEK {
namespace {

using namespace PMI3DAExtensionData;

// Measure turns millimetres into another unit. Parameters, angles and factors stay.

template <class... Kinds>
void Measure(std::variant<Kinds...>& any, double unit);

template <class Item>
void Measure(std::vector<Item>& list, double unit);

void Measure(std::monostate&, double) {}

void Measure(double& length, double unit) { length /= unit; }

void Measure(Position& position, double unit) {
  position = {position.x / unit, position.y / unit, position.z / unit};
}

void Measure(IStraightData& line, double unit) {
  Measure(line.start, unit);
  Measure(line.end, unit);
}

void Measure(IEllipseData& ellipse, double unit) {
  Measure(ellipse.centre, unit);
  const Vector axis = ellipse.majorAxis;
  ellipse.majorAxis = {axis.x / unit, axis.y / unit, axis.z / unit};
}

void Measure(INurbsCurveData::ControlPoint& point, double unit) { Measure(point.position, unit); }

void Measure(INurbsCurveData& curve, double unit) { Measure(curve.controlPoints, unit); }

void Measure(IIntCurveData& curve, double unit) { Measure(curve.underlyingCurve, unit); }

void Measure(Edge& edge, double unit) {
  Measure(edge.curve, unit);
  Measure(edge.startVertex, unit);
  Measure(edge.endVertex, unit);
}

void Measure(Matrix3d& placement, double unit) {
  for (size_t row = 0; row < 3; ++row) Measure(placement(row, 3), unit);
}

void Measure(ALTextItem& text, double unit) {
  Measure(text.origin, unit);
  Measure(text.size, unit);
  Measure(text.height, unit);
}

void Measure(ALLeaderItem::Segment& segment, double unit) {
  Measure(segment.first, unit);
  Measure(segment.second, unit);
}

void Measure(ALLeaderItem& leader, double unit) { Measure(leader.lineBreaks, unit); }

void Measure(ALArrowItem& arrow, double unit) {
  Measure(arrow.origin, unit);
  Measure(arrow.width, unit);
  Measure(arrow.height, unit);
}

template <class Item>
void Measure(std::vector<Item>& list, double unit) {
  for (Item& item : list) Measure(item, unit);
}

template <class... Kinds>
void Measure(std::variant<Kinds...>& any, double unit) {
  std::visit([unit](auto& kind) { Measure(kind, unit); }, any);
}

}  // namespace

void MemoryInstance::MeasureIn(double millimetres) {
  if (transform) Measure(*transform, millimetres);
}

void MemoryBrep::MeasureIn(double millimetres) {
  Measure(edges, millimetres);
  Measure(distanceTolerance, millimetres);
}

void MemoryCurve::MeasureIn(double millimetres) { Measure(segments, millimetres); }

void MemoryPoint::MeasureIn(double millimetres) { Measure(location, millimetres); }

void MemoryPolygonMesh::MeasureIn(double millimetres) { Measure(vertices, millimetres); }

void MemoryWorkPlane::MeasureIn(double millimetres) {
  Measure(origin, millimetres);
  if (!extent) return;
  Measure(extent->first, millimetres);
  Measure(extent->second, millimetres);
}

void MemoryWorkAxis::MeasureIn(double millimetres) {
  Measure(start, millimetres);
  Measure(end, millimetres);
}

void MemoryWorkPoint::MeasureIn(double millimetres) { Measure(location, millimetres); }

const ExtensionData* MemoryAnnotationCallout::ExtensionDataOfType(const UTF8String& typeId) const {
  return label && typeId == LabelData::kExtensionDataTypeId ? &*label : nullptr;
}

void MemoryAnnotationCallout::MeasureIn(double millimetres) {
  if (!label) return;
  Measure(label->items, millimetres);
  Measure(label->origin, millimetres);
  Measure(label->transform, millimetres);
}

MemoryModel::MemoryModel() : file_(&Add<MemoryFile>()) {}

void MemoryModel::Keep(std::unique_ptr<MemoryEntity> entity) {
  // All ids are of one length, so they sort in the order of the entities.
  constexpr size_t kFirstId = 1'000'000'000;
  entity->id_ = std::to_string(kFirstId + entities_.size());
  byId_.emplace(entity->id_.Value(), entity.get());
  entities_.push_back(std::move(entity));
}

MemoryEntity& MemoryModel::Get(const UTF8String& id) const {
  const auto found = byId_.find(id.Value());
  if (found == byId_.end()) throw GeneralException("The model has no entity " + id.Value());
  return *found->second;
}

MemoryInstance& MemoryModel::Place(const IComponent& component, MemoryAssembly& into,
                                   const Matrix3d& transform, const UTF16String& name) {
  auto& instance = AddTo<MemoryInstance>(into, name);
  instance.componentId = component.Id();
  instance.transform = transform;
  return instance;
}

void MemoryModel::MeasureIn(double millimetres) {
  for (const auto& entity : entities_) entity->MeasureIn(millimetres);
}

struct MemoryModel::FlatContent {
  std::vector<UTF8String> children;
  std::unordered_set<std::string> seen;
};

void MemoryModel::FlattenGeometricSets() {
  for (const auto& entity : entities_) {
    auto* container = dynamic_cast<MemoryContainer*>(entity.get());
    if (!container || dynamic_cast<MemoryGeometricSet*>(entity.get())) continue;
    FlatContent content;
    Collect(*container, true, content);
    container->children = std::move(content.children);
  }
}

void MemoryModel::Collect(const MemoryContainer& container, bool isVisible,
                          FlatContent& content) const {
  for (const UTF8String& id : container.children) {
    if (!content.seen.insert(id.Value()).second) continue;
    MemoryEntity& child = Get(id);
    if (!isVisible) child.isVisible = false;
    if (const auto* set = dynamic_cast<const MemoryGeometricSet*>(&child)) {
      Collect(*set, set->isVisible, content);
    } else {
      content.children.push_back(id);
    }
  }
}

}  // namespace ZEK
