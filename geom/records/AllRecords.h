// Every kind of record, for code that has to tell them all apart.
#pragma once

#include <cstdlib>
#include <type_traits>

#include "geom/records/AnnotationRecords.h"
#include "geom/records/FdtRecord.h"
#include "geom/records/TopologyRecords.h"

namespace records {

// Calls the function with the record as its own type.
template <class Record, class Function>
requires std::same_as<std::remove_const_t<Record>, record>
decltype(auto) visit(Record& any, Function&& function) {
  switch (any.type()) {
#define RECORD_AS(number, name, short_name) \
  case record_type::name:                   \
    return function(                        \
        static_cast<std::conditional_t<std::is_const_v<Record>, const name, name>&>(any));
#include "geom/records/RecordKinds.def"
  }
  std::abort();
}

}  // namespace records
