// Colour, name, layer and the like of one node. Each becomes two records behind those of the node.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

enum class XtAttribute : uint8_t {
  kColour = 1,
  kName = 2,
  kTranslucency = 3,
  kLayer = 4,
  kBlanked = 5,
  kId = 6,
  kPersistentName = 7,
  kChanged = 11,
  kReferenceEntity = 12,
  kPartColour = 13,  // of a body, an instance or an assembly
  kPartTranslucency = 14,
  kWideName = 17,
};

// In the order of their records.
inline constexpr XtAttribute kXtAttributes[] = {
    XtAttribute::kColour,           XtAttribute::kName,
    XtAttribute::kTranslucency,     XtAttribute::kLayer,
    XtAttribute::kBlanked,          XtAttribute::kId,
    XtAttribute::kPersistentName,   XtAttribute::kChanged,
    XtAttribute::kReferenceEntity,  XtAttribute::kPartColour,
    XtAttribute::kPartTranslucency, XtAttribute::kWideName};
inline constexpr size_t kXtAttributeSlots = 18;  // for tables by kind

// A negative number and an empty text are not set.
struct DtkXtNodeAttributes {
  static constexpr int kRecordsOfEach = 2;

  bool Has(XtAttribute kind) const;
  int CountKinds() const;
  bool HasAny() const { return CountKinds() > 0; }

  // A name with a control character, or one beyond Latin-1, becomes the wide name. In the others
  // "/" stands for "\" and "_" for control characters.
  void SetName(const Dtk_string& text);
  void SetPersistentName(const Dtk_string& text);

  // --- Once the nodes are numbered. An index is 0 for what isn't there ---
  void SetBaseIndex(int index) { baseIndex = index; }
  int GetAttributeIndex(XtAttribute kind) const;
  int GetFirstAttributeIndex() const { return HasAny() ? baseIndex : 0; }
  const DtkXtNodeAttributes* NextRecordWith(XtAttribute kind) const;
  const DtkXtNodeAttributes* PreviousRecordWith(XtAttribute kind) const;

  Dtk_RGB colour, partColour;                        // red, green and blue count
  int32_t translucency = -1, partTranslucency = -1;  // 0 to 255
  int32_t id = -1, layer = -1, blanked = -1;
  bool isChanged = false, isReferenceEntity = false;
  std::string name, persistentName;  // UTF-8
  std::u16string wideName;

  // The sets of one part, its own first.
  DtkXtNodeAttributes *previous = nullptr, *next = nullptr;

  int baseIndex = 0;
  std::array<int32_t, kXtAttributeSlots> recordIds{};  // by kind
};
