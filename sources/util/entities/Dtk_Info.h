// An attribute set: values under names, with accessors for the names that the system knows.
#pragma once

#include <cstdint>
#include <map>
#include <utility>

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/BaseTypes/values/Dtk_Val.h"
#include "sources/util/Handles.h"

// Keys are ordered as texts. Those that begin with "#" carry encoded data. A copy shares the
// material, nothing else. A getter never fails: without its key it answers the default, for a value
// of another kind 0 or an empty one.
class Dtk_Info : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_INFO;

  static Dtk_InfoPtr Create() { return new Dtk_Info(); }
  static Dtk_InfoPtr CreateCopy(const Dtk_Info& other) { return new Dtk_Info(other); }
  Dtk_Info();
  Dtk_Info(const Dtk_Info& other);
  Dtk_Info& operator=(const Dtk_Info& other);
  ~Dtk_Info() override;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }
  size_t GetSize() const override;
  Dtk_InfoPtr Clone() const { return CreateCopy(*this); }
  int Serialize(Dtk_SerialFile& file);  // reading adds to what is there; 0 or the channel's status

  // A number that callers give the set; -1 at first. It has nothing to do with entity ids.
  int32_t GetId() const { return m_id; }
  void SetId(int32_t id) { m_id = id; }

  // --- Any key ---
  void AddAttribute(const Dtk_string& key, Dtk_Val value);  // replaces the value of a known key
  Dtk_Result<Dtk_Val> FindAttribute(const Dtk_string& key) const;  // dtkErrorAttributeNotFound
  const Dtk_Val* GetAttributePtr(const Dtk_string& key) const;     // null when absent
  void RemoveAttribute(const Dtk_string& key);
  void RemoveAttributesWithPrefix(const Dtk_string& prefix);
  Dtk_tab<Dtk_string> GetAttributeKeys() const;  // without those that begin with "#"
  Dtk_tab<Dtk_string> GetAllAttributeKeys() const;
  Dtk_tab<Dtk_string> GetAttributeKeysWithPrefix(const Dtk_string& prefix) const;
  Dtk_tab<std::pair<Dtk_string, Dtk_Val>> GetAttributes() const;  // without "#" keys

  // --- Plain values: SetBlankedStatus, GetBlankedStatus and so on ---
#define DTK_INFO_KEY(name, key, kind, absent, rule) \
  void Set##name(kind value);                       \
  kind Get##name() const;
#include "sources/util/entities/InfoKeys.def"
#undef DTK_INFO_KEY

  // --- Names; a null string takes the key away ---
  void SetName(const Dtk_string& name);
  Dtk_string GetName() const;
  void SetPN(const Dtk_string& partNumber);
  Dtk_string GetPN() const;
  void SetConfigurationName(const Dtk_string& name);
  Dtk_string GetConfigurationName() const;

  // --- Colours live in the session's table; the set holds the id ---
  void SetColor(const Dtk_RGB& color);
  Dtk_RGB GetColor() const;  // undefined when there is none

  // --- Layers: one, or a list whose first one counts ---
  void SetLayer(int32_t layer);  // -1 takes all away
  int32_t GetLayer() const;      // -1 when there is none
  void AddLayer(int32_t layer);
  Dtk_tab<int32_t> GetLayerList() const;

  void SetActivated(int32_t activated);
  int32_t GetActivated() const;
  void SetActiveChildren(const Dtk_tab<int32_t>& children);
  Dtk_tab<int32_t> GetActiveChildren() const;
  void SetBuilding(const Dtk_tab<int32_t>& building);
  Dtk_tab<int32_t> GetBuilding() const;
  void SetUuid(const Dtk_uuid& id);
  Dtk_uuid GetUuid() const;

  // --- Line types, render styles and materials live in tables of the session; 0 means none ---
  // An index that the table lacks takes the key away and answers dtkErrorOutOfRange, a null handle
  // changes nothing and answers dtkErrorNullPointer.
  int SetCurveLineTypeDefinitionIndex(int32_t index);
  int32_t GetCurveLineTypeDefinitionIndex() const;
  int SetCurveLineTypeDefinition(const Dtk_LineTypeDefinitionPtr& definition);
  Dtk_LineTypeDefinitionPtr GetCurveLineTypeDefinition() const;
  void SetCurveLineType(uint32_t fontLineType);
  uint32_t GetCurveLineType() const;  // 1, solid, when there is none
  int SetRender(int32_t index);
  int32_t GetRender() const;
  int SetRenderInfos(const Dtk_RenderInfosPtr& infos);
  Dtk_RenderInfosPtr GetRenderInfos() const;
  int SetPhysicalMaterial(int32_t index);
  int32_t GetPhysicalMaterial() const;
  int SetPhysicalMaterialInfos(const Dtk_PhysicalMaterialInfosPtr& infos);
  Dtk_PhysicalMaterialInfosPtr GetPhysicalMaterialInfos() const;
  int SetMaterial(const Dtk_MaterialPtr& material);
  Dtk_MaterialPtr GetMaterial() const;

  // --- Encoded lists ---
  void SetMetaData(const Dtk_tab<Dtk_MetaDataPtr>& items);  // no items: the old text stays
  Dtk_tab<Dtk_MetaDataPtr> GetMetaData() const;
  Dtk_tab<Dtk_PropertiesPtr> GetProperties() const;
  // Each name once, whatever its case. Mode 1 drops what stands before its first "_".
  Dtk_tab<Dtk_string> GetReferenceSet(int mode) const;

 private:
  int32_t m_id = -1;
  std::map<Dtk_string, Dtk_Val> m_attributes;
  Dtk_MaterialPtr m_material;
};
