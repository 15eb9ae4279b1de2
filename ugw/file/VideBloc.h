// The empty block. One of them ends every part.
#pragma once

#include "ugw/file/BigBloc.h"

namespace Dtk_Ugw {

// Stands as well for blocks of kinds that this system doesn't know, so that their numbers stay
// taken.
class VideBloc : public BigBloc {
 public:
  explicit VideBloc(File& file, uint32_t ugid = 5) : BigBloc(file, ugid, BlocType::kEmpty) {}

  std::string_view GetClassName() const override { return "VideBloc"; }
  int Read(RFlux) override { return 0; }
  void Write(WFlux&) override {}
};

}  // namespace Dtk_Ugw
