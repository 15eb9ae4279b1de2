// The ordered containers of the model.
#pragma once

#include <functional>
#include <map>
#include <set>

template <class K, class V, class Less = std::less<K>>
using Dtk_map = std::map<K, V, Less>;

template <class K, class Less = std::less<K>>
using Dtk_set = std::set<K, Less>;
