// Indices and ids of the records.
#pragma once

#include "xt/model/DtkXtModel.h"

// The root, which may be null, gets index 1; the others follow in their order. Ids are unique in
// the model: faces, edges and vertices have the first right to those of their entities. A body gets
// the highest one so far. Answers whether there is a body.
bool NumberNodes(const DtkXtModel& model, DtkXtNode* root);
