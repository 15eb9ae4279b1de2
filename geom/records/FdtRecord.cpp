/*
 * Reads parts of an fdt or an fdt_triple and pairs them with a status, 0 when found and -1 when
 * not. ElementOf and OperatorOf narrow a source to a pointer or null, and ValueOf turns such a
 * pointer into an answer, so getters built on them handle null sources and bad indices alike. No
 * record is changed. A pointer in an answer leads into the source and is good only while the
 * source lives and keeps that part.
 */
#include "geom/records/FdtRecord.h"

namespace records {

namespace {

template <class T>
fdt_answer<T> Found(T value) {
  return {0, std::move(value)};
}

template <class T>
fdt_answer<T> Missing(T value = {}) {
  return {-1, std::move(value)};
}

// T is deduced from the field and from `otherwise`, so the two must agree exactly: the scale needs
// 1.0, as 1 wouldn't compile.
template <class T>
fdt_answer<T> FieldOf(const fdt* source, T fdt::*field, T otherwise = {}) {
  return source ? Found(source->*field) : Missing(otherwise);
}

template <class T>
fdt_answer<int> CountOf(const fdt* source, std::vector<T> fdt::*list) {
  return source ? Found(static_cast<int>((source->*list).size())) : Missing(0);
}

template <class T>
const T* ElementOf(const fdt* source, std::vector<T> fdt::*list, int index) {
  // A negative index must be turned away before the cast to size_t, which would make it huge. In a
  // list of 3, the indices 0 to 2 pass.
  if (!source || index < 0 || index >= std::ssize(source->*list)) return nullptr;
  return &(source->*list)[static_cast<size_t>(index)];
}

template <class T>
fdt_answer<T> ValueOf(const T* element) {
  return element ? Found(*element) : Missing<T>();
}

const operator_3d* OperatorOf(const fdt* source) {
  return source ? source->transformation.get() : nullptr;
}

// Fields is deduced apart from operator_3d because a pointer to an inherited member has the type
// of the base class that declares it.
template <class T, class Fields>
fdt_answer<T> PartOfOperator(const fdt* source, T Fields::*part) {
  const operator_3d* op = OperatorOf(source);
  return ValueOf(op ? &(op->*part) : nullptr);
}

// Bounded by the count and by the array: with an item_count of 5, index 3 still fails, since there
// are 3 slots. A slot within both bounds may be empty and passes.
bool HasItem(const fdt_triple* triple, int index) {
  return triple && index >= 0 && index < triple->item_count && index < std::ssize(triple->items);
}

}  // namespace

fdt_answer<double> fdt_get_scale(const fdt* source) { return FieldOf(source, &fdt::scale, 1.0); }
fdt_answer<bool> fdt_get_flag(const fdt* source) { return FieldOf(source, &fdt::flag_b); }
fdt_answer<int> fdt_get_type(const fdt* source) { return FieldOf(source, &fdt::fdt_type); }

fdt_answer<int> fdt_get_index(const fdt* source) {
  // An index of -1 means that none was set, so it's answered as missing even though the record is
  // there.
  return source && source->fdt_index != -1 ? Found(source->fdt_index) : Missing(-1);
}

fdt_answer<int> fdt_get_geometric_set_count(const fdt* source) {
  return CountOf(source, &fdt::geometric_sets);
}
fdt_answer<int> fdt_get_value_count(const fdt* source) { return CountOf(source, &fdt::values); }
fdt_answer<int> fdt_get_point_count(const fdt* source) { return CountOf(source, &fdt::points); }

fdt_answer<const geometric_set_select*> fdt_get_geometric_set(const fdt* source, int index) {
  const auto* element = ElementOf(source, &fdt::geometric_sets, index);
  // The status tells only whether the index fits. An empty element is found, with a null value.
  return element ? Found(element->get()) : Missing<const geometric_set_select*>();
}
fdt_answer<int> fdt_get_value(const fdt* source, int index) {
  return ValueOf(ElementOf(source, &fdt::values, index));
}
fdt_answer<Dtk_pnt> fdt_get_point(const fdt* source, int index) {
  return ValueOf(ElementOf(source, &fdt::points, index));
}

fdt_answer<const fdt_array_triples*> fdt_get_array_triples(const fdt* source) {
  if (!source || !source->array_triples) return {};
  // Points at the value inside the optional, so resetting or assigning that optional affects what
  // the caller holds.
  return Found(&*source->array_triples);
}

fdt_answer<Dtk_pnt> fdt_get_origin(const fdt* source) {
  return PartOfOperator(source, &operator_3d::local_origin);
}
fdt_answer<Dtk_dir> fdt_get_x_direction(const fdt* source) {
  return PartOfOperator(source, &operator_3d::axis1);
}
fdt_answer<Dtk_dir> fdt_get_y_direction(const fdt* source) {
  return PartOfOperator(source, &operator_3d::axis2);
}
fdt_answer<Dtk_dir> fdt_get_z_direction(const fdt* source) {
  return PartOfOperator(source, &operator_3d::axis3);
}

fdt_answer<Dtk_transfo> fdt_get_transfo(const fdt* source) {
  const operator_3d* op = OperatorOf(source);
  // Without an operator the answer is a default transformation with the status -1, not an identity
  // reported as found.
  if (!op) return {};
  return Found(Dtk_transfo(op->axis1, op->axis2, op->axis3, op->local_origin));
}

fdt_answer<int> fdt_triple_get_count(const fdt_triple* triple) {
  // The stored count as it is, without the limit of 3 that HasItem applies.
  return triple ? Found(triple->item_count) : Missing(0);
}

fdt_answer<const record*> fdt_triple_get_item(const fdt_triple* triple, int index) {
  const record* item =
      HasItem(triple, index) ? triple->items[static_cast<size_t>(index)].get() : nullptr;
  // Stricter than the kind's getter: an empty slot within the count is missing here, while its
  // kind can still be read.
  return item ? Found(item) : Missing(item);
}

fdt_answer<int> fdt_triple_get_kind(const fdt_triple* triple, int index) {
  if (!HasItem(triple, index)) return Missing(kUnspecifiedFdtKind);
  return Found(triple->item_kinds[static_cast<size_t>(index)]);
}

fdt_answer<int> fdt_triple_get_link(const fdt_triple* triple, int index) {
  // A link needs an item on both sides. With 3 items, links 0 and 1 exist and index 2 fails
  // because there is no item 3. The second test also keeps the index within the two links, and the
  // first keeps index + 1 from overflowing.
  if (!HasItem(triple, index) || !HasItem(triple, index + 1)) return {};
  return Found(triple->links[static_cast<size_t>(index)]);
}

}  // namespace records
