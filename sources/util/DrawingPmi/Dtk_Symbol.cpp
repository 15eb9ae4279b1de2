/*
 * Makes a symbol, clones it with geometry of its own, and passes transforms and moves on to the
 * parts it holds.
 */
#include "sources/util/DrawingPmi/Dtk_Symbol.h"

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/DrawingPmi/AnnotationTools.h"

Dtk_SymbolPtr Dtk_Symbol::Create(const Dtk_pnt& location, Dtk_anchor_type anchor) {
  Dtk_SymbolPtr symbol = Create();
  symbol->SetLocation(location);
  symbol->SetAnchor(anchor);
  return symbol;
}

Dtk_EntityPtr Dtk_Symbol::Clone() const {
  // The copied list still holds the original's entities until the next line replaces them; the
  // frame clones its own when copied.
  const Dtk_SymbolPtr clone = new Dtk_Symbol(*this);
  clone->m_geometries = CloneEntities(m_geometries);
  return clone;
}

int Dtk_Symbol::Transform(const Dtk_transfo& transform) {
  m_text.Transform(transform);
  TransformEntities(m_frame.geometries, transform);
  TransformEntities(m_geometries, transform);
  TransformAnnotation(transform);
  return dtkNoError;
}

int Dtk_Symbol::MoveTo(const Dtk_pnt& location) {
  // Must be taken before SetLocation, or the difference would be zero.
  const Dtk_dir way = location - GetLocation();
  SetLocation(location);
  for (size_t i = 1; i < m_text.GetNumTexts(); ++i) m_text[i].Translate(way);
  return dtkNoError;
}

int Dtk_Symbol::SetRotationAngle(double) { return dtkErrorNotYetImplemented; }
