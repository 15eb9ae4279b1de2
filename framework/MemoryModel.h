// A model in memory: what a host program builds and hands to a Translation.
//
//   MemoryModel model;
//   auto& pin = model.Add<MemoryPart>(u"Pin");
//   auto& body = model.AddTo<MemoryBrep>(pin, u"Pin body");
//   body.parasolidBodies = {...};
//   model.SetRoot(pin);
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "framework/Components.h"
#include "framework/Export.h"
#include "framework/ExtensionData.h"
#include "framework/Geometry.h"
#include "framework/IConsumer.h"
#include "framework/ObjectVisitor.h"

namespace ZEK {

// What is the same for entities of all kinds.
class ZEK_API MemoryEntity {
 public:
  virtual ~MemoryEntity() = default;

  virtual ConsumptionReturnTypeEnum HandTo(IConsumer& consumer) const = 0;
  virtual void MeasureIn(double /*millimetres*/) {}  // see MemoryModel::MeasureIn

  UTF16String name;
  bool isVisible = true;
  IdSet renderStyles;

 protected:
  friend class MemoryModel;
  UTF8String id_;
};

// An entity of any kind. Those without data of their own need no more: MemoryEntityOf<ICamera>.
template <class Interface>
class ZEK_API MemoryEntityOf : public Interface, public MemoryEntity {
 public:
  const UTF8String& Id() const override { return id_; }
  const UTF16String& Name() const override { return name; }
  bool IsVisible() const override { return isVisible; }
  const IdSet& RenderStyles() const override { return renderStyles; }
  const ExtensionData* ExtensionDataOfType(const UTF8String&) const override { return nullptr; }
  void Accept(ObjectVisitor& visitor) const override {
    visitor.Visit(static_cast<const Interface&>(*this));
  }
  ConsumptionReturnTypeEnum HandTo(IConsumer& consumer) const override {
    return consumer.Consume(static_cast<const Interface*>(this));
  }
};

class ZEK_API MemoryContainer {
 public:
  virtual ~MemoryContainer() = default;
  void AddChild(const IEntity& entity) { children.push_back(entity.Id()); }

  std::vector<UTF8String> children;
};

template <class Interface>
class ZEK_API MemoryContainerOf : public MemoryEntityOf<Interface>, public MemoryContainer {
 public:
  size_t ChildCount() const override { return children.size(); }
  const UTF8String& ChildAt(size_t index) const override { return children.at(index); }
};

using MemoryGeometricSet = MemoryContainerOf<IGeometricSet>;

// The file and the components may carry layer categories.
template <class Interface>
class ZEK_API MemoryCategoryHolder : public MemoryContainerOf<Interface> {
 public:
  using CategoryExtensionData = LayerCategoryExtensionData::CategoryExtensionData;

  const ExtensionData* ExtensionDataOfType(const UTF8String& typeId) const override {
    const bool isAsked = typeId == CategoryExtensionData::kExtensionDataTypeId;
    return isAsked && layerCategories ? &*layerCategories : nullptr;
  }

  std::optional<CategoryExtensionData> layerCategories;
};

class ZEK_API MemoryFile : public MemoryCategoryHolder<IFile> {
 public:
  bool IsWriteWanted() const override { return isWriteWanted; }

  bool isWriteWanted = true;
};

template <class Interface>
class ZEK_API MemoryComponentOf : public MemoryCategoryHolder<Interface> {
 public:
  bool IsRoot() const override { return isRoot; }

  bool isRoot = false;  // set by MemoryModel::SetRoot
};

using MemoryPart = MemoryComponentOf<IPart>;
using MemoryAssembly = MemoryComponentOf<IAssembly>;

class ZEK_API MemoryInstance : public MemoryEntityOf<IInstance> {
 public:
  const UTF8String& ComponentId() const override { return componentId; }
  const Matrix3d* Transform() const override { return transform ? &*transform : nullptr; }
  void MeasureIn(double millimetres) override;

  UTF8String componentId;
  std::optional<Matrix3d> transform;  // turns and moves; no scale, no mirror
};

class ZEK_API MemoryLayer : public MemoryEntityOf<ILayer> {
 public:
  int Number() const override { return number; }
  const IdSet& Members() const override { return members; }

  int number = 0;
  IdSet members;
};

class ZEK_API MemoryRenderStyle : public MemoryEntityOf<IRenderStyle> {
 public:
  RGBColor Colour() const override { return colour; }

  RGBColor colour;
};

class ZEK_API MemoryBrep : public MemoryEntityOf<IBrep> {
 public:
  BodyKind Kind() const override { return kind; }
  BodyContent Content() const override { return content; }
  std::span<const std::shared_ptr<const ParasolidBody>> ParasolidBodies() const override {
    return parasolidBodies;
  }
  std::span<const Edge> Edges() const override { return edges; }
  double DistanceTolerance() const override { return distanceTolerance; }
  double AngleTolerance() const override { return angleTolerance; }
  void MeasureIn(double millimetres) override;

  BodyKind kind = BodyKind::kSolid;
  BodyContent content = BodyContent::kNone;
  std::vector<std::shared_ptr<const ParasolidBody>> parasolidBodies;
  std::vector<Edge> edges;
  double distanceTolerance = 0;
  double angleTolerance = 0;
};

class ZEK_API MemoryCurve : public MemoryEntityOf<ICurve> {
 public:
  std::span<const ICurveData> Segments() const override { return segments; }
  void MeasureIn(double millimetres) override;

  std::vector<ICurveData> segments;
};

class ZEK_API MemoryPoint : public MemoryEntityOf<IPoint> {
 public:
  Position Location() const override { return location; }
  void MeasureIn(double millimetres) override;

  Position location;
};

class ZEK_API MemoryPolygonMesh : public MemoryEntityOf<IPolygonMesh> {
 public:
  std::span<const Position> Vertices() const override { return vertices; }
  std::span<const Vector> Normals() const override { return normals; }
  std::span<const PolygonSet> PolygonSets() const override { return polygonSets; }
  void MeasureIn(double millimetres) override;

  std::vector<Position> vertices;
  std::vector<Vector> normals;
  std::vector<PolygonSet> polygonSets;
};

class ZEK_API MemoryWorkPlane : public MemoryEntityOf<IWorkPlane> {
 public:
  Position Origin() const override { return origin; }
  Vector Normal() const override { return normal; }
  std::optional<Vector> XDirection() const override { return xDirection; }
  std::optional<Corners> Extent() const override { return extent; }
  void MeasureIn(double millimetres) override;

  Position origin;
  Vector normal{0, 0, 1};
  std::optional<Vector> xDirection;
  std::optional<Corners> extent;
};

class ZEK_API MemoryWorkAxis : public MemoryEntityOf<IWorkAxis> {
 public:
  Position StartPoint() const override { return start; }
  Position EndPoint() const override { return end; }
  void MeasureIn(double millimetres) override;

  Position start, end;
};

class ZEK_API MemoryWorkPoint : public MemoryEntityOf<IWorkPoint> {
 public:
  Position Location() const override { return location; }
  void MeasureIn(double millimetres) override;

  Position location;
};

class ZEK_API MemoryAnnotationCallout : public MemoryEntityOf<IAnnotationCallout> {
 public:
  using LabelData = PMI3DAExtensionData::AnnotationLabelExtensionData;

  const ExtensionData* ExtensionDataOfType(const UTF8String& typeId) const override;
  void MeasureIn(double millimetres) override;

  std::optional<LabelData> label;
};

// Holds the entities and gives them their ids. References to entities stay good while the model
// lives, also when it is moved. Only what the root component leads to is translated, together with
// all layers and render styles.
class ZEK_API MemoryModel {
 public:
  MemoryModel();

  template <class Entity>
  Entity& Add(const UTF16String& name = {}) {
    auto entity = std::make_unique<Entity>();
    Entity& added = *entity;
    added.name = name;
    Keep(std::move(entity));
    return added;
  }
  template <class Entity>
  Entity& AddTo(MemoryContainer& container, const UTF16String& name = {}) {
    Entity& added = Add<Entity>(name);
    container.AddChild(added);
    return added;
  }
  MemoryInstance& Place(const IComponent& component, MemoryAssembly& into,
                        const Matrix3d& transform = {}, const UTF16String& name = {});

  // In place of the one before.
  template <class Component>
  void SetRoot(Component& component) {
    if (isRootFlag_) *isRootFlag_ = false;
    isRootFlag_ = &component.isRoot;
    component.isRoot = true;
    file_->children = {component.Id()};
  }
  MemoryFile& File() { return *file_; }

  // Divides all lengths by this one, but for transmit data, which are in metres in any model.
  void MeasureIn(double millimetres);
  // Puts the content of geometric sets into the components in their place. What a hidden set held
  // is hidden afterwards.
  void FlattenGeometricSets();

  // In the order in which they were added.
  const std::vector<std::unique_ptr<MemoryEntity>>& Entities() const { return entities_; }
  MemoryEntity& Get(const UTF8String& id) const;  // throws a GeneralException when there is none

 private:
  struct FlatContent;

  void Keep(std::unique_ptr<MemoryEntity> entity);
  void Collect(const MemoryContainer& container, bool isVisible, FlatContent& content) const;

  std::vector<std::unique_ptr<MemoryEntity>> entities_;
  std::unordered_map<std::string, MemoryEntity*> byId_;
  MemoryFile* file_;
  bool* isRootFlag_ = nullptr;  // of the root, be it a part or an assembly
};

}  // namespace ZEK
