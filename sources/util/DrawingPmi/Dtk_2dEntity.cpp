/*
 * Holds the texts and geometry that accompany an annotation, and copies and moves them with it.
 */
#include "sources/util/DrawingPmi/Dtk_2dEntity.h"

#include <ostream>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/DrawingPmi/AnnotationTools.h"

// The base starts fresh instead of being copied, and only the attribute set is taken over from the
// other. CloneEntities keeps a later transform of the copy from moving the original's geometry.
Dtk_2dEntity::Dtk_2dEntity(const Dtk_2dEntity& other)
    : Dtk_Entity(), m_texts(other.m_texts), m_geometries(CloneEntities(other.m_geometries)) {
  SetInfo(other.GetInfo());
}

std::ostream& Dtk_2dEntity::DumpToStream(std::ostream& stream) const {
  return stream << "Dtk_2dEntity Base class";
}

void Dtk_2dEntity::AddAdditionnalGeometries(const Dtk_tab<Dtk_EntityPtr>& geometries) {
  for (const Dtk_EntityPtr& geometry : geometries)
    if (geometry) m_geometries.PushBack(geometry);
}

void Dtk_2dEntity::TransformContents(const Dtk_transfo& transform) {
  m_texts.Transform(transform);
  TransformEntities(m_geometries, transform);
}
