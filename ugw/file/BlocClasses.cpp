/*
 * Maps a block type to a new object of its class, handed over as a StandardBloc that the caller
 * owns.
 */
#include "ugw/file/BlocClasses.h"

namespace Dtk_Ugw {

std::unique_ptr<StandardBloc> NewStandardBloc(File& file, uint32_t ugid, BlocType type) {
  switch (type) {
    case BlocType::kRM:
      return std::make_unique<RMStandard>(file, ugid, type);
    case BlocType::kCM:
      return std::make_unique<CMStandard>(file, ugid, type);
    case BlocType::kESS:
      return std::make_unique<ESSStandard>(file, ugid, type);
    case BlocType::kOCC:
      return std::make_unique<OCCStandard>(file, ugid, type);
    case BlocType::kFB:
      return std::make_unique<FBStandard>(file, ugid, type);
    case BlocType::kIM:
      return std::make_unique<IMStandard>(file, ugid, type);
    // Takes kEmpty and both Parasolid types, and values outside the enumeration, so callers must
    // check for null.
    default:
      return nullptr;
  }
}

}  // namespace Dtk_Ugw
