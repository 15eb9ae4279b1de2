// Names, colours, layers and ids go from the attribute sets of entities to their nodes, as far as
// the attribute level of the output asks for them. A null set has none.
#pragma once

#include <cstddef>

#include "xt/model/DtkParasolidWriteContext.h"

// All that a body, an instance or an assembly takes; such a node also gets its list of attributes
// and their definitions. Any other node takes no colour here.
void CopyEntityAttributes(DtkParasolidWriteContext& context, DtkXtNode& node,
                          const Dtk_InfoPtr& info);

// Id and persistent name: all that an edge or a vertex takes.
void CopyIdentity(const DtkParasolidWriteContext& context, DtkXtNode& node,
                  const Dtk_InfoPtr& info);

// Those of the node's face. One without a colour inherits that of its shell, volume or body; the
// position among the faces chooses a test colour.
void CopyFaceAttributes(const DtkParasolidWriteContext& context, DtkXtNode& face, size_t position);

void SetNodeColour(DtkXtNode& node, const Dtk_RGB& colour);  // unless a component is undefined

// The set's colour, if it has one, is what faces inherit from now on. False when colours don't go
// along, or there is no set.
bool TakeEntityColour(DtkParasolidWriteContext& context, const Dtk_InfoPtr& info);

// The same for as long as a body, a volume or a shell is converted: its neighbours inherit nothing.
class XtColourScope {
 public:
  XtColourScope(DtkParasolidWriteContext& context, const Dtk_Entity& entity);
  XtColourScope(const XtColourScope&) = delete;
  XtColourScope& operator=(const XtColourScope&) = delete;
  ~XtColourScope() { m_inherited = m_before; }

 private:
  Dtk_RGB& m_inherited;
  Dtk_RGB m_before;
};

// From 1, nearly opaque, to 255; -1 for none.
int32_t GetTranslucency(const DtkParasolidWriteContext& context, const Dtk_InfoPtr& info);

// Chains the attribute sets of the nodes from the first index up to the end behind that of the
// part, and makes the definitions and the list that they need. `renewsList`: also when it has one.
void LinkAttributeRecords(DtkParasolidWriteContext& context, DtkXtNode& part, size_t first,
                          size_t end, bool renewsList);
