// What the files that build the seed part share. Numbers without a name are those that NX's own
// parts have in that place; nobody here knows what they mean.
#pragma once

#include <string_view>
#include <vector>

#include "ugw/om/geometry/Datums.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/om/registry/UnreadBloc.h"
#include "ugw/om/view/Layouts.h"

namespace Dtk_Ugw::Seed {

// The main objects of the blocks, with all that hangs on them.
ShaPtr<UGS::RM_part> MakeRecords(int format, bool isMetric);
ShaPtr<UGS::OM::VersionedObject> MakeFeatures(int format);
ShaPtr<UGS::OM::VersionedObject> MakeExpressions(int format);

// --- The steps that fill the record manager's block ---

struct Records {
  int format;
  bool isMetric;
  ShaPtr<UGS::RM_part> part = MakeShared<UGS::RM_part>();

  // Made with the views; the settings link them.
  ShaPtr<UGS::MATRIX> identity = {};
  ShaPtr<UGS::CSYSTEM> workSystem = {};
  ShaPtr<UGS::LAYOUT_base> firstLayout = {}, modelLayout = {};

  template <class T>
  T ByFormat(T in45, T in60) const {
    return format == 45 ? in45 : in60;
  }
  template <class T>
  T ByUnit(T inMillimetres, T inInches) const {
    return isMetric ? inMillimetres : inInches;
  }

  // Appends the record to a list, as one that was saved once. Each kind of settings record and
  // each thing that is drawn around the model has a number of its own, the subtype.
  template <class T>
  ShaPtr<T> Add(int32_t list, ShaPtr<T> record, int16_t subtype = 0) const {
    record->versionMin = record->versionMax = 1;
    record->SetRecordFlags(subtype, kListed, 0);
    part->AddToPartTab(list, record);
    return record;
  }
  template <class T>
  ShaPtr<T> AddNew(int32_t list, int16_t subtype = 0) const {
    return Add(list, MakeShared<T>(), subtype);
  }

  // Colour and line width of the objects that nobody has given any.
  void SetDefaultLook(UGS::RM_displayable_entity& record) const {
    record.color = ByFormat<uint16_t>(212, 134);
    record.lineWidth = kNormalWidth;
  }

  static constexpr int16_t kListed = 3, kHelper = 2, kOfGridsAndDrafting = 0x2003;  // record flags
  static constexpr uint32_t kThinWidth = 2, kNormalWidth = 10;
};

void AddViews(Records& records);  // with cameras, layouts and the work coordinate system
void AddDisplay(const Records& records);
void AddSettings(const Records& records);
ShaPtr<UGS::OM::StorableObject> MakeMeasures45();

// The half extents of the box that the first picture shows.
inline constexpr double kHalfWidth = 178.196875, kHalfHeight = 100.9385417, kHalfDepth = 684.968424;

// --- Helpers ---

// Codes of record areas.
inline constexpr int32_t kIntegers = 0x10040, kDoubles = UGS::kPointsArea;
inline constexpr int32_t kLinks = 0x40010581, kTexts = 0x605A4;

// The layers of what belongs to the part as a whole, and of what is drawn around the model.
inline constexpr uint16_t kPartLayer = 257, kSkeletonLayer = 260;

// A record of a class that is only ever carried: a Base, and these members behind it.
template <class Base, class... Members>
ShaPtr<Base> NewCarried(std::string_view className, Members... members) {
  auto record = MakeShared<UGS::UnreadBloc<Base>>(className);
  WFlux f(0);  // numbers and tables are the same in all formats
  f(members...);
  record->remainder.assign(f.Written().begin(), f.Written().end());
  return record;
}

// Runs of numbers, one behind the other: `Joined<int32_t>({{1, 2}, Times(6, 0)})`.
template <class T>
JLTab<T> Joined(std::initializer_list<JLTab<T>> runs) {
  JLTab<T> all;
  for (const JLTab<T>& run : runs) all.insert(all.end(), run.begin(), run.end());
  return all;
}

template <class T>
JLTab<T> Times(size_t count, T value) {
  return JLTab<T>(count, value);
}

// Takes what stands in front of the separator from a compiled-in text, and the separator with it.
inline std::string_view TakeUntil(std::string_view& text, char separator) {
  const std::string_view piece = text.substr(0, text.find(separator));
  text.remove_prefix(std::min(piece.size() + 1, text.size()));
  return piece;
}

}  // namespace Dtk_Ugw::Seed
