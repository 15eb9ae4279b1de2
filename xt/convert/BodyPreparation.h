// Brings a body into the state that the converters of shells, faces and edges expect.
#pragma once

#include "geom/bridge/ConversionOptions.h"
#include "xt/model/DtkParasolidWriteContext.h"

// Changes the body, and may put another one, or none, into the handle. One with kXtPreparedMark is
// left alone.
void PrepareBody(DtkParasolidWriteContext& context, Dtk_BodyPtr& body);

// What a repair of the body has to do for this output. Geometry that closes with a corner must be
// cut, whatever the options say.
ConversionOptions RepairOptionsFor(const XtOptions& options, const Dtk_Body& body);

// The face leaves its shells; a copy with edges and vertices of its own becomes a new outer shell.
void Dtk_IsolateFace(const Dtk_BodyPtr& body, const Dtk_FacePtr& face);
