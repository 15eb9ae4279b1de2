// Settings of the whole part.
#pragma once

#include "ugw/om/base/SmallBases.h"
#include "ugw/om/part/LayerMasks.h"

namespace Dtk_Ugw::UGS {

// Application, unit and layers. All but the name are in a record area of 90 integers.
struct ACOM_parameter : Named<"UGS::ACOM_parameter", ES_base_parameter> {
  ACOM_parameter();

  UgString<3> applicationName = "UG_APP_GATEWAY";

  void SetLayerMasks(const LayerMasks& masks);
  void SetLayerRange(size_t first, size_t last, bool isVisible, bool isSelectable);
  void SetWorkLayer(int32_t layer);
  void SetUnitFlag(bool isMetric);

  void Serialize(Flux& f) override;

 private:
  ShaPtr<RM_int_record_area> GetSettings();  // made when missing
};

}  // namespace Dtk_Ugw::UGS
