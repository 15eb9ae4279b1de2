#include <algorithm>
#include <iterator>
#include <limits>
#include <ranges>
#include <typeinfo>
#include <unordered_set>

#include "ugw/file/File.h"
#include "ugw/file/StandardBloc.h"

namespace Dtk_Ugw {

using UGS::OM::StorableObject;
using UGS::OM::TaggedObject;

namespace {

constexpr int32_t kReservedTags = 0x10000000;  // from here on, tags mean something of their own

// Lists an object unless its index says that it stands in the table already: a set of all objects
// would take longer than all the rest of collecting them.
template <class T>
bool AddOnce(Dtk_LargeVector<ShaPtr<T>>& table, StorableObject& object) {
  const size_t place = static_cast<uint32_t>(object.index);
  if (place < table.size() && table[place].get() == &object) return false;
  object.index = static_cast<int32_t>(table.size());
  table.emplace_back(static_cast<T*>(&object));
  return true;
}

// A table for each class, in the order in which the classes first appear.
class ObjectsByClass {
 public:
  bool Add(StorableObject& object) { return AddOnce(TableOf(object.GetClassName()), object); }

  StandardBloc::ObjectTable Joined() && {
    size_t count = 0;
    for (const auto& table : m_tables) count += table.size();
    StandardBloc::ObjectTable joined;
    joined.reserve(count);
    for (auto& table : m_tables) std::ranges::move(table, std::back_inserter(joined));
    return joined;
  }

 private:
  StandardBloc::ObjectTable& TableOf(std::string_view className) {
    const auto number = static_cast<size_t>(m_classes.FindOrAdd(className));
    if (number == m_tables.size()) m_tables.emplace_back();
    return m_tables[number];
  }

  NameIndexTable m_classes;
  std::vector<StandardBloc::ObjectTable> m_tables;
};

}  // namespace

uint32_t AppendTags(std::vector<uint32_t>& tags, uint32_t next, size_t count) {
  const bool isNone = next == std::numeric_limits<uint32_t>::max();
  for (size_t i = 0; i < count; ++i) tags.push_back(isNone ? next : next++);
  return next;
}

void StandardBloc::AddObjects(std::span<const ShaPtr<StorableObject>> objects) {
  m_addedObjects.insert(m_addedObjects.end(), objects.begin(), objects.end());
}

void StandardBloc::SetClassVersions(std::string_view className, size_t count, int16_t min,
                                    int16_t max) {
  for (const auto& object : m_objects) {
    if (count == 0) return;
    auto* const versioned = dynamic_cast<UGS::OM::VersionedObject*>(object.get());
    if (!versioned || object->GetClassName() != className) continue;
    versioned->versionMin = min;
    versioned->versionMax = max;
    --count;
  }
}

void StandardBloc::ResolveExternLinks() {
  for (const auto& link : m_externLinks) {
    const size_t file = static_cast<uint32_t>(link->assocFileIndex);
    if (file < m_assocFiles.size()) link->assocFile = m_assocFiles[file];
    link->ResolveForeign();
  }
}

void StandardBloc::PrepareForSave() {
  if (const auto partObject = GetPartObject<StorableObject>()) partObject->PrepareForSave();
  ClearTables();
}

// All but the root object. The graph that hangs on it stays.
void StandardBloc::ClearTables() {
  m_objects.resize(1);
  m_assocFiles.clear();
  m_externLinks.clear();
  m_typePool.Reset();
  NumberObjects();
}

int StandardBloc::FinalizeForSave() { return m_content ? m_content->Build(*this) : 0; }

void StandardBloc::ArrangeObjects() {
  NoteSaveInRootObject();
  ClearTables();
  BeginClassTable();
  const int32_t highestTag = CollectObjects();
  CollectAssocFiles();
  AssignTags(highestTag);
  NumberObjects();
  if (m_content) m_content->Complete(*this);
}

void StandardBloc::NoteSaveInRootObject() {
  constexpr int32_t kMaxVersion = 2;

  GetRootObject().AddSaveAuditTrail(GetFile().format());
  GetRootObject().maxVersion = kMaxVersion;
}

// These two come before the classes of the root object's sub-objects.
void StandardBloc::BeginClassTable() {
  ClassIndex(GetRootObject().GetClassName());
  const ShaPtr<Serializable>& partObject = GetRootObject().partObject.Target();
  if (partObject) ClassIndex(partObject->GetClassName());
}

// From the root object on: an object, then the first that it names with all behind that one, then
// the next. The order within a class is that. Answers the highest tag that isn't a reserved one.
int32_t StandardBloc::CollectObjects() {
  ObjectsByClass objects;
  int32_t highestTag = 0;
  ReferencedObjects named;
  for (const auto& added : std::views::reverse(m_addedObjects)) named.Add(added);
  named.Add(m_objects.front());
  auto& open = named.Get();  // the next one last
  while (!open.empty()) {
    Serializable* const next = open.back();
    open.pop_back();
    if (!next->IsStorable()) continue;
    auto& object = static_cast<StorableObject&>(*next);
    const bool isLink = typeid(object) == typeid(UGS::Tail2);
    if (!(isLink ? AddOnce(m_externLinks, object) : objects.Add(object))) continue;
    const int32_t tag = object.GetTag();
    if (tag < kReservedTags) highestTag = std::max(highestTag, tag);

    const auto waiting = std::ssize(open);
    object.CollectReferencedObjects(named);
    std::reverse(open.begin() + waiting, open.end());
  }
  m_objects = std::move(objects).Joined();
  return highestTag;
}

void StandardBloc::CollectAssocFiles() {
  std::unordered_set<const Tail1*> files;
  for (const auto& link : m_externLinks) {
    const ShaPtr<Tail1>& file = link->assocFile;
    if (file && files.insert(file.get()).second) m_assocFiles.push_back(file);
  }
}

void StandardBloc::AssignTags(int32_t last) {
  for (const auto& object : m_objects) {
    if (object->GetTag() == 0) static_cast<TaggedObject&>(*object).tag = ++last;
  }
  GetRootObject().SetNextID(last);
}

void StandardBloc::NumberObjects() {
  m_classRuns.clear();
  m_tags.clear();
  m_tags.reserve(m_objects.size());
  m_objectOfTag.clear();
  int32_t index = 0;
  for (const auto& object : m_objects) {
    object->index = index++;
    if (object->IsTagged()) m_tags.push_back(object->GetTag());
    const std::string_view name = object->GetClassName();
    if (m_classRuns.empty() || m_classRuns.back().className != name) {
      m_classRuns.push_back({name, 0});
    }
    ++m_classRuns.back().count;
  }
  for (const auto& link : m_externLinks) link->index = index++;
  index = 0;
  for (const auto& file : m_assocFiles) file->index = index++;
}

}  // namespace Dtk_Ugw
