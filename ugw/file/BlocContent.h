// How the writer puts records into blocks.
#pragma once

namespace Dtk_Ugw {

class StandardBloc;

// Handed to a block, which calls it while it is finalised. Each step answers 0 or a status code; a
// failure fails the save.
class BlocContent {
 public:
  virtual ~BlocContent() = default;

  virtual int Build(StandardBloc& block) = 0;        // before the objects are collected
  virtual int Complete(StandardBloc&) { return 0; }  // after they are collected and grouped
};

}  // namespace Dtk_Ugw
