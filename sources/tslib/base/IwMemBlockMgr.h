// Records that keep their address while more are added, and that all end together.
#pragma once

#include <deque>
#include <memory_resource>

// Made with IwMemoryOf(context).
template <class T>
using IwMemBlockMgr = std::pmr::deque<T>;
