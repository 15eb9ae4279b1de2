// The layers of a part: settings and categories.
#pragma once

#include "ugw/om/base/RM_entity.h"
#include "ugw/om/part/LayerMasks.h"

namespace Dtk_Ugw::UGS {

// Which layers are visible and selectable. In format 45 the same masks travel in a record area, and
// the work layer is in the ACOM_parameter alone.
struct LAYER_parameter : Named<"UGS::LAYER_parameter", RM_entity> {
  using Mask = FixedSizeTab<uint32_t, 9>;  // layer L is bit L mod 32 of number L / 32

  Mask selectable, visible;
  Mask selectableCopy, visibleCopy;
  int32_t workLayer = 1;

  void SetLayerMasks(const LayerMasks& masks);
  void SetWorkLayer(int32_t layer) { workLayer = layer; }

  void Serialize(Flux& f) override;

 private:
  void StoreMasksInArea();
  void TakeMasksFromArea();
};

// A named set of layers: everything is among its record areas.
struct LAYER_category : Named<"UGS::LAYER_category", RM_entity> {};

}  // namespace Dtk_Ugw::UGS
