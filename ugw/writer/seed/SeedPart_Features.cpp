// The modelling block of the seed part.
#include "ugw/om/feature/CM_part.h"
#include "ugw/writer/seed/SeedPart_Blocks.h"

namespace Dtk_Ugw::Seed {
namespace {

// Every part has this feature, outside the chain of the others.
ShaPtr<UGS::FEATURE_RECORD> MakeStubFeature(int format) {
  constexpr uint16_t kFeatureList = 205;

  const auto parameters = MakeShared<UGS::CM_STUB_PARMS>();
  parameters->links.resize(5);

  auto feature = MakeShared<UGS::FEATURE_RECORD>();
  feature->versionMin = feature->versionMax = 1;
  feature->SetRecordFlags(0, Records::kListed, 0);
  feature->indexInRMPartTab = kFeatureList;
  feature->kind = "DELETE";
  feature->parameters = parameters;
  feature->featureMask = format == 45 ? 0x1FFC : 0x1FFFFC;
  feature->featureIndex = -77;
  feature->shortValues = {5, 0, 0, 1};
  return feature;
}

}  // namespace

ShaPtr<UGS::OM::VersionedObject> MakeFeatures(int format) {
  auto part = MakeShared<UGS::CM_part>();
  part->featureRecord = MakeStubFeature(format);
  return part;
}

}  // namespace Dtk_Ugw::Seed
