// What a conversion did: messages, files written, entities in them, times. Written as XML on
// demand.
#pragma once

#include <string_view>
#include <utility>

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/log/LogRecords.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

class DocumentComponent;

class Dtk_Log : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LOG;
  static constexpr int kNoComponent = -1;
  using Inventories = Dtk_map<Dtk_string, Dtk_LogInventory>;

  static Dtk_SmartPtr<Dtk_Log> Create() { return new Dtk_Log(); }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  // A message without text is left out. `type` names the area that reports, such as "Writing".
  void AddError(const Dtk_string& text, const Dtk_string& type, int component = kNoComponent);
  void AddWarning(const Dtk_string& text, const Dtk_string& type, int component = kNoComponent);
  void AddInfo(const Dtk_string& text, const Dtk_string& type, int component = kNoComponent);

  Dtk_tab<Dtk_LogMessage> GetErrors(int component) const;
  Dtk_tab<Dtk_LogMessage> GetWarnings(int component) const;
  Dtk_tab<Dtk_LogMessage> GetInformation(int component) const;

  // What the conversion is to make.
  void SetOutputFile(const Dtk_string& path) { m_data.m_OutputFileName = path; }
  void SetTargetFormat(const Dtk_string& name) { m_data.m_OutputFormat = name; }
  const Dtk_string& GetTargetFormat() const { return m_data.m_OutputFormat; }

  // What it has made. Paths are kept as they are given; empty ones are left out.
  void AddOutputFile(const Dtk_string& path);
  // A file written on the way counts with the output file that it went into.
  void AddFileAlias(const Dtk_string& written, const Dtk_string& output);
  // Entities by type. A second inventory replaces the first; one without a path gets a number.
  void AddFileInventory(const Dtk_string& path,
                        const Dtk_tab<std::pair<std::string_view, int>>& counts);

  // The entities in each output file: those of the files that went into it, or else its own.
  Inventories GetOutputFileInventories() const;
  Inventories GetOutputFileSyntheticInventories() const;

  void SetRootComponent(const Dtk_string& path, const Dtk_string& version, bool isAssembly,
                        double unitValue, int status);
  // The first call makes the component's record, each further one counts one instance more.
  void AddComponent(const DocumentComponent& component);
  // The component with its status, and what its visible instances stand for.
  void AddComponentTree(const DocumentComponent& component, int status);
  // Those without a status; none as long as no component has one.
  Dtk_tab<int> GetMissingComponentIds() const;

  // All that the report holds; facts without rules of their own are read and set here.
  const Dtk_LogData& Data() const { return m_data; }
  Dtk_LogData& Data() { return m_data; }

  // Writes the report to the file that the data name. 0, or dtkErrorOpenFiles when it can't be
  // written whole: an old report then stands.
  virtual int Write() const;

  // Drops what belongs to one conversion; formats, times and configuration stay. Answers -2.
  virtual int Clear();

 protected:
  Dtk_Log() = default;

 private:
  Dtk_LogData m_data;
};
