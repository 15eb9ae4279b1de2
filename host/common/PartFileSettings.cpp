#include "host/common/PartFileSettings.h"

#include "framework/Exceptions.h"

namespace ZEK {

PartFileSettings::PartFileSettings(const NXConsumerOptions& options)
    : isMetric(options.NXUnits() != NXConsumerOptions::NXUnitsEnum::kInches) {
  constexpr int kFirstWithJtMeshes = 4;
  constexpr int kFirstOfFormat60 = 8;
  const int version = static_cast<int>(options.NXVersion());
  if (options.NXVersion() == NXConsumerOptions::NXVersionEnum::kFormat45) {
    format = 45;
    transmitVersion = 18;
  } else if (version < kFirstOfFormat60) {
    AssertOption::ReportFailure("Unsupported NXVersion; the part files get format 60");
  }
  wantsJtMeshes = version >= kFirstWithJtMeshes &&
                  options.MeshType() != NXConsumerOptions::IndependentMeshTypesEnum::kFacetBodies;
}

}  // namespace ZEK
