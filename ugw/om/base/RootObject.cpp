/*
 * Stores the root object with its save history, makes a first history and brings the tags up to
 * date. Order matters: SetNextID fills in the saves that exist, so AddSaveAuditTrail has to come
 * before it.
 */
#include "ugw/om/base/RootObject.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS::OM {
namespace {

// Sub-objects one behind the other; an empty one ends the list.
template <class Item, class T>
void SerializeList(Flux& f, std::vector<Item>& items, SubBloc<T> Item::*object) {
  if (f.IsReading()) {
    items.clear();
    // The empty object that ends the list is read but not kept; the exchange leaves a fresh item
    // for the next round.
    for (Item item; f(item.*object), item.*object;) items.push_back(std::exchange(item, Item()));
  } else {
    for (Item& item : items) f(item.*object);
    f(SubBloc<T>());
  }
}

}  // namespace

void RootObject::Serialize(Flux& f) {
  TaggedObject::Serialize(f);
  f(partObject, constant<int8_t>(0));
  SerializeList(f, trails, &Trail::release);
  // The saves follow the list of all releases, so a reader knows by now how many trails to fill.
  for (Trail& trail : trails) SerializeSaves(f, trail.saves);
  f(nextID, maxVersion);
}

void RootObject::SerializeSaves(Flux& f, std::vector<Save>& saves) {
  SerializeList(f, saves, &Save::user);
  for (Save& save : saves) f(save.date, save.lastTag, save.number, save.s1);
}

void RootObject::AddSaveAuditTrail(int format) {
  Save save;
  save.user = MakeShared<SaveAuditTrailEntry>("ravo");
  save.date.extension = 0x100100;
  save.number = 1;
  const auto release = MakeShared<SaveAuditTrail>(format == 60 ? "NX 1980.1700 " : "NX 5.0.0.25 ");
  trails = {Trail{release, {save}}};
}

void RootObject::SetNextID(int32_t lastTag) {
  nextID = lastTag + 1;
  for (Trail& trail : trails) {
    for (Save& save : trail.saves) save.lastTag = lastTag;
  }
}

}  // namespace Dtk_Ugw::UGS::OM
