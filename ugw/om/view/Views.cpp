/*
 * Passes the view records through a Flux, where one sequence of calls reads, writes and releases,
 * so the order of the calls is the order of the bytes. Values without a member go through as
 * constants, which keep the later fields in place. The format of the stream decides which fields
 * exist: VIEW_canned has a common beginning and then one of two endings.
 */
#include "ugw/om/view/Views.h"

#include <numbers>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

const auto kNone = constant<int32_t>(-1);  // a link
const auto kNoSubObject = constant<int16_t>(-1);

// The later formats leave out the last two.
void SerializeFixedDoubles(Flux& f) {
  f(constant(0.0), constant(100.0), constant(50.0), constants(0.0, 3));
  // Format 49 still has these two: 64 bytes in all, as in 45, against 48 in format 60.
  if (f.format() != 60) f(constants(-1.0, 2));
}

}  // namespace

void VIEW_canned::Serialize(Flux& f) {
  f(parameters, perspective, constant<int8_t>(0), constants<int8_t>(-1, 6));
  if (f.format() >= 49) f(kNone);
  f(firstStyle, constant<int32_t>(173), secondStyle);
  // Only 45 has an ending of its own; the other one tells 49 and 60 apart itself.
  f.format() == 45 ? SerializeRest45(f) : SerializeLaterRest(f);
}

void VIEW_canned::SerializeRest45(Flux& f) {
  f(kNone, constant<int8_t>(1), constants<int8_t>(0, 7));
  f(thirdStyle, fourthStyle, constant<int16_t>(1), constants<int8_t>(1, 2));
  SerializeFixedDoubles(f);
  f(kNoSubObject, constant<int8_t>(0), kNone, kNone, kNone, constant<int16_t>(0), kNoSubObject);
  f(camera, kNone, kNone, kNoSubObject, constant<int16_t>(0), fixedBytes("01070001000101"));
}

void VIEW_canned::SerializeLaterRest(Flux& f) {
  f(constant<int16_t>(1), thirdStyle, fourthStyle, constant<int16_t>(1), constants<int8_t>(0, 6));
  if (f.format() == 60) f(constant<int8_t>(0));
  f(constants<int8_t>(1, 2));
  SerializeFixedDoubles(f);
  f(constant<int8_t>(0), constants<int8_t>(-1, 12), constant<int16_t>(0), kNoSubObject);
  f(camera, kNone, kNoSubObject, kNone);
  if (f.format() == 49) {
    f(kNoSubObject);
  } else {
    // Thirteen bytes, where format 49 has a single -1 of two bytes.
    f(constant<int8_t>(0), constants<int8_t>(-1, 12));
  }
  f(fixedBytes("000001"), constant<int16_t>(7), constant<int16_t>(1), constants<int8_t>(1, 2));
}

void VIEW_base::Serialize(Flux& f) {
  RM_displayable_entity::Serialize(f);
  f(values, numbers, shown);
}

void VIEW_parametric::Serialize(Flux& f) {
  constexpr double kFifthOfADegree = 0.2 * std::numbers::pi / 180;
  const bool isShort = f.format() == 45;
  // An empty table means a new record. The defaults depend on the format, so they can't be set
  // before a stream is there.
  if (values.empty()) {
    values =
        isShort ? Tab<double>{0, 0, 0, 0.35, 1} : Tab<double>{1, 0, 0, 0, 0.35, kFifthOfADegree};
  }
  // Fixes how many doubles pass, also for a table that was filled in another format: 5 in format
  // 45, otherwise 6.
  values.resize(isShort ? 5 : 6);
  f(values);
}

void VIEW_lw_shading_data::Serialize(Flux& f) {
  f(values, text, constant<int16_t>(-1), numbers, constant<int16_t>(0));
}

void VIEW_reflection_data::Serialize(Flux& f) { f(values, text, constant<int32_t>(0)); }

void View::AdvancedStudio::Serialize(Flux& f) {
  // No member stands behind these 14 bytes, so nothing of them is kept on reading.
  f(constant<int8_t>(0), constant<int32_t>(0), constant<int8_t>(2), constants<int8_t>(0, 7),
    constant<int8_t>(1));
}

}  // namespace Dtk_Ugw::UGS
