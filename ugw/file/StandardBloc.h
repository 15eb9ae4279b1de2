// The block of records: an object graph with all that a reader needs to rebuild it.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "ugw/file/BigBloc.h"
#include "ugw/file/BlocContent.h"
#include "ugw/file/ExternLinks.h"
#include "ugw/file/TypePool.h"
#include "ugw/om/base/RootObject.h"

namespace Dtk_Ugw {

// Appends so many tags, counted on from `next`; the highest value stands for none and is repeated.
// Answers the next one after them.
uint32_t AppendTags(std::vector<uint32_t>& tags, uint32_t next, size_t count);

// Records get into the file by being reachable from the part object: see CollectReferencedObjects.
// The block gives them their numbers and tags when it arranges them. At its end it takes its graph
// apart, rings included.
class StandardBloc : public BigBloc, public BlockContext {
 public:
  // With a root object that has no part object yet.
  StandardBloc(File& file, uint32_t ugid, BlocType type);
  ~StandardBloc() override;

  std::string_view GetClassName() const override { return "StandardBloc"; }

  UGS::OM::RootObject& GetRootObject() const;
  // The block's main object, such as the RM_part; null when there is none or when it is no T.
  template <class T>
  ShaPtr<T> GetPartObject() const {
    return DynamicCast<T>(GetRootObject().partObject.Target());
  }

  // At most one.
  void SetContent(std::unique_ptr<BlocContent> content) { m_content = std::move(content); }

  // The objects of the file, root object first: as read until PrepareForSave, and again from
  // ArrangeObjects on.
  using ObjectTable = UGS::OM::StorableObjects;
  const ObjectTable& GetObjects() const { return m_objects; }
  // The first run of them in that table. It is the only one when they are arranged.
  std::span<const ShaPtr<UGS::OM::StorableObject>> FindObjectsByClass(std::string_view name) const;
  ShaPtr<UGS::OM::StorableObject> FindObjectByTag(int32_t tag) const;
  // They reach the file though no record names them, and stand in the table once it is arranged.
  void AddObjects(std::span<const ShaPtr<UGS::OM::StorableObject>> objects);
  // For the first so many objects of this class in the table, if it has versions.
  void SetClassVersions(std::string_view className, size_t count, int16_t min, int16_t max);

  const std::vector<ShaPtr<Tail1>>& GetAssocFiles() const { return m_assocFiles; }
  void AddAssocFile(ShaPtr<Tail1> file);  // as read; ResolveExternLinks hands it to its links
  std::string GetFileName() const;        // of the part: its name and ".prt"

  // Where the records lay in the block that was read, counted from behind its length.
  const std::vector<RFlux::Range>& GetRecordPlaces() const { return m_recordPlaces; }

  // Records that couldn't be read whole.
  struct ReadFault {
    std::string className;
    int32_t object;
    std::string reason;
  };
  const std::vector<ReadFault>& GetReadFaults() const { return m_readFaults; }

  int Read(RFlux f) override;
  void Write(WFlux& f) override { WriteAround(f, WriteRecords(f.format())); }
  Dtk_ByteRuns GetBulk() const override { return {m_writtenRecords, m_writtenTails}; }

  // The two halves of writing: the objects, one behind the other, and all that stands around them.
  // They and what follows them are the bulk of the block.
  struct Records {
    std::vector<std::byte> bytes;
    Dtk_LargeVector<uint32_t> places;  // where each begins
  };
  Records WriteRecords(int format);
  void WriteAround(WFlux& f, Records records);

  void ResolveExternLinks() override;
  void PrepareForSave() override;
  int FinalizeForSave() override;
  void ArrangeObjects() override;

  // What records ask while they are read and written.
  ShaPtr<Serializable> Object(int32_t index) override;
  ShaPtr<Serializable> ObjectByTag(int32_t tag) override;
  int32_t IndexOf(const Serializable& object) override;
  int32_t TagOf(const Serializable& object) override;
  int16_t ClassIndex(std::string_view name) override;
  std::string_view ClassName(int16_t index) override;
  int32_t AttributeIndex(std::string_view name) override;
  std::string_view AttributeName(int32_t index) override;
  std::string_view ChainString(int32_t index) override;
  ShaPtr<Serializable> NewSubObject(std::string_view className) override;
  bool HasBlock(uint32_t ugid) override;

 private:
  static constexpr int32_t kHasAttributes = 0x100, kCompactRecords = 4;  // of m_flags

  struct Counts {
    size_t objects = 0, classes = 0, externLinks = 0, assocFiles = 0;
  };
  void SerializeHead(Flux& f, Counts& counts);
  using CheckValues = std::array<uint32_t, 3>;
  static CheckValues ComputeCheckValues(std::span<const std::byte> begin, size_t countsEnd,
                                        size_t tagsBegin, const Dtk_ByteRuns& rest);

  struct Tables;
  Tables ReadTables(RFlux& f, Counts& counts);
  std::vector<std::string_view> CreateObjects(const Tables& tables);
  void ReadRecords(std::span<const std::byte> block, int format, const Tables& tables,
                   std::span<const std::string_view> classNames);
  void ReadRecord(UGS::OM::StorableObject& object, std::string_view className, RFlux f);
  void ReadTails(RFlux& f, size_t fileCount);

  void WriteHead(WFlux& f);
  size_t WriteClasses(WFlux& f);
  size_t WriteTails(WFlux& f) const;

  UGS::OM::StorableObject* ObjectAt(int32_t index) const;  // or null
  void NoteSaveInRootObject();
  void ClearTables();
  void BeginClassTable();
  int32_t CollectObjects();
  void CollectAssocFiles();
  void AssignTags(int32_t last);
  void NumberObjects();

  int32_t m_version;
  int32_t m_flags;
  UGDate m_date;
  PrefixedString<int32_t> m_machineName;
  PrefixedString<int32_t> m_fileName;  // as read; the current one is written
  UGS::TypePool m_typePool;
  std::vector<std::string> m_chainTable;

  ObjectTable m_objects;
  ObjectTable m_addedObjects;
  struct ClassRun {  // objects that follow one another in the table
    std::string_view className;
    size_t count;
  };
  std::vector<ClassRun> m_classRuns;
  LTab<int32_t> m_tags;  // of the objects that have one
  mutable std::unordered_map<int32_t, UGS::OM::StorableObject*>
      m_objectOfTag;  // filled when it is needed
  std::vector<ShaPtr<Tail1>> m_assocFiles;
  Dtk_LargeVector<ShaPtr<UGS::Tail2>> m_externLinks;

  Dtk_LargeVector<ShaPtr<Serializable>> m_readObjects;  // they may have left the tables
  std::vector<RFlux::Range> m_recordPlaces;
  std::vector<ReadFault> m_readFaults;

  std::unique_ptr<BlocContent> m_content;
  std::vector<std::byte> m_writtenRecords, m_writtenTails;
};

}  // namespace Dtk_Ugw
