// Makes the empty objects that are then read from a block.
#pragma once

#include <span>
#include <string_view>

#include "ugw/om/base/StorableObject.h"

namespace Dtk_Ugw::UGS {

// The object of a record. The names are those of its class, of that one's base and so on to the
// root. An object of the nearest class that is modelled; one that keeps what it can't read for
// certain other classes and where only a base is known. Null when no name leads to anything.
ShaPtr<OM::StorableObject> CreateStorableObject(std::span<const std::string_view> ancestry);

// A class without a class of its own here: its records are read as a base and keep the rest.
struct UnreadClass {
  std::string_view name, readAs;
};
std::span<const UnreadClass> UnreadClasses();

// Null for a class that isn't modelled: nobody could tell where its bytes end.
ShaPtr<OM::SubObject> CreateSubObject(std::string_view className);

}  // namespace Dtk_Ugw::UGS
