// The older, smaller form of metadata: a title, a value and the type of its text.
#pragma once

#include "sources/util/entities/Dtk_MetaData.h"

class Dtk_Properties : public Dtk_TypedText {
 public:
  static Dtk_PropertiesPtr Create() { return new Dtk_Properties(); }
  static Dtk_PropertiesPtr Create(const Dtk_TypedText& other) { return new Dtk_Properties(other); }

  bool IsOfType(Dtk_TypeId id) const override { return Dtk_Object::IsOfType(id); }

  void SetBooleanType() { SetType("BOOLEAN"); }
  void SetIntegerType() { SetType("INTEGER"); }
  void SetRealType() { SetType("REAL"); }

 private:
  Dtk_Properties() = default;
  explicit Dtk_Properties(const Dtk_TypedText& other) : Dtk_TypedText(other) {}
};
