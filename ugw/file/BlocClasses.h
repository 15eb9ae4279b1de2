// The kinds of object-model blocks.
#pragma once

#include "ugw/file/StandardBloc.h"
#include "ugw/om/base/Named.h"

namespace Dtk_Ugw {

using RMStandard = Named<"RMStandard", StandardBloc>;
using CMStandard = Named<"CMStandard", StandardBloc>;
using ESSStandard = Named<"ESSStandard", StandardBloc>;
using OCCStandard = Named<"OCCStandard", StandardBloc>;
using FBStandard = Named<"FBStandard", StandardBloc>;

// Nothing is ever added to this block: it is written with the objects, classes and numbers that it
// was read with.
struct IMStandard : Named<"IMStandard", StandardBloc> {
  using Named::Named;

  void PrepareForSave() override {}
  int FinalizeForSave() override { return 0; }
  void ArrangeObjects() override {}
};

// A new block of the class that this type stands for. Null for a type without records.
std::unique_ptr<StandardBloc> NewStandardBloc(File& file, uint32_t ugid, BlocType type);

}  // namespace Dtk_Ugw
