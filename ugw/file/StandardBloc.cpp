/*
 * Holds the part of the block that reading and writing share: its life from the first root object
 * to the release of the graph, the look-ups that records make while they go through a stream, the
 * head and the check values. The look-ups rest on the numbers that NumberObjects gives, so it has
 * to run after each change of the tables. Names of classes and attributes come from the type pool,
 * texts from the chain table that was read last.
 */
#include "ugw/file/StandardBloc.h"

#include <iterator>

#include "ugw/file/Adler32.h"
#include "ugw/file/BuiltinClasses.h"
#include "ugw/file/File.h"
#include "ugw/om/registry/ObjectFactory.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw {

using UGS::OM::StorableObject;

StandardBloc::StandardBloc(File& file, uint32_t ugid, BlocType type)
    : BigBloc(file, ugid, type),
      m_version(file.format() == 45 ? 7 : 10),
      m_flags(file.format() == 45 ? 0x21 : 0x1221),
      m_machineName{file.format() == 45 ? "Intel x86/Windows NT" : "x64/Windows NT"} {
  // The root object is the first in the table from here on. GetRootObject takes the front without
  // a check and relies on that.
  m_objects.push_back(MakeShared<UGS::OM::RootObject>());
  NumberObjects();
}

StandardBloc::~StandardBloc() {
  // All references are gathered in one list before the graph is taken apart. The objects that were
  // read come along because some may no longer stand in a table, and objects that name each other
  // in a ring would otherwise keep each other alive.
  Dtk_LargeVector<ShaPtr<Serializable>> objects = std::move(m_readObjects);
  objects.reserve(objects.size() + m_objects.size() + m_externLinks.size());
  std::ranges::move(m_objects, std::back_inserter(objects));
  std::ranges::move(m_externLinks, std::back_inserter(objects));
  std::ranges::move(m_addedObjects, std::back_inserter(objects));
  ReleaseGraph(std::move(objects));
}

UGS::OM::RootObject& StandardBloc::GetRootObject() const {
  return static_cast<UGS::OM::RootObject&>(*m_objects.front());
}

std::span<const ShaPtr<StorableObject>> StandardBloc::FindObjectsByClass(
    std::string_view name) const {
  // The runs follow one another without gaps, so the counts before a run add up to its begin:
  // behind runs of 1 and 3 objects the third begins at 4.
  size_t begin = 0;
  for (const auto& [className, count] : m_classRuns) {
    if (className == name) return std::span(m_objects).subspan(begin, count);
    begin += count;
  }
  return {};
}

ShaPtr<StorableObject> StandardBloc::FindObjectByTag(int32_t tag) const {
  // Filled at the first question and emptied by NumberObjects. Tags that change without a new
  // numbering aren't noticed here. Of two objects with the same tag the first is found.
  if (m_objectOfTag.empty()) {
    for (const auto& object : m_objects) {
      if (object->IsTagged()) m_objectOfTag.emplace(object->GetTag(), object.get());
    }
  }
  const auto found = m_objectOfTag.find(tag);
  return ShaPtr(found == m_objectOfTag.end() ? nullptr : found->second);
}

void StandardBloc::AddAssocFile(ShaPtr<Tail1> file) {
  // What the part was called when it was written is a name of this part, not of another one.
  file->RenameFile(m_fileName.Text(), GetFileName());
  // The place in the list, by which ResolveExternLinks finds the file for a link's assocFileIndex.
  file->index = static_cast<int32_t>(m_assocFiles.size());
  m_assocFiles.push_back(std::move(file));
}

std::string StandardBloc::GetFileName() const { return GetFile().GetPartName().ToUtf8() + ".prt"; }

StorableObject* StandardBloc::ObjectAt(int32_t index) const {
  // Objects and extern links share one row of numbers, objects first. With 10 objects and 3 links,
  // 11 is the second link and 13 gives null. A negative index becomes a huge number and gives null
  // too.
  size_t i = static_cast<uint32_t>(index);
  if (i < m_objects.size()) return m_objects[i].get();
  i -= m_objects.size();
  return i < m_externLinks.size() ? m_externLinks[i].get() : nullptr;
}

ShaPtr<Serializable> StandardBloc::Object(int32_t index) { return ShaPtr(ObjectAt(index)); }

ShaPtr<Serializable> StandardBloc::ObjectByTag(int32_t tag) { return FindObjectByTag(tag); }

int32_t StandardBloc::IndexOf(const Serializable& object) {
  // The index in an object may come from another table or another block, so it counts only if this
  // very object stands there.
  return ObjectAt(object.index) == &object ? object.index : -1;
}

int32_t StandardBloc::TagOf(const Serializable& object) {
  // The cast holds because IndexOf has found the object in tables that contain nothing but
  // storable objects.
  return IndexOf(object) == -1 ? -1 : static_cast<const StorableObject&>(object).GetTag();
}

int16_t StandardBloc::ClassIndex(std::string_view name) { return m_typePool.GetClassIndex(name); }

std::string_view StandardBloc::ClassName(int16_t index) { return m_typePool.GetClassName(index); }

int32_t StandardBloc::AttributeIndex(std::string_view name) {
  return m_typePool.GetAttributeIndex(name);
}

std::string_view StandardBloc::AttributeName(int32_t index) {
  return m_typePool.GetAttributeName(index);
}

std::string_view StandardBloc::ChainString(int32_t index) {
  const size_t i = static_cast<uint32_t>(index);
  if (i >= m_chainTable.size()) throw FluxError(FluxError::kDamaged, "no such text in the block");
  return m_chainTable[i];
}

ShaPtr<Serializable> StandardBloc::NewSubObject(std::string_view className) {
  return UGS::CreateSubObject(className);
}

bool StandardBloc::HasBlock(uint32_t ugid) { return GetFile().GetBlocByUGID(ugid) != nullptr; }

void StandardBloc::SerializeHead(Flux& f, Counts& counts) {
  constexpr size_t kSmallestRecord = 4, kSmallestClass = 10, kSmallestLink = 13, kSmallestFile = 12;

  f(constant('O'), constant('M'), constant<int8_t>(1), constant<int32_t>(1));
  f(m_version, m_flags, m_date, m_machineName, m_fileName);
  // When writing, the count goes out as it came in; when reading, the number from the file
  // replaces it. The second argument is the least size of one element in bytes.
  counts.objects = f.Count(counts.objects, kSmallestRecord);
  f(constant<int32_t>(1), constant<int32_t>(0));
  counts.classes = f.Count(counts.classes, kSmallestClass);
  counts.externLinks = f.Count(counts.externLinks, kSmallestLink);
  if (f.format() < UGS::kNewBlockLayout) {
    counts.assocFiles = f.Count(counts.assocFiles, kSmallestFile);
    return;
  }
  int32_t files = counts.externLinks > 0 ? static_cast<int32_t>(counts.assocFiles) : 0;
  int32_t filesOfAssembly = Type() == BlocType::kOCC ? files : 0;
  f(filesOfAssembly, files, constant<int32_t>(0));
}

// Of the whole block, of its head up to the numbers of objects of each class, and from the tags on.
// Both places lie in the bytes that the block begins with.
StandardBloc::CheckValues StandardBloc::ComputeCheckValues(std::span<const std::byte> begin,
                                                           size_t countsEnd, size_t tagsBegin,
                                                           const Dtk_ByteRuns& rest) {
  // Three pieces that lie side by side, each summed once and then joined. They must be joined in
  // the order of their bytes, since an Adler-32 sum depends on the order. This needs countsEnd <=
  // tagsBegin <= begin.size().
  const Adler32 head(begin.first(countsEnd));
  const Adler32 places(begin.subspan(countsEnd, tagsBegin - countsEnd));
  Adler32 fromTags(begin.subspan(tagsBegin));
  for (const auto run : rest) fromTags = fromTags + Adler32(run);
  return {(head + places + fromTags).Value(), head.Value(), fromTags.Value()};
}

}  // namespace Dtk_Ugw
