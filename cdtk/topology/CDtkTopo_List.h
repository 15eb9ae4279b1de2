// The lists in which a model keeps its shapes. The links lie inside the elements, so nothing here
// allocates, and all but IndexOf, At and Clear takes constant time. The children of one shape form
// an unbroken run of their list.
//
// A list owns its elements. One that is being destroyed stays linked until its own destructor is
// done, so that can look at its neighbours. It may also delete other elements of any list.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>

class CDtkTopo_LinkList;

// What an element derives from.
class CDtkTopo_Link {
 public:
  CDtkTopo_Link(const CDtkTopo_Link&) = delete;
  CDtkTopo_Link& operator=(const CDtkTopo_Link&) = delete;
  virtual ~CDtkTopo_Link();

 protected:
  CDtkTopo_Link() = default;

 private:
  friend class CDtkTopo_LinkList;

  CDtkTopo_LinkList* m_list = nullptr;
  CDtkTopo_Link *m_previous = nullptr, *m_next = nullptr;
};

// The part of a list that needn't know its elements' class.
class CDtkTopo_LinkList {
 public:
  CDtkTopo_LinkList() = default;
  CDtkTopo_LinkList(const CDtkTopo_LinkList&) = delete;
  CDtkTopo_LinkList& operator=(const CDtkTopo_LinkList&) = delete;
  ~CDtkTopo_LinkList() { Clear(); }

  size_t Count() const { return m_count; }
  void Clear();  // from the last to the first
  std::optional<size_t> IndexOf(const CDtkTopo_Link* element) const;
  // Moves the run from `first` to `last` behind an element that doesn't lie in it.
  void MoveAfter(CDtkTopo_Link* position, CDtkTopo_Link* first, CDtkTopo_Link* last);

 protected:
  friend class CDtkTopo_Link;

  static CDtkTopo_Link* Before(const CDtkTopo_Link* element) { return element->m_previous; }
  static CDtkTopo_Link* Behind(const CDtkTopo_Link* element) { return element->m_next; }
  CDtkTopo_Link* LinkAt(size_t index) const;
  void Link(CDtkTopo_Link* position, CDtkTopo_Link* element);
  bool Unlink(CDtkTopo_Link* element);  // false when it isn't in this list

  CDtkTopo_Link *m_first = nullptr, *m_last = nullptr;

 private:
  void Connect(CDtkTopo_Link* left, CDtkTopo_Link* right);  // null: the list's end on that side

  size_t m_count = 0;
};

// T has to be complete only where these members are called.
template <class T>
class CDtkTopo_List : public CDtkTopo_LinkList {
 public:
  // Null where there is none.
  T* First() const { return static_cast<T*>(m_first); }
  T* Last() const { return static_cast<T*>(m_last); }
  T* At(size_t index) const { return static_cast<T*>(LinkAt(index)); }
  static T* Previous(const T* element) { return static_cast<T*>(Before(element)); }
  static T* Next(const T* element) { return static_cast<T*>(Behind(element)); }

  // These return the element, and ignore a null one. After null is the head, before null the tail.
  T* Append(std::unique_ptr<T> element) { return InsertAfter(Last(), std::move(element)); }
  T* InsertAfter(T* position, std::unique_ptr<T> element) {
    if (element) Link(position, element.get());
    return element.release();
  }
  T* InsertBefore(T* position, std::unique_ptr<T> element) {
    return InsertAfter(position ? Previous(position) : Last(), std::move(element));
  }

  // Hands the element over; null when it isn't in this list.
  [[nodiscard]] std::unique_ptr<T> Remove(T* element) {
    return std::unique_ptr<T>(Unlink(element) ? element : nullptr);
  }
  void Delete(T* element) { delete element; }
};
