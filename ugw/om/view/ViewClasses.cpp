/*
 * Gives out one fixed table of the classes for views, their parts, a camera and layouts. The four
 * BaseOnly entries are view classes that declare no Serialize of their own.
 */
#include "ugw/om/registry/ClassCatalogue.h"
#include "ugw/om/view/Camera.h"
#include "ugw/om/view/Layouts.h"
#include "ugw/om/view/Views.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> ViewClasses() {
  // Static, because the returned span only points into the table and must outlive the call.
  static constexpr ClassEntry kClasses[] = {
      Creatable<VIEW_base>(),
      BaseOnly<VIEW_reference_class>(),
      BaseOnly<VIEW_parametric_base>(),
      BaseOnly<VIEW_modeling>(),
      Creatable<VIEW_canned>(),
      Creatable<VIEW_drawing_sheet>(),
      Creatable<VIEW_parametric>(),
      BaseOnly<VIEW_perspective>(),
      Creatable<VIEW_perspective_relative>(),
      Creatable<VIEW_lw_shading_data>(),
      Creatable<VIEW_reflection_data>(),
      Creatable<View::AdvancedStudio>(),
      Creatable<Display::Camera>(),

      Creatable<LAYOUT_base>(),
      Creatable<LAYOUT_canned>(),
      Creatable<LAYOUT_member_view>(),
      Creatable<LAYOUT_layout_cache>(),
      Creatable<LAYOUT_view_cache>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS
