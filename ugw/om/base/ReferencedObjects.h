// What an object answers when it is asked for the objects that belong into the file with it.
#pragma once

#include <vector>

#include "sources/util/BaseTypes/LargePages.h"
#include "ugw/serial/Links.h"

namespace Dtk_Ugw {

class ReferencedObjects {
 public:
  // Objects, links and tables of links, in this order. Empty ones are passed over.
  template <class... T>
  void Add(const T&... references) {
    (AddOne(references), ...);
  }

  // They live as long as the links that lead to them.
  Dtk_LargeVector<Serializable*>& Get() { return m_objects; }

 private:
  void AddOne(Serializable* object) {
    if (object) m_objects.push_back(object);
  }
  template <class T>
  void AddOne(const ShaPtr<T>& object) {
    AddOne(object.get());
  }
  void AddOne(const AnyLink& link) { AddOne(link.Target()); }
  template <class T, class Allocator>
  void AddOne(const std::vector<T, Allocator>& table) {
    for (const T& reference : table) AddOne(reference);
  }

  Dtk_LargeVector<Serializable*> m_objects;
};

}  // namespace Dtk_Ugw
