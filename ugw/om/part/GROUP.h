// A named group of records.
#pragma once

#include "ugw/om/base/RM_displayable_entity.h"

namespace Dtk_Ugw::UGS {

// Name and members are among its record areas.
struct GROUP : Named<"UGS::GROUP", RM_displayable_entity> {
  GROUP() = default;
  explicit GROUP(std::string_view name);

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS
