#include "cdtk/faces/FaceTransforms.h"

#include "cdtk/nurbs/CDtk2d_CNurbs.h"

namespace {

constexpr double kSameFactor = 1e-7;

void ForEachWire(const CDtkTopo_Face& face, const auto& visit) {
  if (face.SeparateWire()) visit(*face.SeparateWire());
  for (CDtkTopo_Wire& wire : face.Wires()) visit(wire);
}

// Circles and ellipses bear only equal factors, and the open conics are treated like them.
bool NeedsNurbsForm(const CDtk2d_Curve& pcurve, const Dtk_2ddir& factors) {
  switch (pcurve.Kind()) {
    case CDtk2d_Kind::kCircle:
    case CDtk2d_Kind::kEllipse:
      return std::abs(factors.x - factors.y) > kSameFactor;
    case CDtk2d_Kind::kHyperbola:
    case CDtk2d_Kind::kParabola:
      return true;
    default:
      return false;
  }
}

// The distance along the normal from `other`'s surface to this one's is less than the tolerance.
bool LiesOnSurfaceOf(const CDtkTopo_Face& face, const CDtkTopo_Face& other, double tolerance) {
  const auto distance = face.Surface()->IsOffsetOf(*other.Surface(), tolerance);
  return distance && std::abs(*distance) < tolerance;
}

}  // namespace

void Scale(CDtkTopo_Face& face, const Dtk_pnt& centre, double factor) {
  face.box.ScaleAbout(centre, factor);
  if (face.Surface()) face.EditSurface()->Scale(centre, factor);
}

void Translate(CDtkTopo_Face& face, const Dtk_dir& vector) {
  face.box.Translate(vector);
  if (face.Surface()) face.EditSurface()->Translate(vector);
}

void TransformPCurves(CDtkTopo_Face& face, const CDtk2d_Matrix& matrix, const Dtk_2ddir& vector) {
  ForEachWire(face, [&](CDtkTopo_Wire& wire) { wire.TransformPCurves(matrix, vector); });
}

void TranslatePCurves(CDtkTopo_Face& face, const Dtk_2ddir& vector) {
  ForEachWire(face, [&](CDtkTopo_Wire& wire) { wire.TranslatePCurves(vector); });
}

void ScalePCurves(CDtkTopo_Face& face, double factor) {
  const auto factors = face.Surface() ? face.Surface()->GetParamScaleFactors(factor) : std::nullopt;
  if (!factors) return;
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) {
    if (coedge->PCurve()) coedge->SetPCurve(ScaledPCurve(*coedge->PCurve(), *factors));
  }
}

std::unique_ptr<CDtk2d_Curve> ScaledPCurve(const CDtk2d_Curve& pcurve, const Dtk_2ddir& factors) {
  std::unique_ptr<CDtk2d_Curve> scaled;
  if (NeedsNurbsForm(pcurve, factors)) scaled = CDtk2d_CNurbs::FromCurve(pcurve);
  if (!scaled) scaled = pcurve.Clone();
  scaled->SetPeriods(pcurve.Periods());
  scaled->ScaleAxes(factors.x, factors.y);
  return scaled;
}

void ClearCoEdgeFlags(CDtkTopo_Face& face, uint32_t mask) {
  for (CDtkTopo_CoEdge* coedge : face.CoEdges()) coedge->Clear(mask);
}

void ClearFlags(CDtkTopo_Face& face, uint32_t mask, FlagsOf which) {
  if (face.Wires().IsEmpty()) return;
  face.Clear(mask);
  if (which == FlagsOf::kFaceAndCoEdges) ClearCoEdgeFlags(face, mask);
}

int MarkEdges(CDtkTopo_Face& face, uint32_t mask) {
  int count = 0;
  for (CDtkTopo_Wire& wire : face.Wires()) count += wire.MarkEdges(mask);
  return count;
}

bool IsSameFace(const CDtkTopo_Face& face, const CDtkTopo_Face& other, double tolerance) {
  if (&face.NextSameFace() == &other) return true;
  const auto isPlane = [](const CDtkTopo_Face& one) {
    return one.Surface() && one.Surface()->Kind() == CDtk3d_Kind::kPlan;
  };
  return isPlane(face) && isPlane(other) && LiesOnSurfaceOf(face, other, tolerance);
}

bool IsOffsetFaceOf(const CDtkTopo_Face& face, const CDtkTopo_Face& other, double tolerance) {
  return face.Surface() && other.Surface() && face.Surface()->Kind() == other.Surface()->Kind() &&
         LiesOnSurfaceOf(face, other, tolerance);
}
