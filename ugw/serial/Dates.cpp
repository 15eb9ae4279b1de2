/*
 * Passes each date first and sets it to the current time afterwards, so writing stores the earlier
 * value.
 */
#include "ugw/serial/Dates.h"

#include "sources/util/BaseTypes/Clock.h"

namespace Dtk_Ugw {

uint32_t UGDate::Now() { return static_cast<uint32_t>(Clock::Now()); }

void UGDate::Serialize(Flux& f) {
  f(date);
  f.NoteReplaced(sizeof date);
  date = Now();
}

void UGDate2::Serialize(Flux& f) {
  f(day, time);
  f.NoteReplaced(sizeof day + sizeof time);
  SetNow();
}

void UGDate2::SetNow() {
  constexpr int64_t kDay = 24 * 60 * 60;
  // Moves the start back three days: 1970-01-01 becomes day 3.
  const int64_t seconds = Clock::Now() + 3 * kDay;
  day = static_cast<uint16_t>(seconds / kDay);
  // At most 86399 / 6 = 14399, which fits 16 bits.
  time = static_cast<uint16_t>(seconds % kDay / 6);
}

}  // namespace Dtk_Ugw
