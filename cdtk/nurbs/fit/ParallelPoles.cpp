// Polygons and curves that run beside others.
#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/nurbs/fit/SweptCurves.h"
#include "cdtk/tools/CDtkTools_Constructions.h"

// Turns the point about the corner as the incoming leg turns into the outgoing one, then meets the
// two parallels. With the corner at the origin, legs along x and then y, and the point at (0, 1),
// turned is (-1, 0) and the pole is (-1, 1).
CDtk_Mitre CDtk_MitreCorner(const Dtk_pnt& point, const Dtk_Axis& incomingAtCorner,
                            const Dtk_dir& outgoing) {
  constexpr double kStraightOn = 0.0005;
  const auto& [corner, incoming] = incomingAtCorner;
  const Dtk_dir axis = incoming.CrossProduct(outgoing);
  // Also taken at the first corner, where the incoming direction is zero, and where a leg runs
  // straight back; the point then serves as both results.
  if (!(axis.Norm() >= kStraightOn)) return {point, point};
  const Dtk_pnt turned = point.RotateAroundAxis(
      {corner, axis}, std::atan2(axis.Norm(), incoming.DotProduct(outgoing)));
  return {CDtkTools_LineLineClosestPoints({point, incoming}, {turned, outgoing}).onFirst, turned};
}

// Poles that lie on each other stay so.
std::vector<Dtk_pnt> CDtk_MakeParallelPoles(const Dtk_pnt& start, std::span<const Dtk_pnt> poles) {
  std::vector<Dtk_pnt> parallel;
  Dtk_pnt beside = start;
  Dtk_dir incoming;  // none at the start
  for (size_t corner = 0, next = 1; next < poles.size(); ++next) {
    const Dtk_dir leg = poles[next] - poles[corner];
    if (leg.Norm() < cdtk::kTolerance) continue;
    const CDtk_Mitre mitre =
        CDtk_MitreCorner(beside, {poles[corner], incoming}, leg.GetNormalized());
    // Fills the corner and the poles that lie on it in one go: of A, B, B, C the leg to C fills
    // places 1 and 2 with the same mitre.
    parallel.resize(next, mitre.pole);
    beside = mitre.turned + leg;
    incoming = leg.GetNormalized();
    corner = next;
  }
  parallel.resize(poles.size(), beside);
  return parallel;
}

CDtk3d_CNurbs::Ptr CDtk_CurveThroughPoint(const Dtk_pnt& point, const CDtk3d_Curve& source,
                                          CDtk_Carried how) {
  constexpr int kHighestParallelOrder = 3;
  CDtk3d_CNurbs::Ptr curve = CDtk3d_CNurbs::FromCurve(source);
  if (!curve || !std::isfinite(point.Norm())) return nullptr;
  if (how == CDtk_Carried::kTranslated) {
    const CDtk3d_Kind kind = source.Kind();
    if (kind != CDtk3d_Kind::kLine && kind != CDtk3d_Kind::kCircle && kind != CDtk3d_Kind::kCNurbs)
      return nullptr;
    curve->Move(curve->StartPoint(), point);
    return curve;
  }
  // Only the poles of the range in use count, so the first of them is the one that the given point
  // belongs to.
  const std::optional<CDtk3d_NurbsShape> shape = curve->ShapeOverRange();
  if (!shape || shape->Order() > kHighestParallelOrder) return nullptr;
  CDtk_NurbsData<Dtk_pnt> data = shape->Tables();
  data.poles = CDtk_MakeParallelPoles(point, shape->Poles());
  data.form.interpolated = true;
  return CDtk3d_CNurbs::Make(std::move(data));
}
