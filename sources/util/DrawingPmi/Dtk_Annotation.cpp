/*
 * Keeps the anchor, axes and leaders of an annotation in step when it is turned, flipped or
 * transformed.
 */
#include "sources/util/DrawingPmi/Dtk_Annotation.h"

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Info.h"

Dtk_Annotation::Dtk_Annotation(Fields fields)
    : m_location(fields.location),
      m_anchor(fields.anchor),
      m_leaders(std::move(fields.leaders)),
      m_auxiliary(fields.auxiliaryDouble),
      m_auxiliaryValue(fields.auxiliaryValue) {
  // Without a given set, the base keeps its own.
  if (fields.info) SetInfo(fields.info->Clone());
  Dtk_Annotation::SetRotationAngle(fields.angle);
}

void Dtk_Annotation::AddLeader(const Dtk_LeaderPtr& leader) {
  if (leader) m_leaders.PushBack(leader);
}

int Dtk_Annotation::SetRotationAngle(double angle) {
  // Both axes are made anew from X and Y, so the angle replaces the former one and is not added to
  // it.
  const Dtk_dir z(0, 0, 1);
  m_x = Dtk_dir(1, 0, 0).Rotate(z, angle);
  m_y = Dtk_dir(0, 1, 0).Rotate(z, angle);
  return dtkNoError;
}

void Dtk_Annotation::Flip() {
  // Relies on the order of the anchor numbers: DTK_ANCHOR_BOTTOM_RIGHT becomes 0 and 0 becomes
  // DTK_ANCHOR_BOTTOM_RIGHT. Anchors with higher numbers stay as they are.
  if (m_anchor <= DTK_ANCHOR_BOTTOM_RIGHT)
    m_anchor = static_cast<Dtk_anchor_type>(DTK_ANCHOR_BOTTOM_RIGHT - m_anchor);
  m_x.Reverse();
  m_y.Reverse();
}

void Dtk_Annotation::TransformAnnotation(const Dtk_transfo& transform) {
  if (transform.IsIdentity()) return;
  // Normalized, because the axes give directions only and must not take on the scale.
  m_x = transform.TransformDir(m_x).GetNormalized();
  m_y = transform.TransformDir(m_y).GetNormalized();
  for (const Dtk_LeaderPtr& leader : m_leaders) leader->Transform(transform);
  TransformContents(transform);
}
