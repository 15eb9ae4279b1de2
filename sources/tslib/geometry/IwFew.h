// The few solutions of a small problem, without memory of their own.
#pragma once

#include <array>
#include <cstddef>
#include <initializer_list>

// Holds up to kMost elements in an array inside the object, in the order they were added, so
// pointers into it live no longer than the object.
template <class T, size_t kMost>
class IwFew {
 public:
  IwFew() = default;
  IwFew(std::initializer_list<T> elements) {
    for (const T& element : elements) Add(element);
  }

  // Going beyond kMost throws std::out_of_range; the index operators check nothing.
  void Add(const T& element) { m_elements.at(m_count++) = element; }
  size_t size() const { return m_count; }
  bool empty() const { return m_count == 0; }
  const T* begin() const { return m_elements.data(); }
  const T* end() const { return begin() + m_count; }
  const T& operator[](size_t i) const { return m_elements[i]; }
  T& operator[](size_t i) { return m_elements[i]; }

 private:
  std::array<T, kMost> m_elements{};
  size_t m_count = 0;
};
