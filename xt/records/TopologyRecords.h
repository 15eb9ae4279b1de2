// The records of parts and of their topology. Each function writes the fields behind type and
// index, and the second record of a node that has one.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"

void WritePointerListBlockNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteAssemblyNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteInstanceNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteBodyNode(DtkParasolidWriteContext& context, const DtkXtNode& node);

// A region and a shell of a solid are two records: the solid side and the void one.
void WriteRegionNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteShellNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteFaceNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteLoopNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteHalfedgeNode(DtkParasolidWriteContext& context, const DtkXtNode& node);

// These report a tolerance above a tenth of a millimetre, and write it all the same.
void WriteEdgeNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteVertexNode(DtkParasolidWriteContext& context, const DtkXtNode& node);
