// How records refer to one another.
#pragma once

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

// Keeps whatever object it was given or read, and is stored as that object's number in the block.
class AnyLink {
 public:
  const ShaPtr<Serializable>& Target() const { return m_target; }
  explicit operator bool() const { return m_target != nullptr; }

  void Serialize(Flux& f) {
    f.IsReleasing() ? f.Release(std::move(m_target)) : SerializeByIndex(f);
  }

 protected:
  void SerializeByIndex(Flux& f);
  void SerializeByTag(Flux& f);

  ShaPtr<Serializable> m_target;
};

// A link to an object of the same block. It is written as -1, and so lost, unless the block holds
// that very object: some record must list it among its referenced objects. T may be a class that is
// only declared until the target is asked for or set.
template <class T>
class StrongLink : public AnyLink {
 public:
  StrongLink() = default;
  template <class U>
  StrongLink(ShaPtr<U> target) {
    SetTarget(std::move(target));
  }

  void SetTarget(ShaPtr<T> target) { m_target = std::move(target); }
  // Null when there is none, or when it is no T.
  ShaPtr<T> GetTarget() const { return ShaPtr(PeekTarget()); }
  T* PeekTarget() const { return dynamic_cast<T*>(m_target.get()); }  // without holding it
};

// The same, stored as the target's tag.
template <class T>
class PersistantIDLink : public StrongLink<T> {
 public:
  using StrongLink<T>::StrongLink;

  void Serialize(Flux& f) { this->SerializeByTag(f); }
};

}  // namespace Dtk_Ugw
