#include "geom/solid/SolidTransforms.h"

#include "cdtk/faces/FaceTransforms.h"

namespace {

void MoveEdgesAndVertices(CDtkTopo_Solid& solid, auto movePoint, auto moveCurve) {
  for (CDtkTopo_Vertex& vertex : solid.Vertices()) vertex.SetPoint(movePoint(vertex.Point()));
  for (CDtkTopo_Edge& edge : solid.Edges()) {
    if (edge.Curve()) moveCurve(*edge.EditCurve());
  }
  for (CDtkTopo_Shell& shell : solid.Shells()) shell.DropBoundingBox();
}

// One that isn't set is negative.
void ScaleTolerance(double& tolerance, double factor) {
  if (tolerance > 0) tolerance *= factor;
}

}  // namespace

void Translate(CDtkTopo_Solid& solid, const Dtk_dir& vector) {
  solid.box.Translate(vector);
  MoveEdgesAndVertices(
      solid, [&](const Dtk_pnt& point) { return point + vector; },
      [&](CDtk3d_Curve& curve) { curve.Translate(vector); });
  for (CDtkTopo_Face& face : solid.Faces()) Translate(face, vector);
}

void Scale(CDtkTopo_Solid& solid, const Dtk_pnt& centre, double factor) {
  solid.box.ScaleAbout(centre, factor);
  MoveEdgesAndVertices(
      solid, [&](const Dtk_pnt& point) { return point.ScaleAbout(centre, factor); },
      [&](CDtk3d_Curve& curve) { curve.Scale(centre, factor); });
  for (CDtkTopo_Face& face : solid.Faces()) Scale(face, centre, factor);
  ScaleFacePCurves(solid, factor);
  for (CDtkTopo_Vertex& vertex : solid.Vertices()) ScaleTolerance(vertex.tolerance, factor);
  for (CDtkTopo_Edge& edge : solid.Edges()) ScaleTolerance(edge.tolerance, factor);
}

void ScaleFacePCurves(CDtkTopo_Solid& solid, double factor) {
  for (CDtkTopo_Face& face : solid.Faces()) ScalePCurves(face, factor);
}
