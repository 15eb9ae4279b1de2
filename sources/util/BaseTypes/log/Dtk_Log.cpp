#include "sources/util/BaseTypes/log/Dtk_Log.h"

#include "sources/util/BaseTypes/log/Dtk_InternalLog.h"
#include "sources/util/BaseTypes/log/XmlReport.h"
#include "sources/util/BaseTypes/session/DocumentComponent.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace {

// One of the three lists of messages, and its part in the index of components.
struct MessageList {
  Dtk_tab<Dtk_LogMessage> Dtk_LogData::*messages;
  Dtk_tab<size_t> Dtk_LogMessageIndex::*positions;
};
constexpr MessageList kErrors{&Dtk_LogData::m_Errors, &Dtk_LogMessageIndex::m_Errors};
constexpr MessageList kWarnings{&Dtk_LogData::m_Warnings, &Dtk_LogMessageIndex::m_Warnings};
constexpr MessageList kInfos{&Dtk_LogData::m_Infos, &Dtk_LogMessageIndex::m_Infos};

void Add(Dtk_LogData& data, const MessageList& list, Dtk_LogMessage message, int component) {
  if (message.m_Text.IsEmpty()) return;
  auto& messages = data.*list.messages;
  (data.m_MessagesByKey[component].*list.positions).PushBack(messages.Count());
  messages.PushBack(std::move(message));
}

Dtk_tab<Dtk_LogMessage> Find(const Dtk_LogData& data, const MessageList& list, int component) {
  Dtk_tab<Dtk_LogMessage> found;
  const auto index = data.m_MessagesByKey.find(component);
  if (index == data.m_MessagesByKey.end()) return found;
  for (const size_t position : index->second.*list.positions) {
    found.PushBack((data.*list.messages)[position]);
  }
  return found;
}

Dtk_string VersionText(const DocumentComponent& component) {
  const Dtk_string version = component.Version();
  if (component.Path().IsEmpty() || version.IsEmpty()) return "";
  const Dtk_string servicePack = component.ServicePack();
  return servicePack.IsNull() ? version : version + ", Service Pack = " + servicePack;
}

Dtk_LogComponent MakeRecord(const DocumentComponent& component) {
  using Storage = DocumentComponent::Storage;
  Dtk_LogComponent record;
  record.m_Skip = !component.IsInBillOfMaterials();
  record.m_IsAssembly = component.IsInBillOfMaterials() && component.IsAssembly();
  record.m_IsInternal = component.GetStorage() == Storage::kInsideAnotherFile;
  record.m_Name = component.Name();
  record.m_Path = component.Path();
  record.m_Version = VersionText(component);
  record.m_UnitValue = component.Unit();
  if (component.GetStorage() == Storage::kOwnFile) record.m_FileSize = record.m_Path.GetFileSize();
  return record;
}

}  // namespace

void Dtk_LogInventory::Add(int32_t count, const Dtk_string& type) {
  const auto [entry, isNew] = m_Counts.try_emplace(type, 0);
  if (isNew) m_Types.PushBack(type);
  entry->second += count;
  m_Total += count;
}

void Dtk_LogInventory::Add(const Dtk_LogInventory& other) {
  for (const Dtk_string& type : other.m_Types) Add(other.m_Counts.at(type), type);
}

void Dtk_Log::AddError(const Dtk_string& text, const Dtk_string& type, int component) {
  Add(m_data, kErrors, {type, text}, component);
}
void Dtk_Log::AddWarning(const Dtk_string& text, const Dtk_string& type, int component) {
  Add(m_data, kWarnings, {type, text}, component);
}
void Dtk_Log::AddInfo(const Dtk_string& text, const Dtk_string& type, int component) {
  Add(m_data, kInfos, {type, text}, component);
}

Dtk_tab<Dtk_LogMessage> Dtk_Log::GetErrors(int component) const {
  return Find(m_data, kErrors, component);
}
Dtk_tab<Dtk_LogMessage> Dtk_Log::GetWarnings(int component) const {
  return Find(m_data, kWarnings, component);
}
Dtk_tab<Dtk_LogMessage> Dtk_Log::GetInformation(int component) const {
  return Find(m_data, kInfos, component);
}

void Dtk_Log::SetRootComponent(const Dtk_string& path, const Dtk_string& version, bool isAssembly,
                               double unitValue, int status) {
  constexpr int kRoot = 1;
  Dtk_LogComponent record;
  record.m_IsAssembly = isAssembly;
  record.m_Name = record.m_Path = path;
  record.m_Version = version;
  record.m_FileSize = path.GetFileSize();
  record.m_UnitValue = unitValue;
  m_data.m_Components[kRoot] = std::move(record);
  m_data.m_ComponentStatus[kRoot] = status;
}

void Dtk_Log::AddComponent(const DocumentComponent& component) {
  if (component.Id() == 0) return;
  const auto found = m_data.m_Components.find(component.Id());
  if (found != m_data.m_Components.end()) {
    ++found->second.m_Quantity;
  } else {
    m_data.m_Components[component.Id()] = MakeRecord(component);
  }
}

void Dtk_Log::AddComponentTree(const DocumentComponent& component, int status) {
  AddComponent(component);
  m_data.m_ComponentStatus[component.Id()] = status;
  const bool countsBlanked = Dtk_API::GetConfiguration().ASM_VISIBILITY != -1;
  for (const DocumentComponent::Instance& instance : component.Instances()) {
    const bool isShown = !instance.isBlanked || countsBlanked;
    if (isShown && instance.isActivated && instance.component) AddComponent(*instance.component);
  }
}

Dtk_tab<int> Dtk_Log::GetMissingComponentIds() const {
  Dtk_tab<int> missing;
  if (m_data.m_ComponentStatus.empty()) return missing;
  for (const auto& [id, component] : m_data.m_Components) {
    if (!m_data.m_ComponentStatus.contains(id)) missing.PushBack(id);
  }
  return missing;
}

int Dtk_Log::Write() const { return dtk_WriteXmlReport(*this); }

int Dtk_InternalLog::Write() const { return dtk_WriteXmlReport(*this, &m_internals); }

int Dtk_Log::Clear() {
  static_cast<Dtk_LogConversion&>(m_data) = {};
  return dtkErrorOpenFiles;
}
