// The bookkeeping of a conversion. The nodes of a body follow each other in the model, so the index
// of the first one stands for all that were made since.
#pragma once

#include <cstddef>
#include <span>

#include "xt/model/DtkParasolidWriteContext.h"

// Until the next node is made.
std::span<DtkXtNode* const> NodesFrom(const DtkParasolidWriteContext& context, size_t first);

// Finishes a body: it gets its lists of regions, shells, edges, vertices and geometry, and of
// attributes. In value mode its nodes let go of their entities.
void BuildBodyNodeLists(DtkParasolidWriteContext& context, DtkXtNode& body, size_t first);

// Removes what a step made that has failed.
void DiscardNodesFrom(DtkParasolidWriteContext& context, size_t first);

// The geometry becomes the partner of the face or edge, and lists all users when it has several.
void AttachGeometry(DtkXtNode& user, DtkXtNode& geometry);
