// A block for tests of record classes: it makes the sub-objects of all classes in the catalogue.
#pragma once

#include "tests/ugw/serial/TestBlock.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw {

class RecordBlock : public TestBlock {
 public:
  RecordBlock() {
    newSubObject = [](std::string_view name) -> ShaPtr<Serializable> {
      const UGS::ClassEntry* entry = UGS::FindClass(name);
      return entry && entry->make ? entry->make() : nullptr;
    };
  }
};

}  // namespace Dtk_Ugw
