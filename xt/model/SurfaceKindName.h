// Names of the kinds of surfaces, for messages.
#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"

// How a surface of this type (one of Dtk_TypeId) is called in what people read: "CYL". "UNKNOW" and
// the number for any other type.
Dtk_string SurfaceKindName(int type);
