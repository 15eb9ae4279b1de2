/*
 * Builds bodies for tests from contours and turned profiles. A shape becomes rings of directed
 * edges, the rings become flat or curved faces, and Solid or Sheet gathers the faces in a shell of
 * the builder's one body. Vertices, straight edges and rims are kept in maps and reused, so faces
 * that meet share them; faces must therefore come from the same builder as the body they go into.
 * Rings are passed around with the face to their left as seen from outside, and Face turns them
 * where the surface looks inward. The style changes how a shape is stored, such as its handedness,
 * seams, orientation bits and parameter scale, while the shape itself stays the same.
 */
#include "tests/xt/BodyBuilder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Lump.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/Dtk_Volume.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kGrid = 1e-7;  // points that round to one place of it are one vertex
const Dtk_dir kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// Null for an edge that has shrunk to a point on the axis, so callers test the result where such
// edges can occur.
Dtk_CurvePtr CurveOf(const Dtk_EdgePtr& edge) { return edge->GetCurve(Dtk_Edge::Trim::kAsStored); }

Dtk_CurvePtr Moved(const Dtk_CurvePtr& curve, const Dtk_transfo& transform) {
  // A line is made anew from its moved ends. Other curves are cloned first, because Transform
  // changes the curve itself and the original may belong to an edge.
  if (curve->GetType() == DTK_TYPE_LINE) {
    return Dtk_Line::Create(transform.TransformPoint(curve->StartPoint()),
                            transform.TransformPoint(curve->EndPoint()));
  }
  const Dtk_CurvePtr copy = Dtk_CloneCurve(curve);
  copy->Transform(transform);
  return copy;
}

// Over the apex, where there is one.
Dtk_Domain Loosened(const Dtk_Domain& box, const Dtk_Surface& surface) {
  // On a torus v is an angle too, so the loose box takes the full turn in v, whatever part of it
  // the face covers.
  if (surface.GetType() == DTK_TYPE_TOROIDAL_SURFACE) return {box.uMin, box.uMax, 0, kTurn};
  const bool goesOn = surface.GetNaturalDomain().value.vMax >= kUnbounded;
  return goesOn ? Dtk_Domain{box.uMin, box.uMax, box.vMin - 20, box.vMax + 1000} : box;
}

Dtk_pnt InSpace(const ProfilePoint& point) { return {point.radius, 0, point.height}; }

}  // namespace

// --- Contours ---

Contour PolygonContour(const std::vector<Dtk_pnt>& corners) {
  // The modulo leads the last line back to the first corner, so n corners give n lines and the
  // start must not be repeated at the end.
  Contour contour;
  for (size_t i = 0; i < corners.size(); ++i)
    contour.push_back(Dtk_Line::Create(corners[i], corners[(i + 1) % corners.size()]));
  return contour;
}

// Counter-clockwise seen from above for a positive width and depth, as an outer contour has to be.
Contour RectangleContour(const Dtk_pnt& corner, double width, double depth) {
  return PolygonContour(
      {corner, corner + width * kX, corner + width * kX + depth * kY, corner + depth * kY});
}

// The axis points down, so the circle runs clockwise seen from above and has the material around
// the hole to its left.
Contour RoundHole(const Dtk_pnt& centre, double radius) {
  return {Dtk_Ellipse::CreateCircle({centre, -kZ, kX}, radius)};
}

// Goes up first and then to the right, which is clockwise: the opposite sense to RectangleContour.
Contour SquareHole(double x, double y, double side) {
  return PolygonContour({{x, y, 0}, {x, y + side, 0}, {x + side, y + side, 0}, {x + side, y, 0}});
}

// --- Vertices, edges and loops ---

BodyBuilder::Ring BodyBuilder::Backwards(const Ring& ring) {
  // Both the order and each side are reversed, so the sides still join end to start.
  Ring backwards;
  for (auto side = ring.rbegin(); side != ring.rend(); ++side)
    backwards.push_back(Backwards(*side));
  return backwards;
}

// The corners follow the direction of the side, but the uv curve has to run with the edge. For a
// side that goes against its edge they are therefore swapped.
BodyBuilder::Side BodyBuilder::Between(Side side, const Dtk_pnt& uvStart, const Dtk_pnt& uvEnd) {
  side.uvCurve = side.isAlong ? Dtk_Line::Create(uvStart, uvEnd) : Dtk_Line::Create(uvEnd, uvStart);
  return side;
}

BodyBuilder::Ring BodyBuilder::Between(Ring sides, const std::vector<Dtk_pnt>& uvCorners) {
  // Side i goes from corner i to the next one, and the last side returns to corner 0. at() throws
  // if there are fewer corners than sides.
  for (size_t i = 0; i < sides.size(); ++i)
    sides[i] = Between(sides[i], uvCorners.at(i), uvCorners.at((i + 1) % sides.size()));
  return sides;
}

Dtk_VertexPtr BodyBuilder::Vertex(const Dtk_pnt& point) {
  // In units of the grid, 1 and 1.00000003 both round to 10000000 and so share a vertex, which
  // keeps the point that came first.
  const Dtk_pnt place = point / kGrid;
  Dtk_VertexPtr& vertex =
      m_vertices[{std::llround(place.x), std::llround(place.y), std::llround(place.z)}];
  if (!vertex) {
    vertex = Dtk_Vertex::Create(m_body);
    vertex->SetPoint(Dtk_Point::Create(point));
  }
  return vertex;
}

// Makes a new edge on every call, with shared vertices; reusing edges is left to SideOn and Rim.
// The curve may be null. Without a positive tolerance in the style, none is set.
Dtk_EdgePtr BodyBuilder::Edge(const Dtk_CurvePtr& curve, const Dtk_pnt& start, const Dtk_pnt& end) {
  const Dtk_EdgePtr edge = Dtk_Edge::Create(m_body);
  edge->SetCurve(curve);
  edge->SetStartVertex(Vertex(start));
  edge->SetEndVertex(Vertex(end));
  if (m_style.edgeTolerance > 0) edge->SetTolerance(m_style.edgeTolerance);
  return edge;
}

BodyBuilder::Side BodyBuilder::SideOn(const Dtk_CurvePtr& curve) {
  const Dtk_pnt start = curve->StartPoint(), end = curve->EndPoint();
  // Curves other than lines get a new edge each time, since two of them can join the same vertices
  // by different ways. To share such an edge, pass on its Side, as Prism does.
  if (curve->GetType() != DTK_TYPE_LINE) return {Edge(curve, start, end)};
  const Dtk_ID from = Vertex(start)->GetID(), to = Vertex(end)->GetID();
  // The key ignores direction. After a line from vertex 3 to 5, one from 5 to 3 finds the same
  // edge and comes back with isAlong false.
  Dtk_EdgePtr& edge = m_lines[std::minmax(from, to)];
  if (!edge) edge = Edge(curve, start, end);
  return {edge, edge->GetStartVertexId() == from};
}

// Counter-clockwise. On the axis it has no curve.
BodyBuilder::Side BodyBuilder::Rim(const Dtk_pnt& start) {
  // The edge starts and ends at the same vertex and stands for the pole of the surface. It is not
  // kept in the map.
  if (std::abs(start.x) < kGrid) return {Edge(nullptr, start, start)};
  // Found by the vertex where the circle starts, so two walls that meet at a profile point get the
  // same rim. The radius is start.x, so the profile has to lie on the positive side of x.
  Dtk_EdgePtr& edge = m_rims[Vertex(start)->GetID()];
  if (!edge) edge = SideOn(Dtk_Ellipse::CreateCircle({{0, 0, start.z}, kZ, kX}, start.x)).edge;
  return {edge};
}

BodyBuilder::Ring BodyBuilder::RingAt(const Contour& contour, double height) {
  Ring ring;
  // The height is added to the z that the contour already has; the axes stay as they are.
  for (const Dtk_CurvePtr& curve : contour)
    ring.push_back(SideOn(Moved(curve, Dtk_transfo(kX, kY, kZ, {0, 0, height}))));
  return ring;
}

BodyBuilder::Ring BodyBuilder::RingBetween(const Dtk_CurvePtr& first, const Dtk_CurvePtr& second) {
  // Along the first curve, across to the end of the second, back along that, and across to the
  // start. The cross lines go through SideOn, so neighbouring faces can share them.
  return {SideOn(first), SideOn(Dtk_Line::Create(first->EndPoint(), second->EndPoint())),
          Backwards(SideOn(second)),
          SideOn(Dtk_Line::Create(second->StartPoint(), first->StartPoint()))};
}

// The ring has the face to its left in (u, v).
void BodyBuilder::AddLoop(Dtk_Face& face, const Ring& ring) {
  // With turned bits the ring is walked the other way round, and the loop and its coedges are
  // marked as reversed to make up for it. The face is the same in both styles.
  const bool isTurned = m_style.hasTurnedBits;
  const Dtk_LoopPtr loop = Dtk_Loop::Create(m_body, ring.size());
  loop->SetOrientation(OrientationOf(!isTurned));
  for (const Side& side : isTurned ? Backwards(ring) : ring) {
    const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(m_body);
    coedge->SetEdge(side.edge);
    coedge->SetOrientation(OrientationOf(!isTurned));
    if (m_style.hasUVCurves) {
      // Reverse changes the curve itself, so a uv curve must belong to one side only. Between and
      // FlatFace make a new one for each side.
      if (isTurned) side.uvCurve->Reverse();
      coedge->SetUVCurve(side.uvCurve);
    }
    // Comparing with isTurned undoes the flip that Backwards gave the side, so the direction of
    // the edge is stored alike in both styles.
    loop->AddCoedge(coedge, OrientationOf(side.isAlong != isTurned));
  }
  // The first ring added is marked as the outer one, so callers must put the outer ring first.
  face.AddLoop(loop, face.GetNumLoops() == 0 ? Dtk_Mark::kYes : Dtk_Mark::kNo);
}

// --- Single faces ---

Dtk_OrientedFace BodyBuilder::Face(const Dtk_SurfacePtr& surface, const Dtk_Domain& box,
                                   bool looksOut, const std::vector<Ring>& rings) {
  const Dtk_FacePtr face = Dtk_Face::Create(m_body);
  face->SetSurface(surface);
  face->SetDomain(m_style.hasLooseBoxes ? Loosened(box, *surface) : box);
  // Where the normal of the surface points into the material, a ring that is right from outside
  // has the face to its right in (u, v), so it is reversed.
  for (const Ring& ring : rings) AddLoop(*face, looksOut ? ring : Backwards(ring));
  return {face, OrientationOf(looksOut)};
}

Dtk_OrientedFace BodyBuilder::FlatFace(const Dtk_Plane& outside, std::vector<Ring> rings) {
  const double length = m_style.axisLength;
  // In the left-handed style the plane looks inward, and Face is told so below.
  const Dtk_dir normal = outside.normal.GetNormalized() * (m_style.isLeftHanded ? -1 : 1);
  const Dtk_dir u = normal.AnyPerpendicular(), v = normal.CrossProduct(u);
  // Built as the way from parameters to space and then inverted. The plane's axes are as long as
  // the style says: with an axis length of 2, a point 6 along u has the parameter 3.
  Dtk_transfo toParameters(u, v, normal, outside.point, length);
  toParameters.Invert();
  Dtk_Box box;
  for (Ring& ring : rings) {
    for (Side& side : ring) {
      // Made from the curve of the edge, so it runs with the edge even where the side does not, as
      // in Between. The boxes of these curves add up to the domain.
      side.uvCurve = Moved(CurveOf(side.edge), toParameters);
      box.Merge(side.uvCurve->GetBoundingBox().value);
    }
  }
  return Face(Dtk_PlaneSurface::Create({outside.point, normal}, length * u, length * v),
              {box.min.x, box.max.x, box.min.y, box.max.y}, !m_style.isLeftHanded, rings);
}

// The sides: around at the start of the profile, along it, back around, and back along it.
Dtk_OrientedFace BodyBuilder::CurvedFace(const TurnedWall& wall, const std::array<Side, 4>& sides) {
  const bool angleIsU = wall.angle == Along::kU;
  const auto uv = [&](double around, double along) {
    return angleIsU ? Dtk_pnt{around, along, 0} : Dtk_pnt{along, around, 0};
  };
  // Corner i is the start of side i. The walk is the same whether the angle is u or v; uv puts the
  // two values in their places.
  const Dtk_pnt corners[] = {
      uv(wall.around.start, wall.along.start), uv(wall.around.end, wall.along.start),
      uv(wall.around.end, wall.along.end), uv(wall.around.start, wall.along.end)};
  // The wall is closed when the two sides along the profile are one edge. Without seams that edge
  // is left out, and each rim becomes a loop of its own instead of part of one ring of four sides.
  const bool dropsSeam = !m_style.hasSeams && sides[1].edge == sides[3].edge;
  std::vector<Ring> rings(dropsSeam ? 0 : 1);
  std::vector<Dtk_VertexPtr> poles;
  Dtk_Box box;
  for (size_t i = 0; i < sides.size(); ++i) {
    box.Merge(corners[i]);
    // Sides 1 and 3 are the seam. If the rims are one edge too, the wall is closed both ways, as a
    // whole torus is, and the face ends up without any ring.
    if (dropsSeam && (i % 2 == 1 || sides[0].edge == sides[2].edge)) continue;
    // A side without a curve is a pole. With a seam the ring just closes over it; without one the
    // pole is kept as a loop of a single vertex.
    if (!CurveOf(sides[i].edge) && !m_style.hasCollapsedCoedges) {
      if (dropsSeam) poles.push_back(*sides[i].edge->GetStartVertex());
      continue;
    }
    if (dropsSeam) rings.emplace_back();
    rings.back().push_back(Between(sides[i], corners[i], corners[(i + 1) % 4]));
  }
  // With the angle as u, the ring runs counter-clockwise in (u, v) when both ranges rise or both
  // fall. A left-handed full turn from 2 pi to 0 with a rising profile makes the product negative,
  // so the surface looks in. Exchanging u and v turns the answer round.
  const bool looksOut = (wall.around.Length() * wall.along.Length() > 0) == angleIsU;
  const Dtk_OrientedFace face =
      Face(wall.surface, {box.min.x, box.max.x, box.min.y, box.max.y}, looksOut, rings);
  for (const Dtk_VertexPtr& pole : poles) face.face->AddVertexLoop(pole);
  return face;
}

Dtk_OrientedFace BodyBuilder::PrismWall(const Side& bottom, const Side& top) {
  const Dtk_CurvePtr curve = CurveOf(bottom.edge);
  Dtk_pnt start = curve->StartPoint(), end = curve->EndPoint();
  // Puts the ends in the order in which the ring passes them, which the normal and the upright
  // sides below depend on.
  if (!bottom.isAlong) std::swap(start, end);
  const Dtk_dir up = (CurveOf(top.edge)->StartPoint().z - start.z) * kZ;
  // SideOn finds the upright line again for the next wall, so this right edge is its left one. For
  // a full circle start and end coincide, and both sides are one edge, the seam.
  const Side right = SideOn(Dtk_Line::Create(end, end + up));
  const Side left = Backwards(SideOn(Dtk_Line::Create(start, start + up)));
  if (curve->GetType() == DTK_TYPE_LINE)
    return FlatFace({start, (end - start).CrossProduct(up)},
                    {{bottom, right, Backwards(top), left}});

  // The surface moves this far for one unit along the axis. For a wall of height 10 and an axis
  // length of 2, the range is 0 to 5, or 0 to -5 when left-handed.
  const double speed = m_style.axisLength * (m_style.isLeftHanded ? -1 : 1);
  TurnedWall wall{.profile = nullptr,
                  .along = {0, up.z / speed},
                  .around = {curve->GetParamMin(), curve->GetParamMax()}};
  // The cylinder takes the x and y directions of the circle, so its angle is the parameter of the
  // edge, also for a hole that runs clockwise. Any other curve is extruded, as a clone that the
  // edge does not share.
  if (const auto* circle = dtk_Cast<Dtk_Ellipse>(curve.get()); circle && circle->IsCircle()) {
    wall.surface = Dtk_CylindricalSurface::Create(
        {circle->GetCenterPoint(), speed * kZ, circle->GetXDirection(), circle->GetYDirection()},
        circle->GetMajorRadius());
  } else {
    wall.surface = Dtk_LinearExtrusionSurface::Create(Dtk_CloneCurve(curve), speed * kZ);
  }
  return CurvedFace(wall, {bottom, right, Backwards(top), left});
}

Dtk_OrientedFace BodyBuilder::TurnedFace(const TurnedWall& wall) {
  const Dtk_pnt start = wall.profile->StartPoint(), end = wall.profile->EndPoint();
  const Side first = Rim(start), last = Backwards(Rim(end));
  // A wall without a surface is level, because StraightWall sets none when the height does not
  // change. It becomes a flat disc or ring below.
  if (wall.surface) {
    const Side seam = SideOn(wall.profile);
    return CurvedFace(wall, {first, seam, last, Backwards(seam)});
  }
  // A level profile that runs inward is a top, one that runs outward a bottom. The larger rim is
  // put first, since the first ring becomes the outer loop.
  const bool looksUp = start.x > end.x;
  std::vector<Ring> rings = {{looksUp ? first : last}, {looksUp ? last : first}};
  // The inner rim lies on the axis here and has no curve, so the face is a full disc with one
  // ring.
  if (!CurveOf(rings[1][0].edge)) rings.pop_back();
  return FlatFace({{0, 0, start.z}, looksUp ? kZ : -kZ}, rings);
}

// --- Shapes ---

BodyBuilder::Faces BodyBuilder::Flat(const std::vector<Contour>& contours) {
  // The first contour is the outer one, and the others are holes.
  std::vector<Ring> rings;
  for (const Contour& contour : contours) rings.push_back(RingAt(contour, 0));
  return {FlatFace({{}, kZ}, rings)};
}

BodyBuilder::Faces BodyBuilder::Polygon(const std::vector<Dtk_pnt>& corners) {
  // Sums the normals of all triangles from the first corner, so three corners in one line add
  // nothing and dents in the outline cancel out.
  Dtk_dir normal;
  for (size_t i = 2; i < corners.size(); ++i)
    normal = normal + (corners[i - 1] - corners[0]).CrossProduct(corners[i] - corners[0]);
  return {FlatFace({corners[0], normal}, {RingAt(PolygonContour(corners), 0)})};
}

BodyBuilder::Faces BodyBuilder::Prism(const std::vector<Contour>& contours, double bottom,
                                      double top) {
  std::vector<Ring> below, above;
  // The first two places are kept for the bottom and the top, which can be made only when all
  // rings are known. The walls follow from index 2, contour by contour.
  Faces faces(2);
  for (const Contour& contour : contours) {
    const Ring lower = RingAt(contour, bottom), upper = RingAt(contour, top);
    for (size_t i = 0; i < lower.size(); ++i) faces.push_back(PrismWall(lower[i], upper[i]));
    // Seen from below the contour runs the other way. The same sides go to the walls and to the
    // ends, which is what makes them share a curved edge.
    below.push_back(Backwards(lower));
    above.push_back(upper);
  }
  faces[0] = FlatFace({{0, 0, bottom}, -kZ}, below);
  faces[1] = FlatFace({{0, 0, top}, kZ}, above);
  return faces;
}

BodyBuilder::Faces BodyBuilder::Block(const Dtk_pnt& corner, const Dtk_dir& size) {
  // The contour stays at height 0 because RingAt adds the height; corner.z there as well would
  // count twice.
  return Prism({RectangleContour({corner.x, corner.y, 0}, size.x, size.y)}, corner.z,
               corner.z + size.z);
}

BodyBuilder::Faces BodyBuilder::Turned(const std::vector<TurnedWall>& walls) {
  Faces faces;
  // Each wall should start where the one before it ends, so that Rim finds their common edge.
  for (const TurnedWall& wall : walls) faces.push_back(TurnedFace(wall));
  return faces;
}

BodyBuilder::Faces BodyBuilder::Turned(std::initializer_list<ProfilePoint> corners) {
  std::vector<TurnedWall> walls;
  // n corners give n - 1 walls, and at least one corner is needed. The profile is not closed here:
  // it has to start and end on the axis or repeat its first corner.
  for (auto to = corners.begin() + 1; to != corners.end(); ++to)
    walls.push_back(StraightWall(to[-1], *to));
  return Turned(walls);
}

BodyBuilder::Faces BodyBuilder::Capped(const TurnedWall& wall) {
  const Dtk_pnt start = wall.profile->StartPoint(), end = wall.profile->EndPoint();
  std::vector<TurnedWall> walls = {wall};
  // A disc is added at an end that lies off the axis. It goes in front of the wall or behind it,
  // so the whole profile still runs from axis to axis.
  if (start.x > kGrid) walls.insert(walls.begin(), StraightWall({0, start.z}, {start.x, start.z}));
  if (end.x > kGrid) walls.push_back(StraightWall({end.x, end.z}, {0, end.z}));
  return Turned(walls);
}

// --- Walls ---

Dtk_RevolutionFrame BodyBuilder::Frame(const Dtk_pnt& origin) const {
  // The left-handed frame mirrors y only, so its angle grows clockwise seen from above.
  return {origin, kZ, kX, m_style.isLeftHanded ? -kY : kY};
}

Dtk_Range BodyBuilder::FullTurn() const {
  // Falling in the mirrored frame, so the walk in space is counter-clockwise in both styles, as
  // the circles of Rim are.
  return m_style.isLeftHanded ? Dtk_Range{kTurn, 0} : Dtk_Range{0, kTurn};
}

TurnedWall BodyBuilder::StraightWall(const ProfilePoint& from, const ProfilePoint& to) const {
  TurnedWall wall{.profile = Dtk_Line::Create(InSpace(from), InSpace(to)), .around = FullTurn()};
  const double rise = to.height - from.height;
  // A level wall is returned without a surface, which TurnedFace takes as the sign for a flat
  // face.
  if (rise == 0) return wall;
  // Signed: from radius 2 to 4 over a rise of 2 it is 45 degrees, and from 4 to 2 it is -45. Zero
  // means a cylinder.
  const double halfAngle = std::atan((to.radius - from.radius) / rise);
  Dtk_RevolutionFrame frame = Frame({0, 0, from.height});
  (halfAngle == 0 ? frame.axis : frame.x) *= m_style.axisLength;
  if (halfAngle == 0)
    wall.surface = Dtk_CylindricalSurface::Create(frame, from.radius);
  else
    wall.surface = Dtk_ConicalSurface::Create(frame, {from.radius, halfAngle});
  // The rise divided by the cosine is the length along the slope, 2.83 for a rise of 2 at 45
  // degrees. Dividing by the axis length makes up for the stretched frame above.
  wall.along = {0, rise / (m_style.axisLength * std::cos(halfAngle))};
  return wall;
}

TurnedWall BodyBuilder::RoundWall(const ProfilePoint& centre, double radius,
                                  const Dtk_Range& angles) const {
  // The part of a tube that lies beyond the axis is seen half a turn later.
  const bool isBeyond = centre.radius + radius * std::cos((angles.start + angles.end) / 2) < 0;
  // With the centre at radius 1, a tube of 3 and angles around pi, the middle lies at 1 - 3 = -2,
  // beyond the axis. Turning by half a turn puts the profile at radius 2 on the positive side,
  // where Rim needs it.
  const double side = isBeyond ? -1 : 1, sign = angles.Length() > 0 ? 1 : -1;
  const Dtk_dir out = side * kX;
  // The arc starts at the first angle. For a falling range its axis is flipped, so its own
  // parameter still rises from 0 and the trim below can use the plain length.
  const Dtk_CurvePtr arc = Dtk_Ellipse::CreateCircle(
      {Dtk_pnt{0, 0, centre.height} + centre.radius * out, sign * out.CrossProduct(kZ),
       std::cos(angles.start) * out + std::sin(angles.start) * kZ},
      radius);
  arc->TrimByParameters(0, std::abs(angles.Length()));

  Dtk_RevolutionFrame frame = Frame({0, 0, centre.height});
  // The frame turns with the profile, so the angle 0 of the surface stays at the arc that serves
  // as the seam.
  frame.x *= side, frame.y *= side;
  if (centre.radius == 0)
    return {arc, Dtk_SphericalSurface::Create(frame, radius), angles, FullTurn()};
  return {arc, Dtk_ToroidalSurface::Create(frame, {centre.radius, radius}), angles, FullTurn()};
}

TurnedWall BodyBuilder::SpunWall(const Dtk_CurvePtr& profile, Along angle) const {
  // The parameters of the profile serve as the range along it, so a trimmed curve gives just its
  // trimmed part. The curve should lie in the plane of x and z with x not negative.
  TurnedWall wall{
      profile, nullptr, {profile->GetParamMin(), profile->GetParamMax()}, FullTurn(), angle};
  // The two classes differ in which parameter is the angle, and CurvedFace relies on wall.angle to
  // match. The surface gets a clone because the profile itself becomes the curve of the seam.
  if (angle == Along::kU)
    wall.surface = Dtk_RevolutionSurface::Create(Dtk_CloneCurve(profile), Frame({}));
  else
    wall.surface = Dtk_StandardRevolutionSurface::Create(Dtk_CloneCurve(profile), Frame({}));
  return wall;
}

// --- Bodies ---

Dtk_ShellPtr BodyBuilder::Shell(const Faces& faces, bool isInsideOut) {
  const Dtk_ShellPtr shell = Dtk_Shell::Create(m_body, faces.size(), 0);
  // Faces are made to look out of their own shape. Around a void the material is on that outer
  // side, so isInsideOut reverses every face.
  for (const auto& [face, orientation] : faces)
    shell->AddFace(face, OrientationOf(IsForward(orientation) != isInsideOut));
  return shell;
}

Dtk_BodyPtr BodyBuilder::Solid(const Faces& outside, const std::vector<Faces>& voids) {
  const Dtk_LumpPtr lump = Dtk_Lump::Create(m_body);
  const Dtk_VolumePtr volume = Dtk_Volume::Create(m_body);
  m_body->AddLump(lump);
  lump->AddVolume(volume);
  volume->AddOuterShell(Shell(outside));
  // A void is built like a solid shape and turned inside out here, so callers must not reverse its
  // faces themselves.
  for (const Faces& faces : voids) volume->AddClosedShell(Shell(faces, true));
  return m_body;
}

Dtk_BodyPtr BodyBuilder::Sheet(const Faces& faces) {
  // The shell hangs directly on the body, with no lump or volume. As with Solid, the result is the
  // builder's own body, so a second call adds to the same one.
  m_body->AddOpenShell(Shell(faces));
  return m_body;
}
