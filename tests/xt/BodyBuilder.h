// Makes bodies of the model for tests: prisms over outlines with holes, and profiles turned about
// the Z axis. One shape can be had in the many forms in which callers hand it over.
//
//   BodyBuilder builder({.hasUVCurves = false});
//   const Dtk_BodyPtr cone = builder.Solid(builder.Turned({{0, 0}, {5, 0}, {0, 10}}));
#pragma once

#include <array>
#include <map>
#include <vector>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_RevolutionFrame.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Shell.h"

struct BodyStyle {
  bool hasUVCurves = true;
  bool hasSeams = true;             // else each rim of a closed wall is a loop
  bool hasCollapsedCoedges = true;  // at poles; else nothing, or a vertex loop without seams
  bool isLeftHanded = false;        // so the surfaces look the other way
  bool hasTurnedBits = false;       // loops and curves in (u, v) are stored backwards
  double axisLength = 1;            // of planes, cylinders, cones and extrusions
  double edgeTolerance = 0;         // 0 leaves it unset
  bool hasLooseBoxes = false;       // those of cylinders, cones and tori reach far beyond the face
};

// Curves in the plane z = 0 that follow each other, with the material to their left.
using Contour = std::vector<Dtk_CurvePtr>;
Contour PolygonContour(const std::vector<Dtk_pnt>& corners);
Contour RectangleContour(const Dtk_pnt& corner, double width, double depth);
Contour RoundHole(const Dtk_pnt& centre, double radius);
Contour SquareHole(double x, double y, double side = 1);

// In the half plane y = 0, x >= 0.
struct ProfilePoint {
  double radius, height;
};

// One face of a turned shape. Its profile has the material to the left, with Z upwards.
struct TurnedWall {
  Dtk_CurvePtr profile;
  Dtk_SurfacePtr surface{};  // null for a flat wall
  Dtk_Range along{};         // the surface's parameter at the ends of the profile ...
  Dtk_Range around{};        // ... and at those of a counter-clockwise turn from X
  Along angle = Along::kU;
};

// Vertices at one place are one, and so are straight edges between the same two vertices.
class BodyBuilder {
 public:
  using Faces = std::vector<Dtk_OrientedFace>;

  explicit BodyBuilder(const BodyStyle& style = {}) : m_style(style) {}

  // --- Faces. The first contour is the outer one ---
  Faces Flat(const std::vector<Contour>& contours);    // looks upwards
  Faces Polygon(const std::vector<Dtk_pnt>& corners);  // in any plane
  // Its faces: bottom, top, then the walls. Those are planes, cylinders or extrusions.
  Faces Prism(const std::vector<Contour>& contours, double bottom, double top);
  Faces Block(const Dtk_pnt& corner, const Dtk_dir& size);
  Faces Turned(const std::vector<TurnedWall>& walls);
  Faces Turned(std::initializer_list<ProfilePoint> corners);
  Faces Capped(const TurnedWall& wall);  // with flat walls from the axis to its ends, and back

  // --- Walls ---
  TurnedWall StraightWall(const ProfilePoint& from, const ProfilePoint& to) const;
  // A sphere about a centre on the axis, else a torus. The angles are those of the tube.
  TurnedWall RoundWall(const ProfilePoint& centre, double radius, const Dtk_Range& angles) const;
  TurnedWall SpunWall(const Dtk_CurvePtr& profile, Along angle = Along::kV) const;

  // --- Faces by their edges ---
  // An edge as a loop passes it, seen from outside. The curve in (u, v) runs with the edge.
  struct Side {
    Dtk_EdgePtr edge;
    bool isAlong = true;
    Dtk_CurvePtr uvCurve{};
  };
  using Ring = std::vector<Side>;  // has the face to its left

  static Side Backwards(Side side) { return {side.edge, !side.isAlong, side.uvCurve}; }
  static Ring Backwards(const Ring& ring);
  static Side Between(Side side, const Dtk_pnt& uvStart, const Dtk_pnt& uvEnd);  // straight
  static Ring Between(Ring sides, const std::vector<Dtk_pnt>& uvCorners);  // each up to the next

  Side SideOn(const Dtk_CurvePtr& curve);
  Ring RingAt(const Contour& contour, double height = 0);  // above where its curves are
  // Round a strip between two curves that run alike, the first of them forwards.
  Ring RingBetween(const Dtk_CurvePtr& first, const Dtk_CurvePtr& second);
  Dtk_OrientedFace Face(const Dtk_SurfacePtr& surface, const Dtk_Domain& box, bool looksOut,
                        const std::vector<Ring>& rings);

  // --- Each adds to the body, and answers it ---
  // The faces of a void are given as those of a solid.
  Dtk_BodyPtr Solid(const Faces& outside, const std::vector<Faces>& voids = {});
  Dtk_BodyPtr Sheet(const Faces& faces);
  Dtk_ShellPtr Shell(const Faces& faces, bool isInsideOut = false);  // that is in no volume yet
  const Dtk_BodyPtr& Body() const { return m_body; }

 private:
  Dtk_VertexPtr Vertex(const Dtk_pnt& point);
  Dtk_EdgePtr Edge(const Dtk_CurvePtr& curve, const Dtk_pnt& start, const Dtk_pnt& end);
  Side Rim(const Dtk_pnt& start);
  Dtk_RevolutionFrame Frame(const Dtk_pnt& origin) const;
  Dtk_Range FullTurn() const;

  void AddLoop(Dtk_Face& face, const Ring& ring);
  Dtk_OrientedFace FlatFace(const Dtk_Plane& outside, std::vector<Ring> rings);
  Dtk_OrientedFace CurvedFace(const TurnedWall& wall, const std::array<Side, 4>& sides);
  Dtk_OrientedFace PrismWall(const Side& bottom, const Side& top);
  Dtk_OrientedFace TurnedFace(const TurnedWall& wall);

  BodyStyle m_style;
  Dtk_BodyPtr m_body = Dtk_Body::Create();
  std::map<std::array<long long, 3>, Dtk_VertexPtr> m_vertices;
  std::map<std::pair<Dtk_ID, Dtk_ID>, Dtk_EdgePtr> m_lines;
  std::map<Dtk_ID, Dtk_EdgePtr> m_rims;
};
