// Where the fins of written faces run, and what they enclose. Everything throws BadGeometry.
// A pole that edges miss by more than 0.001 mm isn't seen, and the result may then be wrong, as it
// may be for faces hardly larger than that.
#pragma once

#include "tests/xt/WrittenGeometry.h"

// A curve between two parameters, which may fall.
struct CurveStretch {
  Dtk_pnt At(double fraction) const { return curve->At(std::lerp(from, to, fraction)).point; }

  const WrittenCurve* curve;
  double from, to;
};

// The way of a fin, from the vertex where it starts to its own. Its own curve goes before that of
// its edge.
CurveStretch StretchOfFin(WrittenGeometry& geometry, int fin);

double LengthOf(const CurveStretch& stretch);

std::optional<Dtk_pnt> PointOfVertex(const XMT_Lowlevel_Accessors& graph, int vertex);
int StartVertexOfFin(const XMT_Lowlevel_Accessors& graph, int fin);
std::vector<int> FollowChain(const XMT_Lowlevel_Accessors& graph, int first, XMT_FieldName link);

struct FaceMeasure {
  double area = 0;
  double volume = 0;  // of the cone from the middle over the face; negative where it looks at it
};

// By integrals along the face's loops; of a mesh by its triangles.
FaceMeasure MeasureFace(WrittenGeometry& geometry, int face, const Dtk_pnt& middle);
