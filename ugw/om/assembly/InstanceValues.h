// Typed values of a part's instance manager. They are carried, never made.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS::IM {

// Adds no fields; the class table lists it as a base only.
struct InstanceValue : Named<"UGS::IM::InstanceValue", OM::TaggedObject> {};

struct NumberInstanceValue : Named<"UGS::IM::NumberInstanceValue", InstanceValue> {
  double value = 0;
  StrongLink<OM::StorableObject> link;  // stored in all formats but 45

  void Serialize(Flux& f) override;
};

// Inherits both the member and Serialize, so an integer is held and stored as a double too, and
// the format decides about the link in the same way.
struct IntegerInstanceValue : Named<"UGS::IM::IntegerInstanceValue", NumberInstanceValue> {};

struct ListInstanceValue : Named<"UGS::IM::ListInstanceValue", InstanceValue> {
  JLTab<int32_t> items;

  void Serialize(Flux& f) override { f(items); }
};

// Holds a number where StringInstanceValue holds a text.
struct NameInstanceValue : Named<"UGS::IM::NameInstanceValue", InstanceValue> {
  int32_t name = 0;

  void Serialize(Flux& f) override { f(name); }
};

struct StringInstanceValue : Named<"UGS::IM::StringInstanceValue", InstanceValue> {
  UgString<4> text;

  void Serialize(Flux& f) override { f(text); }
};

// Derives from TaggedObject, so unlike the single text it cannot stand where an InstanceValue is
// expected.
struct StringInstanceArray : Named<"UGS::IM::StringInstanceArray", OM::TaggedObject> {
  JLTab<UgString<4>> texts;

  void Serialize(Flux& f) override { f(texts); }
};

struct InstanceRule : Named<"UGS::IM::InstanceRule", OM::TaggedObject> {
  UgString<4> text;
  int32_t number = 0;

  void Serialize(Flux& f) override { f(text, number); }
};

// Has the same layout as InstanceRule, so only the class name tells the two records apart.
struct InstanceToken : Named<"UGS::IM::InstanceToken", OM::TaggedObject> {
  UgString<4> text;
  int32_t number = 0;

  void Serialize(Flux& f) override { f(text, number); }
};

// Three tables and a number, stored in the order of declaration. The links accept any storable
// object, so their targets' classes are not fixed here.
struct InstanceShadow : Named<"UGS::IM::InstanceShadow", OM::TaggedObject> {
  JLTab<StrongLink<OM::StorableObject>> firstLinks, secondLinks;
  JLTab<int32_t> numbers;
  int32_t number = 0;

  void Serialize(Flux& f) override { f(firstLinks, secondLinks, numbers, number); }
};

}  // namespace Dtk_Ugw::UGS::IM
