// Where a loop comes back to a vertex again and again, each way in must go on at the way out that
// lies next to it on the face, or the loop crosses itself there.
#pragma once

#include "xt/convert/LoopRings.h"

// Keeps the order where the directions don't tell it, or where the ring would fall apart.
void UntangleRing(const DtkXtNode& face, XtLoopRing& ring);
