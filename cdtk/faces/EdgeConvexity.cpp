#include "cdtk/faces/EdgeConvexity.h"

#include "cdtk/faces/FaceNormals.h"

namespace {

constexpr double kOffThePCurve = 0.1;

// Curvatures
constexpr double kFlat = 1e-5;
constexpr double kSlight = 0.05;  // of a swept or NURBS surface: a circle tells more
constexpr double kNotFound = 1e5;

struct BothSides {
  Dtk_dir firstNormal;
  FaceSide second;
  double sine = -1;

  bool FoldsTowardsFirst() const { return firstNormal.DotProduct(second.inwards) < 0; }
};

BothSides LookAt(const CDtkTopo_CoEdge& first, const CDtkTopo_CoEdge& second, double share) {
  const CDtk3d_Curve& curve = *first.Curve();
  const Dtk_pnt point = curve.PointAt(std::lerp(curve.Start(), curve.End(), share));
  const Dtk_dir normal = GetNormal(*first.Face(), LocateEdgePoint(first, point, share).uv);
  const double t = LocateEdgePoint(second, point, share).t;
  const FaceSide side = GetSideDirection(*second.Face(), second, t);
  return {normal, side, cdtk::CrossNorm(normal, side.normal)};
}

void MarkSharp(CDtkTopo_Edge& edge, bool convex) {
  edge.Clear(EdgeFlag::kSmooth);
  edge.Set(EdgeFlag::kConvex, convex);
}

void MarkSmooth(CDtkTopo_Edge& edge) {
  edge.Clear(EdgeFlag::kConvex);
  edge.Set(EdgeFlag::kSmooth);
}

bool LieOnTwoFaces(const CDtkTopo_CoEdge& first, const CDtkTopo_CoEdge& second) {
  return first.Surface() && second.Surface() && first.Face() != second.Face();
}

// Across the edge, in its middle.
double CurvatureBeside(const CDtkTopo_CoEdge& coedge) {
  const CDtkTopo_Face& face = *coedge.Face();
  const CDtk3d_Surf& surface = *face.Surface();
  const CDtk2d_Curve& pcurve = *coedge.PCurve();
  const double middle = pcurve.Range().Middle();
  const Dtk_2dpnt uv = pcurve.PointAt(middle);
  const FaceSide side = GetSideDirection(face, coedge, middle);
  auto [curvature, normal] = surface.GetNormalCurvature(uv, side.inwards);
  if (std::abs(curvature) < kSlight && !surface.IsAnalytic())
    curvature = surface.EstimateCurvatureAlongDirection(uv, side.inwards);
  if (std::abs(curvature) > kNotFound || std::abs(curvature) < kFlat) return 0;
  return normal.DotProduct(side.normal) < 0 ? -curvature : curvature;
}

}  // namespace

CDtk3d_PCurvePlace LocateEdgePoint(const CDtkTopo_CoEdge& coedge, const Dtk_pnt& point,
                                   double share) {
  const CDtk3d_Surf& surface = *coedge.Surface();
  const CDtk2d_Curve& pcurve = *coedge.PCurve();
  const double start = std::lerp(pcurve.Start(), pcurve.End(), share);
  const auto place = surface.ProjectPointOnPCurve(pcurve, point, start, cdtk::kTolerance);
  if (place.found) {
    const Dtk_2dpnt uv = pcurve.PointAt(place.t);
    if (cdtk::Distance(surface.PointAt(uv), point) <= kOffThePCurve) return {place.t, uv, true};
  }
  const Dtk_2dpnt uv = surface.ParamOfPointNear(point, pcurve.PointAt(start));
  return {pcurve.ParamOfPoint(uv), uv, false};
}

void ClassifyConvexity(CDtkTopo_Edge& edge, const CDtkTopo_CoEdge* first,
                       const CDtkTopo_CoEdge* second, double tolerance) {
  edge.Clear(EdgeFlag::kCurvatureClass1 | EdgeFlag::kCurvatureClass2);
  if (!first || !second || !second->PCurve()) return;
  if (!edge.Curve() || !LieOnTwoFaces(*first, *second)) return MarkSmooth(edge);
  if (!first->PCurve()) return;

  BothSides sharpest;
  for (const double share : {1.0 / 3, 2.0 / 3}) {
    const BothSides sides = LookAt(*first, *second, share);
    if (sides.sine > tolerance) return MarkSharp(edge, sides.FoldsTowardsFirst());
    if (sides.sine > sharpest.sine) sharpest = sides;
  }
  if (sharpest.sine == tolerance) return MarkSharp(edge, sharpest.FoldsTowardsFirst());
  if (sharpest.firstNormal.DotProduct(sharpest.second.normal) <= 0) return MarkSharp(edge, true);
  ClassifySmooth(edge, *first, *second);
}

void ClassifySmooth(CDtkTopo_Edge& edge, const CDtkTopo_CoEdge& first,
                    const CDtkTopo_CoEdge& second) {
  MarkSmooth(edge);
  if (!edge.Curve() || !first.PCurve() || !second.PCurve() || !LieOnTwoFaces(first, second)) return;
  const double a = CurvatureBeside(first), b = CurvatureBeside(second);
  if (a + b < -kFlat) edge.Set(EdgeFlag::kCurvatureClass2);
  if (a + b > kFlat) edge.Set(EdgeFlag::kCurvatureClass1);
  if (a * b < 0) edge.Set(EdgeFlag::kCurvatureClass3);
}
