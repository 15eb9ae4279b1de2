#include "host/zovuviz/LayerAssignment.h"

#include "host/common/LayerNumbers.h"

namespace ZEK {
namespace {

class LayerAssignment {
 public:
  explicit LayerAssignment(CollectedModel& model) : model_(model) {}

  void AddNumbered(const ILayer& layer) {
    const int number = NXDTKNormalizeLayer(layer.Number());
    if (layer.IsVisible()) states_.Show(number, true);
    for (const UTF8String& member : layer.Members()) {
      if (MoveGeometry(member, number)) isUsed_[number] = true;
      if (NXDTKGroup* group = model_.Group(member)) group->info->SetLayer(number);
    }
  }

  void AddUnnumbered(const ILayer& layer) {
    const int number = LastFreeLayer();
    bool hasGeometry = false;
    for (const UTF8String& member : layer.Members()) hasGeometry |= MoveGeometry(member, number);
    const bool isSharedAndSeen = isUsed_[number] && states_.selectable[number];
    if (hasGeometry) states_.Show(number, layer.IsVisible() || isSharedAndSeen);
  }

  const LayerStates& States() const { return states_; }

 private:
  // Whether there is any.
  bool MoveGeometry(const UTF8String& member, int number) {
    if (model_.IsGeometricSet(member)) return false;  // its members say for themselves
    const NXDTKGeometryProxyList& proxies = model_.GeometryProxies(member);
    for (const NXDTKGeometryProxyPtr& proxy : proxies) proxy->Info().SetLayer(number);
    return !proxies.empty();
  }

  int LastFreeLayer() const {
    for (int number = kLastLayer; number > 0; --number) {
      if (!isUsed_[number]) return number;
    }
    return kLastLayer;
  }

  CollectedModel& model_;
  LayerStates states_;
  Dtk_tab<char> isUsed_ = Dtk_tab<char>(kLastLayer + 1);
};

}  // namespace

LayerStates NXDTKAssignLayers(CollectedModel& model) {
  LayerAssignment assignment(model);
  const ILayer* unnumbered = nullptr;
  for (const ILayer* layer : model.Layers()) {
    if (layer->Number() == 0) {
      unnumbered = layer;
    } else {
      assignment.AddNumbered(*layer);
    }
  }
  if (unnumbered) assignment.AddUnnumbered(*unnumbered);
  return assignment.States();
}

}  // namespace ZEK
