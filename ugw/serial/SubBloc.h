// Objects that live inside a record: the number of their class in the block's class table, and then
// their own fields.
#pragma once

#include <vector>

#include "ugw/serial/Links.h"

namespace Dtk_Ugw {

// The class of such an object. "NULL" says that there is none.
struct TypeBloc {
  std::string_view className = "NULL";

  void Serialize(Flux& f);
};

class AnySubBloc {
 public:
  explicit operator bool() const { return m_object != nullptr; }

  void Serialize(Flux& f);

 protected:
  ShaPtr<Serializable> m_object;
};

// One sub-object or none. Copies share it. T may be a class that is only declared until the object
// is asked for or set.
template <class T>
class SubBloc : public AnySubBloc {
 public:
  SubBloc() = default;
  template <class U>
  SubBloc(ShaPtr<U> object) {
    SetObject(std::move(object));
  }

  void SetObject(ShaPtr<T> object) { m_object = std::move(object); }
  // Null when there is none, or when it is no T.
  ShaPtr<T> GetObject() const { return DynamicCast<T>(m_object); }
};

// The sub-objects of a record, in order. None of them is null.
struct StackSub {
  RecordVector<ShaPtr<Serializable>> items;

  // In the file only when the stack belongs to a certain attribute: the value for "m_nextInstance",
  // the link, and nothing else, for "m_reuseManagers".
  double intercaledValue = 0;
  StrongLink<Serializable> intercaledLink;

  void Serialize(Flux& f) { Serialize(f, ""); }
  void Serialize(Flux& f, std::string_view attributeName);

 private:
  void WriteClasses(Flux& f, bool hasValue);
  std::vector<std::string_view> ReadClasses(Flux& f, bool hasValue);
};

}  // namespace Dtk_Ugw
