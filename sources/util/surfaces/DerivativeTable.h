// Room for the derivatives of a surface at one place.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "numeric/BSplineSurface.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

// All entries start as zero. Up to the order 2 in both directions nothing is allocated.
class DerivativeTable {
 public:
  DerivativeTable() = default;  // for the point alone
  explicit DerivativeTable(const DerivativeOrders& orders) : m_orders(orders) {
    if (orders.Count() > m_usual.size()) m_many.resize(orders.Count());
  }

  std::span<Dtk_dir> Entries() { return m_many.empty() ? std::span<Dtk_dir>(m_usual) : m_many; }
  const Dtk_dir& operator()(int uOrder, int vOrder) const {
    const size_t index = m_orders.IndexOf(uOrder, vOrder);
    return m_many.empty() ? m_usual[index] : m_many[index];
  }

 private:
  DerivativeOrders m_orders;
  std::array<Dtk_dir, 9> m_usual;
  std::vector<Dtk_dir> m_many;
};
