// The attributes that users give to objects, in the later formats; format 45 has UGS::ATTRBT.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/RawData.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS {

// Stores an attribute as flags, title and value behind whatever its bases store. One template does
// this for dates, integers and texts, so the three differ in their base, their value type and
// their stored name. The form with a category extends the text form and appends its own field;
// EXTN_DATA stands apart and keeps a block of bytes with a link.
struct SCALAR;

namespace Attr {

struct Attribute : Named<"UGS::Attr::Attribute", OM::SubObject> {};
struct TAttribute : Named<"UGS::Attr::TAttribute", Attribute> {};
struct DateTAttribute : Named<"UGS::Attr::DateTAttribute", TAttribute> {};
struct IntTAttribute : Named<"UGS::Attr::IntTAttribute", TAttribute> {};
struct StringTAttribute : Named<"UGS::Attr::StringTAttribute", TAttribute> {};

// A title and a value.
template <ClassName Name, class B, class T>
struct LWAttribute : Named<Name, B> {
  // Spelled out, since the constructor with a title would otherwise suppress it.
  LWAttribute() = default;
  LWAttribute(std::string_view title, T value) : title(title), value(std::move(value)) {}

  int32_t flags = 0;
  UgString<4> title;
  // The braces give an integer value 0 rather than an undefined one.
  T value{};

  void Serialize(Flux& f) override {
    B::Serialize(f);
    f(flags, title, value);
  }
};

using LWDateTAttribute = LWAttribute<"UGS::Attr::LWDateTAttribute", DateTAttribute, UnreadData<7>>;
using LWIntTAttribute = LWAttribute<"UGS::Attr::LWIntTAttribute", IntTAttribute, int32_t>;
using LWStringTAttribute =
    LWAttribute<"UGS::Attr::LWStringTAttribute", StringTAttribute, UgString<4>>;

struct LWStringCAttribute : Named<"UGS::Attr::LWStringCAttribute", LWStringTAttribute> {
  LWStringCAttribute() = default;
  LWStringCAttribute(std::string_view title, std::string_view value, std::string_view category)
      : Named(title, value), category(category) {}

  UgString<4> category;

  void Serialize(Flux& f) override {
    LWStringTAttribute::Serialize(f);
    // The category must stay last: a reader takes the fields in the order in which they were
    // written.
    f(category);
  }
};

}  // namespace Attr

struct EXTN_DATA : Named<"UGS::EXTN_DATA", OM::SubObject> {
  UnreadData<20> bytes;
  StrongLink<SCALAR> scalar;

  void Serialize(Flux& f) override {
    SubObject::Serialize(f);
    f(bytes, scalar);
  }
};

}  // namespace Dtk_Ugw::UGS
