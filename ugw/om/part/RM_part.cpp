/*
 * Keeps a part's records in lists by code, while a file's table holds just the first record of
 * each list and the others follow through their owner links. Reading fills the lists with the
 * first records, and PrepareForSave then walks the chains to add the rest. Writing goes the other
 * way: LinkChains makes the chains from the complete lists. m_hasAllRecords tells which of the two
 * states the lists are in, and a record's listedIn marks that it has its place.
 */
#include "ugw/om/part/RM_part.h"

#include <algorithm>
#include <cassert>

#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/serial/Constants.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {
namespace {

// Below the first format that stores the codes, a file has a place for each code below 256.
constexpr int kFirstWithCodes = 51;
constexpr size_t kFixedPlaces = 256;
constexpr uint16_t kIndexOfOtherLists = 94;

}  // namespace

// Marks the record and learns from the old mark whether it was listed here, without a search. The
// false for a known record also ends the walk in PrepareForSave.
bool RM_part::Append(uint32_t code, ShaPtr<RM_entity> record) {
  const bool isNew = std::exchange(record->listedIn, this) != this;
  if (isNew) m_lists[code].push_back(std::move(record));
  return isNew;
}

// The marks are cleared first, so that records that outlive the part don't point to it and can be
// listed again.
std::map<uint32_t, RM_part::List> RM_part::TakeLists() {
  for (const auto& [code, list] : m_lists) {
    for (const auto& record : list) record->listedIn = nullptr;
  }
  return std::exchange(m_lists, {});
}

void RM_part::AddToPartTab(int32_t code, ShaPtr<RM_entity> record) {
  // Kept for the comparison below, because the record is moved away in the next line.
  const RM_entity* const added = record.get();
  const bool isNew = Append(static_cast<uint32_t>(code), std::move(record));
  assert(isNew && "the record is listed already");
  // A record found under the same code was just added twice, which does no harm. If it isn't
  // there, it stands under another code.
  if (!isNew && std::ranges::count(GetPartTabList(code), added, &ShaPtr<RM_entity>::get) == 0) {
    m_hasRecordInTwoLists = true;
  }
}

const RM_part::List& RM_part::GetPartTabList(int32_t code) const {
  // Shared by all codes without records, so a reference can be returned without adding a list to
  // the map.
  static const List kEmpty;
  const auto list = m_lists.find(static_cast<uint32_t>(code));
  return list == m_lists.end() ? kEmpty : list->second;
}

ShaPtr<RM_entity> RM_part::GetFirstInPartTab(int32_t code) const {
  const List& list = GetPartTabList(code);
  return list.empty() ? nullptr : list.front();
}

ShaPtr<RM_entity> RM_part::FindInPartTabByClass(std::string_view className) const {
  for (const auto& [code, list] : m_lists) {
    for (const auto& record : list) {
      if (record->GetClassName() == className) return record;
    }
  }
  return nullptr;
}

void RM_part::PrepareForSave() {
  // A part that was made rather than read has complete lists and no chains to follow, so its
  // attributes stay untouched too.
  if (m_hasAllRecords) return;
  for (auto& [code, list] : m_lists) {
    // With A listed and owner links A to B to C, this appends B and C. In format 45 C leads back
    // to A, which has its place already, and the loop ends there; otherwise it ends at the null
    // link. The owner links are cleared only after the walk that needs them.
    auto next = list.front()->owner.GetTarget();
    while (next && Append(code, next)) next = next->owner.GetTarget();
    for (const auto& record : list) record->owner.SetTarget(nullptr);
  }
  m_hasAllRecords = true;

  const auto attributes = GetFirstInPartTab(PartList::kPartAttributes);
  if (attributes) attributes->RemoveOptPointerValues("m_userAttributeList");
}

// In format 45 the last record of a list leads back to the first.
void RM_part::LinkChains(int format) {
  for (const auto& [code, list] : m_lists) {
    // Going backwards, each record gets the one behind it: for A, B, C, first C gets null, or A in
    // format 45, then B gets C and A gets B.
    ShaPtr<RM_entity> next = format == 45 ? list.front() : nullptr;
    for (auto record = list.rbegin(); record != list.rend(); ++record) {
      (*record)->owner.SetTarget(std::exchange(next, *record));
      (*record)->indexInRMPartTab =
          code < kFixedPlaces ? static_cast<uint16_t>(code) : kIndexOfOtherLists;
    }
  }
}

void RM_part::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  if (f.IsReading()) {
    TakeLists();
    m_hasAllRecords = false;
  } else if (m_hasAllRecords) {
    // Not done while the lists hold first records only, since new links would cut off the rest of
    // the chains.
    LinkChains(f.format());
  }
  if (f.format() < kFirstWithCodes) {
    SerializeFixedTable(f);
  } else {
    SerializeCodedTable(f);
  }
}

void RM_part::TakeFirst(uint32_t code, const StrongLink<RM_entity>& link) {
  auto record = link.GetTarget();
  // A null link means that the code has no records. A first record that is listed already can't
  // start another list.
  if (record && !Append(code, std::move(record))) {
    throw FluxError(FluxError::kDamaged, "a record in two lists");
  }
}

void RM_part::SerializeFixedTable(Flux& f) {
  FixedSizeTab<StrongLink<RM_entity>, kFixedPlaces> firstRecords;
  for (const auto& [code, list] : m_lists) {
    // The place in the table is the code itself, so a code from 256 on has none.
    if (code < kFixedPlaces) firstRecords[code] = list.front();
  }
  f(firstRecords);
  if (f.IsReading()) {
    for (uint32_t code = 0; code < kFixedPlaces; ++code) TakeFirst(code, firstRecords[code]);
  }

  const auto none = constant<int32_t>(-1);
  const auto noObject = constant<int16_t>(-1);
  // The formats differ in the order of these fields and in the number of constants between them.
  switch (f.format()) {
    case 45:
      return f(subObjects, none, link, flags);
    case 46:
    case 47:
      return f(none, link, subObjects, noObject, flags);
    case 48:
    case 49:
      return f(subObjects, none, link, noObject, flags);
    default:
      return f(subObjects, none, link, none, noObject, flags);
  }
}

void RM_part::SerializeCodedTable(Flux& f) {
  JLTab<StrongLink<RM_entity>> firstRecords;
  JLTab<int32_t> codes;
  // Both tables grow together, so that the code at an index belongs to the first record at the
  // same index.
  for (const auto& [code, list] : m_lists) {
    firstRecords.push_back(list.front());
    codes.push_back(static_cast<int32_t>(code));
  }
  UgString<3> applicationName = GetApplicationName();
  // Stays -1 when writing, so the additional data below is passed only when a file that is read
  // has another value.
  int16_t optionalValue = -1;

  f(firstRecords, subObjects, constant<int32_t>(-1), link, constant<int32_t>(-1), codes);
  f(applicationName, optionalValue);
  if (optionalValue != -1) f(UnreadData<10>());
  f(constant<int32_t>(0x01010120), constant<int32_t>(0x0C0A0800));

  if (!f.IsReading()) return;
  // The two lengths come from the file and may differ; items without a partner are skipped.
  for (size_t i = 0; i < std::min(codes.size(), firstRecords.size()); ++i) {
    TakeFirst(static_cast<uint32_t>(codes[i]), firstRecords[i]);
  }
}

std::string RM_part::GetApplicationName() const {
  const auto parameter = Find<ACOM_parameter>();
  const bool hasName = parameter && !parameter->applicationName.text.empty();
  return hasName ? parameter->applicationName.text : "UG_APP_GATEWAY";
}

void RM_part::CollectReferencedObjects(ReferencedObjects& objects) const {
  for (const auto& [code, list] : m_lists) objects.Add(list);
  objects.Add(link);
}

void RM_part::ReleaseLinks(Flux& f) {
  // The lists are emptied before the records are handed over, so the part keeps no pointer to
  // them.
  for (auto& [code, list] : TakeLists()) {
    for (auto& record : list) f.Release(std::move(record));
  }
  VersionedObject::ReleaseLinks(f);
}

}  // namespace Dtk_Ugw::UGS
