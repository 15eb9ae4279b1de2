// Keeps the session running in which the model and the writer live, for as long as it has users.
#pragma once

#include "framework/Strings.h"

namespace ZEK {

// The first user starts the session, in this folder. Throws the text "Cannot Start Zovuviz API".
void NXDTKStartZovuvizApi(const UTF8String& workFolder);
void NXDTKStopZovuvizApi();  // the last user stops it; without any, nothing happens

// One user, with a temporary folder that goes when the session has ended.
class NXDTKZovuvizApiScope {
 public:
  NXDTKZovuvizApiScope();
  ~NXDTKZovuvizApiScope() { NXDTKStopZovuvizApi(); }
  NXDTKZovuvizApiScope(const NXDTKZovuvizApiScope&) = delete;
  NXDTKZovuvizApiScope& operator=(const NXDTKZovuvizApiScope&) = delete;
};

}  // namespace ZEK
