// The ids of what a topological entity is made of, in their order.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <variant>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Exception.h"

// The id of an entity in its body: an index into the body's table. Entities name each other by it.
using Dtk_ID = uint32_t;
inline constexpr Dtk_ID kNoEntity = 0;

// As a Dtk_tab, but a few ids need no block on the heap. A large body has a list or two for each of
// its entities, and most of them are short.
class Dtk_IdList {
 public:
  size_t Count() const { return All().size(); }
  bool IsEmpty() const { return Count() == 0; }

  Dtk_ID& operator[](size_t i) { return data()[Checked(i)]; }
  const Dtk_ID& operator[](size_t i) const { return data()[Checked(i)]; }
  Dtk_ID* data() { return const_cast<Dtk_ID*>(All().data()); }
  const Dtk_ID* data() const { return All().data(); }
  auto begin() const { return All().begin(); }
  auto end() const { return All().end(); }

  void PushBack(Dtk_ID id) {
    Resize(Count() + 1);
    data()[Count() - 1] = id;
  }
  void PopBack() { Resize(Checked(Count() - 1)); }
  void RemoveAt(size_t i) {
    Dtk_ID* const removed = &(*this)[i];
    std::copy(removed + 1, data() + Count(), removed);
    PopBack();
  }
  void Append(const Dtk_IdList& other) {
    const std::vector<Dtk_ID> ids(other.begin(), other.end());
    for (const Dtk_ID id : ids) PushBack(id);
  }
  void Clear() { m_ids = Few(); }
  void Reserve(size_t count) {
    if (count > kFew) Many().reserve(count);
  }
  void Resize(size_t count) {  // new ones are kNoEntity
    Few* const few = std::get_if<Few>(&m_ids);
    if (!few || count > kFew) return Many().resize(count);
    for (; few->count < count; ++few->count) few->ids[few->count] = kNoEntity;
    few->count = static_cast<uint32_t>(count);
  }

 private:
  static constexpr size_t kFew = 5;  // as much as fits into the size of a vector
  struct Few {
    uint32_t count;
    std::array<Dtk_ID, kFew> ids;
  };

  std::span<const Dtk_ID> All() const {
    if (const Few* few = std::get_if<Few>(&m_ids)) return {few->ids.data(), few->count};
    return *std::get_if<std::vector<Dtk_ID>>(&m_ids);
  }
  std::vector<Dtk_ID>& Many() {
    if (std::holds_alternative<Few>(m_ids)) m_ids = std::vector<Dtk_ID>(begin(), end());
    return *std::get_if<std::vector<Dtk_ID>>(&m_ids);
  }
  size_t Checked(size_t i) const {
    if (i >= Count()) dtk_ThrowOutOfRange();
    return i;
  }

  std::variant<Few, std::vector<Dtk_ID>> m_ids;
};
