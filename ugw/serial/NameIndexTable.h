// Names, numbered in the order in which they first appear.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>

namespace Dtk_Ugw {

// Names that are handed out live as long as the table, however it grows.
class NameIndexTable {
 public:
  NameIndexTable() = default;
  NameIndexTable(const NameIndexTable&) = delete;
  NameIndexTable& operator=(const NameIndexTable&) = delete;

  int32_t FindOrAdd(std::string_view name) {
    const auto known = m_index.find(name);
    if (known != m_index.end()) return known->second;
    const int32_t index = Count();
    m_index.emplace(m_names.emplace_back(name), index);
    return index;
  }

  int32_t Count() const { return static_cast<int32_t>(m_names.size()); }
  bool Has(int32_t index) const { return index >= 0 && index < Count(); }
  const std::string& operator[](int32_t index) const { return m_names[static_cast<size_t>(index)]; }
  auto begin() const { return m_names.begin(); }
  auto end() const { return m_names.end(); }

  void Clear() {
    m_index.clear();
    m_names.clear();
  }

 private:
  std::deque<std::string> m_names;
  std::unordered_map<std::string_view, int32_t> m_index;  // views into m_names
};

}  // namespace Dtk_Ugw
