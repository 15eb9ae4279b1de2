// A repaired solid becomes volumes and open shells of a body of the model.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"
#include "geom/bridge/ConversionOptions.h"
#include "sources/util/topology/Dtk_Body.h"

// Adds them to the body, which is made when it is null. Closed shells are turned to look outwards,
// or inwards when they are voids; every one is written.
//
// The source, which may be null, tells attributes and which shells belonged together. Its marks for
// outer shells and voids count where the faces agree with them; else, and always with
// kNestByGeometry, kSplitAtOuterLoops or kUVCurveMode, the shells' places tell. Its attributes
// "_dtk_sheet_fixed" and "_dtk_sheet_but_no_free_edge" say what a sewn sheet is; the second becomes
// 0 when the sheet has closed.
void CDtk_SolidToDtkBody(Dtk_BodyPtr& body, CDtkTopo_Solid& solid, const Dtk_BodyPtr& source,
                         ConversionOptions options);
// A shell that a repair has made belongs where its first face came from. Where that lies in several
// shells, the next faces tell. Null when the first face came from nowhere.
Dtk_ShellPtr CDtk_SourceShellOfFaces(const Dtk_BodyPtr& source, const CDtkTopo_Shell& shell);
// Null when the shell has no face. The faces go to `reused` if there is one; those that don't come
// back have no outputEntityId afterwards.
Dtk_ShellPtr CDtk_ShellToDtkShell(const Dtk_BodyPtr& body, const CDtkTopo_Shell& shell,
                                  const Dtk_BodyPtr& source, ConversionOptions options,
                                  const Dtk_ShellPtr& reused = {});
