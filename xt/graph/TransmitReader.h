// From the bytes of transmit data to their graph.
#pragma once

#include <cstddef>
#include <span>

#include "xt/graph/XMT_Lowlevel.h"

// Reads transmit data, text or binary, with or without the lines of text before them. Answers 0 or
// one of XMT_ReadStatus, and then the graph is empty.
//
// Data that bring schema differences are read by these, whatever release wrote them. Nothing is
// sized by a number in the data before that many bytes are known to follow.
int ReadTransmitData(std::span<const std::byte> data, XMT_Graph& graph);
