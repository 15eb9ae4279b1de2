// How far a body reaches, as its transmit data tell.
#pragma once

#include "ugw/writer/bodies/SAnalyse.h"

namespace Dtk_Ugw::Parasolid::SAnalyse {

// In metres, and exact. Empty unless all faces lie on planes, cylinders and cones and all edges on
// lines, circles and ellipses: a wrong box would be worse than none.
Dtk_Box FindBox(const XMT_Lowlevel_Accessors& graph, const Topology& topology);

}  // namespace Dtk_Ugw::Parasolid::SAnalyse
