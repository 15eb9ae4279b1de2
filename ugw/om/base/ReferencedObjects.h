// What an object answers when it is asked for the objects that belong into the file with it.
#pragma once

#include <vector>

#include "ugw/serial/Links.h"

namespace Dtk_Ugw {

class ReferencedObjects {
 public:
  // Objects, links and tables of links, in this order. Empty ones are passed over.
  template <class... T>
  void Add(const T&... references) {
    (AddOne(references), ...);
  }

  const std::vector<ShaPtr<Serializable>>& Get() const { return m_objects; }
  void Clear() { m_objects.clear(); }

 private:
  void AddOne(const ShaPtr<Serializable>& object) {
    if (object) m_objects.push_back(object);
  }
  void AddOne(const AnyLink& link) { AddOne(link.Target()); }
  template <class T>
  void AddOne(const std::vector<T>& table) {
    for (const T& reference : table) AddOne(reference);
  }

  std::vector<ShaPtr<Serializable>> m_objects;
};

}  // namespace Dtk_Ugw
