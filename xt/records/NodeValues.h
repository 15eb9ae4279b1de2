// The numbers of a geometry node of any kind: those that it keeps, or else those of its entity.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/model/GeometryValues.h"

// In value mode the node takes its numbers along and needs its entity no longer; else nothing
// happens. For a node that has all its links. Polylines and meshes keep none.
void KeepValues(const DtkParasolidWriteContext& context, DtkXtNode& node);

XtGeometryValues FindValues(const DtkParasolidWriteContext& context, const DtkXtNode& node);

template <class Values>
Values ValuesOf(const DtkParasolidWriteContext& context, const DtkXtNode& node) {
  if (const auto& kept = node.GetExtras().values) return std::get<Values>(*kept);
  return std::get<Values>(FindValues(context, node));
}
