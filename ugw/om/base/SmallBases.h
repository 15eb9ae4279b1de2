// Bases of geometry, part attributes and settings.
#pragma once

#include "ugw/om/base/RM_displayable_entity.h"

namespace Dtk_Ugw::UGS {

// Geometry.
struct SO : Named<"UGS::SO", RM_displayable_entity> {
  int32_t soValue = 0;  // from format 60 on

  void Serialize(Flux& f) override;
};

struct ES_part_attribute : Named<"UGS::ES_part_attribute", RM_displayable_entity> {
  void Serialize(Flux& f) override;
};

// The settings of one area.
struct ES_base_parameter : Named<"UGS::ES_base_parameter", RM_entity> {};

}  // namespace Dtk_Ugw::UGS
