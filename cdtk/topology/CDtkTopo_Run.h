// The children of one shape: an unbroken stretch of one of the model's lists. A run owns its
// elements, which go from the last to the first.
//
// A range-for looks one element ahead. So the current one may be removed or deleted, and what is
// inserted right behind it is passed over; a walk with Next sees that.
#pragma once

#include <cstdint>
#include <memory>

#include "cdtk/topology/CDtkTopo_List.h"

template <class T>
class CDtkTopo_Run {
 public:
  explicit CDtkTopo_Run(CDtkTopo_List<T>& list) : m_list(list) {}
  CDtkTopo_Run(const CDtkTopo_Run&) = delete;
  CDtkTopo_Run& operator=(const CDtkTopo_Run&) = delete;
  ~CDtkTopo_Run() { Clear(); }

  // Null where there is none.
  T* First() const { return m_first; }
  T* Last() const { return m_last; }
  T* Next(const T* element) const { return element == m_last ? nullptr : m_list.Next(element); }
  T* Previous(const T* element) const {
    return element == m_first ? nullptr : m_list.Previous(element);
  }
  bool IsEmpty() const { return !m_first; }
  // Of those that have one of the flags; of all for 0.
  int Count(uint32_t mask = 0) const {
    int count = 0;
    for (const T& element : *this) count += mask == 0 || element.Has(mask);
    return count;
  }

  class Iterator {
   public:
    Iterator(const CDtkTopo_Run& run, T* at) : m_run(&run), m_next(at) { ++*this; }
    T& operator*() const { return *m_at; }
    Iterator& operator++() {
      m_at = m_next;
      if (m_at) m_next = m_run->Next(m_at);
      return *this;
    }
    bool operator==(const Iterator& other) const { return m_at == other.m_at; }

   private:
    const CDtkTopo_Run* m_run;
    T *m_at = nullptr, *m_next;
  };
  Iterator begin() const { return {*this, m_first}; }
  Iterator end() const { return {*this, nullptr}; }

  // Positions are elements of this run; null while it is empty.
  T& Append(std::unique_ptr<T> element) { return InsertAfter(m_last, std::move(element)); }
  T& InsertAfter(T* position, std::unique_ptr<T> element) {
    if (IsEmpty()) return *(m_first = m_last = m_list.Append(std::move(element)));
    T* added = m_list.InsertAfter(position, std::move(element));
    if (position == m_last) m_last = added;
    return *added;
  }
  T& InsertBefore(T* position, std::unique_ptr<T> element) {
    if (IsEmpty()) return Append(std::move(element));
    T* added = m_list.InsertBefore(position, std::move(element));
    if (position == m_first) m_first = added;
    return *added;
  }
  std::unique_ptr<T> Remove(T& element) {
    T *next = Next(&element), *previous = Previous(&element);
    if (&element == m_first) m_first = next;
    if (&element == m_last) m_last = previous;
    return m_list.Remove(&element);
  }
  void Clear() {
    while (m_last) Remove(*m_last);
  }

 private:
  CDtkTopo_List<T>& m_list;
  T *m_first = nullptr, *m_last = nullptr;
};
