// What the log says about single faces on their way there and back.
#pragma once

#include <string>

#include "sources/util/Handles.h"

// The number of the face's attribute set, or without one the entity's; 0 for null.
int32_t MessageIdOf(const Dtk_FacePtr& face);
// The number of the attribute set, 0 when there is none.
int32_t InfoIdOf(const Dtk_FacePtr& face);

// The text with the number right behind it. Without a session it goes nowhere.
void TraceFace(const std::string& text, int32_t id);
