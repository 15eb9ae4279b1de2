// What a consumer asks of the framework: the form in which it wants the model.
#pragma once

#include "framework/ServiceSettings.h"
#include "framework/Strings.h"
#include "host/NXConsumerOptions.h"

namespace ZEK {

// Children before what holds them, lengths in the unit of the part files, scale and mirroring
// worked into the geometry, geometric sets dissolved unless they become groups.
ModelingServiceSettings RequestedServices(const NXConsumerOptions& options);

// Ids of the extension data that the consumer reads.
IdSet RequestedExtensions(const NXConsumerOptions& options);

}  // namespace ZEK
