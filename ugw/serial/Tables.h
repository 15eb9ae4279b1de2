// The sequences of records. They differ in what stands in front of the items in a file.
#pragma once

#include <array>

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

// Exactly N items and no count. New numbers are 0.
template <class T, size_t N>
struct FixedSizeTab : std::array<T, N> {
  FixedSizeTab() : std::array<T, N>{} {}
  template <class... U>
  requires(sizeof...(U) == N && N > 1) FixedSizeTab(U... items) : std::array<T, N>{T(items)...} {}

  void Serialize(Flux& f) { f.Items(std::span<T>(*this)); }
};

// The items alone. Whoever holds the table knows their number and sizes it before reading.
template <class T>
struct Tab : RecordVector<T> {
  using RecordVector<T>::RecordVector;

  void Serialize(Flux& f) { f.Items(std::span<T>(*this)); }
};

// An int32 count, then the items.
template <class T>
struct LTab : RecordVector<T> {
  using RecordVector<T>::RecordVector;

  void Serialize(Flux& f) {
    constexpr size_t kSmallestItem = StoredNumber<T> ? sizeof(T) : 1;
    const size_t count = f.Count(this->size(), kSmallestItem);
    if constexpr (StoredNumber<T>) {
      this->resize(count);
    } else if (f.IsReading()) {
      // One after the other: a wrong count ends with the data, not with the memory.
      this->clear();
      while (this->size() < count) f(this->emplace_back());
      return;
    }
    f.Items(std::span<T>(*this));
  }
};

// A byte that is 0 for an empty table, else 1 and the table as an LTab.
template <class T>
struct JLTab : LTab<T> {
  using LTab<T>::LTab;

  void Serialize(Flux& f) {
    int8_t presence = !this->empty();
    f(presence);
    if (presence) {
      LTab<T>::Serialize(f);
    } else {
      this->clear();
    }
  }
};

}  // namespace Dtk_Ugw
