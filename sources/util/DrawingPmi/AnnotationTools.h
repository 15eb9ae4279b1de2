// What the classes of annotations do alike with the entities that they hold.
#pragma once

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/Handles.h"

class Dtk_transfo;

Dtk_tab<Dtk_EntityPtr> CloneEntities(const Dtk_tab<Dtk_EntityPtr>& entities);  // without null ones
void TransformEntities(const Dtk_tab<Dtk_EntityPtr>& entities, const Dtk_transfo& transform);

// By how much the transform stretches lengths along X. Never negative, not even for a mirror.
double LengthScale(const Dtk_transfo& transform);
