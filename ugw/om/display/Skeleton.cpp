/*
 * Stores a grid's four spacing numbers after the data of its base.
 */
#include "ugw/om/display/Skeleton.h"

namespace Dtk_Ugw::UGS {

void SKELETON_grid::Serialize(Flux& f) {
  SKELETON_base::Serialize(f);
  f(spacing);
}

}  // namespace Dtk_Ugw::UGS
