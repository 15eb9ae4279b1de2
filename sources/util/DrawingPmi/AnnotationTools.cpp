/*
 * Copies and moves the entities that annotations hold, and measures how a transform scales
 * lengths. Null entities are passed over, and so are those whose Clone gives null, so a list of
 * clones can be shorter than its source.
 */
#include "sources/util/DrawingPmi/AnnotationTools.h"

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Entity.h"

Dtk_tab<Dtk_EntityPtr> CloneEntities(const Dtk_tab<Dtk_EntityPtr>& entities) {
  Dtk_tab<Dtk_EntityPtr> clones;
  for (const Dtk_EntityPtr& entity : entities)
    if (const Dtk_EntityPtr clone = entity ? entity->Clone() : nullptr) clones.PushBack(clone);
  return clones;
}

void TransformEntities(const Dtk_tab<Dtk_EntityPtr>& entities, const Dtk_transfo& transform) {
  if (transform.IsIdentity()) return;
  for (const Dtk_EntityPtr& entity : entities)
    if (entity) entity->Transform(transform);
}

double LengthScale(const Dtk_transfo& transform) {
  return transform.TransformDir({1, 0, 0}).Norm();
}
