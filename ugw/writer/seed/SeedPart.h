// The part that every new one starts as: settings, views, fonts and a palette, but no content.
//
// It holds what NX's own parts hold without their geometry, and with the same values. Left out are
// the settings of which only the length is known, those of annotations and drawings above all.
#pragma once

#include <cstddef>
#include <vector>

namespace Dtk_Ugw {

// The part stream for File::OpenFromSeed, in format 45 or 60. Made anew by each call: a session
// keeps it.
std::vector<std::byte> MakeSeedPart(int format, bool isMetric);

}  // namespace Dtk_Ugw
