/*
 * Builds an empty part in memory and returns it as a stream of bytes. Four standard blocks, each
 * with one main object, and a VideBloc are added to a File, which is then finalized and streamed.
 * NewPart::OpenFromSeed relies on the record, feature and OCC blocks and on the palette among the
 * records.
 */
#include "ugw/writer/seed/SeedPart.h"

#include "ugw/file/BlocClasses.h"
#include "ugw/file/File.h"
#include "ugw/file/VideBloc.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/writer/seed/SeedPart_Blocks.h"

namespace Dtk_Ugw {
namespace {

// The number of each of these blocks is that of its type.
void AddBlock(File& file, BlocType type, ShaPtr<UGS::OM::VersionedObject> mainObject) {
  constexpr int32_t kRootTag = 1, kMainTag = 3;

  auto block = NewStandardBloc(file, static_cast<uint32_t>(type), type);
  // Set before the move below, after which mainObject no longer holds the object.
  mainObject->tag = kMainTag;
  mainObject->versionMin = mainObject->versionMax = 1;
  block->GetRootObject().tag = kRootTag;
  block->GetRootObject().partObject = std::move(mainObject);
  file.AddBloc(std::move(block));
}

ModelingPreferences DefaultPreferences(bool isMetric) {
  // The two densities agree: 0.2829 lb/in3 is about 7830.64 kg/m3. The codes 4 and 1 are those of
  // FindDensityUnits.
  if (isMetric) return {.distanceTolerance = 0.01, .density = 7830.64, .densityUnits = 4};
  return {.distanceTolerance = 0.0004, .density = 0.2829, .densityUnits = 1};
}

}  // namespace

std::vector<std::byte> MakeSeedPart(int format, bool isMetric) {
  File file("seed", "seed.prt", {format, "", isMetric, {}});
  file.preferences = DefaultPreferences(isMetric);
  AddBlock(file, BlocType::kRM, Seed::MakeRecords(format, isMetric));
  AddBlock(file, BlocType::kCM, Seed::MakeFeatures(format));
  AddBlock(file, BlocType::kESS, Seed::MakeExpressions(format));
  AddBlock(file, BlocType::kOCC, MakeShared<UGS::OCC_part>());
  file.AddBloc(std::make_unique<VideBloc>(file));
  if (file.FinalizeForSave() != 0) return {};  // which no part can be opened from
  return file.GetPartStream();
}

}  // namespace Dtk_Ugw
