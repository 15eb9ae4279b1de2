/*
 * Turns class names from a file into empty objects that are ready to be read. The names of a
 * record are tried from its own class towards the root, each first in the table of unread classes
 * here and then in the class catalogue, and the first that leads to a maker decides. A hit in the
 * table gives an object that is read as a base but carries the record's own class name.
 * Sub-objects go by a single name and the catalogue alone, with no way back to a base.
 */
#include "ugw/om/registry/ObjectFactory.h"

#include <unordered_map>

#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {
namespace {

// The bases among them are never made bare.
constexpr UnreadClass kUnreadClasses[] = {
    {"UGS::OM::StorableObject", "UGS::OM::StorableObject"},

    {"UGS::Annot::JogPreferences", "UGS::OM::TaggedObject"},
    {"UGS::Drafting::DelayUpdateInfoManager", "UGS::OM::TaggedObject"},
    {"UGS::Drawing::SheetNumberManager", "UGS::OM::TaggedObject"},
    {"UGS::IM::BooleanInstanceValue", "UGS::OM::TaggedObject"},
    {"UGS::IM::InstanceInstanceValue", "UGS::OM::TaggedObject"},
    {"UGS::IM::ObjectInstanceValue", "UGS::OM::TaggedObject"},
    {"UGS::IM::SaveInstance", "UGS::OM::TaggedObject"},
    {"UGS::KLINK_kf_feature", "UGS::OM::TaggedObject"},
    {"UGS::Leader::ExtensionData", "UGS::OM::TaggedObject"},
    {"UGS::OM::ObjectState", "UGS::OM::TaggedObject"},
    {"UGS::OM::ObjectStateCollection", "UGS::OM::TaggedObject"},
    {"UGS::OM::SafeIntObjectMap", "UGS::OM::TaggedObject"},
    {"UGS::OM::TaggedObject", "UGS::OM::TaggedObject"},
    {"UGS::PMI::AnnotationPlaneData", "UGS::OM::TaggedObject"},
    {"UGS::PMI::FilterCollection", "UGS::OM::TaggedObject"},
    {"UGS::Sketch::Colors", "UGS::OM::TaggedObject"},

    {"UGS::ExpKf::ExpGroup", "UGS::OM::VersionedObject"},
    {"UGS::IM::InstanceManager", "UGS::OM::VersionedObject"},
    {"UGS::OM::VersionedObject", "UGS::OM::VersionedObject"},

    {"UGS::Attr::DAttributeDescriptionDepository", "UGS::RM_entity"},
    {"UGS::Drafting::UpdateRoot", "UGS::RM_entity"},
    {"UGS::DRAWING_root", "UGS::RM_entity"},
    {"UGS::MBD::Root", "UGS::RM_entity"},
    {"UGS::RM_entity", "UGS::RM_entity"},
    {"UGS::TABNOT_root", "UGS::RM_entity"},

    {"UGS::Cam::CutterDisplay", "UGS::RM_displayable_entity"},
    {"UGS::CUTTER_display", "UGS::RM_displayable_entity"},
    {"UGS::RM_displayable_entity", "UGS::RM_displayable_entity"},

    {"UGS::Annot::DimensionParameter", "UGS::ES_base_parameter"},
    {"UGS::ANNOT_retain_parameter", "UGS::ES_base_parameter"},
    {"UGS::ANNOT_root", "UGS::ES_base_parameter"},
    {"UGS::CALCULATOR_parameter", "UGS::ES_base_parameter"},
    {"UGS::DIM_parameter", "UGS::ES_base_parameter"},
    {"UGS::Display::SectionList", "UGS::ES_base_parameter"},
    {"UGS::Drafting::PartRoot", "UGS::ES_base_parameter"},
    {"UGS::DWG_control_parameter", "UGS::ES_base_parameter"},
    {"UGS::DWG_member_view_parameter", "UGS::ES_base_parameter"},
    {"UGS::MDL_BND_parameter", "UGS::ES_base_parameter"},
    {"UGS::MODELING", "UGS::ES_base_parameter"},
    {"UGS::ProdInt::InterfaceSet", "UGS::ES_base_parameter"},

    {"UGS::PMI_filter_collection", "UGS::OM::Set"},

    {"UGS::Diagramming::GuidHashTable", "UGS::OM::HashSet"},
    {"UGS::Display::DisplayBodySet", "UGS::OM::HashSet"},

    {"UGS::PMI::PLMXML::PartData", "UGS::BaseTypes::ExtendedObject"},

    {"UGS::SKELETON_grid_drawing", "UGS::SKELETON_grid"},
    {"UGS::SKELETON_grid_drawing_sheetzones", "UGS::SKELETON_grid"},
    {"UGS::SKELETON_grid_modeling", "UGS::SKELETON_grid"},
    {"UGS::SKELETON_grid_shed", "UGS::SKELETON_grid"},
    {"UGS::SKELETON_grid_sketcher", "UGS::SKELETON_grid"},

    {"UGS::Facet::JT::DisplayBody", "UGS::Facet::DisplayBodyBase"},

    {"UGS::Facet::JT::InteropBody", "UGS::Facet::JT::Body"},
};

// The class as which such a class is read; null for all others.
const ClassEntry* FindReadAs(std::string_view name) {
  // Built once, on the first call; other threads that come in meanwhile wait for it. The keys view
  // the string literals of the table, and the entries are kept as pointers, so the catalogue's
  // entries must stay where they are.
  static const auto index = [] {
    std::unordered_map<std::string_view, const ClassEntry*> entries;
    for (const UnreadClass& unread : kUnreadClasses) {
      // A base that the catalogue doesn't know is stored as null, which the caller can't tell from
      // a name that isn't in the table. Of two rows with the same name the first counts, as
      // emplace doesn't overwrite.
      entries.emplace(unread.name, FindClass(unread.readAs));
    }
    return entries;
  }();
  const auto found = index.find(name);
  return found == index.end() ? nullptr : found->second;
}

}  // namespace

std::span<const UnreadClass> UnreadClasses() { return kUnreadClasses; }

ShaPtr<OM::StorableObject> CreateStorableObject(std::span<const std::string_view> ancestry) {
  for (std::string_view name : ancestry) {
    // The table goes first, so a name that is in both isn't made bare. For the names Foo,
    // UGS::DRAWING_root and UGS::RM_entity, with Foo unknown to both, the second one matches and
    // is read as UGS::RM_entity, but the maker gets Foo.
    if (const ClassEntry* base = FindReadAs(name)) return base->makeUnread(ancestry.front());
    const ClassEntry* entry = FindClass(name);
    // An entry without a maker is passed over and its base is tried next. One with a maker ends
    // the search, even if the cast gives null.
    if (entry && entry->make) return DynamicCast<OM::StorableObject>(entry->make());
  }
  // Also the result for an empty ancestry, so front() above has at least one name to return.
  return nullptr;
}

ShaPtr<OM::SubObject> CreateSubObject(std::string_view className) {
  const ClassEntry* entry = FindClass(className);
  if (!entry || !entry->make) return nullptr;
  return DynamicCast<OM::SubObject>(entry->make());
}

}  // namespace Dtk_Ugw::UGS
