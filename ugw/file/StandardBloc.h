// The block of records: an object graph with all that a reader needs to rebuild it.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "ugw/file/BigBloc.h"
#include "ugw/file/BlocContent.h"
#include "ugw/file/ExternLinks.h"
#include "ugw/file/TypePool.h"
#include "ugw/om/base/RootObject.h"

namespace Dtk_Ugw {

// Records get into the file by being reachable from the part object: see CollectReferencedObjects.
// The block gives them their numbers and tags when it is finalised. At its end it takes its graph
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
    return std::dynamic_pointer_cast<T>(GetRootObject().partObject.Target());
  }

  // Called while the block is finalised. At most one.
  void SetContent(std::unique_ptr<BlocContent> content) { m_content = std::move(content); }

  // The objects of the file, root object first: as read until PrepareForSave, and again from the
  // collection on.
  using ObjectTable = std::vector<ShaPtr<UGS::OM::StorableObject>>;
  const ObjectTable& GetObjects() const { return m_objects; }
  ObjectTable FindObjectsByClass(std::string_view className) const;
  ShaPtr<UGS::OM::StorableObject> FindObjectByTag(int32_t tag) const;

  const std::vector<ShaPtr<Tail1>>& GetAssocFiles() const { return m_assocFiles; }
  void AddAssocFile(ShaPtr<Tail1> file);
  std::string GetFileName() const;  // of the part: its name and ".prt"

  // Records that couldn't be read whole.
  struct ReadFault {
    std::string className;
    int32_t object;
    std::string reason;
  };
  const std::vector<ReadFault>& GetReadFaults() const { return m_readFaults; }

  int Read(RFlux f) override;
  void Write(WFlux& f) override;
  void ResolveExternLinks() override;
  void PrepareForSave() override;
  int FinalizeForSave() override;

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
  int32_t m_version;
  int32_t m_flags;
  UGDate m_date;
  PrefixedString<int32_t> m_machineName;
  UGS::TypePool m_typePool;
  std::vector<std::string> m_chainTable;

  ObjectTable m_objects;
  std::vector<ShaPtr<Tail1>> m_assocFiles;
  std::vector<ShaPtr<UGS::Tail2>> m_externLinks;
  std::vector<std::weak_ptr<Serializable>> m_readObjects;  // they may have left the tables
  std::vector<ReadFault> m_readFaults;

  std::unique_ptr<BlocContent> m_content;
};

}  // namespace Dtk_Ugw
