// The root of all classes whose objects are shared through Dtk_SmartPtr handles.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <cstdio>

#include "sources/util/BaseTypes/Dtk_TypeId.h"

// An object lives until its last handle lets go. One that never entered a handle belongs to whoever
// made it. The count belongs to the object, not to its value: a copy starts with 0, and assignment
// leaves both counts alone. Handles on one object may be copied and dropped on several threads.
class Dtk_Object {
 public:
  // Each class with an id of its own sets kTypeId and answers it in IsOfType, then asks its base.
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_OBJECT;

  Dtk_Object() = default;
  Dtk_Object(const Dtk_Object&) {}
  Dtk_Object& operator=(const Dtk_Object&) { return *this; }
  virtual ~Dtk_Object() = default;

  virtual bool IsOfType(Dtk_TypeId id) const = 0;  // the root's body answers DTK_TYPE_OBJECT
  virtual size_t GetSize() const;                  // an estimate, in bytes
  virtual void DumpXml(std::FILE* stream) const;

  int32_t ReferenceCount() const { return m_count.load(std::memory_order_relaxed); }

 private:
  template <class T>
  friend class Dtk_SmartPtr;

  void AddReference() const { m_count.fetch_add(1, std::memory_order_relaxed); }
  void ReleaseReference() const {
    if (m_count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

  mutable std::atomic<int32_t> m_count{0};
};

// The object as a T, or null when it is none. Both the id and the C++ type must agree: some classes
// have no id of their own.
template <class T>
T* dtk_Cast(Dtk_Object* object) {
  return object && object->IsOfType(T::kTypeId) ? dynamic_cast<T*>(object) : nullptr;
}

template <class T>
const T* dtk_Cast(const Dtk_Object* object) {
  return object && object->IsOfType(T::kTypeId) ? dynamic_cast<const T*>(object) : nullptr;
}
