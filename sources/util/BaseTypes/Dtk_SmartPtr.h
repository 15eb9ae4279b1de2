// The handle on a shared object of the model.
#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

#include "sources/util/BaseTypes/Dtk_Object.h"

// One pointer wide. A T that is only declared is enough to keep, copy and drop a handle; making one
// from a pointer and using the object need the class. Copying costs an atomic count: functions take
// `const Dtk_SmartPtr<T>&` or `T&`, and copy a handle only where they keep the object.
template <class T>
class Dtk_SmartPtr {
 public:
  Dtk_SmartPtr() = default;
  Dtk_SmartPtr(std::nullptr_t) {}
  Dtk_SmartPtr(T* object) : Dtk_SmartPtr(Root{object}) {}
  Dtk_SmartPtr(const Dtk_SmartPtr& other) : Dtk_SmartPtr(Root{other.m_object}) {}
  Dtk_SmartPtr(Dtk_SmartPtr&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}

  template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
  Dtk_SmartPtr(const Dtk_SmartPtr<U>& other) : Dtk_SmartPtr(other.get()) {}

  ~Dtk_SmartPtr() {
    if (m_object) m_object->ReleaseReference();
  }

  Dtk_SmartPtr& operator=(Dtk_SmartPtr other) noexcept {
    std::swap(m_object, other.m_object);
    return *this;
  }

  // The same object as a T, or null when it is none.
  template <class U>
  static Dtk_SmartPtr DynamicCastFrom(const Dtk_SmartPtr<U>& other) {
    return Dtk_SmartPtr(dtk_Cast<T>(other.get()));
  }

  // A copy of the object, made by its Clone, goes into the target. A null handle leaves the target
  // as it is.
  void CloneInto(Dtk_SmartPtr& target) const {
    if (m_object) target = DynamicCastFrom(get()->Clone());
  }

  T* get() const { return static_cast<T*>(const_cast<Dtk_Object*>(m_object)); }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return m_object != nullptr; }

  template <class U>
  bool operator==(const Dtk_SmartPtr<U>& other) const {
    return get() == other.get();
  }
  bool operator==(const T* object) const { return get() == object; }
  bool operator==(std::nullptr_t) const { return m_object == nullptr; }

 private:
  struct Root {
    const Dtk_Object* object;
  };
  explicit Dtk_SmartPtr(Root root) : m_object(root.object) {
    if (m_object) m_object->AddReference();
  }

  const Dtk_Object* m_object = nullptr;  // not T*: see above
};
