// Volumes and open shells become transmit bodies, whose type follows from what their faces turn out
// to be. The finished bodies are appended to `context.body.nodes`.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"

// A volume whose outer shell closes is one solid, with a void region for each other shell. Else
// each of its shells is a body. Shells that make no sound solid together (two closed sets of faces
// in one, a void that doesn't close) are reported as invalid topology, and nothing is written.
void ConvertVolume(DtkParasolidWriteContext& context, const Dtk_VolumePtr& volume,
                   const Dtk_BodyPtr& body);

void ConvertOpenShell(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                      const Dtk_BodyPtr& body);

// One body for the faces of all open shells. A shell with wires stays a body of its own.
void ConvertOpenShellsAsOne(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body);
