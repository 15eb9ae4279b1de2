// The layers of a document: their names and ids, and named selections of them.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/entities/NamedEntries.h"

// A named selection among a fixed number of layers. Other positions are ignored.
class Dtk_LayerFilterInfos : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LAYER_FILTER_INFOS;

  Dtk_LayerFilterInfos(size_t numLayers, const Dtk_string& name, const Dtk_string& description,
                       bool selectsAll)
      : m_isSelected(numLayers, selectsAll), m_name(name), m_description(description) {}

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  const Dtk_string& GetName() const { return m_name; }
  const Dtk_string& GetDescription() const { return m_description; }

  void SelectLayer(uint64_t position) { Mark(position, 1); }
  void UnselectLayer(uint64_t position) { Mark(position, 0); }
  void SelectLayers(const Dtk_tab<uint64_t>& positions);
  void UnselectLayers(const Dtk_tab<uint64_t>& positions);
  bool IsLayerSelected(uint64_t position) const;
  Dtk_tab<uint64_t> GetSelectedLayers() const;  // rising

 private:
  void Mark(uint64_t position, char isSelected) {
    if (position < m_isSelected.Count()) m_isSelected[position] = isSelected;
  }

  Dtk_tab<char> m_isSelected;
  Dtk_string m_name, m_description;
};

using Dtk_LayerFilterInfosPtr = Dtk_SmartPtr<Dtk_LayerFilterInfos>;

// The number of layers is fixed from the start, and a layer's id is its position until another one
// is set. For the answers see NamedEntries.
class Dtk_LayerInfosSet : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LAYER_INFOS_SET;

  explicit Dtk_LayerInfosSet(size_t numLayers);
  static Dtk_SmartPtr<Dtk_LayerInfosSet> Create(size_t numLayers) {
    return new Dtk_LayerInfosSet(numLayers);
  }
  Dtk_SmartPtr<Dtk_LayerInfosSet> Clone() const;  // shares the filters and has no defaults

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  size_t GetNumLayers() const { return m_layers.Count(); }
  Dtk_Result<uint32_t> GetLayerID(size_t position) const { return m_layers.GetId(position); }
  Dtk_Result<Dtk_string> GetLayerName(size_t position) const { return m_layers.GetName(position); }
  Dtk_Result<Dtk_string> GetLayerNameById(uint32_t id) const { return m_layers.GetNameById(id); }
  int SetLayerID(size_t position, uint32_t id) { return m_layers.SetId(position, id); }
  int SetLayerName(size_t position, const Dtk_string& name) {
    return m_layers.SetName(position, name);
  }
  int SetDefaultLayer(size_t position) { return m_layers.SetDefault(position); }
  Dtk_Result<int64_t> GetDefaultLayer() const { return m_layers.GetDefault(); }

  Dtk_LayerFilterInfosPtr AddLayerFilter(const Dtk_string& name, const Dtk_string& description,
                                         bool selectsAll, bool isDefault);
  size_t GetNumLayerFilters() const { return m_filters.Count(); }
  Dtk_LayerFilterInfosPtr GetLayerFilterByPos(size_t position) const;  // null behind the last one
  Dtk_Result<int64_t> GetDefaultLayerFilter() const;

 private:
  NamedEntries m_layers;
  Dtk_tab<Dtk_LayerFilterInfosPtr> m_filters;
  int64_t m_defaultFilter = -1;
};

using Dtk_LayerInfosSetPtr = Dtk_SmartPtr<Dtk_LayerInfosSet>;
