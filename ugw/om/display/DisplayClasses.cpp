/*
 * Lists the display classes for the class catalogue: colours, skeleton objects, lights, and the
 * settings for backgrounds, shadows and faceting. Classes that serve only as bases are marked as
 * such, and in this list they stand before the classes derived from them. The grid is one of
 * these, although it stores data of its own.
 */
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/display/DisplayRecords.h"
#include "ugw/om/display/Skeleton.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> DisplayClasses() {
  // The caller gets a view of this array and no copy, so it has to be static.
  static constexpr ClassEntry kClasses[] = {
      Creatable<COLOR_table>(),
      Creatable<RM_sketch_color_prefs>(),

      BaseOnly<SKELETON_base>(),
      BaseOnly<SKELETON_grid>(),
      Creatable<SKELETON_wcs>(),
      Creatable<SKELETON_window_borders>(),

      Creatable<LIGHT_source>(),
      Creatable<DISPLAY_root>(),
      Creatable<DISPLAY_background>(),
      Creatable<DISPLAY_face_analysis>(),
      Creatable<DISPLAY_random_color>(),
      Creatable<DISPLAY_view_expstat>(),
      Creatable<DISPLAY_IrayPlusAnimationSetting>(),
      Creatable<DISPLAY_IrayPlusRayTracedStudioRenderSetting>(),
      Creatable<Display::AmbientShadows>(),
      Creatable<Display::LWRTShadows>(),
      Creatable<Display::SoftShadows>(),
      Creatable<Display::PartEmphasis>(),
      Creatable<Display::SimpleHighEndDisplay>(),
      Creatable<Display::DisplayBodyContainer>(),
      BaseOnly<Display::FacetingOptions>(),
      Creatable<Display::FacetingOptionsAdvVisViews>(),
      Creatable<Display::FacetingOptionsShadedViews>(),
      BaseOnly<Display::FacetingTolerances>(),
      Creatable<Display::FacetingTolerancesAdvVisViews>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS
