#include "sources/util/entities/Dtk_LayerInfosSet.h"

void Dtk_LayerFilterInfos::SelectLayers(const Dtk_tab<uint64_t>& positions) {
  for (const uint64_t position : positions) SelectLayer(position);
}

void Dtk_LayerFilterInfos::UnselectLayers(const Dtk_tab<uint64_t>& positions) {
  for (const uint64_t position : positions) UnselectLayer(position);
}

bool Dtk_LayerFilterInfos::IsLayerSelected(uint64_t position) const {
  return position < m_isSelected.Count() && m_isSelected[position];
}

Dtk_tab<uint64_t> Dtk_LayerFilterInfos::GetSelectedLayers() const {
  Dtk_tab<uint64_t> positions;
  for (uint64_t i = 0; i < m_isSelected.Count(); ++i)
    if (IsLayerSelected(i)) positions.PushBack(i);
  return positions;
}

Dtk_LayerInfosSet::Dtk_LayerInfosSet(size_t numLayers) {
  for (size_t i = 0; i < numLayers; ++i) m_layers.Add(static_cast<uint32_t>(i), {});
}

Dtk_SmartPtr<Dtk_LayerInfosSet> Dtk_LayerInfosSet::Clone() const {
  Dtk_SmartPtr<Dtk_LayerInfosSet> clone = Create(0);
  clone->m_layers = m_layers;
  clone->m_layers.ClearDefault();
  clone->m_filters = m_filters;
  return clone;
}

Dtk_LayerFilterInfosPtr Dtk_LayerInfosSet::AddLayerFilter(const Dtk_string& name,
                                                          const Dtk_string& description,
                                                          bool selectsAll, bool isDefault) {
  const Dtk_LayerFilterInfosPtr filter =
      new Dtk_LayerFilterInfos(GetNumLayers(), name, description, selectsAll);
  if (isDefault) m_defaultFilter = static_cast<int64_t>(GetNumLayerFilters());
  m_filters.PushBack(filter);
  return filter;
}

Dtk_LayerFilterInfosPtr Dtk_LayerInfosSet::GetLayerFilterByPos(size_t position) const {
  return position < GetNumLayerFilters() ? m_filters[position] : nullptr;
}

Dtk_Result<int64_t> Dtk_LayerInfosSet::GetDefaultLayerFilter() const {
  return {m_defaultFilter < 0 ? dtkErrorOutOfRange : dtkNoError, m_defaultFilter};
}
