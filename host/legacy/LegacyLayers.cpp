/*
 * Puts the written objects on their layers and sets which layers are shown, in every part of the
 * model. Several layers can share a number, so the numbers that must be seen are gathered before
 * anything is moved. Numbered layers come first; the one with number 0 then gets a number that
 * they leave free. The objects must already have been written, since members are found by their
 * ids in model.objects.
 */
#include "host/legacy/LegacyLayers.h"

#include <bitset>

#include "host/common/LayerNumbers.h"
#include "host/legacy/ObjectAttributes.h"
#include "sources/util/BaseTypes/text/PlainText.h"

namespace ZEK {
namespace {

using LayerSet = std::bitset<kLastLayer + 1>;  // by number

// What lies on these is seen, whichever of several layers with the number it belongs to.
LayerSet SeenNumbers(const std::vector<const ILayer*>& layers) {
  LayerSet seen;
  seen.set(kWorkLayer);
  for (const ILayer* layer : layers) {
    // Number 0 stands for no number here; its layer gets one only at the end of ApplyLayers.
    if (layer->Number() != 0 && layer->IsVisible())
      seen.set(static_cast<size_t>(NXDTKNormalizeLayer(layer->Number())));
  }
  return seen;
}

void SetState(const ILayer& layer, int number, bool isSeen, const LegacyModel& model) {
  const UGW_LAYER_STATE state = isSeen ? kLayerSelectable : kLayerHidden;
  for (UGW_PART* part : model.parts) {
    CheckToolkit(part->SetLayerState(number, state), "its visibility", layer, model.losses);
  }
}

// Whether there are any. Those of a hidden layer whose number is seen are hidden one by one.
bool MoveMembers(const ILayer& layer, int number, bool isSeen, const LegacyModel& model) {
  bool hasMoved = false;
  for (const UTF8String& id : layer.Members()) {
    const auto found = model.objects.find(id.Value());
    // A member without written objects is passed over and isn't a loss.
    if (found == model.objects.end()) continue;
    for (const auto& [part, tags, isGroup] : found->second) {
      // Groups in the layer without a number stay where they are, and don't count as moved.
      if (isGroup && layer.Number() == 0) continue;
      for (const UGW_TAG tag : tags) {
        CheckToolkit(part->SetLayer(tag, number), "one of its members", layer, model.losses);
        // The state of the layer can't hide these, because another layer keeps the number visible.
        if (isSeen && !layer.IsVisible())
          CheckToolkit(part->SetBlanked(tag, true), "its visibility", layer, model.losses);
      }
      hasMoved = true;
    }
  }
  return hasMoved;
}

// Searches downwards and never gives 0. If kLastLayer is used and the number below it is not, it
// gives kLastLayer - 1; if all are used, the last layer is shared.
int LastFreeLayer(const LayerSet& used) {
  for (size_t number = kLastLayer; number > 0; --number) {
    if (!used[number]) return static_cast<int>(number);
  }
  return kLastLayer;
}

}  // namespace

void ApplyLayers(LegacyModel& model) {
  const ILayer* unnumbered = nullptr;
  const LayerSet seen = SeenNumbers(model.layers);
  LayerSet used;  // the first layer with members, and all that follow it
  for (const ILayer* layer : model.layers) {
    if (layer->Number() == 0) {
      unnumbered = layer;
      continue;
    }
    const int number = NXDTKNormalizeLayer(layer->Number());
    const bool isSeen = seen[static_cast<size_t>(number)];
    SetState(*layer, number, isSeen, model);
    // MoveMembers must stand on the left: it does the moving, and after used.any() it would be
    // skipped as soon as one number was used.
    if (MoveMembers(*layer, number, isSeen, model) || used.any())
      used.set(static_cast<size_t>(number));
  }
  if (!unnumbered) return;
  const int free = LastFreeLayer(used);
  // The number found may still be one that has to be seen, such as that of an empty layer before
  // the first one with members, or the work layer.
  const bool isSeen = unnumbered->IsVisible() || seen[static_cast<size_t>(free)];
  // The state is set only if something was moved there; otherwise that number keeps the state it
  // has.
  if (MoveMembers(*unnumbered, free, isSeen, model)) SetState(*unnumbered, free, isSeen, model);
}

void ApplyLayerCategories(const IEntity& holder, UGW_PART& part, LossReport& losses) {
  for (const auto& [name, description, numbers] : NXDTKLayerCategories(holder)) {
    constexpr size_t kLongestText = UGW_LAYER_CATEGORY::kLongestText;
    // Name and description are cut to the length that a category can hold.
    UGW_LAYER_CATEGORY category{dtk_CutUtf8(name.Value(), kLongestText),
                                dtk_CutUtf8(description.Value(), kLongestText),
                                {}};
    for (const int number : numbers) category.layers.set(static_cast<size_t>(number));
    CheckToolkit(part.CreateLayerCategory(category).code, "a category of layers", holder, losses);
  }
}

}  // namespace ZEK
