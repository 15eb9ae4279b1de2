// A colour, and the way between colours and the ids under which the session's table holds them.
#pragma once

#include <compare>
#include <cstdint>

#include "sources/util/BaseTypes/Dtk_Status.h"

class Dtk_ColorTable;

// Components from 0 to 255; -1 is undefined. Colours that differ only in alpha or index are two.
struct Dtk_RGB {
  int32_t red = -1, green = -1, blue = -1, alpha = -1;
  int32_t index = -1;  // in the colour table

  auto operator<=>(const Dtk_RGB&) const = default;
  bool IsUndefined() const { return *this == Dtk_RGB(); }
};

inline constexpr int kNoColorId = -9999;

// These ask the running session's table; without a session they give the value behind "else".
int dtk_GetColorIndexInTable(const Dtk_RGB& color);  // makes an id for a new colour; else -1
void dtk_SetColorInTable(int id, const Dtk_RGB& color);
int dtk_FindColorId(const Dtk_RGB& color);     // kNoColorId for an unknown one; else 0
Dtk_Result<Dtk_RGB> dtk_GetColorById(int id);  // status 1 for an unknown id; else 1
Dtk_ColorTable* dtk_GetColorTable();           // else null
void dtk_ClearColorTable();

// One further number that an id carries.
int dtk_GetColorExtra(int id);             // kNoColorId when none was set; else kNoColorId
int dtk_SetColorExtra(int id, int value);  // dtkErrorCannotCompute for an unknown id; else 0
void dtk_ResetColorExtras();
