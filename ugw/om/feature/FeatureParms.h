// The parameters of features: a sub-object of the feature record, of a class for each kind of
// feature. Datum features: DatumParms.h.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

struct FEATURE_PARMS : Named<"UGS::FEATURE_PARMS", OM::SubObject> {
  void Serialize(Flux& f) override;
};

// A curve or point. The tail is the extern link node of its record.
struct FEATURE_CURVE_PARMS : Named<"UGS::FEATURE_CURVE_PARMS", FEATURE_PARMS> {
  explicit FEATURE_CURVE_PARMS(ShaPtr<OM::StorableObject> tail = nullptr) : tail(std::move(tail)) {}

  int32_t value = -1;
  StrongLink<OM::StorableObject> tail;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(tail); }
};

struct ABC_feature_parms : Named<"UGS::ABC_feature_parms", FEATURE_CURVE_PARMS> {
  using Named::Named;

  void Serialize(Flux& f) override;
};

struct BCURVE_feature_parms : Named<"UGS::BCURVE_feature_parms", FEATURE_CURVE_PARMS> {
  using Named::Named;
};

struct BREP_PARMS : Named<"UGS::BREP_PARMS", FEATURE_PARMS> {
  void Serialize(Flux& f) override;
};

// The parameters that follow are carried, never made; those of the stub feature "DELETE", which
// every part has, are in the seed parts. Links name extern link nodes: expressions.
struct CM_STUB_PARMS : Named<"UGS::CM_STUB_PARMS", FEATURE_PARMS> {
  int8_t flag = 0;
  JLTab<StrongLink<OM::StorableObject>> links;

  void Serialize(Flux& f) override;
};

struct KF_feature_parms : Named<"UGS::KF_feature_parms", FEATURE_PARMS> {
  JLTab<int8_t> values;

  void Serialize(Flux& f) override;
};

struct FORM_PARMS : Named<"UGS::FORM_PARMS", FEATURE_PARMS> {};
struct OPERATION_PARMS : Named<"UGS::OPERATION_PARMS", FEATURE_PARMS> {};
struct PRIMITIVE_PARMS : Named<"UGS::PRIMITIVE_PARMS", FEATURE_PARMS> {};

struct BOSS_PARMS : Named<"UGS::BOSS_PARMS", FORM_PARMS> {
  FixedSizeTab<StrongLink<OM::StorableObject>, 9> links;

  void Serialize(Flux& f) override;
};

struct CHAMFER_PARMS : Named<"UGS::CHAMFER_PARMS", OPERATION_PARMS> {
  FixedSizeTab<StrongLink<OM::StorableObject>, 4> links;
  JLTab<int32_t> values;
  UnreadData<8> dataBeforeLink;
  StrongLink<OM::StorableObject> link;
  UnreadData<3> dataBehindLink;

  void Serialize(Flux& f) override;
};

struct CYLINDER_PARMS : Named<"UGS::CYLINDER_PARMS", PRIMITIVE_PARMS> {
  FixedSizeTab<StrongLink<OM::StorableObject>, 8> links;

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS
