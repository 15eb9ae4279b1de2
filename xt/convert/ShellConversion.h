// A shell of the model becomes SHELL nodes: one for each set of faces that hang together by their
// edges, and those of its wires. A face that can't be converted is reported once, and not tried
// again in this output.
#pragma once

#include <cstddef>

#include "xt/convert/BodyFrame.h"

// Answers how many were appended to the list. A body that is converted as it is gets one for all
// faces, and none for wires.
size_t ConvertShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                    DtkXtNodeList& shells);

// For a body made of meshes: each set of faces becomes a finished sheet body.
void ConvertMeshShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                      const Dtk_EntityPtr& region);

// For a body with kept data: all faces go into one node, with the senses that were kept. It joins
// the shells of the void region before it and, if there is one, those of the solid region behind.
// Answers how many nodes were made, with those of wires.
size_t ConvertKeptShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                        DtkXtNodeList* behind, DtkXtNodeList& before);
