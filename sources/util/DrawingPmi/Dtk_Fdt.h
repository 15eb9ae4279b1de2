// An annotation in its place: what the host hands over and the writer reads.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Entity.h"

// Copies share the annotation.
class Dtk_Fdt : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_FDT;
  enum ScreenDisplayAttribute : unsigned { Default = 0, ParallelToScreen = 1, PinToScreen = 2 };

  // The constructor is private, so other code gets its objects here, already behind a handle.
  static Dtk_FdtPtr Create(const Dtk_transfo& placement, const Dtk_EntityPtr& object) {
    return new Dtk_Fdt(placement, object);
  }

  const Dtk_EntityPtr& GetObject() const { return m_object; }  // usually a Dtk_2dEntity
  const Dtk_transfo& GetTransfo() const { return m_placement; }
  // Putting another object in here changes this placement only; copies go on holding the former
  // one.
  Dtk_EntityPtr& GetObjectRef() { return m_object; }
  // Writes straight into the placement, whereas Transform combines a new transform with what is
  // there.
  Dtk_transfo& GetTransfoRef() { return m_placement; }
  // The id is widened to 64 bits and keeps its sign: -1 stays -1. Repeated ids are kept, in the
  // order of the calls.
  void AddListId(int32_t id) { m_ids.PushBack(id); }
  void AddListIds(const Dtk_tab<int32_t>& ids);
  const Dtk_tab<int64_t>& GetListIds() const { return m_ids; }
  void ClearListIds() { m_ids.Clear(); }
  ScreenDisplayAttribute GetScreenDisplayAttribute() const { return m_display; }
  void SetScreenDisplayAttribute(ScreenDisplayAttribute value) { m_display = value; }
  bool IsZoomable() const { return m_isZoomable; }
  void SetZoomable(bool zoomable) { m_isZoomable = zoomable; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  // The clone has a placement and an id list of its own, so moving it leaves the original where it
  // is, although both show the same annotation.
  Dtk_EntityPtr Clone() const override { return new Dtk_Fdt(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;

 private:
  Dtk_Fdt(const Dtk_transfo& placement, const Dtk_EntityPtr& object)
      : m_placement(placement), m_object(object) {}

  Dtk_transfo m_placement;
  // Taken as it is given, without a check, so it can be null.
  Dtk_EntityPtr m_object;
  Dtk_tab<int64_t> m_ids;
  ScreenDisplayAttribute m_display = Default;
  bool m_isZoomable = true;
};
