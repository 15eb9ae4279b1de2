// The dates of a part file. A date holds the time of its making; whenever it has been read or
// written it moves on to the current time.
#pragma once

#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

// Seconds since 1970.
struct UGDate {
  uint32_t date = Now();

  void Serialize(Flux& f);

 private:
  static uint32_t Now();
};

// Days since 1969-12-29, and the time of day in units of 6 seconds. Good until 2149.
struct UGDate2 {
  UGDate2() { SetNow(); }

  uint16_t day = 0, time = 0;

  void Serialize(Flux& f);

 private:
  void SetNow();
};

struct UGDateExtended : UGDate {
  int32_t extension = 0;

  void Serialize(Flux& f) {
    UGDate::Serialize(f);
    f(extension);
  }
};

}  // namespace Dtk_Ugw
