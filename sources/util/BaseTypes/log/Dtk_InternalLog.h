// The log of a library that is loaded by others: its report tells more about the components.
#pragma once

#include "sources/util/BaseTypes/log/Dtk_Log.h"

struct Dtk_LogMetaData {
  Dtk_string m_Title, m_Value, m_Type;
};

struct Dtk_InternalLogData {
  int32_t m_DllVersion = 0;
  bool m_NoComponentSections = false;                   // the report leaves the components out
  Dtk_map<int, Dtk_tab<Dtk_LogMetaData>> m_TextsByKey;  // by the id of the component
};

class Dtk_InternalLog : public Dtk_Log {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_INTERNAL_LOG;

  static Dtk_SmartPtr<Dtk_InternalLog> Create() { return new Dtk_InternalLog(); }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Log::IsOfType(id); }

  const Dtk_InternalLogData& Internals() const { return m_internals; }
  Dtk_InternalLogData& Internals() { return m_internals; }

  int Write() const override;

 private:
  Dtk_InternalLog() = default;

  Dtk_InternalLogData m_internals;
};
