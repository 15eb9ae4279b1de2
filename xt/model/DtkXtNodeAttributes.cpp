/*
 * Tells which attributes of a node are set, cleans the texts and works out the record index of
 * each kind. Being set is read from the values themselves by Has, on which counting, indexing and
 * the search along the sets of a part all rest. Indices hold only after the base index is given
 * and while the set of kinds stays the same.
 */
#include "xt/model/DtkXtNodeAttributes.h"

#include <algorithm>

namespace {

bool IsPrintable(unsigned code) { return code >= 32 && code <= 254 && code != 127; }

std::string PlainText(const Dtk_string& text) {
  std::string bytes = text.ToUtf8();
  for (char& byte : bytes) {
    if (byte == '\\') byte = '/';
    // The cast matters where char is signed: a UTF-8 byte such as 0xC3 would turn into a huge code
    // and be replaced. As it is, multi-byte characters survive.
    if (!IsPrintable(static_cast<unsigned char>(byte))) byte = '_';
  }
  return bytes;
}

bool IsSet(const Dtk_RGB& colour) {
  return colour.red >= 0 && colour.green >= 0 && colour.blue >= 0;
}

const DtkXtNodeAttributes* NearestWith(const DtkXtNodeAttributes& from,
                                       DtkXtNodeAttributes* DtkXtNodeAttributes::*link,
                                       XtAttribute kind) {
  // The search begins at the neighbour, so it never answers the set it started from. The chain has
  // to end in null.
  const DtkXtNodeAttributes* set = from.*link;
  while (set && !set->Has(kind)) set = set->*link;
  return set;
}

}  // namespace

bool DtkXtNodeAttributes::Has(XtAttribute kind) const {
  switch (kind) {
    case XtAttribute::kColour:
      return IsSet(colour);
    case XtAttribute::kName:
      return !name.empty();
    case XtAttribute::kTranslucency:
      return translucency >= 0;
    case XtAttribute::kLayer:
      return layer >= 0;
    case XtAttribute::kBlanked:
      return blanked >= 0;
    case XtAttribute::kId:
      return id >= 0;
    case XtAttribute::kPersistentName:
      return !persistentName.empty();
    case XtAttribute::kChanged:
      return isChanged;
    case XtAttribute::kReferenceEntity:
      return isReferenceEntity;
    case XtAttribute::kPartColour:
      return IsSet(partColour);
    case XtAttribute::kPartTranslucency:
      return partTranslucency >= 0;
    case XtAttribute::kWideName:
      return !wideName.empty();
  }
  return false;
}

int DtkXtNodeAttributes::CountKinds() const {
  return static_cast<int>(
      std::ranges::count_if(kXtAttributes, [&](XtAttribute kind) { return Has(kind); }));
}

void DtkXtNodeAttributes::SetName(const Dtk_string& text) {
  name.clear();
  // The test is on UTF-16 units: "é" is 233 and stays in the name, while one "Ω", 937, sends the
  // whole text unchanged to the wide name.
  if (std::ranges::all_of(text.Units(), IsPrintable)) {
    name = PlainText(text);
  } else {
    wideName = text.Units();
  }
}

void DtkXtNodeAttributes::SetPersistentName(const Dtk_string& text) {
  persistentName = PlainText(text);
}

int DtkXtNodeAttributes::GetAttributeIndex(XtAttribute kind) const {
  if (!Has(kind)) return 0;
  const auto comesBefore = [&](XtAttribute other) { return other < kind && Has(other); };
  // With base index 40 and colour, layer and id set, these get 40, 42 and 44. This needs
  // kXtAttributes to be in ascending order, as the records are.
  return baseIndex +
         kRecordsOfEach * static_cast<int>(std::ranges::count_if(kXtAttributes, comesBefore));
}

const DtkXtNodeAttributes* DtkXtNodeAttributes::NextRecordWith(XtAttribute kind) const {
  return NearestWith(*this, &DtkXtNodeAttributes::next, kind);
}

const DtkXtNodeAttributes* DtkXtNodeAttributes::PreviousRecordWith(XtAttribute kind) const {
  return NearestWith(*this, &DtkXtNodeAttributes::previous, kind);
}
