/*
 * Keeps geometry, groups, component exporters and instances in registries by id, all filled
 * through Register and read through Find. The first object under an id stays, and a second is
 * reported as a failed assertion. Tolerances work differently: they gather from body to body until
 * TakeTolerances hands them out and starts anew.
 */
#include "host/zovuviz/CollectedModel.h"

#include <utility>

#include "framework/Exceptions.h"
#include "host/zovuviz/NXDTKComponentExporter.h"

namespace ZEK {
namespace {

// Stands in until SetEvents is called, so that Events() can dereference its pointer without a
// check.
const EventManager kSilent;

template <class Registry, class Key, class Object>
void Register(Registry& registry, const Key& id, Object object) {
  // try_emplace leaves the object already held untouched, so pointers given out earlier still see
  // the same content.
  const bool isNew = registry.try_emplace(id, std::move(object)).second;
  if (!isNew) AssertOption::ReportFailure("Handed over twice: " + UTF8String(id).Value());
}

template <class Registry, class Key>
auto* Find(Registry& registry, const Key& id) {
  const auto found = registry.find(id);
  return found == registry.end() ? nullptr : &found->second;
}

}  // namespace

CollectedModel::CollectedModel(const UTF8String& outputPath, const NXConsumerOptions& options)
    : options_(options), settings_(options), fileNames_(outputPath), events_(&kSilent) {}

// Defined here because the header only declares NXDTKComponentExporter, and unique_ptr needs the
// complete type to delete it.
CollectedModel::~CollectedModel() = default;

void CollectedModel::AddGeometryProxies(const UTF8String& id, NXDTKGeometryProxyList proxies) {
  Register(geometry_, id.Value(), std::move(proxies));
}

void CollectedModel::AddGeometryProxy(const UTF8String& id, NXDTKGeometryProxyPtr proxy) {
  // A null proxy doesn't take up the id, which stays free for a later one.
  if (proxy) AddGeometryProxies(id, {std::move(proxy)});
}

const NXDTKGeometryProxyList& CollectedModel::GeometryProxies(const UTF8String& id) const {
  // Static, so that the reference returned for an unknown id outlives the call.
  static const NXDTKGeometryProxyList kNone;
  const NXDTKGeometryProxyList* proxies = Find(geometry_, id.Value());
  return proxies ? *proxies : kNone;
}

void CollectedModel::AddGroup(const UTF8String& id, NXDTKGroup group) {
  Register(groups_, id, std::move(group));
}

NXDTKGroup* CollectedModel::Group(const UTF8String& id) { return Find(groups_, id); }

void CollectedModel::AddComponentExporter(const UTF8String& id,
                                          std::unique_ptr<NXDTKComponentExporter> exporter) {
  Register(components_, id.Value(), std::move(exporter));
}

NXDTKComponentExporter* CollectedModel::ComponentExporter(const UTF8String& id) const {
  const auto* exporter = Find(components_, id.Value());
  return exporter ? exporter->get() : nullptr;
}

void CollectedModel::AddInstance(const UTF8String& id, NXDTKInstance instance) {
  Register(instances_, id.Value(), std::move(instance));
}

const NXDTKInstance* CollectedModel::InstanceRecord(const UTF8String& id) const {
  return Find(instances_, id.Value());
}

void CollectedModel::CheckIsNoComponent(const IContainer& parent, const UTF8String& childId) {
  // Sees only what was registered before this call.
  if (InstanceRecord(childId) || ComponentExporter(childId)) {
    ReportLoss(parent, kComponentOutOfPlace);
  }
}

void CollectedModel::UpdateTolerances(const IBrep& body) {
  const double distance = body.DistanceTolerance();
  // A distance of 0 counts as not given: bodies with 0, 0.01 and 0.02 leave 0.01. Distance and
  // angle may come from different bodies.
  if (!tolerances_.distance && distance != 0) tolerances_.distance = distance;
  if (!tolerances_.angle) tolerances_.angle = NXDTKAngleTolerance(body.AngleTolerance());
}

ModelingTolerances CollectedModel::TakeTolerances() { return std::exchange(tolerances_, {}); }

}  // namespace ZEK
