#include <algorithm>
#include <iterator>
#include <typeinfo>
#include <unordered_set>

#include "ugw/file/File.h"
#include "ugw/file/StandardBloc.h"

namespace Dtk_Ugw {

using UGS::OM::StorableObject;
using UGS::OM::TaggedObject;

namespace {

// Lists an object unless its index says that it stands in the table already: a set of all objects
// would take longer than all the rest of collecting them.
template <class T>
bool AddOnce(std::vector<ShaPtr<T>>& table, const ShaPtr<StorableObject>& object) {
  const size_t place = static_cast<uint32_t>(object->index);
  if (place < table.size() && table[place] == object) return false;
  object->index = static_cast<int32_t>(table.size());
  table.push_back(std::static_pointer_cast<T>(object));
  return true;
}

}  // namespace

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
  m_objectOfTag.clear();
  m_assocFiles.clear();
  m_externLinks.clear();
}

int StandardBloc::FinalizeForSave() {
  constexpr int32_t kMaxVersion = 2;

  GetRootObject().AddSaveAuditTrail(GetFile().format());
  if (const int code = m_content ? m_content->Build(*this) : 0) return code;
  CollectObjects();
  GroupObjectsByClass();
  if (const int code = m_content ? m_content->Complete(*this) : 0) return code;
  GetRootObject().maxVersion = kMaxVersion;
  AssignTags();
  NumberObjects();
  return 0;
}

// From the part object on: an object, then the first that it names with all behind that one, then
// the next.
void StandardBloc::CollectObjects() {
  ClearTables();
  m_typePool.Reset();
  ClassIndex(GetRootObject().GetClassName());
  const ShaPtr<Serializable> partObject = GetRootObject().partObject.Target();
  if (partObject) ClassIndex(partObject->GetClassName());

  GetRootObject().index = 0;
  std::vector<ShaPtr<Serializable>> open = {partObject};
  ReferencedObjects named;
  while (!open.empty()) {
    const auto object = std::dynamic_pointer_cast<StorableObject>(std::move(open.back()));
    open.pop_back();
    if (!object) continue;
    const StorableObject& found = *object;
    const bool isLink = typeid(found) == typeid(UGS::Tail2);
    if (!(isLink ? AddOnce(m_externLinks, object) : AddOnce(m_objects, object))) continue;

    named.Clear();
    object->CollectReferencedObjects(named);
    open.insert(open.end(), named.Get().rbegin(), named.Get().rend());
  }

  std::unordered_set<const Tail1*> files;
  for (const auto& link : m_externLinks) {
    const ShaPtr<Tail1>& file = link->assocFile;
    if (file && files.insert(file.get()).second) m_assocFiles.push_back(file);
  }
}

// Classes in the order in which they first appear. The order within a class stays.
void StandardBloc::GroupObjectsByClass() {
  std::unordered_map<std::string_view, size_t> groupOfClass;
  std::vector<ObjectTable> groups;
  for (auto& object : m_objects) {
    const auto [found, isNew] = groupOfClass.try_emplace(object->GetClassName(), groups.size());
    if (isNew) groups.emplace_back();
    groups[found->second].push_back(std::move(object));
  }
  m_objects.clear();
  for (ObjectTable& group : groups) {
    std::move(group.begin(), group.end(), std::back_inserter(m_objects));
  }
}

void StandardBloc::AssignTags() {
  constexpr int32_t kReserved = 0x10000000;  // from here on, tags mean something of their own

  int32_t last = 0;
  for (const auto& object : m_objects) {
    if (object->GetTag() < kReserved) last = std::max(last, object->GetTag());
  }
  for (const auto& object : m_objects) {
    if (object->IsTagged() && object->GetTag() == 0) {
      static_cast<TaggedObject&>(*object).tag = ++last;
    }
  }
  GetRootObject().SetNextID(last);
}

void StandardBloc::NumberObjects() {
  int32_t index = 0;
  m_objectOfTag.clear();
  m_objectOfTag.reserve(m_objects.size());
  for (const auto& object : m_objects) {
    if (object->IsTagged()) m_objectOfTag.emplace(object->GetTag(), index);
    object->index = index++;
  }
  for (const auto& link : m_externLinks) link->index = index++;
  index = 0;
  for (const auto& file : m_assocFiles) file->index = index++;
}

}  // namespace Dtk_Ugw
