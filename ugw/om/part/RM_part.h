// The main object of the record manager's block: the part's records, listed by code.
#pragma once

#include <map>

#include "ugw/om/base/RM_entity.h"

namespace Dtk_Ugw::UGS {

struct RM_part : Named<"UGS::RM_part", OM::VersionedObject> {
  using List = RecordVector<ShaPtr<RM_entity>>;

  ~RM_part() override { TakeLists(); }

  JLTab<SubBloc<OM::SubObject>> subObjects;
  StrongLink<OM::StorableObject> link;
  int32_t flags = 0;  // stored below format 51 only

  // A record has one place. Listing it again is a programming error, on which debug builds stop:
  // under the same code the second entry is dropped, under another one the part can't be saved.
  void AddToPartTab(int32_t code, ShaPtr<RM_entity> record);
  bool HasRecordInTwoLists() const { return m_hasRecordInTwoLists; }

  const List& GetPartTabList(int32_t code) const;  // empty for a code without records
  ShaPtr<RM_entity> GetFirstInPartTab(int32_t code) const;

  // The first record that is stored under this name, whatever list it stands in: settings records
  // have other lists in other formats.
  ShaPtr<RM_entity> FindInPartTabByClass(std::string_view className) const;
  template <class T>
  ShaPtr<T> Find() const {
    return DynamicCast<T>(FindInPartTabByClass(T::kClassName));
  }

  // A file links the records of a list to a chain. Reading leaves the first ones in their lists;
  // this puts the others behind them. To be called once, when the block is read.
  void PrepareForSave() override;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
  void ReleaseLinks(Flux& f) override;

 private:
  bool Append(uint32_t code, ShaPtr<RM_entity> record);  // false for one that has a place already
  std::map<uint32_t, List> TakeLists();
  void TakeFirst(uint32_t code, const StrongLink<RM_entity>& link);  // of a list that is read
  void LinkChains(int format);
  void SerializeFixedTable(Flux& f);
  void SerializeCodedTable(Flux& f);
  std::string GetApplicationName() const;

  std::map<uint32_t, List> m_lists;  // unsigned: codes 0 to 255 come first
  bool m_hasAllRecords = true;       // else the chains hold the rest
  bool m_hasRecordInTwoLists = false;
};

}  // namespace Dtk_Ugw::UGS
