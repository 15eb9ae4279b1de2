/*
 * Reads and writes optional values, and finds and appends record areas in the stack of an
 * OptPointerValue. An Add call wraps its value in an area of the matching class and puts it at the
 * end; complex records and links go through AddOrJoin, which may extend an earlier area instead.
 * Searching compares codes, and several areas with one code can stand side by side.
 */
#include "ugw/om/base/OptionalValues.h"

#include <algorithm>

namespace Dtk_Ugw::UGS::OM {

void OptAttValue::Serialize(Flux& f) {
  // This leaves the base's part alone: OptPointerValue goes on to its stack even then.
  if (f.IsReleasing()) return;
  int32_t index = f.IsReading() ? 0 : f.block().AttributeIndex(attributeName);
  f(index);
  if (f.IsReading()) attributeName = f.block().AttributeName(index);
}

void OptPointerValue::Serialize(Flux& f) {
  // The name has to come first, since the stack takes it as an argument and a reader learns it
  // here.
  OptAttValue::Serialize(f);
  stack.Serialize(f, attributeName);
}

ShaPtr<RM_record_area> OptPointerValue::FindArea(int32_t code) const {
  for (const auto& item : stack.items) {
    auto area = DynamicCast<RM_record_area>(item);
    if (area && area->code == code) return area;
  }
  return nullptr;
}

// An area with one value, and the area with several that it becomes when another value joins.
int OptPointerValue::FindLastAreaIndex(int32_t code) const {
  // Backwards, so that joining extends the newest area of a code, whereas FindArea returns the
  // oldest.
  for (size_t i = stack.items.size(); i-- > 0;) {
    const auto* area = dynamic_cast<const RM_record_area*>(stack.items[i].get());
    if (area && area->code == code) return static_cast<int>(i);
  }
  return -1;
}

template <class One, class Several, class T>
void OptPointerValue::AddOrJoin(int32_t code, T value, Joining joining) {
  // Joining a, b and c under a code not yet present gives an area with a, then one with {a, b} in
  // its place, then {a, b, c}.
  const int index = joining == kJoin ? FindLastAreaIndex(code) : -1;
  if (index < 0) return stack.items.push_back(MakeShared<One>(code, std::move(value)));

  ShaPtr<Serializable>& last = stack.items[static_cast<size_t>(index)];
  if (const auto* one = dynamic_cast<const One*>(last.get())) {
    // The new area is complete before the old one, which `one` points into, is let go.
    last = MakeShared<Several>(code, JLTab<T>{one->value, std::move(value)});
  } else if (auto* several = dynamic_cast<Several*>(last.get())) {
    several->value.push_back(std::move(value));
  }
}

void OptPointerValue::AddComplexRecord(ShaPtr<RM_complex_record> record, Joining joining) {
  // Read before the record is moved away.
  const int32_t code = record->GetRecordCode();
  AddOrJoin<RM_one_complex_record_area, RM_complex_record_area>(
      code, SubBloc<RM_complex_record>(std::move(record)), joining);
}

void OptPointerValue::AddLinkRecord(int32_t code, ShaPtr<StorableObject> target, Joining joining) {
  AddOrJoin<RM_one_link_record_area, RM_link_record_area>(
      code, StrongLink<StorableObject>(std::move(target)), joining);
}

void OptPointerValue::AddRecordArea(int32_t code, int32_t value) {
  stack.items.push_back(MakeShared<RM_one_int_record_area>(code, value));
}

void OptPointerValue::AddIntRecordArea(int32_t code, JLTab<int32_t> values) {
  stack.items.push_back(MakeShared<RM_int_record_area>(code, std::move(values)));
}

void OptPointerValue::AddDoubleRecordArea(int32_t code, JLTab<double> values) {
  stack.items.push_back(MakeShared<RM_double_record_area>(code, std::move(values)));
}

void OptPointerValue::AddStringRecordArea(int32_t code, JLTab<UgString<3>> values) {
  stack.items.push_back(MakeShared<RM_string_record_area>(code, std::move(values)));
}

void OptPointerValue::SetName(std::string_view name) {
  auto record = MakeShared<NAMREC>();
  record->strings3[0] = name;
  record->ints[0] = 1;
  AddComplexRecord(std::move(record));
}

}  // namespace Dtk_Ugw::UGS::OM
