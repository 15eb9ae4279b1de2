// A place in which the parts of an assembly are looked for.
#pragma once

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

class Dtk_AsmSearchPath : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_ASM_SEARCH_PATH;

  explicit Dtk_AsmSearchPath(Dtk_string path) : m_path(std::move(path)) {}

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }
  const Dtk_string& GetPath() const { return m_path; }

 private:
  Dtk_string m_path;
};
