/*
 * Keeps attributes in a table from text key to value and gives typed access to the known keys.
 * Many setters go through Store, which can drop a value equal to its default, and their getters
 * through Read, which returns that default when the key is absent. Line types, render data and
 * physical materials live in tables of the session; the set holds an index counted from 1, which
 * StoreObject and ReadObject translate from and to objects. Serialize moves the id and the
 * attributes in either direction, with colours as components. The material handle is a member
 * outside the table.
 */
#include "sources/util/entities/Dtk_Info.h"

#include <algorithm>
#include <optional>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/SharedObjects.h"
#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"
#include "sources/util/entities/Dtk_Material.h"

namespace {

// The list of simple keys is included twice: here it defines a key constant for each entry,
// further down the setter and getter that use it.
#define DTK_INFO_KEY(name, key, kind, absent, rule) const Dtk_string k##name = key;
#include "sources/util/entities/InfoKeys.def"
#undef DTK_INFO_KEY
const Dtk_string kName = "Dtk_Name";
const Dtk_string kPartNumber = "Dtk_PN";
const Dtk_string kConfigurationName = "Dtk_ConfigurationName";
const Dtk_string kLayer = "Dtk_Layer";
const Dtk_string kLayerList = "Dtk_LayerList";
const Dtk_string kActivation[] = {"Activation", "Dtk_Activated", "IsActivated"};
// Reading accepts all three spellings, writing uses this one.
const Dtk_string& kActivated = kActivation[1];
const Dtk_string kActiveChildren = "Dtk_ActiveChildren";
const Dtk_string kBuilding = "Dtk_Building";
const Dtk_string kUuid = "Dtk_Uuid";
const Dtk_string kLineType = "Dtk_CurveLineTypeDefinition";
const Dtk_string kRender = "Dtk_Render";
const Dtk_string kPhysicalMaterial = "Dtk_PhysicalMaterial";

constexpr size_t kSmallestAttribute = 6;  // bytes in a file: an empty key and the kind of its value

// --- Reading and storing a value under a known key ---

template <class T>
using Getter = std::optional<T> (Dtk_Val::*)() const;

// The argument serves only to pick the overload by type, so that the macro for simple keys can
// find the getter for its kind.
constexpr Getter<int32_t> GetterOf(int32_t) { return &Dtk_Val::GetInt; }
constexpr Getter<double> GetterOf(double) { return &Dtk_Val::GetDouble; }

// A value of another kind reads as the neutral one.
template <class T>
T Read(const Dtk_Info& info, const Dtk_string& key, Getter<T> get, T absent, T neutral = T()) {
  // A missing key and a value of the wrong kind give different answers: GetLayer returns -1
  // without the attribute, but 0 when the attribute holds a text.
  const Dtk_Val* value = info.GetAttributePtr(key);
  return value ? (value->*get)().value_or(neutral) : absent;
}

Dtk_string ReadText(const Dtk_Info& info, const Dtk_string& key) {
  return Read<Dtk_string>(info, key, &Dtk_Val::GetString, u"", u"");
}

// Whether a value equal to the default removes the key or is stored explicitly. Both read back the
// same, but only a stored one shows among the attribute keys.
enum Rule { kRemoves, kStores };

template <class T>
void Store(Dtk_Info& info, const Dtk_string& key, const T& value, const T& absent, Rule rule) {
  if (rule == kRemoves && value == absent)
    info.RemoveAttribute(key);
  else
    info.AddAttribute(key, value);
}

void StoreText(Dtk_Info& info, const Dtk_string& key, const Dtk_string& text) {
  Store(info, key, text, Dtk_string(), kRemoves);
}

// --- Objects in a table of the session: the set holds the index ---

template <class T>
struct SessionTable {
  // A reference, so the key constants must be defined before the tables that use them and live as
  // long.
  const Dtk_string& key;
  size_t (Dtk_API::*add)(const Dtk_SmartPtr<T>&);
  Dtk_SmartPtr<T> (Dtk_API::*get)(size_t) const;
  size_t (Dtk_API::*count)() const;

  // Without a started session the table counts as empty, so no index is known and lookups give
  // null.
  size_t Count() const { return Dtk_API::IsStarted() ? (Dtk_API::GetAPI()->*count)() : 0; }
  Dtk_SmartPtr<T> Get(size_t index) const {
    return Dtk_API::IsStarted() ? (Dtk_API::GetAPI()->*get)(index) : nullptr;
  }

  // The index of the first object that is accepted; 0 when there is none.
  template <class Accept>
  size_t Find(Accept accept) const {
    // Indices start at 1, which leaves 0 free to mean that nothing was found.
    for (size_t i = 1, last = Count(); i <= last; ++i)
      if (const Dtk_SmartPtr<T> object = Get(i); object && accept(*object)) return i;
    return 0;
  }

  size_t Add(const Dtk_SmartPtr<T>& object) const {
    return Dtk_API::IsStarted() ? (Dtk_API::GetAPI()->*add)(object) : 0;
  }
};

const SessionTable<Dtk_LineTypeDefinition> kLineTypes{kLineType, &Dtk_API::AddLineTypeDefinition,
                                                      &Dtk_API::GetLineTypeDefinition,
                                                      &Dtk_API::GetNumLineTypeDefinitions};
const SessionTable<Dtk_RenderInfos> kRenders{kRender, &Dtk_API::AddRenderInfos,
                                             &Dtk_API::GetRenderInfos, &Dtk_API::GetNumRenderInfos};
const SessionTable<Dtk_PhysicalMaterialInfos> kPhysicalMaterials{
    kPhysicalMaterial, &Dtk_API::AddPhysicalMaterialInfos, &Dtk_API::GetPhysicalMaterialInfos,
    &Dtk_API::GetNumPhysicalMaterialInfos};

template <class T>
int StoreIndex(Dtk_Info& info, const SessionTable<T>& table, int32_t index) {
  // The lower bound is tested first, so a negative index never reaches the cast to an unsigned
  // type.
  const bool isKnown = index >= 1 && static_cast<size_t>(index) <= table.Count();
  // An unknown index also removes the one stored before. In a table of 3 objects, index 4 clears
  // the key and returns dtkErrorOutOfRange.
  Store(info, table.key, isKnown ? index : 0, 0, kRemoves);
  return isKnown ? dtkNoError : dtkErrorOutOfRange;
}

template <class T>
int32_t ReadIndex(const Dtk_Info& info, const SessionTable<T>& table) {
  return Read(info, table.key, &Dtk_Val::GetInt, 0);
}

template <class T>
int StoreObject(Dtk_Info& info, const SessionTable<T>& table, const Dtk_SmartPtr<T>& object) {
  if (!object) return dtkErrorNullPointer;
  // Compares addresses and not contents: the same object is entered once, while an equal but
  // separate object gets an index of its own.
  const size_t known = table.Find([&](const T& held) { return object == &held; });
  // Without a session Add gives 0, which StoreIndex then rejects. A null object returns earlier
  // and leaves the stored index alone.
  return StoreIndex(info, table, static_cast<int32_t>(known ? known : table.Add(object)));
}

template <class T>
Dtk_SmartPtr<T> ReadObject(const Dtk_Info& info, const SessionTable<T>& table) {
  const int32_t index = ReadIndex(info, table);
  return index > 0 ? table.Get(static_cast<size_t>(index)) : nullptr;
}

// --- Files ---

// The ids of colours hold for one session only, so files hold the colour itself.
void TransferColorId(Dtk_SerialFile& file, Dtk_Val& id) {
  // A red of -1 marks an id without a known colour. It is written like a colour and comes back as
  // the id -1.
  Dtk_RGB color{.red = -1, .green = 0, .blue = 0, .alpha = 0};
  if (file.IsWriting())
    if (const auto known = dtk_GetColorById(id.GetInt().value_or(-1))) color = *known;
  for (int32_t* component : {&color.red, &color.green, &color.blue, &color.alpha})
    file.Transfer(*component);
  // When writing, the id must stay as it is. After a failed read the components can't be relied
  // on, so no colour is looked up for them.
  if (file.IsWriting() || file.HasFailed()) return;
  // The colour gets its index in the table of the present session, which may differ from the id at
  // the time of writing.
  id = color.red == -1 ? -1 : dtk_GetColorIndexInTable(color);
}

void TransferAttribute(Dtk_SerialFile& file, Dtk_string& key, Dtk_Val& value) {
  // The key must come first: when reading, it decides how the value after it is laid out.
  file.Transfer(key, true);
  if (key == kColorId)
    TransferColorId(file, value);
  else
    value.Serialize(file);
}

// Keys that start with # are left out of GetAttributeKeys and GetAttributes, but
// GetAllAttributeKeys and the prefix search still report them.
bool CarriesData(const Dtk_string& key) { return key.Units().starts_with(u'#'); }

}  // namespace

Dtk_Info::Dtk_Info() = default;
// Copies the attributes, but the material handle goes on pointing to the same material.
Dtk_Info::Dtk_Info(const Dtk_Info&) = default;
Dtk_Info& Dtk_Info::operator=(const Dtk_Info&) = default;
Dtk_Info::~Dtk_Info() = default;

size_t Dtk_Info::GetSize() const {
  // The begin() inside sizeof isn't evaluated, so an empty table is no problem. Memory that keys
  // and values hold elsewhere isn't counted.
  return sizeof(Dtk_Info) + m_attributes.size() * sizeof(*m_attributes.begin());
}

int Dtk_Info::Serialize(Dtk_SerialFile& file) {
  file.Transfer(m_id);
  size_t count = m_attributes.size();
  file.TransferCount(count, kSmallestAttribute);
  if (file.IsWriting()) {
    for (auto& [name, value] : m_attributes) {
      // Keys in the table are const, while the transfer takes a reference it could write to, hence
      // the copy.
      Dtk_string key = name;
      TransferAttribute(file, key, value);
    }
    return file.Status();
  }
  for (size_t i = 0; i < count; ++i) {
    Dtk_string key;
    Dtk_Val value;
    TransferAttribute(file, key, value);
    // Leaves before a half-read attribute is stored; those read earlier stay in the set.
    if (file.HasFailed()) break;
    // Attributes already in the set remain unless the file has the same key, in which case its
    // value replaces theirs.
    AddAttribute(key, std::move(value));
  }
  return file.Status();
}

void Dtk_Info::AddAttribute(const Dtk_string& key, Dtk_Val value) {
  m_attributes.insert_or_assign(key, std::move(value));
}

Dtk_Result<Dtk_Val> Dtk_Info::FindAttribute(const Dtk_string& key) const {
  const Dtk_Val* value = GetAttributePtr(key);
  if (!value) return {dtkErrorAttributeNotFound};
  return {dtkNoError, *value};
}

// The pointer leads into the table and must not be used once the attribute has been removed.
// FindAttribute returns a copy instead.
const Dtk_Val* Dtk_Info::GetAttributePtr(const Dtk_string& key) const {
  const auto found = m_attributes.find(key);
  return found == m_attributes.end() ? nullptr : &found->second;
}

void Dtk_Info::RemoveAttribute(const Dtk_string& key) { m_attributes.erase(key); }

void Dtk_Info::RemoveAttributesWithPrefix(const Dtk_string& prefix) {
  std::erase_if(m_attributes, [&](const auto& attribute) {
    return attribute.first.Units().starts_with(prefix.Units());
  });
}

Dtk_tab<Dtk_string> Dtk_Info::GetAttributeKeys() const {
  Dtk_tab<Dtk_string> keys;
  for (const auto& [key, value] : m_attributes)
    if (!CarriesData(key)) keys.PushBack(key);
  return keys;
}

Dtk_tab<Dtk_string> Dtk_Info::GetAllAttributeKeys() const {
  // Every key starts with the empty prefix.
  return GetAttributeKeysWithPrefix(u"");
}

Dtk_tab<Dtk_string> Dtk_Info::GetAttributeKeysWithPrefix(const Dtk_string& prefix) const {
  Dtk_tab<Dtk_string> keys;
  for (const auto& [key, value] : m_attributes)
    if (key.Units().starts_with(prefix.Units())) keys.PushBack(key);
  return keys;
}

Dtk_tab<std::pair<Dtk_string, Dtk_Val>> Dtk_Info::GetAttributes() const {
  Dtk_tab<std::pair<Dtk_string, Dtk_Val>> attributes;
  for (const auto& attribute : m_attributes)
    if (!CarriesData(attribute.first)) attributes.PushBack(attribute);
  return attributes;
}

// For an entry called X this defines SetX and GetX. The default appears in both, so a value that
// Store leaves out is the one Read returns.
#define DTK_INFO_KEY(name, key, kind, absent, rule)                                          \
  void Dtk_Info::Set##name(kind value) { Store(*this, k##name, value, kind{absent}, rule); } \
  kind Dtk_Info::Get##name() const { return Read(*this, k##name, GetterOf(kind()), kind{absent}); }
#include "sources/util/entities/InfoKeys.def"
#undef DTK_INFO_KEY

void Dtk_Info::SetName(const Dtk_string& name) { StoreText(*this, kName, name); }
Dtk_string Dtk_Info::GetName() const { return ReadText(*this, kName); }
void Dtk_Info::SetPN(const Dtk_string& partNumber) { StoreText(*this, kPartNumber, partNumber); }
Dtk_string Dtk_Info::GetPN() const { return ReadText(*this, kPartNumber); }
void Dtk_Info::SetConfigurationName(const Dtk_string& name) {
  StoreText(*this, kConfigurationName, name);
}
Dtk_string Dtk_Info::GetConfigurationName() const { return ReadText(*this, kConfigurationName); }

// Only the index in the session's colour table is stored, so GetColor has to look the colour up
// again.
void Dtk_Info::SetColor(const Dtk_RGB& color) { SetColorId(dtk_GetColorIndexInTable(color)); }
Dtk_RGB Dtk_Info::GetColor() const { return dtk_GetColorById(GetColorId()).value; }

void Dtk_Info::SetLayer(int32_t layer) {
  // The single layer and the list are kept in step: layer 5 stores 5 and the list {5}, while -1
  // removes both keys.
  Store(*this, kLayer, layer, -1, kRemoves);
  Store(*this, kLayerList, layer == -1 ? Dtk_tab<int32_t>() : Dtk_tab<int32_t>{layer}, {},
        kRemoves);
}
int32_t Dtk_Info::GetLayer() const { return Read(*this, kLayer, &Dtk_Val::GetInt, -1); }

void Dtk_Info::AddLayer(int32_t layer) {
  if (layer == -1) return;
  // The first layer added remains the one GetLayer returns. Adding 3 and then 7 to an empty set
  // gives layer 3 and the list {3, 7}; adding 7 again changes nothing.
  if (!GetAttributePtr(kLayer)) AddAttribute(kLayer, layer);
  Dtk_tab<int32_t> layers = GetLayerList();
  if (std::find(layers.begin(), layers.end(), layer) != layers.end()) return;
  layers.PushBack(layer);
  AddAttribute(kLayerList, std::move(layers));
}
Dtk_tab<int32_t> Dtk_Info::GetLayerList() const {
  return Read(*this, kLayerList, &Dtk_Val::GetIntArray, {});
}

// Activated is the default, so storing 1 removes the key.
void Dtk_Info::SetActivated(int32_t activated) { Store(*this, kActivated, activated, 1, kRemoves); }
int32_t Dtk_Info::GetActivated() const {
  // The keys are tried in the order of kActivation, and the first one present decides, even if its
  // value is of another kind and reads as 0.
  for (const Dtk_string& key : kActivation)
    if (GetAttributePtr(key)) return Read(*this, key, &Dtk_Val::GetInt, 1);
  return 1;
}

void Dtk_Info::SetActiveChildren(const Dtk_tab<int32_t>& children) {
  Dtk_string text;
  // A comma follows each number, so 4 and 9 become "4,9,". No children give an empty text, which
  // removes the key.
  for (const int32_t child : children) text += Dtk_string::FromInteger(child) + ",";
  StoreText(*this, kActiveChildren, text);
}
Dtk_tab<int32_t> Dtk_Info::GetActiveChildren() const {
  Dtk_tab<int32_t> children;
  for (const Dtk_string& number : ReadText(*this, kActiveChildren).Split(","))
    children.PushBack(number.ToDtkInt32().value);
  return children;
}

void Dtk_Info::SetBuilding(const Dtk_tab<int32_t>& building) { AddAttribute(kBuilding, building); }
Dtk_tab<int32_t> Dtk_Info::GetBuilding() const {
  return Read(*this, kBuilding, &Dtk_Val::GetIntArray, {});
}
void Dtk_Info::SetUuid(const Dtk_uuid& id) { AddAttribute(kUuid, id); }
Dtk_uuid Dtk_Info::GetUuid() const { return Read(*this, kUuid, &Dtk_Val::GetUuid, {}); }

int Dtk_Info::SetCurveLineTypeDefinitionIndex(int32_t index) {
  return StoreIndex(*this, kLineTypes, index);
}
int32_t Dtk_Info::GetCurveLineTypeDefinitionIndex() const { return ReadIndex(*this, kLineTypes); }
int Dtk_Info::SetCurveLineTypeDefinition(const Dtk_LineTypeDefinitionPtr& definition) {
  return StoreObject(*this, kLineTypes, definition);
}
Dtk_LineTypeDefinitionPtr Dtk_Info::GetCurveLineTypeDefinition() const {
  return ReadObject(*this, kLineTypes);
}

void Dtk_Info::SetCurveLineType(uint32_t fontLineType) {
  // A missing key already reads as a solid line, so that type needs no definition in the session.
  if (fontLineType == DTK_SOLIDLINE) return RemoveAttribute(kLineType);
  const auto type = static_cast<Dtk_FontLineType>(fontLineType);
  const size_t known = kLineTypes.Find([&](const Dtk_LineTypeDefinition& held) {
    // The pattern length must be 0 as well, otherwise a definition with its own pattern that
    // merely comes closest to this type would be taken for the plain one.
    return held.GetClosestFontLineType() == type && held.GetPatternLength() == 0;
  });
  // The new definition is added only when no match was found, so repeated calls with one type
  // share a single entry.
  const size_t index = known ? known : kLineTypes.Add(Dtk_LineTypeDefinition::Create(type));
  SetCurveLineTypeDefinitionIndex(static_cast<int32_t>(index));
}
uint32_t Dtk_Info::GetCurveLineType() const {
  const Dtk_LineTypeDefinitionPtr definition = GetCurveLineTypeDefinition();
  return definition ? definition->GetClosestFontLineType() : DTK_SOLIDLINE;
}

int Dtk_Info::SetRender(int32_t index) { return StoreIndex(*this, kRenders, index); }
int32_t Dtk_Info::GetRender() const { return ReadIndex(*this, kRenders); }
int Dtk_Info::SetRenderInfos(const Dtk_RenderInfosPtr& infos) {
  return StoreObject(*this, kRenders, infos);
}
Dtk_RenderInfosPtr Dtk_Info::GetRenderInfos() const { return ReadObject(*this, kRenders); }

int Dtk_Info::SetPhysicalMaterial(int32_t index) {
  return StoreIndex(*this, kPhysicalMaterials, index);
}
int32_t Dtk_Info::GetPhysicalMaterial() const { return ReadIndex(*this, kPhysicalMaterials); }
int Dtk_Info::SetPhysicalMaterialInfos(const Dtk_PhysicalMaterialInfosPtr& infos) {
  return StoreObject(*this, kPhysicalMaterials, infos);
}
Dtk_PhysicalMaterialInfosPtr Dtk_Info::GetPhysicalMaterialInfos() const {
  return ReadObject(*this, kPhysicalMaterials);
}

int Dtk_Info::SetMaterial(const Dtk_MaterialPtr& material) {
  if (!material) return dtkErrorNullPointer;
  // Only the handle is kept here, and Serialize doesn't write it; the two indices go into the
  // attributes.
  m_material = material;
  // The results are ignored: an index unknown to the session removes its key, and the call still
  // returns dtkNoError. A later SetRender doesn't change what GetMaterial returns.
  SetRender(material->renderIndex);
  SetPhysicalMaterial(material->physicalMaterialIndex);
  return dtkNoError;
}
Dtk_MaterialPtr Dtk_Info::GetMaterial() const { return m_material; }
