// The 540 bytes at the beginning of every part.
#pragma once

#include <string>

#include "ugw/serial/Dates.h"

namespace Dtk_Ugw {

struct Header {
  int format = 60;
  std::string identity;  // of the part; at most 100 bytes get into the file
  bool isMetric = true;  // else in inches
  UGDate2 date;

  // The stream takes the header's format from here on.
  void Serialize(Flux& f);
};

}  // namespace Dtk_Ugw
