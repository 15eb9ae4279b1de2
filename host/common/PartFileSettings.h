// What the options of a consumer mean for the part files.
#pragma once

#include "host/NXConsumerOptions.h"

namespace ZEK {

struct PartFileSettings {
  explicit PartFileSettings(const NXConsumerOptions& options);

  int format = 60;           // of the writer: 45 or 60
  int transmitVersion = 33;  // of Parasolid's schema
  bool isMetric = true;      // or else in inches
  bool wantsJtMeshes = false;
};

}  // namespace ZEK
