// An extrusion's feet and curves, and the surfaces that are related to it.
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_SExtrud.h"
#include "cdtk/surfaces/swept/SweptRules.h"
#include "cdtk/tools/CDtkTools_DraftRuledSurface.h"

using namespace cdtk;

namespace {

// Along direction x C'.
double OffsetAlong(const CDtk3d_Curve& curve, const Dtk_dir& direction) {
  // A distance of 2 along -d counts as -2 along d, so offsets with opposite directions can be
  // added.
  return curve.OffsetDirection().DotProduct(direction) < 0 ? -curve.OffsetDistance()
                                                           : curve.OffsetDistance();
}

// From the start or the end of one profile to the start of the other: what runs more along d.
Dtk_dir WayBetween(const CDtk3d_Curve& profile, const CDtk3d_Curve& other, const Dtk_dir& d) {
  // Curves with the same geometry need no move, even if they start at different places.
  if (profile.IsSameGeometry(other, kTolerance)) return {};
  // Profiles that run opposite ways have the other's start over this one's end. The cross product
  // with d measures how far a way leaves d; the start is preferred when it is as good or within
  // the tolerance.
  const Dtk_dir fromStart = other.StartPoint() - profile.StartPoint();
  const Dtk_dir fromEnd = other.StartPoint() - profile.EndPoint();
  return CrossNorm(fromStart, d) <= std::max(CrossNorm(fromEnd, d), kTolerance) ? fromStart
                                                                                : fromEnd;
}

// From where the profile's start meets the plane to the farther end of its ruling.
struct Rise {
  Dtk_pnt foot;
  Dtk_dir way;
};
Rise RiseFrom(const CDtk3d_SExtrud& surface, const Dtk_Plane& plane) {
  const Dtk_pnt start = surface.Profile().StartPoint();
  // The plane may be at any height, so the foot needn't lie within the u range.
  const Dtk_pnt foot = start.ProjectOnPlaneAlong(plane, surface.Direction()).point;
  const Dtk_Range u = FinitePart(surface.Range(kU));
  const Dtk_dir low = start + u.start * surface.Direction() - foot;
  const Dtk_dir high = start + u.end * surface.Direction() - foot;
  // With the foot at u = 0 and a range from -2 to 5, the way is 5 d. It can also run against d,
  // which is why both callers look at its sign.
  return {foot, high.Norm() > low.Norm() ? high : low};
}

Dtk_dir Tilted(const Dtk_dir& pull, const Dtk_dir& tangent, double angle) {
  // The pull leans towards tangent x pull: for a pull along Z and a tangent along X that is -Y.
  // Where the tangent runs along the pull there is no side to lean to, and the pull is returned
  // untilted.
  Dtk_dir sideways = tangent.GetNormalized().CrossProduct(pull);
  if (sideways.Normalize() <= kTolerance) return pull;
  return pull.Rotate(pull.CrossProduct(sideways), angle);
}

CDtk3d_SRuled::Ptr DraftOnSlant(const CDtk3d_SExtrud& surface, const Dtk_Plane& plane,
                                double angle) {
  // The plane is parallel to the profile's own, so moving the start to its foot brings the whole
  // copy into it.
  const auto [foot, way] = RiseFrom(surface, plane);
  const auto base = surface.Profile().Clone();
  base->Move(base->StartPoint(), foot);
  Dtk_dir pull = surface.Direction().GetNormalized();
  // The pull has to point to the farther end, whichever way d runs.
  if (way.DotProduct(pull) < 0) pull.Reverse();
  Dtk_dir first = base->DerivativeAt(base->Start()).GetNormalized();
  Dtk_dir last = base->DerivativeAt(base->End()).GetNormalized();
  // Both ends are the same point here. The sum of the two unit tangents gives them one common
  // direction, so that the first and last ruling coincide even at a corner.
  if (base->IsClosed() && base->IsPeriodic()) first = last = first + last;
  return CDtkTools_MakeDraftRuledSurface(
      *base, {pull, angle, Tilted(pull, first, angle), Tilted(pull, last, angle), way.Norm()});
}

CDtk3d_SRuled::Ptr DraftOnLevel(const CDtk3d_SExtrud& surface, const Dtk_Plane& plane,
                                double angle) {
  const auto profile = CDtk3d_CNurbs::FromCurve(surface.Profile());
  const auto base = profile ? profile->ProjectTilted(plane, 0, kCoarseTolerance) : nullptr;
  if (!base) return nullptr;
  const Dtk_dir way = RiseFrom(surface, plane).way;
  // The sign makes the offset lean to the same side as Tilted does. With a way of 10 along the
  // plane's normal and an angle of 45 degrees, depth is -10 and the top is offset by -10 along
  // normal x C'.
  const double depth = way.DotProduct(plane.normal) > 0 ? -way.Norm() : way.Norm();
  CDtk3d_CNurbs top = base->Translated(way);
  // SetOffset replaces what the curve had, so the offset it already has along the normal is added
  // in.
  top.SetOffset(std::tan(angle) * depth + OffsetAlong(*base, plane.normal), plane.normal);
  auto ruled = CDtk3d_SRuled::Make(*base, top);
  if (ruled) ruled->SetRange(kU, 0, 1);
  return ruled;
}

}  // namespace

// The profile's place

// What turns a tilt of d into a distance.
double CDtk3d_SExtrud::Reach(double tolerance) const {
  // A tilt of 0.001 over a u range of 50 is a distance of 0.05. Unbounded ranges and very small
  // tolerances use 1, which compares the tilt itself. The length may be negative, as u can fall.
  return IsUFinite() && tolerance > 2 * kTolerance ? std::abs(Range(kU).Length()) : 1;
}

// The profile's plane; of those of a straight one, the one that is square to the surface.
std::optional<Dtk_Plane> CDtk3d_SExtrud::SectionPlane() const {
  const auto& [plane, line] = ShapeOfProfile();
  if (!line) return plane;
  // The normal is zero when d runs along the line, which then sweeps out no surface. Otherwise
  // line x normal is the part of d that is square to the line: a line along X and d in the XZ
  // plane give a section plane with the normal Z.
  const Dtk_dir normal = m_direction.CrossProduct(line->direction);
  if (normal.Norm() < kTolerance) return std::nullopt;
  return Dtk_Plane{line->point, line->direction.CrossProduct(normal).GetNormalized()};
}

// Only then is the surface's offset one of the profile.
bool CDtk3d_SExtrud::IsSquareToProfile() const {
  const std::optional<Dtk_Plane> plane = SectionPlane();
  // With the plane square to d, the surface's normal d x C' lies in that plane, so an offset of
  // the profile does the same as one of the surface. An offset that the profile has already must
  // lie in the plane too; a circle's direction isn't checked.
  return plane && CrossNorm(plane->normal, m_direction) <= kTolerance &&
         (!Profile().HasOffset() || Profile().Kind() == CDtk3d_Kind::kCircle ||
          CrossNorm(Profile().OffsetDirection(), m_direction) <= kTolerance);
}

std::optional<CDtk3d_Axis3> CDtk3d_SExtrud::GetPlane(double tolerance) const {
  const std::optional<Dtk_Axis> line = Profile().IsStraight(tolerance);
  if (!line) return std::nullopt;
  Dtk_dir normal = m_direction.CrossProduct(line->direction);
  // Normalize returns the length of d x line, a measure of how far the two are from parallel;
  // times the reach it must exceed the tolerance.
  if (normal.Normalize() * Reach(tolerance) <= tolerance) return std::nullopt;
  return CDtk3d_Axis3(line->point + m_offset * normal, line->direction.CrossProduct(normal),
                      line->direction);
}

// Feet and curves

CDtk3d_Inversion CDtk3d_SExtrud::InvertPoint(const Dtk_pnt& point, std::optional<Dtk_2dpnt> start,
                                             double tolerance, int order) const {
  const auto search = [&] { return CDtk3d_Surf::InvertPoint(point, start, tolerance, order); };
  const std::optional<Dtk_Plane> plane = SectionPlane();
  // The slope is 0 when d lies in the profile's plane, where a point moved along d never gets into
  // it. Such cases, and an offset surface, are left to the general search.
  const double slope = plane ? std::abs(plane->normal.DotProduct(m_direction)) : 0;
  if (std::abs(m_offset) > kTolerance || slope < kTolerance ||
      (ShapeOfProfile().line && slope * Reach(tolerance) < tolerance)) {
    return search();
  }
  const Dtk_pnt inPlane = point.ProjectOnPlaneAlong(*plane, m_direction).point;
  const std::optional<double> vStart = start ? std::optional(start->y) : std::nullopt;
  const CDtk3d_Foot foot = FootOnProfile(inPlane, vStart, tolerance);
  if (!foot.found) return search();

  // Dividing by the squared length keeps u right for a d of any length: for a way of 6 along a d
  // of length 2 it is 12 / 4 = 3.
  const Dtk_2dpnt uv{(point - inPlane).DotProduct(m_direction) / m_direction.SquareNorm(),
                     FoldParamIntoRange(kV, foot.t, vStart, tolerance)};
  CDtk3d_Inversion result;
  // The point is needed for the distance below, so a negative order is raised to 0.
  result.accepted = Evaluate(result.at, uv, std::max(order, 0));
  // Evaluate stores the parameter used on the profile, which may have been led round; the folded
  // one is put back.
  result.at.uv = uv;
  const double distance = Distance(result.at.P, point);
  // When d is square to the profile's plane, or the surface is flat, moving the point along d
  // doesn't change its distance, so the foot is already the nearest point.
  if (ShapeOfProfile().line || IsSquareToProfile() || distance <= tolerance) return result;
  // Beside a surface that leans over, the way along d doesn't end at the nearest point.
  CDtk3d_Inversion nearest = CDtk3d_Surf::InvertPoint(point, uv, tolerance, order);
  // The search starts from the foot that was found and replaces it only by a nearer one.
  return nearest.accepted && Distance(nearest.at.P, point) < distance ? nearest : result;
}

std::unique_ptr<CDtk3d_Curve> CDtk3d_SExtrud::IsoCurve(Along fixed, double value, double from,
                                                       double to) const {
  if (fixed == kV) return CDtk3d_Line::Through(PointAt({from, value}), PointAt({to, value}));
  const bool isBeside = std::abs(m_offset) > kTolerance;
  // On a surface that leans over, the offset leaves the profile's plane, so no offset of the
  // profile can give the curve.
  if (isBeside && !IsSquareToProfile()) return ApproximateIsoCurve(*this, fixed, value, from, to);
  auto curve = PieceOfCurve(Profile(), from, to);
  if (!curve) return nullptr;
  curve->Translate(value * m_direction);
  if (isBeside) {
    // For falling parameters the piece runs backwards and C' turns round, so an offset of 2 has to
    // be given as -2 to stay on the same side. The profile's own offset is added, as SetOffset
    // replaces it.
    curve->SetOffset(OffsetAlong(*curve, m_direction) + (from > to ? -m_offset : m_offset),
                     m_direction);
  }
  return curve;
}

// Other surfaces

CDtk3d_ParamMap CDtk3d_SExtrud::GetParamMapTo(const CDtk3d_Surf& other) const {
  const auto* source = other.As<CDtk3d_SExtrud>();
  if (!source) return CDtk3d_ParamMap::None();
  // The way between the profiles becomes the shift in u. If the other profile lies 3 farther along
  // d, its u = 0 is this surface's u = 3. A way that leaves d can't be matched by a shift, which
  // CheckedParamMap has to find out.
  const Dtk_dir way = WayBetween(Profile(), source->Profile(), m_direction);
  const auto moved = Profile().Clone();
  moved->Translate(way);
  const auto [sense, shift] = ParamChangeBetween(*moved, source->Profile());
  const double uSense = m_direction.DotProduct(source->m_direction) < 0 ? -1 : 1;
  return CheckedParamMap({{{uSense, 0}, {0, sense}}, {way.DotProduct(m_direction), shift}}, other,
                         *this);
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SExtrud::OffsetExact(double distance) const {
  if (!IsSquareToProfile()) return nullptr;
  auto moved = std::make_unique<CDtk3d_SExtrud>(*this);
  CDtk3d_Curve& profile = moved->ChangeProfile();
  // The old offset is cleared and added again along d, so that both end up in one: 1 against d and
  // a distance of 3 give 2.
  profile.SetOffset(0, m_direction);
  profile.Offset(distance + OffsetAlong(Profile(), m_direction), m_direction);
  // The copy has taken over samples from the old place.
  moved->ClearSampleGrid();
  return moved;
}

std::optional<double> CDtk3d_SExtrud::IsOffsetOf(const CDtk3d_Surf& other, double tolerance) const {
  const auto* surface = other.As<CDtk3d_SExtrud>();
  if (!surface || surface->Profile().Kind() != Profile().Kind() ||
      CrossNorm(m_direction, surface->m_direction) * Reach(tolerance) > tolerance) {
    return std::nullopt;
  }
  // An opposite d turns the normal d x C' round, so the other's offset counts with the other sign.
  const double sense = m_direction.DotProduct(surface->m_direction) > 0 ? 1 : -1;
  return OffsetBetween({Profile(), m_offset}, {surface->Profile(), sense * surface->m_offset},
                       m_direction, tolerance, [&](CDtk3d_Curve& own, const CDtk3d_Curve& target) {
                         const Dtk_dir way = target.StartPoint() - own.StartPoint();
                         // Sliding a profile along d leaves the surface as it is, so only such a
                         // way may be taken out before the profiles are compared. One that goes
                         // sideways stays and is part of the difference.
                         if (CrossNorm(way, m_direction) <= tolerance) own.Translate(way);
                       });
}

std::unique_ptr<CDtk3d_Surf> CDtk3d_SExtrud::MakeDraftSurface(const CDtk3d_Axis1& pull,
                                                              double angle) const {
  const std::optional<Dtk_Plane> plane = SectionPlane();
  // A profile without a plane of its own goes on to the level case, which projects it onto the
  // pull's plane.
  if (plane && CrossNorm(plane->normal, m_direction) > kTolerance)
    return DraftOnSlant(*this, {pull.origin, plane->normal}, angle);
  // On a finite u range the angle between d and the pull is weighed by the length over which it
  // acts.
  if (CrossNorm(m_direction, pull.direction) * Reach(1) > kTolerance) return nullptr;
  return DraftOnLevel(*this, pull.AsPlane(), angle);
}
