// The polyhedral mesh record as a mesh of the Zovuviz model.
#pragma once

#include "geom/records/SetRecords.h"
#include "sources/util/mesh/Dtk_mesh.h"

namespace records {

// Fills an empty mesh: the points as vertices, each face as one polygon with holes, the header as
// attributes. A face that names a point which isn't there is left out, and the answer is
// dtkErrorOutOfRange.
int polyhedral_mesh_to_mesh(Dtk_mesh& mesh, const polyhedral_mesh& source);

// Twice the loop's area, along its normal. None without such a loop of three points or more.
std::optional<Dtk_dir> polyhedral_face_loop_normal(const polyhedral_face& side, int loop_index,
                                                   const polyhedral_mesh& source);

}  // namespace records
