// The material that somebody gave an attribute set.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_Object.h"

// It says how the material looks and what it is made of, as indexes into the session's tables.
class Dtk_Material : public Dtk_Object {
 public:
  bool IsOfType(Dtk_TypeId id) const override { return Dtk_Object::IsOfType(id); }

  int32_t renderIndex = -1;
  int32_t physicalMaterialIndex = -1;
};
