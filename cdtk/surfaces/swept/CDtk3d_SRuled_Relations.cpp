// A ruled surface's curves, and whether it is flat.
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"
#include "cdtk/surfaces/swept/SweptRules.h"

using namespace cdtk;

namespace {

// --- Curves ---

// Exact for polynomial rails without offsets. Null for other than polynomial ones.
std::unique_ptr<CDtk3d_Curve> BlendOfRails(const CDtk3d_SRuled& surface, double u, double from,
                                           double to) {
  std::array<CDtk3d_CNurbs::Ptr, 2> rails;
  for (const size_t i : {0u, 1u}) {
    const auto* rail = (i == 0 ? surface.FirstRail() : surface.SecondRail()).As<CDtk3d_CNurbs>();
    // Poles can be blended one by one only without weights; with differing weights the result
    // would leave the rulings.
    const auto piece = rail && !rail->IsRational() ? PieceOfCurve(*rail, from, to) : nullptr;
    if (!piece) return nullptr;
    rails[i] = CDtk3d_CNurbs::FromCurve(*piece);
  }
  // Needed before the poles are paired: pole i of both rails must belong to the same basis
  // function.
  if (!CDtk3d_CNurbs::MakeCompatible(rails, false)) return nullptr;
  auto& [a, b] = rails;
  std::vector<Dtk_pnt> poles;
  // Blending poles blends every point of the curve in the same way. Poles at x = 0 and x = 10 give
  // x = 2.5 for u = 0.25.
  for (int i = 0; i < a->PoleCount(); ++i)
    poles.push_back(a->GetPole(i) + u * (b->GetPole(i) - a->GetPole(i)));
  if (!a->SetPoles(poles)) return nullptr;
  // The offsets are blended along one direction, so the second counts negative if it points the
  // other way: 2 and an opposite 4 give -1 halfway.
  const Dtk_dir direction = (a->HasOffset() ? a : b)->OffsetDirection();
  const double sense = direction.DotProduct(b->OffsetDirection()) < 0 ? -1 : 1;
  a->SetOffset(std::lerp(a->OffsetDistance(), sense * b->OffsetDistance(), u), direction);
  // The name is bound to an array element, so without the move this would try to copy the pointer.
  return std::move(a);
}

// --- Planes ---

// A rail as far as it lies on a line, or else in a plane.
struct RailShape {
  RailShape(const CDtk3d_Curve& rail, double tolerance)
      : line(rail.IsStraight(tolerance)),
        plane(line ? std::nullopt : rail.IsPlanar(tolerance)),
        length(rail.GetLength(kCoarseTolerance)) {}

  // Must be declared before the plane: members are initialized in this order, and the plane is
  // sought only for a rail that isn't straight, as a line lies in many planes.
  std::optional<Dtk_Axis> line;
  std::optional<Dtk_Plane> plane;
  // Turns the sine of a tilt into a distance that can be compared with the tolerance.
  double length;
};

// A plane, and a direction in it for one of its axes.
struct Flat {
  Dtk_pnt point;
  Dtk_dir normal, direction;
  // False makes the direction the X axis of the frame.
  bool directionIsY = false;
};

std::optional<Flat> FlatToApex(const RailShape& rail, const Dtk_pnt& apex, double tolerance) {
  if (!rail.line && !rail.plane) return std::nullopt;
  const Dtk_pnt& point = rail.line ? rail.line->point : rail.plane->point;
  const Dtk_dir way = apex - point;
  // An apex on the rail's own reference point gives no direction to work with.
  if (way.Norm() < tolerance) return std::nullopt;
  if (rail.plane) {
    if (std::abs(way.DotProduct(rail.plane->normal)) > tolerance) return std::nullopt;
    return Flat{point, rail.plane->normal, way};
  }
  // Both factors have length 1, so this is the sine of the angle between them. It vanishes for an
  // apex on the line's continuation, where no plane is determined.
  Dtk_dir normal = rail.line->direction.CrossProduct(way.GetNormalized());
  if (normal.Normalize() < kTolerance) return std::nullopt;
  return Flat{point, normal, rail.line->direction};
}

std::optional<Flat> FlatOfLines(const RailShape& a, const RailShape& b, double tolerance) {
  const Dtk_dir way = b.line->point - a.line->point;
  // Lines through a common point have no way between them, so the second line's direction takes
  // its place, scaled to a length. The product also vanishes when both rails lie on one line.
  Dtk_dir normal =
      (way.Norm() > tolerance ? way : a.length * b.line->direction).CrossProduct(a.line->direction);
  // The second line may leave the plane by less than the tolerance over its whole length: a sine
  // of 0.001 on a length of 50 makes 0.05.
  if (normal.Normalize() <= tolerance ||
      std::abs(b.line->direction.DotProduct(normal)) * b.length >= tolerance) {
    return std::nullopt;
  }
  return Flat{a.line->point, normal, a.line->direction, true};
}

std::optional<Flat> FlatOfRails(const RailShape& a, const RailShape& b, double tolerance) {
  if (a.line && b.line) return FlatOfLines(a, b, tolerance);
  if (!(a.line || a.plane) || !(b.line || b.plane)) return std::nullopt;
  const Dtk_pnt& point = a.line ? a.line->point : a.plane->point;
  const Dtk_dir way = (b.line ? b.line->point : b.plane->point) - point;
  // Two lines have been dealt with above, so at least one rail has a plane here.
  const Dtk_dir& normal = (a.plane ? a : b).plane->normal;
  const Dtk_dir direction = a.line   ? a.line->direction
                            : b.line ? b.line->direction
                                     : way.GetNormalized();
  if (std::abs(way.DotProduct(normal)) >= tolerance ||
      std::abs(direction.DotProduct(normal)) * a.length >= tolerance) {
    return std::nullopt;
  }
  // Two planar rails need separate reference points, as the direction comes from the way between
  // them, and their planes must be parallel as well.
  if (a.plane && b.plane &&
      (way.Norm() <= tolerance || CrossNorm(normal, b.plane->normal) * a.length >= tolerance)) {
    return std::nullopt;
  }
  return Flat{point, normal, direction};
}

}  // namespace

std::unique_ptr<CDtk3d_Curve> CDtk3d_SRuled::IsoCurve(Along fixed, double value, double from,
                                                      double to) const {
  if (fixed == kV) return CDtk3d_Line::Through(PointAt({from, value}), PointAt({to, value}));
  // The rails lie on the carrier, so their pieces serve only without an offset. On the rails
  // themselves this also keeps circles and rational curves exact, which the blend can't take.
  if (std::abs(m_offset) < kTolerance) {
    if (std::abs(value) < kTolerance) return PieceOfCurve(FirstRail(), from, to);
    if (std::abs(value - 1) < kTolerance) return PieceOfCurve(SecondRail(), from, to);
    if (auto blend = BlendOfRails(*this, value, from, to)) return blend;
  }
  return ApproximateIsoCurve(*this, fixed, value, from, to);
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_SRuled::ProjectCurve(const CDtk3d_Curve& curve,
                                                          double tolerance,
                                                          double precision) const {
  const auto* line = curve.As<CDtk3d_Line>();
  if (!line || !line->HasFiniteRange()) return ProjectCurveGeneric(curve, tolerance, precision);
  // The line's middle stands for all of it: the ruling there must have the line's direction.
  const Dtk_2dpnt middle = ParamOfPoint(line->PointAt(line->Range().Middle()));
  const auto at = EvaluateD1(middle);
  // For coarser precisions the sine is multiplied by the line's length, which gives the sideways
  // drift: a line of 200 with a precision of 0.01 needs a sine below 0.00005. Finer ones are
  // compared with the sine itself.
  const double reach = precision > 2 * kTolerance ? line->Range().Length() : 1;
  if (!at || CrossNorm(line->Direction(), at->Du.GetNormalized()) * reach >= precision)
    return ProjectCurveGeneric(curve, tolerance, precision);
  // Both ends take the middle's v, so the result runs strictly along u and small differences in v
  // at the ends vanish.
  auto ruling = CDtk2d_Line::Through({ParamOfPoint(line->StartPoint()).x, middle.y},
                                     {ParamOfPoint(line->EndPoint()).x, middle.y});
  if (ruling) ruling->SetPeriods(GetPeriods());
  return ruling;
}

std::optional<CDtk3d_Axis3> CDtk3d_SRuled::GetPlane(double tolerance) const {
  const CDtk3d_Curve& other = *m_rails[1 - ReferenceIndex()];
  const RailShape reference(ReferenceRail(), tolerance);
  const std::optional<Flat> flat =
      Range(kU).HasPointBoundary() ? FlatToApex(reference, other.StartPoint(), tolerance)
                                   : FlatOfRails(reference, RailShape(other, tolerance), tolerance);
  if (!flat) return std::nullopt;
  // The normal found from the rails has an arbitrary sign, so it is turned to agree with the
  // surface's normal in the middle of its ranges.
  const bool isOver = flat->normal.DotProduct(Normal({Range(kU).Middle(), Range(kV).Middle()})) < 0;
  const Dtk_dir z = isOver ? -flat->normal : flat->normal;
  const Dtk_dir y = flat->directionIsY ? flat->direction : z.CrossProduct(flat->direction);
  // Y x Z gives back the stored direction as X when Y was made from it, whichever way Z was
  // turned.
  return CDtk3d_Axis3(flat->point, y.CrossProduct(z), y);
}
