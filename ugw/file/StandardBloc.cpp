#include "ugw/file/StandardBloc.h"

#include "ugw/file/BuiltinClasses.h"
#include "ugw/file/File.h"
#include "ugw/om/registry/ObjectFactory.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw {

using UGS::OM::StorableObject;

namespace {

uint32_t Adler32(std::span<const std::byte> bytes) {
  constexpr uint32_t kPrime = 65521;
  constexpr size_t kRun = 5552;  // as many bytes as 32 bits can sum up
  uint32_t low = 1, high = 0;
  while (!bytes.empty()) {
    const auto run = bytes.first(std::min(kRun, bytes.size()));
    for (std::byte byte : run) {
      low += std::to_integer<uint32_t>(byte);
      high += low;
    }
    low %= kPrime;
    high %= kPrime;
    bytes = bytes.subspan(run.size());
  }
  return high << 16 | low;
}

}  // namespace

StandardBloc::StandardBloc(File& file, uint32_t ugid, BlocType type)
    : BigBloc(file, ugid, type),
      m_version(file.format() == 45 ? 7 : 10),
      m_flags(file.format() == 45 ? 0x21 : 0x1221),
      m_machineName{file.format() == 45 ? "Intel x86/Windows NT" : "x64/Windows NT"} {
  m_objects.push_back(std::make_shared<UGS::OM::RootObject>());
}

StandardBloc::~StandardBloc() {
  std::vector<ShaPtr<Serializable>> objects(m_objects.begin(), m_objects.end());
  objects.insert(objects.end(), m_externLinks.begin(), m_externLinks.end());
  for (const auto& object : m_readObjects) objects.push_back(object.lock());
  m_objects.clear();
  m_externLinks.clear();
  ReleaseGraph(std::move(objects));
}

UGS::OM::RootObject& StandardBloc::GetRootObject() const {
  return static_cast<UGS::OM::RootObject&>(*m_objects.front());
}

StandardBloc::ObjectTable StandardBloc::FindObjectsByClass(std::string_view className) const {
  ObjectTable found;
  for (const auto& object : m_objects) {
    if (object->GetClassName() == className) found.push_back(object);
  }
  return found;
}

ShaPtr<StorableObject> StandardBloc::FindObjectByTag(int32_t tag) const {
  const auto found = m_objectOfTag.find(tag);
  return found == m_objectOfTag.end() ? nullptr : m_objects[found->second];
}

void StandardBloc::AddAssocFile(ShaPtr<Tail1> file) {
  // What the part was called when it was written is a name of this part, not of another one.
  file->RenameFile(m_fileName.Text(), GetFileName());
  file->index = static_cast<int32_t>(m_assocFiles.size());
  m_assocFiles.push_back(std::move(file));
}

std::string StandardBloc::GetFileName() const { return GetFile().GetPartName().ToUtf8() + ".prt"; }

ShaPtr<Serializable> StandardBloc::Object(int32_t index) {
  size_t i = static_cast<uint32_t>(index);
  if (i < m_objects.size()) return m_objects[i];
  i -= m_objects.size();
  return i < m_externLinks.size() ? m_externLinks[i] : nullptr;
}

ShaPtr<Serializable> StandardBloc::ObjectByTag(int32_t tag) { return FindObjectByTag(tag); }

int32_t StandardBloc::IndexOf(const Serializable& object) {
  const auto* storable = dynamic_cast<const StorableObject*>(&object);
  return storable && Object(storable->index).get() == &object ? storable->index : -1;
}

int32_t StandardBloc::TagOf(const Serializable& object) {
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
StandardBloc::CheckValues StandardBloc::ComputeCheckValues(std::span<const std::byte> block,
                                                           size_t countsEnd, size_t tagsBegin) {
  return {Adler32(block), Adler32(block.first(countsEnd)), Adler32(block.subspan(tagsBegin))};
}

}  // namespace Dtk_Ugw
