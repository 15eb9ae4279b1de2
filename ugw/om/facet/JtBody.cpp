/*
 * Sets up and stores a body shown from JT data, with its levels of detail. Init hands the body's
 * colour on to the new level, so the colour has to be set before.
 */
#include "ugw/om/facet/JtBody.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS::Facet::JT {

BodyLOD::BodyLOD(int32_t color) : first{0}, colors{color}, third{0} {
  constexpr float kAngle = 0.785398F;  // 45 degrees; the file has just these six digits
  tolerances = {0.0005F, kAngle, 1000.0F, 0.0005F, 0.0F, 0.0F};
}

void BodyLOD::Serialize(Flux& f) {
  f(faces, first, colors, third);
  if (f.format() == 60) f(fourth, fifth, constant<int16_t>(-1));
  f(tolerances, rest);
}

void Body::Init() {
  SetRecordFlags(3, 3, 0);
  mode = 1;
  lastValue = 8;
  name.text.clear();
  name.isNull = false;
  levels.assign(1, MakeShared<BodyLOD>(color));
}

void Body::Serialize(Flux& f) {
  const bool isLong = f.format() >= 49;
  FACET_body::Serialize(f);
  f(mode, constants<int8_t>(0, 3));
  if (isLong) f(constant<int32_t>(0));
  f(levels, name);
  if (isLong) f(constant<int32_t>(-1));
  f(lastValue);
  // On reading, mode has its value by now, so the same test works in both directions. Init sets
  // mode 1, hence a new body doesn't store this value.
  if (mode == 0) f(optionalValue);
}

}  // namespace Dtk_Ugw::UGS::Facet::JT
