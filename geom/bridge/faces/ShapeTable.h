// The shapes that a body's entities became, by topological id: this is how faces share edges.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>

#include "cdtk/topology/CDtkTopo_Solid.h"

class ShapeTable {
 public:
  // Null when the id has no shape, or one of another kind.
  template <class Shape>
  Shape* Find(int32_t id) const {
    const auto page = m_pages.find(PageOf(id));
    return page == m_pages.end() ? nullptr : dynamic_cast<Shape*>(page->second[PlaceOf(id)]);
  }
  // An id that no entity can have is ignored.
  void Store(int32_t id, CDtkTopo_Shape& shape) {
    if (id >= 0) m_pages[PageOf(id)][PlaceOf(id)] = &shape;
  }
  void Forget(int32_t id) {
    const auto page = m_pages.find(PageOf(id));
    if (page != m_pages.end()) page->second[PlaceOf(id)] = nullptr;
  }
  void Clear() { m_pages.clear(); }

 private:
  // The entities of a face have ids next to each other.
  static constexpr uint32_t kPageSize = 64;
  static uint32_t PageOf(int32_t id) { return static_cast<uint32_t>(id) / kPageSize; }
  static uint32_t PlaceOf(int32_t id) { return static_cast<uint32_t>(id) % kPageSize; }

  std::unordered_map<uint32_t, std::array<CDtkTopo_Shape*, kPageSize>> m_pages;
};
