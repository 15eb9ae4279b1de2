// The boundary of a face becomes LOOP nodes. Transmit data know no seams and no edges without
// length, and no two loops of a face may share a vertex. So the coedges of all loops are chained
// anew, and a pole that they leave behind becomes a loop of one vertex.
#pragma once

#include <cstddef>
#include <optional>

#include "xt/model/DtkParasolidWriteContext.h"

// Each takes a FACE node that has its surface, and answers how many loops it got: a whole ball has
// none. Nothing when the boundary falls apart; the caller then discards the face. What is lost is
// reported.
std::optional<size_t> ConvertFaceLoops(DtkParasolidWriteContext& context, DtkXtNode& face);

// Loop for loop as they are stored, for a body with kept data.
std::optional<size_t> ConvertKeptFaceLoops(DtkParasolidWriteContext& context, DtkXtNode& face);

// The node of a face's surface, under its offsets.
const DtkXtNode& BaseSurfaceOf(const DtkXtNode& face);
