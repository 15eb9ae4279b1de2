// The last look at a face that came from the model: is it fit for the repairs that follow, and does
// it need them?
#pragma once

#include "cdtk/topology/CDtkTopo_Face.h"
#include "geom/bridge/ConversionOptions.h"
#include "sources/util/Handles.h"

// A face after its loops were converted.
struct ConvertedFace {
  CDtkTopo_Face& face;
  const Dtk_FacePtr& source;
  ConversionOptions options = 0;
  bool sharesEdge = false;  // also with itself; only looked at with kUVCurveMode or kRespaceKnots

  bool InUVCurveMode() const { return options & kUVCurveMode; }
};

// The surface's ranges follow the face, and its knots where the face is a small part of it. A face
// on a surface with a seam or a pole, or with a wide gap, gets kToRework. False for one that has to
// go; the log says so.
bool CheckConvertedFace(const ConvertedFace& converted);
