// In which form a body of the framework is taken.
#pragma once

#include <vector>

#include "framework/Geometry.h"
#include "framework/ParasolidBridge.h"
#include "host/NXConsumerOptions.h"

namespace ZEK {

enum class BodyForm { kNone, kParasolid, kEdges };

BodyForm FormOf(const IBrep& body);  // by its kind, or else by its content

// The tags of its Parasolid bodies, without colours; none when there can't be any.
std::vector<int> ExportThroughBridge(const IBrep& body,
                                     const ParasolidBridgeRenderStyleCache& styles,
                                     const NXConsumerOptions& options, const EventManager* events);

// Why one is lost.
inline constexpr const char* kUnknownBody = "a body of unknown kind";
inline constexpr const char* kNoParasolidBody = "a body that can't be turned into a Parasolid body";
inline constexpr const char* kNoEdges = "a wire body without edges";

}  // namespace ZEK
