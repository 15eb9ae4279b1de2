#include "host/legacy/NXBaseExporter.h"

#include <iterator>

#include "framework/JtLibrary.h"
#include "host/common/StorableNumbers.h"
#include "host/common/WriterCalls.h"
#include "host/legacy/AnnotationLabelWriter.h"
#include "host/legacy/CurveWriter.h"
#include "host/legacy/NXWorkFeatureExporter.h"

namespace ZEK {
namespace {

int VersionCode(int nxVersion) {
  constexpr int kCodes[] = {15, 19, 21, 25, 27, 29, 32, 34, 40}, kNewest = 43;
  return nxVersion >= 0 && nxVersion < std::ssize(kCodes) ? kCodes[nxVersion] : kNewest;
}

UGW_PART& CreatePart(const LegacyModel& model, const UTF8String& path) {
  const auto [code, part] =
      model.toolkit.CreatePartFile(path.Value(), VersionCode(model.NXVersion()),
                                   model.IsMetric() ? kUgwMillimetres : kUgwInches);
  if (code != 0) ThrowCannotWrite(path);
  return *part;
}

}  // namespace

NXBaseExporter::NXBaseExporter(LegacyModel& model, const IComponent& component,
                               const UTF8String& path)
    : model_(model), component_(component), part_(CreatePart(model, path)) {
  model.parts.push_back(&part_);
  if (component.IsRoot()) model.rootPart = &part_;
  ApplyDefaults();
  CheckToolkit(part_.SetAngleTolerance(NXDTKAngleTolerance(0)), "its angle tolerance", component,
               model.losses);
}

void NXBaseExporter::ApplyDefaults() {
  const std::string& path = model_.defaultsPath.Value();
  if (path.empty()) return;
  const auto [code, defaults] = part_.LoadDefaults(path);
  CheckToolkit(code != 0 ? code : part_.ApplyDefaults(defaults), ("the colours of " + path).c_str(),
               component_, model_.losses);
}

const EntityObjects* NXBaseExporter::ExportChild(const IContainer& parent, const UTF8String& id) {
  const auto registered = model_.entities.find(id.Value());
  if (registered == model_.entities.end()) {
    if (model_.componentFiles.contains(id.Value()))
      model_.losses.ReportLoss(parent, kComponentOutOfPlace);
    return nullptr;
  }
  const IEntity& entity = *registered->second;
  const auto [entry, isNew] = objects_.try_emplace(id.Value(), model_, part_, entity);
  const EntityObjects& objects = entry->second;
  if (!isNew) return &objects;
  entity.Accept(*this);
  if (!objects.Tags().empty()) {
    const bool isGroup = dynamic_cast<const IGeometricSet*>(&entity) != nullptr;
    model_.objects[id.Value()].push_back({&part_, objects.Tags(), isGroup});
  }
  return &objects;
}

template <class Entity, class Write>
void NXBaseExporter::WriteIfStorable(const Entity& entity, const Write& write) {
  EntityObjects& objects = ObjectsOf(entity);
  if (!IsStorable(entity)) return objects.Lose(kNotStorable);
  write(objects);
}

void NXBaseExporter::Visit(const IBrep& body) {
  EntityObjects& objects = ObjectsOf(body);
  tolerances_.TakeFrom(body, objects);
  WriteBody(body, objects);
  objects.ApplyAttributes(body.RenderStyles());
}

void NXBaseExporter::Visit(const IPolygonMesh& mesh) {
  WriteIfStorable(mesh, [&](EntityObjects& objects) {
    WriteMesh(mesh, objects);
    objects.ApplyAttributes(JTUtilMeshUtil::QueryBodyColor(mesh));
  });
}

void NXBaseExporter::Visit(const ICurve& curve) {
  EntityObjects& objects = ObjectsOf(curve);
  for (const ICurveData& piece : curve.Segments()) {
    if (!std::holds_alternative<std::monostate>(piece)) WriteCurve(piece, nullptr, objects);
  }
  objects.ApplyAttributes(curve.RenderStyles());
}

void NXBaseExporter::Visit(const IPoint& point) {
  WriteIfStorable(point, [&](EntityObjects& objects) {
    objects.Take(part_.CreatePoint(point.Location()), "the point");
    objects.ApplyAttributes(point.RenderStyles());
  });
}

template <class Exporter, class Feature>
void NXBaseExporter::WriteFeature(const Feature& feature) {
  WriteIfStorable(feature, [&](EntityObjects& objects) {
    objects.Take(Exporter(part_, feature).Export(), "the work geometry");
    objects.ApplyAttributes(feature.RenderStyles());
  });
}

void NXBaseExporter::Visit(const IWorkPlane& plane) { WriteFeature<NXWorkPlaneExporter>(plane); }
void NXBaseExporter::Visit(const IWorkAxis& axis) { WriteFeature<NXWorkAxisExporter>(axis); }
void NXBaseExporter::Visit(const IWorkPoint& point) { WriteFeature<NXWorkPointExporter>(point); }

void NXBaseExporter::Visit(const IAnnotationCallout& callout) {
  WriteIfStorable(callout, [&](EntityObjects& objects) { WriteCallout(callout, objects); });
}

// A set that holds itself has no group yet when it meets itself, and so is no member of it.
void NXBaseExporter::Visit(const IGeometricSet& set) {
  UGW_GROUP group{.name = UTF8String(set.Name()).Value(), .members = {}};
  for (size_t i = 0; i < set.ChildCount(); ++i) {
    const EntityObjects* child = ExportChild(set, set.ChildAt(i));
    if (child)
      group.members.insert(group.members.end(), child->Tags().begin(), child->Tags().end());
  }
  const NXGroupConversionSettings& wanted = *model_.options.GroupConversionSettings();
  if (!wanted.WantConvertGeometricSetToGroup()) return;
  if (group.members.empty() && !wanted.WantEmptyGroup()) return;

  EntityObjects& objects = ObjectsOf(set);
  if (objects.Take(part_.CreateGroup(group), "the group") && !set.IsVisible()) {
    objects.Check(part_.SetBlanked(objects.Tags().front(), true), "its visibility");
  }
}

void NXBaseExporter::Visit(const IInstance&) {
  model_.losses.ReportLoss(component_, kComponentOutOfPlace);
}

}  // namespace ZEK
