// Walking through a record's members, and making them its own before they are changed.
#pragma once

#include <functional>

#include "geom/records/PointRecords.h"

namespace records {

// The members that lie in the record's own space: not its styles, its operators, nor curves in the
// parameter plane of a surface. Missing ones are left out.
using member_visitor = std::function<void(const std::shared_ptr<record>&)>;
void for_each_member_in_space(const record& outer, const member_visitor& visitor);

// Whether the record, or any geometry within it, has a second holder.
bool is_shared_anywhere(const std::shared_ptr<record>& held);

// Afterwards the member can be changed without anybody else seeing it.
template <class T>
void detach(owned<T>& member) {
  if (member && is_shared_anywhere(member.holder())) member = clone_of(*member);
}
inline void detach_member(select& outer) {
  if (outer.member() && is_shared_anywhere(outer.held().holder()))
    outer.set(outer.member()->clone());
}

// A 2-D placement is replaced by the same in 3-D.
void widen_placement(axis2_placement& position);
// The conic's placement as a 3-D one that nobody else holds; null when there is none.
axis2_placement_3d* own_placement_3d(owned<axis2_placement>& position);

}  // namespace records
