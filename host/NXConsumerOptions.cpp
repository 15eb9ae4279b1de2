/*
 * Holds the process-wide switch between the two toolkits, which starts out as false.
 */
#include "host/NXConsumerOptions.h"

namespace ZEK {
namespace {

bool useLegacyToolkit = false;

}

bool NXConsumerOptions::UseLegacyToolkit() { return useLegacyToolkit; }

void NXConsumerOptions::SetUseLegacyToolkit(bool use) { useLegacyToolkit = use; }

}  // namespace ZEK
