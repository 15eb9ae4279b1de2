// The growable array of the model.
#pragma once

#include <algorithm>
#include <cstddef>
#include <initializer_list>
#include <utility>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Exception.h"

// A std::vector with a checked index: `tab[i]` throws "Out Of Range". Loops go over begin() or
// data(), which don't look. Dropped elements are destroyed at once, new ones are fresh.
template <class T>
class Dtk_tab {
 public:
  using value_type = T;

  Dtk_tab() = default;
  explicit Dtk_tab(size_t count, const T& fill = T()) : m_elements(count, fill) {}
  Dtk_tab(std::initializer_list<T> elements) : m_elements(elements) {}
  explicit Dtk_tab(std::vector<T> elements) : m_elements(std::move(elements)) {}

  size_t Count() const { return m_elements.size(); }
  bool IsEmpty() const { return m_elements.empty(); }

  T& operator[](size_t i) { return m_elements[Checked(i)]; }
  const T& operator[](size_t i) const { return m_elements[Checked(i)]; }

  void PushBack(T element) { m_elements.push_back(std::move(element)); }
  void PopBack() {
    if (IsEmpty()) dtk_ThrowOutOfRange();
    m_elements.pop_back();
  }
  void RemoveAt(size_t i) {
    m_elements.erase(m_elements.begin() + static_cast<std::ptrdiff_t>(Checked(i)));
  }
  void Append(const Dtk_tab& other) {
    if (&other == this) return Append(Dtk_tab(other));
    m_elements.insert(m_elements.end(), other.begin(), other.end());
  }
  void Reverse() { std::reverse(m_elements.begin(), m_elements.end()); }
  void Reserve(size_t count) { m_elements.reserve(count); }
  void Clear() { m_elements.clear(); }
  void Resize(size_t count, const T& fill = T()) { m_elements.resize(count, fill); }

  T* data() { return m_elements.data(); }
  const T* data() const { return m_elements.data(); }
  size_t size() const { return m_elements.size(); }  // for std::span and algorithms
  auto begin() { return m_elements.begin(); }
  auto end() { return m_elements.end(); }
  auto begin() const { return m_elements.begin(); }
  auto end() const { return m_elements.end(); }

  bool operator==(const Dtk_tab&) const = default;

 private:
  size_t Checked(size_t i) const {
    if (i >= m_elements.size()) dtk_ThrowOutOfRange();
    return i;
  }

  std::vector<T> m_elements;
};
