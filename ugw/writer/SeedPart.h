// The part that every new one starts as: settings, views, fonts and a palette, but no content.
#pragma once

#include <cstddef>
#include <vector>

namespace Dtk_Ugw {

// For File::OpenFromSeed. Made anew by each call: a session keeps it. Format 45 or 60.
std::vector<std::byte> MakeSeedPart(int format, bool isMetric);

}  // namespace Dtk_Ugw
