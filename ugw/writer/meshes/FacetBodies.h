// Meshes: each face becomes a facet body of the part.
#pragma once

#include "sources/util/Handles.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Puts the triangles of each face into a block of its own. Faces without triangles stay out. The
// mesh's strips, fans and polygons become triangles before. Answers dtkErrorCorruptedEntity, and
// adds nothing, when a face names vertices that the mesh hasn't, or a part can't hold a coordinate.
int AddFacetBodies(NewPart& part, const Dtk_meshPtr& mesh);
// The same for one body of all these faces, with the look of the first.
int BuildFacetBody(NewPart& part, const Dtk_meshPtr& mesh, std::span<const size_t> faces);

// Lists the records of a facet body in the part and links them to its points and triangles.
void LinkRecordsToFacetData(NewPart& part, const FacetBodyItem& body);

}  // namespace Dtk_Ugw
