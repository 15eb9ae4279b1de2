// Free points become bodies of one vertex each.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"

// Those of the open shells, into the finished bodies of the context. None while the output takes no
// faceless bodies.
void ConvertPointBodies(DtkParasolidWriteContext& context, const Dtk_BodyPtr& body);

DtkXtNode& ConvertPointBody(DtkParasolidWriteContext& context, const Dtk_PointPtr& point);
