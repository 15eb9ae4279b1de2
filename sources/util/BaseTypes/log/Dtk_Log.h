// What a conversion did: messages, files written, entities in them, times. Written as XML on
// demand.
#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <utility>

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/log/LogRecords.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

class Dtk_Log : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LOG;
  static constexpr int kNoComponent = -1;

  static Dtk_SmartPtr<Dtk_Log> Create() { return new Dtk_Log(); }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  // A message without text is left out. `type` names the area that reports, such as "Writing".
  void AddError(const Dtk_string& text, const Dtk_string& type, int component = kNoComponent);
  void AddWarning(const Dtk_string& text, const Dtk_string& type, int component = kNoComponent);
  void AddInfo(const Dtk_string& text, const Dtk_string& type, int component = kNoComponent);

  void AddOutputFile(const Dtk_string& path);
  // A file written on the way counts with the output file that it went into.
  void AddFileAlias(const Dtk_string& written, const Dtk_string& output);
  void AddFileInventory(const Dtk_string& path,
                        const Dtk_tab<std::pair<std::string_view, int>>& counts);

  // All that the report holds; facts without rules of their own are read and set here.
  const Dtk_LogData& Data() const { return m_data; }
  Dtk_LogData& Data() { return m_data; }

 protected:
  Dtk_Log() = default;

 private:
  Dtk_LogData m_data;
};
