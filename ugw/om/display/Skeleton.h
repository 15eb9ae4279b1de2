// What is drawn around a part's own objects: grid, axes, borders.
#pragma once

#include "ugw/om/base/RM_displayable_entity.h"
#include "ugw/serial/Tables.h"

namespace Dtk_Ugw::UGS {

struct SKELETON_base : Named<"UGS::SKELETON_base", RM_displayable_entity> {};

// The base of the grids for modelling, drawing and sketching. More than this isn't known of them.
struct SKELETON_grid : Named<"UGS::SKELETON_grid", SKELETON_base> {
  FixedSizeTab<double, 4> spacing;

  void Serialize(Flux& f) override;
};

// The axes of the work coordinate system.
struct SKELETON_wcs : Named<"UGS::SKELETON_wcs", SKELETON_base> {};

struct SKELETON_window_borders : Named<"UGS::SKELETON_window_borders", SKELETON_base> {};

}  // namespace Dtk_Ugw::UGS
