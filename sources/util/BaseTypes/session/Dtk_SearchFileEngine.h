// Where the files are looked for that an input document refers to.
#pragma once

#include <cstdint>
#include <optional>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

// The places and their order, for readers that search.
class Dtk_SearchFileEngine {
 public:
  struct Directory {
    Dtk_string path;
    std::optional<uint8_t> flag;

    bool operator==(const Directory&) const = default;
  };

  const Dtk_tab<Directory>& GetDirectories() const { return m_directories; }
  void AddDirectory(Directory directory) { m_directories.PushBack(std::move(directory)); }
  void ClearDirectories() { m_directories.Clear(); }

  const Dtk_tab<int32_t>& GetOrder() const { return m_order; }
  void SetOrder(size_t position, int32_t value) {
    if (position >= m_order.Count()) m_order.Resize(position + 1);
    m_order[position] = value;
  }

 private:
  Dtk_tab<Directory> m_directories;
  Dtk_tab<int32_t> m_order{0, 1, 2, 3, 4, 5};
};
