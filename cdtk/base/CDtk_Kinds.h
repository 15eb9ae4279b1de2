// What the roots of the geometry in space and in the plane share: their objects tell their kind.
#pragma once

template <class Kinds>
class CDtk_OfKind {
 public:
  virtual ~CDtk_OfKind() = default;

  virtual Kinds Kind() const = 0;
  // This object as a T, a class with a `kKind`; null when it is of another kind.
  template <class T>
  const T* As() const {
    return Kind() == T::kKind ? static_cast<const T*>(this) : nullptr;
  }
  template <class T>
  T* As() {
    return Kind() == T::kKind ? static_cast<T*>(this) : nullptr;
  }

 protected:
  CDtk_OfKind() = default;
  CDtk_OfKind(const CDtk_OfKind&) = default;
  CDtk_OfKind& operator=(const CDtk_OfKind&) = default;
};

namespace cdtk {

// A copy of the object, after one of its member functions has changed it.
template <class T>
T CopyAfter(T copy, auto change, const auto&... arguments) {
  (copy.*change)(arguments...);
  return copy;
}

}  // namespace cdtk
