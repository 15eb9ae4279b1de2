// A hash map between values of a pointer's size. It is walked bucket by bucket, and within one from
// the newest key to the oldest. An empty map holds no memory.
#pragma once

#include <forward_list>
#include <optional>

#include "include/tslib/IwTA.h"

class IwMapPtrToPtr : public IwObject {
 public:
  struct Pair {
    const void* key = nullptr;
    void* value = nullptr;
  };

  explicit IwMapPtrToPtr(IwContext* context = nullptr)
      : IwObject(context), m_buckets(IwMemoryOf(context)) {}
  // For the tracker, whose own memory must not be tracked.
  explicit IwMapPtrToPtr(std::pmr::memory_resource& memory) : m_buckets(&memory) {}

  void*& Slot(const void* key);  // null for a new key
  void* Find(const void* key) const { return FindValue(key).value_or(nullptr); }
  std::optional<void*> FindValue(const void* key) const;
  bool Remove(const void* key);
  void Clear();
  size_t GetCount() const { return m_count; }

  // The pair behind this one, which is in the map; the first one for none.
  std::optional<Pair> Next(const std::optional<Pair>& previous = std::nullopt) const;
  IwTA<const void*> CollectKeys() const;
  IwTA<void*> CollectValues() const;
  std::vector<Pair> CollectPairs() const;

  IwType GetType() const override { return IwType::kMapPtrToPtr; }
  void Dump() const override;

 private:
  std::pmr::vector<std::pmr::forward_list<Pair>> m_buckets;
  size_t m_count = 0;
};
