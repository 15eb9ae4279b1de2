// How the writer puts records into blocks.
#pragma once

namespace Dtk_Ugw {

class StandardBloc;

// Handed to a block, which calls it while the part is saved.
class BlocContent {
 public:
  virtual ~BlocContent() = default;

  // Makes the records, on the thread that filled the part. 0 or a status code, which fails the
  // save.
  virtual int Build(StandardBloc& block) = 0;
  // When the objects have their numbers, on the thread that writes: the model is out of reach.
  virtual void Complete(StandardBloc&) {}
};

}  // namespace Dtk_Ugw
