/*
 * Gathers the classes for annotations, their leaders, PMI and fonts in one constant table and
 * hands it out as a span. Each row is made from a type alone, by BaseOnly or Creatable, so the
 * headers above must declare every type that is listed. The six records of
 * AnnotationPreferences.h, for example, all stand here as Creatable, while DRAFT_base is BaseOnly.
 */
#include "ugw/om/annotation/AnnotationPreferences.h"
#include "ugw/om/annotation/AnnotationRecords.h"
#include "ugw/om/annotation/Fonts.h"
#include "ugw/om/annotation/Leaders.h"
#include "ugw/om/annotation/PmiRecords.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

// A class without a row here is missing from the result, whatever its header declares.
std::span<const ClassEntry> AnnotationClasses() {
  // The table must be static, since the returned span only points to it; a plain local array would
  // be gone when the caller reads it. Being constexpr, it is built before the program runs and
  // needs no order of initialization.
  static constexpr ClassEntry kClasses[] = {
      BaseOnly<ASSOC>(),
      Creatable<ASSOC_annotation_point>(),
      Creatable<Annot::BreakSetting>(),
      Creatable<Annot::ForeshorteningSymbolSetting>(),

      BaseOnly<DRAFT_base>(),
      BaseOnly<ANNOT_annotation>(),
      BaseOnly<ANN_BASE>(),
      BaseOnly<DRF_AID>(),
      BaseOnly<DRF_AID_simple_text>(),
      BaseOnly<ANN_NOTLBL>(),
      Creatable<ANN_LABEL>(),
      BaseOnly<Annot::AnnotationObject>(),
      BaseOnly<Annot::AnnotationObjectWithText>(),
      BaseOnly<Annot::BaseNote>(),
      BaseOnly<Annot::BasicBaseNote>(),
      Creatable<Annot::BasicNote>(),
      Creatable<Annot::LabelObject>(),

      BaseOnly<ANN_SUBENT>(),
      BaseOnly<ANN_SUBENT_text>(),
      BaseOnly<ANN_SUBENT_geom>(),
      Creatable<ANN_TEXT_dim_or_main_text>(),
      BaseOnly<ANN_LINE>(),
      Creatable<ANN_LINE_stub_line>(),
      BaseOnly<ANN_LINE_dimension_line>(),
      Creatable<ANN_LINE_dimension_line1>(),

      BaseOnly<Annot::VersionedObject>(),
      BaseOnly<LEADER>(),
      BaseOnly<Leader::BaseExtension>(),
      BaseOnly<Leader::BaseLeaderOnExtension>(),
      BaseOnly<Leader::PlainBase>(),
      Creatable<Leader::Plain>(),
      Creatable<ANNOT_leader_ref>(),
      BaseOnly<Annot::BaseAssociation>(),
      Creatable<Annot::Association>(),
      BaseOnly<Annot::BaseAssociativity>(),
      BaseOnly<Annot::ObjectAssociativity>(),
      Creatable<Annot::ScreenPositionAssociativity>(),
      Creatable<Annot::LeaderAssociativity>(),
      Creatable<Annot::LeaderOriginParms>(),

      Creatable<TOLCOM_parameter>(),
      Creatable<Annot::BalloonPrefs>(),
      Creatable<Annot::CalloutPreferences>(),
      Creatable<Annot::CalloutPreferencesElement>(),
      Creatable<Annot::DimensionPreferences>(),
      Creatable<Annot::Root>(),

      Creatable<PMI_root>(),
      Creatable<PMI::Root>(),
      Creatable<PMI::ProductGridPreferences>(),
      Creatable<PMI::RenderPreferences>(),

      Creatable<UGFONT_entry>(),
      Creatable<UGFONT_table>(),
      Creatable<UGFONT_table_parameter>(),
  };
  // The span takes its length from the array, so a new row needs no count elsewhere.
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS
