// Keeps the session running in which the model and the writer live.
#pragma once

#include <memory>

namespace ZEK {

// The first of these starts the session, in a temporary folder of its own; the last one to go stops
// it and removes the folder. Throws the text "Cannot Start Zovuviz API".
class NXDTKZovuvizApiScope {
 public:
  NXDTKZovuvizApiScope();

 private:
  std::shared_ptr<const void> session_;
};

}  // namespace ZEK
