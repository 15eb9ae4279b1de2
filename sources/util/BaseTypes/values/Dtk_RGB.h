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

// The table of the running session. Without a session there is none, and nothing is stored.
Dtk_ColorTable* dtk_GetColorTable();
void dtk_ClearColorTable();
void dtk_SetColorInTable(int id, const Dtk_RGB& color);

// The colour's id, made when the colour is new; -1 for the undefined colour or without a session.
int dtk_GetColorIndexInTable(const Dtk_RGB& color);
// Makes none: kNoColorId for a new colour, 0 without a session.
int dtk_FindColorId(const Dtk_RGB& color);
// Status 1 and the undefined colour unless the id stands for a colour.
Dtk_Result<Dtk_RGB> dtk_GetColorById(int id);

// One further number that an id carries.
int dtk_GetColorExtra(int id);             // kNoColorId when there is none
int dtk_SetColorExtra(int id, int value);  // dtkErrorCannotCompute for an id that the table lacks
void dtk_ResetColorExtras();
