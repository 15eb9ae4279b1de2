/*
 * Defines the data layout of feature parameters. Derived classes first let their base pass its
 * part, then add their own members and the fixed numbers that depend on the format.
 */
#include "ugw/om/feature/FeatureParms.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void FEATURE_PARMS::Serialize(Flux& f) {
  // Format 45 has only this byte, format 49 also the int32_t, and format 60 all three numbers.
  f(constant<int8_t>(0));
  if (f.format() >= 60) f(constant<int16_t>(-1));
  if (f.format() >= 49) f(constant<int32_t>(0));
}

void FEATURE_CURVE_PARMS::Serialize(Flux& f) {
  FEATURE_PARMS::Serialize(f);
  if (f.format() != 45) f(constant<int8_t>(0));
  f(value, tail);
}

void ABC_feature_parms::Serialize(Flux& f) {
  FEATURE_CURVE_PARMS::Serialize(f);
  if (f.format() == 60) f(constant<int8_t>(0));
}

void BREP_PARMS::Serialize(Flux& f) {
  FEATURE_PARMS::Serialize(f);
  if (f.format() == 60) f(constant<int8_t>(0));
}

void CM_STUB_PARMS::Serialize(Flux& f) {
  FEATURE_PARMS::Serialize(f);
  f(flag, links);
  if (f.format() == 60) f(constant<int8_t>(0));
}

void KF_feature_parms::Serialize(Flux& f) {
  FEATURE_PARMS::Serialize(f);
  // One zero precedes the values in format 45, two in the others; eleven follow them.
  f(constants<int8_t>(0, f.format() == 45 ? 1 : 2), values, constants<int8_t>(0, 11));
}

void BOSS_PARMS::Serialize(Flux& f) {
  FORM_PARMS::Serialize(f);
  f(links);
}

void CHAMFER_PARMS::Serialize(Flux& f) {
  OPERATION_PARMS::Serialize(f);
  f(links, values, dataBeforeLink, link, dataBehindLink);
}

void CYLINDER_PARMS::Serialize(Flux& f) {
  PRIMITIVE_PARMS::Serialize(f);
  f(links);
}

}  // namespace Dtk_Ugw::UGS
