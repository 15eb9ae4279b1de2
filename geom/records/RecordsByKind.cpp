/*
 * Makes, releases and copies records, either through functions generated for each row of
 * RecordKinds.def or through dispatchers that take a numeric code. The codes sit in three nested
 * lists: what can be copied by code can also be made, and what can be made can also be released.
 * The dispatchers that receive a record also compare the code with the record's own kind before
 * they act. The generated copies and copy_entity both end in the Copy overloads, so a special rule
 * for one type holds on either path.
 */
#include "geom/records/RecordsByKind.h"

#include "geom/records/AllRecords.h"
#include "geom/records/LeaderTerminator.h"
#include "geom/records/RecordValues.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/text/Messages.h"

namespace records {

namespace {

// Held as a plain record: a holder of its own type for each kind takes long to compile.
template <class T>
std::shared_ptr<record> NewRecord() {
  // The shared pointer is built from a record*, so its deleter destroys through that base, which
  // needs a virtual destructor.
  return std::shared_ptr<record>(static_cast<record*>(new T()));
}

// The source may lie inside the destination.
template <class T>
void Assign(T& destination, const T& source) {
  // The clone is finished before the move lets go of the destination's old contents, so a source
  // held by them is still alive while it is read.
  destination = std::move(static_cast<T&>(*source.clone()));
}

// The general case. For their own types the plain overloads below win over this template; a
// further overload has to stand above the RECORD_AS expansion for the generated functions to find
// it.
template <class T>
void Copy(T& destination, const T& source) {
  Assign(destination, source);
}

// Segments are dropped from the finished copy, so the source keeps its full list.
void Copy(composite_curve& destination, const composite_curve& source) {
  Assign(destination, source);
  std::erase_if(destination.segments,
                [](const auto& segment) { return !segment || !segment->parent_curve; });
}

// An empty answer from fixed_form_of falls back to the ordinary copy.
void Copy(leader_terminator& destination, const leader_terminator& source) {
  if (std::optional<leader_terminator> rebuilt = fixed_form_of(source))
    destination = std::move(*rebuilt);
  else
    Assign(destination, source);
}

// The kinds of geometry that all three dispatchers know.
bool IsCommonKind(int kind) {
  return is_among(
      kind, {1,   2,          {10, 14}, 22,  30,  37,  100, 101,        {111, 114}, {120, 127}, 130,
             140, 150,        151,      160, 162, 163, 170, {190, 192}, {201, 205}, {211, 213}, 221,
             222, {230, 237}, 240,      245, 250, 261, 262, 264,        816});
}

// Code 100 is in all three lists, 161 can be made and released but not copied, and 119 can be
// released but not made.
bool IsMadeByCode(int kind) {
  return IsCommonKind(kind) ||
         is_among(kind, {{31, 35}, 161, 171, 180, 181, 210, 220, 223, 244, 351, 726, 811,
                         813,      844, 851, 855, 865, 866, 869, 870, 900, 910, 911});
}

bool IsReleasedByCode(int kind) {
  return IsMadeByCode(kind) || is_among(kind, {119,
                                               300,
                                               {310, 312},
                                               {320, 322},
                                               {330, 336},
                                               {340, 345},
                                               {348, 350},
                                               {360, 362},
                                               {390, 395},
                                               998,
                                               999,
                                               1003});
}

}  // namespace

#define RECORD_AS(number, name, short_name)                                         \
  std::shared_ptr<name> new_##short_name() {                                        \
    return std::static_pointer_cast<name>(NewRecord<name>());                       \
  }                                                                                 \
  name* fre_##short_name(std::shared_ptr<name>& holder) { return release(holder); } \
  void copy_##name(name& destination, const name& source) { Copy(destination, source); }
#include "geom/records/RecordKinds.def"

// Works one way: the bare point's code accepts a point with infos, but the code of the latter
// refuses a bare point.
bool is_of_kind(const record& any, int kind) {
  return any.kind() == kind ||
         (kind == code::cartesian_point && any.kind() == code::cartesian_point_with_infos);
}

std::shared_ptr<record> new_entity(int kind) {
  if (!IsMadeByCode(kind)) return nullptr;
#define RECORD_AS(number, name, short_name) \
  if (kind == number) return NewRecord<name>();
#include "geom/records/RecordKinds.def"
  return nullptr;
}

int fre_entity(int kind, std::shared_ptr<record>& holder) {
  if (kind == 0 || !holder) return 0;
  if (!IsReleasedByCode(kind) || !is_of_kind(*holder, kind)) {
    const std::string words = "ERREUR liberation non prevue " + std::to_string(kind) + " \n";
    dtk_ReportMessage(words.c_str(), "Libération");
  } else if (info* kept = as<info>(holder.get())) {
    // The holder stays filled on this branch, unlike the one below.
    release_entity_header(kept->header);
  } else {
    holder.reset();
  }
  return 0;
}

int copy_entity(int kind, record& destination, const record& source) {
  // Equal types make the static_cast below valid, since visit takes T from the destination alone.
  if (!IsCommonKind(kind) || !is_of_kind(source, kind) || destination.type() != source.type())
    return dtkTypeNotSupported;
  visit(destination, [&]<class T>(T& typed) { Copy(typed, static_cast<const T&>(source)); });
  return 0;
}

void clear_curve_entity(curve_entity* curve) {
  if (!curve) return;
  empty_curve_entity(*curve);
  curve->set(nullptr);
}

void empty_curve_entity(curve_entity& curve) {
  report_unexpected_member(record_type::curve_entity, curve.member_kind());
  curve.drop_member();
}

curve_entity* libere_curve_entity(std::shared_ptr<curve_entity>& holder) {
  // With other holders the select stays whole, because they still use it. An empty holder counts
  // 0, skips this block and gives null.
  if (holder.use_count() == 1) {
    const int kind = holder->member_kind();
    if (kind != 0 && (kind == code::super_curve || !accepts(record_type::curve_entity, kind)))
      dtk_ReportMessage("ERREUR liberation non prevue dans [libere curve entity]",
                        "libere curve entity");
    holder->set(nullptr);
  }
  return release(holder);
}

}  // namespace records
