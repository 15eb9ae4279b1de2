#include "sources/util/BaseTypes/text/Progress.h"

Dtk_Progress& dtk_GetProgress() {
  static Dtk_Progress progress;
  return progress;
}

void dtk_InstallDefaultProgress() {
  Dtk_Progress& progress = dtk_GetProgress();
  if (!progress.query) {
    progress.query = [] {
      const int32_t* variable = dtk_GetProgress().variable;
      return variable ? *variable : 0;
    };
  }
  if (!progress.update) progress.update = [](int32_t, int32_t) {};
}

void dtk_RegisterProgressVariable(int32_t* variable) {
  int32_t*& registered = dtk_GetProgress().variable;
  if (registered && variable) return;
  if (variable) *variable = 0;
  registered = variable;
}
