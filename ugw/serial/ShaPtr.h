// The counted pointer through which records, links and blocks share objects.
#pragma once

#include <atomic>
#include <compare>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "ugw/serial/RecordArena.h"

namespace Dtk_Ugw {

// What a ShaPtr can hold. It lives until the last one lets go. The count is atomic: a finished part
// may be written on a thread of its own.
class SharedObject {
 public:
  SharedObject() = default;
  SharedObject(const SharedObject&) = delete;
  SharedObject& operator=(const SharedObject&) = delete;
  virtual ~SharedObject() = default;

  static void* operator new(size_t size) { return RecordArena::Allocate(size); }
  static void operator delete(void* object, size_t size) { RecordArena::Free(object, size); }

  uint32_t ReferenceCount() const { return m_count.load(std::memory_order_relaxed); }

 private:
  template <class T>
  friend class ShaPtr;

  void AddReference() { m_count.fetch_add(1, std::memory_order_relaxed); }
  void ReleaseReference() {
    // The only holder needn't tell any other thread.
    const bool isLast = m_count.load(std::memory_order_acquire) == 1 ||
                        m_count.fetch_sub(1, std::memory_order_acq_rel) == 1;
    if (isLast) delete this;
  }

  std::atomic<uint32_t> m_count = 1;  // its maker holds it
};

// One pointer wide, for a large body has millions of links. A T that is only declared is enough to
// keep, copy and drop one; making it and using the object need the class.
template <class T>
class ShaPtr {
 public:
  ShaPtr() = default;
  ShaPtr(std::nullptr_t) {}
  // One more holder of an object that MakeShared has made.
  explicit ShaPtr(T* object) : m_object(object) { AddReference(); }
  ShaPtr(const ShaPtr& other) : m_object(other.m_object) { AddReference(); }
  ShaPtr(ShaPtr&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}

  template <class U>
  requires std::convertible_to<U*, T*> ShaPtr(ShaPtr<U> other)
      : m_object(std::exchange(other.m_object, nullptr)) {}

  ~ShaPtr() {
    if (m_object) m_object->ReleaseReference();
  }

  ShaPtr& operator=(ShaPtr other) noexcept {
    std::swap(m_object, other.m_object);
    return *this;
  }

  T* get() const { return static_cast<T*>(m_object); }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return m_object != nullptr; }

  template <class U>
  bool operator==(const ShaPtr<U>& other) const {
    return m_object == other.m_object;
  }
  auto operator<=>(const ShaPtr& other) const {
    return std::compare_three_way()(m_object, other.m_object);
  }
  bool operator==(std::nullptr_t) const { return m_object == nullptr; }

 private:
  template <class U>
  friend class ShaPtr;
  template <class U, class... Arguments>
  friend ShaPtr<U> MakeShared(Arguments&&... arguments);

  void AddReference() {
    if (m_object) m_object->AddReference();
  }

  SharedObject* m_object = nullptr;  // not T*: see above
};

template <class T, class... Arguments>
ShaPtr<T> MakeShared(Arguments&&... arguments) {
  static_assert(alignof(T) <= RecordArena::kAlignment);
  ShaPtr<T> made;
  made.m_object = new T(std::forward<Arguments>(arguments)...);
  return made;
}

// The same object as a T, or null when it is none.
template <class T, class U>
ShaPtr<T> DynamicCast(const ShaPtr<U>& object) {
  return ShaPtr<T>(dynamic_cast<T*>(object.get()));
}

}  // namespace Dtk_Ugw
