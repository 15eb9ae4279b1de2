// Making, sharing, releasing and copying records: four functions for each kind, and three that go
// by the kind's code.
#pragma once

#include <initializer_list>

#include "geom/records/SetRecords.h"

namespace records {

// Lets go of the holder that it is given. Answers the record while others hold it, else null.
template <class T>
T* release(std::shared_ptr<T>& holder) {
  T* const survivor = holder.use_count() > 1 ? holder.get() : nullptr;
  holder.reset();
  return survivor;
}

// new_ gives a record with its first values, share_ another holder, fre_ is `release`. A copy is
// complete and shares nothing with its source.
#define RECORD_AS(number, name, short_name)                                                    \
  std::shared_ptr<name> new_##short_name();                                                    \
  inline std::shared_ptr<name> share_##short_name(std::shared_ptr<name> held) { return held; } \
  name* fre_##short_name(std::shared_ptr<name>& holder);                                       \
  void copy_##name(name& destination, const name& source);
#include "geom/records/RecordKinds.def"

// Two copies do more: copy_composite_curve leaves out segments without a curve, and
// copy_leader_terminator gives a complete terminator its fixed form, styled after its header.

// Second names.
inline constexpr auto& new_surface = new_surface_entity;
inline constexpr auto& new_parametric_curve_segment = new_parametric_segment;
inline constexpr auto& new_parametric_surface_patch = new_parametric_patch;
inline constexpr auto& fre_sweep_surface = fre_swept_surface;
inline constexpr auto& copy_b_spline_curve_with_knots_shallow = copy_b_spline_curve_with_knots;
inline void copy_text_record(text& destination, const text& source) {
  copy_text(destination, source);
}
template <class T>
T* fre_plain_entity(std::shared_ptr<T>& holder) {
  return release(holder);
}

// By code

struct code_range {
  constexpr code_range(int only) : from(only), to(only) {}
  constexpr code_range(int first, int last) : from(first), to(last) {}
  int from, to;
};
constexpr bool is_among(int kind, std::initializer_list<code_range> codes) {
  for (const code_range& range : codes)
    if (range.from <= kind && kind <= range.to) return true;
  return false;
}
// The point with a header also passes for the bare one.
bool is_of_kind(const record& any, int kind);

// Null for a code that isn't offered here.
std::shared_ptr<record> new_entity(int kind);

// Answers 0. A code that isn't offered here, or isn't the record's, is reported and the holder
// stays. An `info` loses the attachments of its header only.
int fre_entity(int kind, std::shared_ptr<record>& holder);
inline constexpr auto& release_entity = fre_entity;

// 0; dtkTypeNotSupported, with nothing changed, for a code that isn't offered here or isn't that of
// both records.
int copy_entity(int kind, record& destination, const record& source);

// Emptying a curve select. All three report a member that is no curve.

void clear_curve_entity(curve_entity* curve);
void empty_curve_entity(curve_entity& curve);  // keeps the member's code
curve_entity* libere_curve_entity(std::shared_ptr<curve_entity>& holder);

}  // namespace records
