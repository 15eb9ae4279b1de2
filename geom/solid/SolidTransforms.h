// A solid, moved or scaled with all its curves, surfaces, boxes and tolerances.
#pragma once

#include "cdtk/topology/CDtkTopo_Solid.h"

void Translate(CDtkTopo_Solid& solid, const Dtk_dir& vector);
void Scale(CDtkTopo_Solid& solid, const Dtk_pnt& centre, double factor);  // above 0
void ScaleFacePCurves(CDtkTopo_Solid& solid, double factor);              // Scale does that, too
