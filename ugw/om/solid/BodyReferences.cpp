/*
 * Streams the links to bodies, reading and writing through the same calls, so the order of the
 * fields is the file layout; the fixed values between them vary with the format.
 */
#include "ugw/om/solid/BodyReferences.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void CM_object::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  f(previous, next);
}

BREF::BREF(UGBLOCID block, ShaPtr<OM::StorableObject> features, ShaPtr<OM::StorableObject> tail)
    : features(std::move(features)), tail(std::move(tail)) {
  // The node ID 0 and the body type come from the member's initializer.
  body.block = block;
}

void BREF::Serialize(Flux& f) {
  CM_object::Serialize(f);
  const bool isShort = f.format() < 50;
  f(density, features, constant<int32_t>(-1));
  if (!isShort) f(constant<int8_t>(0), constants<int8_t>(-1, 6));
  f(tail, body);
  if (!isShort) f(constant<int32_t>(0));
}

void CM_BREF_DATA::Serialize(Flux& f) {
  // Format 49 has no link here, so bodyReference stays as it was.
  if (f.format() == 45) {
    f(constants<int16_t>(-1, 3), bodyReference, constant<int16_t>(-1), constants<int32_t>(0, 2));
  } else if (f.format() == 49) {
    f(constants<int32_t>(0, 5));
  } else {
    f(bodyReference, constants<int16_t>(-1, 6), constants<int32_t>(0, 3));
  }
}

}  // namespace Dtk_Ugw::UGS
