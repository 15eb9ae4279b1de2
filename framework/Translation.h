// Drives a consumer through a model.
#pragma once

#include <memory>

#include "framework/Export.h"
#include "framework/IConsumer.h"
#include "framework/MemoryModel.h"

namespace ZEK::Translation {

// Hands the model to the consumer, each entity once: render styles; the components, each behind
// those that it instantiates and directly behind its own content; layers; the file. Annotation
// callouts go only to a consumer that announced their extension data. The consumer is destroyed at
// the end, also when it throws; the exception goes on to the caller.
//
// True when the consumer took the file, which means that it saved all.
ZEK_API bool Run(MemoryModel model, std::unique_ptr<IConsumer> consumer,
                 const EventManager& events = EventManager());

}  // namespace ZEK::Translation
