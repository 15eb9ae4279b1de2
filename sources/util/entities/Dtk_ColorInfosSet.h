// The named colours of a document.
#pragma once

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "sources/util/entities/NamedEntries.h"

// Colours keep the position at which they were added. For the answers see NamedEntries.
class Dtk_ColorInfosSet : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_COLOR_INFOS_SET;

  // Reserves room for colours but adds none, so the count starts at 0 and more than the capacity
  // can be added.
  explicit Dtk_ColorInfosSet(size_t capacity) { m_colors.Reserve(capacity); }
  static Dtk_SmartPtr<Dtk_ColorInfosSet> Create(size_t capacity) {
    return new Dtk_ColorInfosSet(capacity);
  }
  Dtk_SmartPtr<Dtk_ColorInfosSet> Clone() const { return new Dtk_ColorInfosSet(*this); }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  // The id with its name and the colour go into separate lists, so both additions must stay
  // together. The first call returns 0, the second 1. An id that is already present isn't looked
  // for here.
  size_t AddColor(uint32_t id, const Dtk_string& name, const Dtk_RGB& color) {  // its position
    m_entries.Add(id, name);
    m_colors.PushBack(color);
    return GetNumColors() - 1;
  }
  size_t GetNumColors() const { return m_colors.Count(); }
  // Valid positions run from 0 to the count less one; in an empty set every position gives
  // dtkErrorOutOfRange.
  Dtk_Result<Dtk_RGB> GetColor(size_t position) const {
    if (position >= GetNumColors()) return {dtkErrorOutOfRange};
    return {dtkNoError, m_colors[position]};
  }

  Dtk_Result<uint32_t> GetColorId(size_t position) const { return m_entries.GetId(position); }
  Dtk_Result<Dtk_string> GetColorName(size_t position) const { return m_entries.GetName(position); }
  Dtk_Result<Dtk_string> GetColorNameById(uint32_t id) const { return m_entries.GetNameById(id); }
  int SetColorId(size_t position, uint32_t id) { return m_entries.SetId(position, id); }
  int SetColorName(size_t position, const Dtk_string& name) {
    return m_entries.SetName(position, name);
  }
  int SetDefaultColor(size_t position) { return m_entries.SetDefault(position); }
  Dtk_Result<int64_t> GetDefaultColor() const { return m_entries.GetDefault(); }

 private:
  // Entry and colour at the same position belong together. Code that removes or reorders one list
  // must do the same to the other.
  NamedEntries m_entries;
  Dtk_tab<Dtk_RGB> m_colors;
};

using Dtk_ColorInfosSetPtr = Dtk_SmartPtr<Dtk_ColorInfosSet>;
