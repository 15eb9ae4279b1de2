// How a model is looked at: a saved view with its camera, section and visible layers.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Entity.h"

// A placement that can be moved. Clone copies the placement, so moving a cloned camera leaves the
// first one where it was, unlike cloning a whole view.
class Dtk_Camera : public Dtk_Entity {
 public:
  static Dtk_CameraPtr Create(const Dtk_transfo& placement) { return new Dtk_Camera(placement); }

  const Dtk_transfo& GetTransfo() const { return m_placement; }

  Dtk_EntityPtr Clone() const override { return new Dtk_Camera(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;

 private:
  explicit Dtk_Camera(const Dtk_transfo& placement) : m_placement(placement) {}

  Dtk_transfo m_placement;
};

// Copies share the camera and the clipping object.
class Dtk_ModelDisplay : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_MODEL_DISPLAY;
  enum RenderingMode : unsigned {
    rendering_mode_shaded_only = 0,
    rendering_mode_shaded_with_visible_edges = 1,
    rendering_mode_wireframe_with_all_edges = 2,
    rendering_mode_wireframe_with_only_visible_edges = 3,
    rendering_mode_static_wireframe = 4,
    rendering_mode_wireframe_face_analysis = 5,
    rendering_mode_wireframe_partially_shade = 6,
    rendering_mode_studio = 7,
    // Not zero, so a view without a mode has to be set to this value explicitly, as
    // m_renderingMode is.
    rendering_mode_none = 8,
  };
  // The numbers have a gap at 1, so they can't serve as consecutive indices.
  enum SectionType : unsigned {
    SectionClipping = 0,  // by the clipping object
    SectionParallelePlane = 2,
    SectionBox = 3,
    SectionBody = 4,
    SectionNone = 5,
  };
  struct Section {
    // Zero would mean SectionClipping, so a Section has to start from this default and not from
    // zeroed memory.
    SectionType type = SectionNone;
    uint32_t value = 0;    // kept for the caller
    double thickness = 0;  // between parallel planes
  };

  Dtk_ModelDisplay() = default;
  // Either pointer may be null. With a clipping object the section type starts as SectionClipping,
  // otherwise it stays SectionNone.
  Dtk_ModelDisplay(const Dtk_CameraPtr& camera, const Dtk_EntityPtr& clipping, bool isActivated);
  static Dtk_SmartPtr<Dtk_ModelDisplay> Create(const Dtk_CameraPtr& camera,
                                               const Dtk_EntityPtr& clipping, bool isActivated) {
    return new Dtk_ModelDisplay(camera, clipping, isActivated);
  }

  const Dtk_CameraPtr& GetCamera() const { return m_camera; }
  const Dtk_EntityPtr& GetClippingEntity() const { return m_clipping; }
  bool IsActivated() const { return m_isActivated; }
  RenderingMode GetRenderingMode() const { return m_renderingMode; }
  void SetRenderingMode(RenderingMode mode) { m_renderingMode = mode; }
  bool IsStandardView() const { return m_isStandardView; }
  // Works one way: no method of this class takes the mark off again.
  void SetStandardView() { m_isStandardView = true; }
  const Section& GetSection() const { return m_section; }
  // Replaces all three fields together, including the type that the constructor chose. To change
  // just one, start from a copy of GetSection().
  void SetSection(const Section& section) { m_section = section; }
  const Dtk_tab<int32_t>& GetVisibleLayers() const { return m_visibleLayers; }  // 1: visible
  void SetVisibleLayers(Dtk_tab<int32_t> layers) { m_visibleLayers = std::move(layers); }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  // Copies the pointers and not what they point to, while flags, section and layers become the
  // clone's own. Transforming the clone therefore also moves the camera and clipping object of the
  // view it came from.
  Dtk_EntityPtr Clone() const override { return new Dtk_ModelDisplay(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  // Skips a missing camera or clipping object and answers dtkNoError in every case; results of the
  // two inner calls are dropped.
  int Transform(const Dtk_transfo& transform) override;

 private:
  Dtk_CameraPtr m_camera;
  Dtk_EntityPtr m_clipping;
  bool m_isActivated = false, m_isStandardView = false;
  RenderingMode m_renderingMode = rendering_mode_none;
  Section m_section;
  Dtk_tab<int32_t> m_visibleLayers;
};

using Dtk_ModelDisplayPtr = Dtk_SmartPtr<Dtk_ModelDisplay>;
