#pragma once

#include <algorithm>
#include <span>

// By rising key; of elements with equal keys the later one comes first.
template <class T, class Key>
void SortLaterFirst(std::span<T> elements, Key key) {
  std::ranges::reverse(elements);
  std::ranges::stable_sort(elements, {}, key);
}
