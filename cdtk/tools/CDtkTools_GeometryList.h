// Geometry together with the source entities that each piece was made from. Nobody changes it any
// more, so copies of a list share it; each keeps it alive.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <memory>
#include <utility>
#include <vector>

#include "cdtk/base/CDtk3d_Abs.h"
#include "cdtk/topology/CDtkTools_Ref.h"

class CDtkTools_GeometryList {
 public:
  using Geometry = std::shared_ptr<const CDtk3d_Abs>;
  struct Entry {
    Geometry geometry;
    CDtkTools_Ref sourceIds{};
  };

  // The basis may be null. Tag and value mean what the caller likes.
  explicit CDtkTools_GeometryList(std::vector<Entry> entries, uint32_t value = 0,
                                  Geometry basis = {}, uint32_t tag = 0)
      : tag(tag), value(value), m_entries(std::move(entries)), m_basis(std::move(basis)) {}
  CDtkTools_GeometryList(Entry entry, uint32_t value, Geometry basis = {}, uint32_t tag = 0)
      : CDtkTools_GeometryList(std::vector{std::move(entry)}, value, std::move(basis), tag) {}

  const std::vector<Entry>& Entries() const { return m_entries; }
  const CDtk3d_Abs* Basis() const { return m_basis.get(); }
  void Append(std::vector<Entry> more) { std::ranges::move(more, std::back_inserter(m_entries)); }

  uint32_t tag, value;
  uint64_t extra = 0;

 private:
  std::vector<Entry> m_entries;
  Geometry m_basis;
};
