// The source entities that a face or an edge was made from, in the order of their arrival.
#pragma once

#include <cstdint>
#include <vector>

class CDtkTools_BrepFile;

class CDtkTools_Ref {
 public:
  struct Id {
    int32_t low = -1, high = -1;

    bool operator==(const Id&) const = default;
  };

  bool HasIds() const { return !m_ids.empty(); }
  int Count() const { return static_cast<int>(m_ids.size()); }
  void AddId(int32_t low, int32_t high) { m_ids.push_back({low, high}); }
  // The last one for a negative index; (-1, -1) where there is none.
  Id GetId(int index) const {
    if (!HasIds() || index >= Count()) return {};
    return index < 0 ? m_ids.back() : m_ids[static_cast<size_t>(index)];
  }
  void Resize(size_t count) { m_ids.resize(count); }
  void Write(CDtkTools_BrepFile& file) const;

 private:
  std::vector<Id> m_ids;
};
