/*
 * Lists the attribute classes, bases apart from those to be created.
 */
#include "ugw/om/attributes/Attributes.h"
#include "ugw/om/registry/ClassCatalogue.h"

namespace Dtk_Ugw::UGS {

std::span<const ClassEntry> AttributeClasses() {
  // Static, because the span returned below only refers to the table and must stay valid after the
  // call.
  static constexpr ClassEntry kClasses[] = {
      BaseOnly<Attr::Attribute>(),           BaseOnly<Attr::TAttribute>(),
      BaseOnly<Attr::DateTAttribute>(),      Creatable<Attr::LWDateTAttribute>(),
      BaseOnly<Attr::IntTAttribute>(),       Creatable<Attr::LWIntTAttribute>(),
      BaseOnly<Attr::StringTAttribute>(),    Creatable<Attr::LWStringTAttribute>(),
      Creatable<Attr::LWStringCAttribute>(), Creatable<EXTN_DATA>(),
  };
  return kClasses;
}

}  // namespace Dtk_Ugw::UGS
