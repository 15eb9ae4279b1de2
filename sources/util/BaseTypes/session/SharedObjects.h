// Objects that the session keeps for the attributes of entities. The system stores, counts and
// hands them out; what they hold belongs to those who make them.
#pragma once

#include "sources/util/BaseTypes/Dtk_Object.h"

class Dtk_SharedObject : public Dtk_Object {
 public:
  bool IsOfType(Dtk_TypeId id) const override { return Dtk_Object::IsOfType(id); }
};

class Dtk_RenderInfos : public Dtk_SharedObject {};
class Dtk_PhysicalMaterialInfos : public Dtk_SharedObject {};
class Dtk_Stream : public Dtk_SharedObject {};
