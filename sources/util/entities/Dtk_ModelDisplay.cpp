/*
 * Moves a camera or a whole view, and derives a new view's section type from its clipping object.
 */
#include "sources/util/entities/Dtk_ModelDisplay.h"

int Dtk_Camera::Transform(const Dtk_transfo& transform) {
  m_placement = transform * m_placement;
  return dtkNoError;
}

Dtk_ModelDisplay::Dtk_ModelDisplay(const Dtk_CameraPtr& camera, const Dtk_EntityPtr& clipping,
                                   bool isActivated)
    : m_camera(camera), m_clipping(clipping), m_isActivated(isActivated) {
  if (m_clipping) m_section.type = SectionClipping;
}

int Dtk_ModelDisplay::Transform(const Dtk_transfo& transform) {
  // Acts on the shared objects themselves, so copies of this view see the move too.
  if (m_camera) m_camera->Transform(transform);
  if (m_clipping) m_clipping->Transform(transform);
  return dtkNoError;
}
