// Any callout as a symbol: a text, terminators and geometry. The symbol shares these with the
// callout. Contents that are missing, or not what their place calls for, are left out.
#pragma once

#include "geom/records/AnnotationRecords.h"

namespace records {

// A symbol is answered itself. A kind without a rule becomes the symbol's one geometry, select and
// all. Null for an empty select.
std::shared_ptr<symbol> callout_to_symbol(const std::shared_ptr<geometric_set_select>& callout);
// Its two further curves get the form flag 11.
std::shared_ptr<symbol> linear_dimension_to_callout(linear_dimension& dimension);
// With the same operator, shared.
std::shared_ptr<drawing_replica> drawing_replica_to_symbol(const drawing_replica& replica);

}  // namespace records
