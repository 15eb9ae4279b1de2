#include "geom/records/ArrowHead.h"

#include "geom/records/RecordsByKind.h"
#include "sources/util/DrawingPmi/Dtk_Leader.h"

namespace records {

std::shared_ptr<geometric_set_select> arrow_head_polyline(const arrow_head& arrow,
                                                          const entity_header& header) {
  if (arrow.type <= 0 || is_among(arrow.type, {{TerminatorTypeCircle, TerminatorTypeCrossedCircle},
                                               {TerminatorTypePlus, TerminatorTypeXCross}}))
    return nullptr;
  const Dtk_dir along(std::cos(arrow.angle), std::sin(arrow.angle), 0);
  const Dtk_dir wing = arrow.width / 2 * Dtk_dir(-along.y, along.x, 0);
  const Dtk_pnt base = arrow.tip + arrow.length * along;

  auto outline = new_polyline();
  outline->header = header;
  outline->points = {base + wing, arrow.tip, base - wing};
  if (arrow.type != TerminatorTypeOpenArrow) outline->points.push_back(base + wing);
  return holding<geometric_set_select>(std::move(outline));
}

}  // namespace records
