// The outline of an annotation's arrow head.
#pragma once

#include "geom/records/SetRecords.h"

namespace records {

struct arrow_head {
  int type = 0;  // a Dtk_terminator_type
  Dtk_pnt tip{};
  double angle = 0;  // in the xy plane, from the tip towards the base
  double length = 0;
  double width = 0;
};

// A polyline with the given header: wing, tip, wing, and for all but the open arrow the first wing
// again. Null for types that are no arrows: none, circles, squares, the slash and crosses.
std::shared_ptr<geometric_set_select> arrow_head_polyline(const arrow_head& arrow,
                                                          const entity_header& header);

}  // namespace records
