// Makes one part file, and writes into it the entities that it is sent to visit.
#pragma once

#include <string>
#include <unordered_map>

#include "framework/ObjectVisitor.h"
#include "host/legacy/BodyAndMeshWriter.h"
#include "host/legacy/ObjectAttributes.h"

namespace ZEK {

class NXBaseExporter : public ObjectVisitor {
 public:
  virtual void ExportChildren() = 0;

  using ObjectVisitor::Visit;
  void Visit(const IBrep& body) override;
  void Visit(const IPolygonMesh& mesh) override;
  void Visit(const ICurve& curve) override;
  void Visit(const IPoint& point) override;
  void Visit(const IWorkPlane& plane) override;
  void Visit(const IWorkAxis& axis) override;
  void Visit(const IWorkPoint& point) override;
  void Visit(const IAnnotationCallout& callout) override;
  void Visit(const IGeometricSet& set) override;
  void Visit(const IInstance& instance) override;  // a loss, but in an assembly

 protected:
  // Throws a FileException when the file can't be made.
  NXBaseExporter(LegacyModel& model, const IComponent& component, const UTF8String& path);

  // Visits the child unless that has happened, and answers its objects in this part. Null for one
  // that the back end does not take.
  const EntityObjects* ExportChild(const IContainer& parent, const UTF8String& id);

  LegacyModel& model_;
  const IComponent& component_;
  UGW_PART& part_;

 private:
  void ApplyDefaults();
  EntityObjects& ObjectsOf(const IEntity& entity) { return objects_.at(entity.Id().Value()); }
  template <class Entity, class Write>
  void WriteIfStorable(const Entity& entity, const Write& write);
  template <class Exporter, class Feature>
  void WriteFeature(const Feature& feature);

  std::unordered_map<std::string, EntityObjects> objects_;  // by id, from the visit's start on
  PartTolerances tolerances_;
};

}  // namespace ZEK
