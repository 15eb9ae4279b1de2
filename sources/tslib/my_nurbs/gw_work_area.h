// Scratch memory from a pool. What it hands out is zero, and lasts until it is released, or the
// area is freed or ends.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "sources/tslib/base/IwMemory.h"

template <class T>
using gw_rows = std::span<std::span<T>>;

class gw_work_area {
 public:
  explicit gw_work_area(IwMemPool* pool = nullptr) : m_pool(pool) {}

  IwMemPool* pool() const { return m_pool; }

  template <class T>
  std::span<T> take(size_t count) {
    static_assert(std::is_trivially_copyable_v<T>);
    Block block(IwAlloc(count, sizeof(T), m_pool), Free{m_pool});
    return {static_cast<T*>(m_blocks.emplace_back(std::move(block)).get()), count};
  }

  template <class T>
  gw_rows<T> take_rows(size_t rows, size_t columns) {
    const gw_rows<T> table = take<std::span<T>>(rows);
    const std::span<T> elements = take<T>(rows * columns);
    for (size_t i = 0; i < rows; ++i) table[i] = elements.subspan(i * columns, columns);
    return table;
  }

  // What didn't come from here is left alone.
  void release(const void* block) {
    std::erase_if(m_blocks, [&](const Block& own) { return own.get() == block; });
  }
  template <class T>
  void release_rows(gw_rows<T> rows) {
    if (!rows.empty()) release(rows[0].data());
    release(rows.data());
  }
  void free() { m_blocks.clear(); }

 private:
  struct Free {
    IwMemPool* pool;
    void operator()(void* block) const { IwFree(block, pool); }
  };
  using Block = std::unique_ptr<void, Free>;

  IwMemPool* m_pool;
  std::vector<Block> m_blocks;
};
