// Rings of shapes that belong together. Each member links to the next one, and a lone member to
// itself; no link is ever null.
#pragma once

#include <utility>
#include <vector>

template <class T, T* T::*kNext>
struct CDtkTopo_Ring {
  // Nothing when both are in one ring. A lone `b` comes to stand right behind `a`.
  static void Join(T& a, T& b) {
    if (!Holds(b, a)) std::swap(a.*kNext, b.*kNext);
  }
  static void Leave(T& member) {
    Previous(member).*kNext = member.*kNext;
    member.*kNext = &member;
  }
  static void Dissolve(T& first) {  // each is alone afterwards
    for (T* at = &first; at->*kNext != at;) at = std::exchange(at->*kNext, at);
  }
  static T& Previous(T& member) {
    T* at = &member;
    while (at->*kNext != &member) at = at->*kNext;
    return *at;
  }
  static bool Holds(const T& ring, const T& member) {
    for (const T* at = &ring; at != &member; at = at->*kNext) {
      if (at->*kNext == &ring) return false;
    }
    return true;
  }
  static int Count(const T& ring) {
    int count = 1;
    for (const T* at = ring.*kNext; at != &ring; at = at->*kNext) ++count;
    return count;
  }
  static std::vector<T*> Members(T& first) {
    std::vector<T*> members{&first};
    for (T* at = first.*kNext; at != &first; at = at->*kNext) members.push_back(at);
    return members;
  }
};
