// Datum geometry: planes.
#pragma once

#include "ugw/om/base/SmallBases.h"

namespace Dtk_Ugw::UGS {

// A datum plane. Its origin, normal and corners are among its record areas.
struct DPLANE : Named<"UGS::DPLANE", SO> {
  double size = 1;  // 2 for the planes of an axis system
  SubBloc<OM::SubObject> definition;
  int8_t flagA = 0, flagB = 0;  // 1 for the planes of an axis system

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS
