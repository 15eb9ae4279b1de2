// The fixed form in which a leader terminator is copied.
#pragma once

#include "geom/records/AnnotationRecords.h"

namespace records {

// A terminator with the source's header, symbol, place, scales and leader and nothing else. The
// symbol's name is cut to 4 characters, and the leader is styled after the header. None unless the
// source has a terminator symbol on a 2-D placement and a polyline or trimmed curve as its leader.
std::optional<leader_terminator> fixed_form_of(const leader_terminator& source);

}  // namespace records
