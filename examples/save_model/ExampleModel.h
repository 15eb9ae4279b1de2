// The model that the example saves: an assembly with a part for each kind of content that a host
// can hand over. Lengths are in millimetres; the framework converts them for a consumer that wants
// inches.
#pragma once

#include "framework/MemoryModel.h"

struct ExampleContent {
  bool hasNote = true;     // a text without leader; files of format 45 can't hold one
  bool hasJtCube = false;  // a mesh that a JtEncoder has the bytes for
};

inline constexpr const char16_t* kJtCubeName = u"JT cube";

ZEK::MemoryModel ExampleModel(const ExampleContent& content = {});
