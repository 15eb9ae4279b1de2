// A few shapes, each expressed by every class of surface that can hold it, and the equation that
// its points satisfy. For TEST_P: testing::ValuesIn(AllShapes()), named by ShapeName.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <ostream>
#include <string>
#include <vector>

#include "sources/util/curves/ConicToNurbs.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_RevolutionSurface.h"
#include "sources/util/surfaces/Dtk_RuledSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "sources/util/surfaces/Dtk_TransformedSurface.h"

struct ShapeRow {
  std::string name;
  std::function<Dtk_SurfacePtr()> make;  // a new surface, not yet bounded
  Dtk_Domain box;                        // a part of it whose inside has normals
  // The signed distance from the shape's meridian, for a point so far from its axis and so high.
  std::function<double(double radius, double height)> meridian;
  double offset = 0;
  Dtk_transfo transform{};

  static constexpr double kSize = 20;  // about that of each shape

  Dtk_SurfacePtr MakeBounded() const {
    const Dtk_SurfacePtr surface = make();
    surface->TrimByDomain(box);
    return surface;
  }
  // So far through the box, from 0 to 1.
  Dtk_2dVector At(double uShare, double vShare) const {
    return {std::lerp(box.uMin, box.uMax, uShare), std::lerp(box.vMin, box.vMax, vShare)};
  }
  double DistanceTo(const Dtk_pnt& point) const;  // 0 on the shape
};

inline void PrintTo(const ShapeRow& row, std::ostream* stream) { *stream << row.name; }
inline std::string ShapeName(const testing::TestParamInfo<ShapeRow>& info) {
  return info.param.name;
}

namespace shapes {

// All shapes stand about this tilted axis.
inline const Dtk_pnt kOrigin{3, -2, 5};
inline const Dtk_dir kX = Dtk_dir(2, 2, -1) / 3, kY = Dtk_dir(-1, 2, 2) / 3,
                     kZ = Dtk_dir(2, -1, 2) / 3;
inline const Dtk_RevolutionFrame kFrame{kOrigin, kZ, kX}, kLeftFrame{kOrigin, kZ, kX, -kY};
inline constexpr double kTurn = 2 * M_PI;

inline Dtk_pnt At(double x, double y, double z) { return kOrigin + x * kX + y * kY + z * kZ; }
inline Dtk_CurvePtr Segment(const Dtk_pnt& from, const Dtk_pnt& to) {
  return Dtk_Line::Create(from, to);
}
inline Dtk_CurvePtr Line(const Dtk_pnt& from, const Dtk_dir& step) {
  return Dtk_Line::CreateFromPointDirection({from, step});
}
inline Dtk_EllipsePtr Ring(double radius, double height) {
  return Dtk_Ellipse::CreateCircle({At(0, 0, height), kZ, kX}, radius);
}
inline Dtk_EllipsePtr Tube(double centre, double radius, const Dtk_Range& range = {0, kTurn}) {
  const Dtk_EllipsePtr circle = Dtk_Ellipse::CreateCircle({At(centre, 0, 0), -kY, kX}, radius);
  circle->TrimByParameters(range.start, range.end);
  return circle;
}

// The profile, in the plane of X and Z, turned exactly: u goes round.
inline Dtk_NurbsSurfacePtr RationalNet(const Dtk_NurbsCurve& profile) {
  const Dtk_NurbsCurvePtr ring = Dtk_EllipseToRationalNurbs(*Ring(1, 0));
  Dtk_NurbsSurfaceArrays arrays{ring->GetDegree(), profile.GetDegree(), ring->GetFullKnotVector(),
                                profile.GetFullKnotVector()};
  for (size_t i = 0; i < ring->GetNumPoints(); ++i)
    for (size_t j = 0; j < profile.GetNumPoints(); ++j) {
      const Dtk_dir place = profile.GetPoint(j) - kOrigin;
      arrays.points.PushBack(At(0, 0, place.DotProduct(kZ)) +
                             place.DotProduct(kX) * (ring->GetPoint(i) - kOrigin));
      arrays.weights.PushBack(ring->GetWeight(i) * profile.GetWeight(j));
    }
  return Dtk_NurbsSurface::Create(arrays);
}

inline std::vector<ShapeRow> Planes() {
  const auto plane = [](double, double height) { return height; };
  return {{"Plane",
           [] {
             return Dtk_PlaneSurface::Create({kOrigin, kZ}, 2 * kX, 3 * kY);
           },
           {-4, 5, -1, 3},
           plane},
          {"PlaneExtruded",
           [] { return Dtk_LinearExtrusionSurface::Create(Line(kOrigin, 2 * kX), 3 * kY + kX); },
           {-4, 5, -1, 3},
           plane},
          {"PlaneTurned",
           [] { return Dtk_RevolutionSurface::Create(Segment(At(4, 0, 0), At(12, 0, 0)), kFrame); },
           {0, kTurn, 0, 1},
           plane},
          {"PlaneRuled",
           [] {
             const Dtk_CurvePtr second = Line(At(0, 8, 0), kX);
             second->TrimByParameters(2, 9);
             return Dtk_RuledSurface::Create(Segment(kOrigin, At(10, 0, 0)), second);
           },
           {0, 1, 0, 1},
           plane},
          {"PlaneNet",
           [] {
             return Dtk_NurbsSurface::Create(
                 Dtk_NurbsSurfaceArrays{1,
                                        1,
                                        {0, 0, 1, 1},
                                        {2, 2, 5, 5},
                                        {kOrigin, At(0, 9, 0), At(10, 0, 0), At(12, 10, 0)}});
           },
           {0, 1, 2, 5},
           plane}};
}

inline std::vector<ShapeRow> Cylinders() {
  const auto cylinder = [](double radius, double) { return radius - 10; };
  return {{"Cylinder",
           [] { return Dtk_CylindricalSurface::Create(kFrame, 10); },
           {0, kTurn, -5, 15},
           cylinder},
          {"CylinderLeftLongAxis",
           [] {
             return Dtk_CylindricalSurface::Create({kOrigin, 3 * kZ, 2 * kX, -kY}, 10);
           },
           {5, 8, -2, 4},
           cylinder},
          {"CylinderExtruded",
           [] { return Dtk_LinearExtrusionSurface::Create(Ring(10, 0), -3 * kZ); },
           {-1, 2, 0, 5},
           cylinder},
          {"CylinderTurned",
           [] { return Dtk_RevolutionSurface::Create(Line(At(10, 0, 0), 3 * kZ), kLeftFrame); },
           {0, kTurn, -2, 4},
           cylinder},
          {"CylinderStandard",
           [] {
             return Dtk_StandardRevolutionSurface::Create(Segment(At(0, 10, 0), At(0, 10, 15)),
                                                          kFrame);
           },
           {0, 1, -1, 3},
           cylinder},
          {"CylinderRuled",
           [] { return Dtk_RuledSurface::Create(Ring(10, 0), Ring(10, 15)); },
           {0, kTurn, -0.25, 1},
           cylinder},
          {"CylinderNet",
           [] { return RationalNet(*Segment(At(10, 0, 0), At(10, 0, 15))->ToNurbs()); },
           {0, kTurn, 0, 1},
           cylinder}};
}

// Radius 10 at the origin, half-angle 30 degrees: the apex is 20 down the side.
inline std::vector<ShapeRow> Cones() {
  constexpr Dtk_ConeShape kShape{10, M_PI / 6};
  const auto cone = [](double radius, double height) {
    return (radius - 10) * std::sqrt(0.75) - height / 2;
  };
  const Dtk_pnt apex = At(0, 0, -20 * std::sqrt(0.75));
  return {{"Cone",
           [=] { return Dtk_ConicalSurface::Create(kFrame, kShape); },
           {0, kTurn, -12, 5},
           cone},
          {"ConeLeftLongX",
           [=] {
             return Dtk_ConicalSurface::Create({kOrigin, 3 * kZ, 2 * kX, -kY}, kShape);
           },
           {-1, 2, -5, 3},
           cone},
          {"ConeBeyondApex",
           [=] { return Dtk_ConicalSurface::Create(kFrame, kShape); },
           {0, kTurn, -40, -30},
           cone},
          {"ConeTurned",
           [=] { return Dtk_RevolutionSurface::Create(Segment(apex, At(10, 0, 0)), kFrame); },
           {0, kTurn, 0.4, 1},
           cone},
          {"ConeStandard",
           [=] {
             return Dtk_StandardRevolutionSurface::Create(Segment(apex, At(10, 0, 0)), kLeftFrame);
           },
           {0.4, 1, 0, kTurn},
           cone},
          {"ConeRuled",
           [=] { return Dtk_RuledSurface::Create(Ring(10, 0), Segment(apex, apex)); },
           {0, kTurn, 0, 0.6},
           cone}};
}

inline std::vector<ShapeRow> Spheres() {
  const auto sphere = [](double radius, double height) { return std::hypot(radius, height) - 10; };
  constexpr double kPole = M_PI / 2;
  const auto half = [=] { return Tube(0, 10, {-kPole, kPole}); };
  return {{"Sphere",
           [] { return Dtk_SphericalSurface::Create(kFrame, 10); },
           {0, kTurn, -kPole, kPole},
           sphere},
          {"SphereLeft",
           [] {
             return Dtk_SphericalSurface::Create({kOrigin, 3 * kZ, 2 * kX, -kY}, 10);
           },
           {5, 8, 0, kPole},
           sphere},
          {"SphereTurned",
           [=] { return Dtk_RevolutionSurface::Create(half(), kFrame); },
           {0, kTurn, -kPole, kPole},
           sphere},
          {"SphereStandard",
           [=] { return Dtk_StandardRevolutionSurface::Create(half(), kLeftFrame); },
           {-1, kPole, 1, 4},
           sphere},
          {"SphereNet",
           [=] { return RationalNet(*Dtk_EllipseToRationalNurbs(*half())); },
           {0, kTurn, -kPole, kPole},
           sphere}};
}

// The spindle's tube crosses the axis at v = +-2.214.
inline std::vector<ShapeRow> Tori() {
  const auto torus = [](double radius, double height) {
    return std::hypot(radius - 10, height) - 3;
  };
  const auto spindle = [](double radius, double height) {
    return std::hypot(radius - 3, height) - 5;
  };
  return {{"Torus",
           [] {
             return Dtk_ToroidalSurface::Create(kFrame, {10, 3});
           },
           {0, kTurn, 0, kTurn},
           torus},
          {"TorusLeftLongX",
           [] {
             return Dtk_ToroidalSurface::Create({kOrigin, 3 * kZ, 2 * kX, -kY}, {10, 3});
           },
           {-1, 2, 5, 8},
           torus},
          {"TorusTurned",
           [] { return Dtk_RevolutionSurface::Create(Tube(10, 3), kLeftFrame); },
           {0, kTurn, 0, kTurn},
           torus},
          {"TorusStandard",
           [] { return Dtk_StandardRevolutionSurface::Create(Tube(10, 3), kFrame); },
           {-1, 3, 0, kTurn},
           torus},
          {"TorusNet",
           [] { return RationalNet(*Dtk_EllipseToRationalNurbs(*Tube(10, 3))); },
           {0, kTurn, 0, kTurn},
           torus},
          {"Spindle",
           [] {
             return Dtk_ToroidalSurface::Create(kFrame, {3, 5});
           },
           {0, kTurn, -1.9, 1.9},
           spindle},
          {"SpindleInside",
           [] {
             return Dtk_ToroidalSurface::Create(kLeftFrame, {3, 5});
           },
           {0, kTurn, 2.7, 3.6},
           spindle},
          {"SpindleTurned",
           [] { return Dtk_RevolutionSurface::Create(Tube(3, 5), kFrame); },
           {0, kTurn, -1.9, 1.9},
           spindle},
          {"SpindleNet",
           [] {
             return RationalNet(*Dtk_EllipseToRationalNurbs(*Tube(3, 5, {-1.9, 1.9})));
           },
           {0, kTurn, -1.9, 1.9},
           spindle}};
}

inline ShapeRow Offset(ShapeRow row, double distance) {
  row.name += distance > 0 ? "OffsetAhead" : "OffsetBehind";
  row.make = [base = row.make, distance] { return Dtk_OffsetSurface::Create(base(), distance); };
  row.offset = distance;
  return row;
}

// Turned, mirrored, enlarged and moved.
inline ShapeRow Transformed(ShapeRow row) {
  row.name += "Transformed";
  row.transform = Dtk_transfo(kY, kX, kZ, {-7, 4, 1}, 1.5);
  row.make = [base = row.make, by = row.transform] {
    return Dtk_TransformedSurface::Create(base(), by);
  };
  return row;
}

}  // namespace shapes

// The point may belong to either half of the meridian's plane.
inline double ShapeRow::DistanceTo(const Dtk_pnt& point) const {
  Dtk_transfo back = transform;
  back.Invert();
  const Dtk_pnt local = back.TransformPoint(point);
  const double radius = shapes::kFrame.DistanceFromAxis(local);
  const double height = (local - shapes::kOrigin).DotProduct(shapes::kZ);
  const auto from = [&](double r) {
    return std::abs(std::abs(meridian(r, height)) - std::abs(offset));
  };
  return std::min(from(radius), from(-radius));
}

// Without offsets and transforms.
inline std::vector<ShapeRow> BareShapes() {
  std::vector<ShapeRow> rows;
  for (const std::vector<ShapeRow>& some :
       {shapes::Planes(), shapes::Cylinders(), shapes::Cones(), shapes::Spheres(), shapes::Tori()})
    rows.insert(rows.end(), some.begin(), some.end());
  return rows;
}

inline std::vector<ShapeRow> AllShapes() {
  std::vector<ShapeRow> rows;
  for (const ShapeRow& row : BareShapes())
    rows.insert(rows.end(),
                {row, shapes::Offset(row, 1), shapes::Offset(row, -1), shapes::Transformed(row)});
  return rows;
}
