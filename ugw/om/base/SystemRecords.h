// Records about the system that wrote a part. They are carried, never made.
#pragma once

#include "ugw/om/base/RM_entity.h"

namespace Dtk_Ugw::UGS {

namespace System {

struct NativeVersioningService : Named<"UGS::System::NativeVersioningService", OM::SubObject> {};

struct NativeVersion : Named<"UGS::System::NativeVersion", OM::SubObject> {
  JLTab<int64_t> versions;
  int32_t number = 0;

  void Serialize(Flux& f) override;
};

}  // namespace System

namespace Modl {

struct NXParasolidVersioningService
    : Named<"UGS::Modl::NXParasolidVersioningService", System::NativeVersioningService> {
  JLTab<SubBloc<OM::SubObject>> versions;
  int32_t first = 0, second = 0, third = 0;
  JLTab<int32_t> numbers;

  void Serialize(Flux& f) override;
};

}  // namespace Modl

namespace ModlUtils {

struct CachedWaveLinkData : Named<"UGS::ModlUtils::CachedWaveLinkData", OM::SubObject> {
  void Serialize(Flux& f) override;
};

}  // namespace ModlUtils

struct RM_creation_display_data : Named<"UGS::RM_creation_display_data", OM::SubObject> {
  FixedSizeTab<int32_t, 3> numbers;
  int16_t first = 0, second = 0;
  int8_t flag = 0;

  void Serialize(Flux& f) override;
};

namespace BaseTypes {

// The base of the roots of other areas: drawings, annotations, product information, units.
struct ExtendedObject : Named<"UGS::BaseTypes::ExtendedObject", RM_entity> {};

}  // namespace BaseTypes

}  // namespace Dtk_Ugw::UGS
