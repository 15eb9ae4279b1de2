// The counted pointer through which records, links and blocks share objects.
#pragma once

#include <memory>

namespace Dtk_Ugw {

// The count is atomic: a finished part may be written on a thread of its own. A new object is made
// with std::make_shared; std::dynamic_pointer_cast gives null for an object of another class.
template <class T>
using ShaPtr = std::shared_ptr<T>;

}  // namespace Dtk_Ugw
