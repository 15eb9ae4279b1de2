// How far a conversion is, for a host that shows it.
#pragma once

#include <cstdint>

struct Dtk_Progress {
  int32_t (*query)() = nullptr;
  void (*update)(int32_t phase, int32_t percent) = nullptr;
  int32_t* variable = nullptr;  // what the default query answers; registered below
  int32_t phases = 0;
};
Dtk_Progress& dtk_GetProgress();  // of the process

// Sets the callbacks that nobody has set.
void dtk_InstallDefaultProgress();

// Zeroes the variable and registers it, unless another one is registered. Null takes it out again.
void dtk_RegisterProgressVariable(int32_t* variable);
