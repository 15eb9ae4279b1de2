/*
 * Copies records, tells their codes and checks what selects hold. Cloning a record runs its copy
 * constructor, whose `owned` members come back through `copy_scope::copy`, so that one clone walks
 * down through all that the record owns. A map for each thread, kept while a scope is open,
 * remembers the copies of records with several holders. A select stores its member's code beside
 * the member, and its destructor passes that code to the check that may send a message.
 */
#include "geom/records/Record.h"

#include <algorithm>
#include <atomic>
#include <unordered_map>

#include "geom/records/AllRecords.h"
#include "geom/records/RecordsByKind.h"
#include "sources/util/BaseTypes/text/Messages.h"

namespace records {

namespace {

struct CopyState {
  int depth = 0;
  // The source is held too, so that no other record takes its address meanwhile.
  std::unordered_map<std::shared_ptr<record>, std::shared_ptr<record>> copies;
};
thread_local CopyState copying;

struct SelectMessage {
  record_type type;
  const char* subject;
  const char* origin;
  bool needsMember = false;
};

// A select that isn't listed here is never reported. The last value, where true, has an empty
// select reported as well.
constexpr SelectMessage kSelectMessages[] = {
    {record_type::axis2_placement, "axis2_placement", "fre_axis2_placement"},
    {record_type::bounded_surface, "bounded surface entity", "bounded surface entity"},
    {record_type::cartesian_transformation_operator, "cartesian_trnasformation_operator",
     "fre_cartesian_transformation_operator"},
    {record_type::conic, "conic", "fre_conic"},
    {record_type::curve_entity, "curve entity", "curve entity"},
    {record_type::curve_on_surface, "curve on surface", "fre_curve_on_surface"},
    {record_type::geometric_set_select, "geometric set select entity",
     "geometric set select entity"},
    {record_type::pcurve_or_surface, "pcurve or surface ", "fre_pcurve_or_surface"},
    {record_type::placement, "placement", "fre_placement"},
    {record_type::point, " point ", "fre_point"},
    {record_type::representation_item, "representation item entity", "representation item entity"},
    {record_type::surface_entity, "surface entity", "surface entity"},
    {record_type::swept_surface, "sweep surface", "sweep surface"},
    {record_type::vector_or_direction, " vector_or_direction ", "fre_vector_or_direction"},
    {record_type::edge, "edge", "edge", true},
    {record_type::loop, "loop", "loop", true},
    {record_type::defined_symbol_select, "defined symbol select", "defined symbol select", true},
    {record_type::symbol_style_select, "symbol style select", "symbol style select", true},
    {record_type::character_style_select, "character style select", "character style select", true},
    {record_type::curve_style_font_select, "curve style font select", "curve style font select",
     true},
    {record_type::fill_style_select, "fill style select", "fill style select", true},
    {record_type::presentation_style_select, "presentation style select",
     "presentation style select", true},
    {record_type::draughting_callout_element, "draughting callout element",
     "draughting callout element", true},
    {record_type::text_or_character, "text ou character", "text ou character", true},
    {record_type::drawing_replica, "drawing replica", "drawing replica", true},
};

}  // namespace

// The table and the enum are filled from the same list in the same order, so the enum's value is
// the index of its code.
int record::kind() const {
  static constexpr int kCodes[] = {
#define RECORD_AS(number, name, short_name) number,
#include "geom/records/RecordKinds.def"
  };
  return kCodes[static_cast<size_t>(type())];
}

// The visit finds the concrete type, so that the whole record is copied and not just its base. The
// scope lasts until the copy constructor has dealt with the members.
std::shared_ptr<record> record::clone() const {
  const copy_scope scope;
  return visit(*this, []<class T>(const T& source) {
    return std::shared_ptr<record>(static_cast<record*>(new T(source)));
  });
}

copy_scope::copy_scope() { ++copying.depth; }

// Only the outermost scope empties the map, which also lets go of the sources it held. Clearing it
// earlier would split a record that two members share into two copies.
copy_scope::~copy_scope() {
  if (--copying.depth == 0 && !copying.copies.empty()) copying.copies = {};
}

std::shared_ptr<record> copy_scope::copy(const std::shared_ptr<record>& source) {
  if (!source) return nullptr;
  // With a single holder the record can't be met a second time, so it needn't be remembered.
  if (source.use_count() == 1) return source->clone();
  // Keeps the map open past the end of the scope inside `clone`. Without it, a copy made outside
  // any other scope would leave its entry behind for later copies to find.
  const copy_scope scope;
  if (const auto known = copying.copies.find(source); known != copying.copies.end())
    return known->second;
  std::shared_ptr<record> made = source->clone();
  copying.copies.emplace(source, made);
  return made;
}

void select::set(std::shared_ptr<record> new_member) {
  // The code is read first, because the move leaves `new_member` null.
  m_kind = new_member ? new_member->kind() : 0;
  m_member = std::move(new_member);
}

void select::set_point(std::shared_ptr<cartesian_point_with_infos> new_member) {
  set(std::move(new_member));
  // Only the code changes: `as<cartesian_point>()` still gives null here, since it goes by the
  // real type of the member.
  if (m_member) m_kind = code::cartesian_point;
}

// Each select in the list becomes a case with the codes it may hold; a type that isn't a select
// accepts nothing.
bool accepts(record_type select_type, int member_kind) {
  switch (select_type) {
#define RECORD_AS(number, name, short_name)
#define SELECT_AS(number, name, short_name, ...) \
  case record_type::name:                        \
    return is_among(member_kind, {__VA_ARGS__});
#include "geom/records/RecordKinds.def"
    default:
      return false;
  }
}

void report_unexpected_member(record_type select_type, int member_kind) {
  if (accepts(select_type, member_kind)) return;
  const auto message = std::ranges::find(kSelectMessages, select_type, &SelectMessage::type);
  // An unaccepted code 0 is reported for an edge, say, but passes silently for a conic.
  if (message == std::end(kSelectMessages) || (member_kind == 0 && !message->needsMember)) return;
  const std::string words =
      std::string("ERREUR liberation non prevue dans [") + message->subject + "]";
  dtk_ReportMessage(words.c_str(), message->origin);
}

shell::shell() {
  // Atomic, so that shells made on several threads get different ids, counted from 0.
  static std::atomic<int> made = 0;
  header.id = made++;
}

}  // namespace records
