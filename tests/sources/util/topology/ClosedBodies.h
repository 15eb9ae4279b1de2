// One closed body for each kind of surface, and the volume of a body from its curves in (u, v).
#pragma once

#include <numbers>
#include <string>

#include "numeric/Quadrature.h"
#include "sources/util/curves/CurveInterpolation.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_RuledSurface.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "tests/xt/BodyBuilder.h"

// Volume and area are taken from the same integrand in one pass. Adding and scaling are what the
// nested integrals below need of a value.
struct Measures {
  double volume = 0, area = 0;

  void operator+=(const Measures& other) { volume += other.volume, area += other.area; }
  Measures operator*(double factor) const { return {volume * factor, area * factor}; }
};

// Splits the range into equal pieces, so that each is smooth enough for the quadrature. A range
// that runs backwards gives negative steps, and thus an integral of the opposite sign.
template <class Function>
Measures IntegrateInPieces(const Function& function, const Dtk_Range& range, int pieces) {
  Measures sum;
  const double step = range.Length() / pieces;
  for (int i = 0; i < pieces; ++i)
    sum += Integrate(function, range.start + i * step, range.start + (i + 1) * step, 6);
  return sum;
}

// The volume between the face and the origin, by Green's theorem. Its loops must be closed in
// (u, v).
inline Measures MeasuresOf(const Dtk_Face& face) {
  const Dtk_SurfacePtr surface = face.GetSurface();
  // Where the inner integral starts. Another start would add a function of v alone, which cancels
  // around a closed loop, but it must be finite.
  const double uStart = surface->GetDomain().uMin;
  // Integrates the density along u from uStart to the given point, at constant v. Green's theorem
  // turns the area integral into this value times dv, taken around the loops, so holes that run
  // the other way subtract themselves.
  const auto upTo = [&](const Dtk_pnt& uv) {
    const auto density = [&](double u) {
      std::array<Dtk_dir, 4> table;
      surface->EvaluateDerivatives(u, uv.y, kFirstDerivatives, table, Dtk_Extension::kOffset);
      // The normal is left at its full length, which is the area per du dv. A third of position
      // times normal has the body's volume as its flux: a flat face of area 6 at height 3 gives 3
      // * 6 / 3 = 6, the pyramid down to the origin.
      const Dtk_dir normal = table[2].CrossProduct(table[1]);
      return Measures{table[0].DotProduct(normal) / 3, normal.Norm()};
    };
    return IntegrateInPieces(density, {uStart, uv.x}, 8);
  };
  Measures sum;
  for (size_t i = 0; i < face.GetNumLoops(); ++i) {
    const auto curves = face.GetLoop(i).value->GetUVCurves();
    for (const Dtk_CurvePtr& curve : *curves) {
      const auto along = [&](double t) {
        return upTo(curve->EvaluatePoint(t).value) * curve->EvaluateDerivative(t, 1)->y;
      };
      sum += IntegrateInPieces(along, {curve->GetParamMin(), curve->GetParamMax()}, 8);
    }
  }
  return sum;
}

// Faces that are reversed in their first shell count negatively for the volume, but not for the
// area. For a block from x = 1 to 11 with sides of 600, the two sides give 11 * 600 / 3 - 1 * 600
// / 3 = 2000, a third of its 6000.
inline Measures MeasuresOf(const Dtk_Body& body) {
  Measures sum;
  for (const Dtk_FacePtr& face : body.GetEntities<Dtk_Face>()) {
    const Measures own = MeasuresOf(*face);
    sum += {IsForward(face->GetShellAndOrientation(0)->orientation) ? own.volume : -own.volume,
            own.area};
  }
  return sum;
}

// The expected volume is worked out without MeasuresOf, so that each checks the other.
struct ClosedBody {
  std::string name;
  Dtk_BodyPtr body;
  double volume;
};

// Walls of planes, of extruded lines and of nets, which all have the same parameters.
inline Dtk_BodyPtr MixedBlock(BodyBuilder builder) {
  const BodyBuilder::Faces faces = builder.Block({1, 2, 3}, {10, 20, 30});
  // The first two faces stay planes. Of the others, those with odd numbers become nets and those
  // with even numbers extruded lines.
  for (size_t i = 2; i < faces.size(); ++i) {
    const Dtk_SurfacePtr plane = faces[i].face->GetSurface();
    const Dtk_Domain box = plane->GetDomain();
    // The line starts at the plane's (0, 0) and follows its u derivative, and is extruded along
    // the v derivative. Each (u, v) thus gives the same point as before, and the coedges' curves
    // still fit.
    const Dtk_CurvePtr line = Dtk_Line::CreateFromPointDirection(
        {*plane->EvaluatePoint(0, 0), *plane->EvaluateDerivative(0, 0, 1, 0)});
    line->TrimByParameters(box.uMin, box.uMax);
    faces[i].face->SetSurface(i % 2 ? Dtk_SurfacePtr(plane->ToNurbs())
                                    : Dtk_SurfacePtr(Dtk_LinearExtrusionSurface::Create(
                                          line, *plane->EvaluateDerivative(0, 0, 0, 1))));
  }
  return builder.Solid(faces);
}

inline Dtk_BodyPtr RuledFrustum(BodyBuilder builder) {
  TurnedWall wall = builder.StraightWall({5, 0}, {3, 10});
  // When the builder turns its walls backwards, the length of the range is negative. The circles
  // then go round -z, so that their parameters run with the wall's.
  const Dtk_dir axis(0, 0, wall.around.Length() > 0 ? 1 : -1);
  wall.surface =
      Dtk_RuledSurface::Create(Dtk_Ellipse::CreateCircle({{0, 0, 0}, axis, {1, 0, 0}}, 5),
                               Dtk_Ellipse::CreateCircle({{0, 0, 10}, axis, {1, 0, 0}}, 3));
  // A ruled surface goes from its first rail to its second as v runs from 0 to 1, so the wall's
  // own range no longer applies.
  wall.along = {0, 1};
  return builder.Solid(builder.Turned(
      {builder.StraightWall({0, 0}, {5, 0}), wall, builder.StraightWall({3, 10}, {0, 10})}));
}

// The wall's inside is the offset of its outside.
inline Dtk_BodyPtr Pipe(BodyBuilder builder) {
  const TurnedWall outside = builder.StraightWall({10, 0}, {10, 20});
  TurnedWall inside = builder.StraightWall({8, 20}, {8, 0});
  // The offset follows the normal of the outside, which changes sides with the direction of
  // turning. The sign changes with it, so that the radius goes from 10 to 8 and not to 12.
  inside.surface = Dtk_OffsetSurface::Create(outside.surface, outside.around.Length() > 0 ? -2 : 2);
  // The offset surface has the v of the outside wall, but the profile comes down on the inside, so
  // the range is taken backwards.
  inside.along = {outside.along.end, outside.along.start};
  return builder.Solid(builder.Turned({builder.StraightWall({8, 0}, {10, 0}), outside,
                                       builder.StraightWall({10, 20}, {8, 20}), inside}));
}

// An L of two legs of 20 x 2, whose corner is 50 from the axis.
inline Dtk_BodyPtr TurnedAngle(BodyBuilder builder, Along angle) {
  const std::vector<Dtk_pnt> corners{{50, 0, 0}, {70, 0, 0},  {70, 0, 2},
                                     {52, 0, 2}, {52, 0, 20}, {50, 0, 20}};
  std::vector<TurnedWall> walls;
  // The index wraps round, so the sixth line leads from (50, 0, 20) back to the first corner and
  // closes the profile.
  for (size_t i = 0; i < corners.size(); ++i)
    walls.push_back(
        builder.SpunWall(Dtk_Line::Create(corners[i], corners[(i + 1) % corners.size()]), angle));
  return builder.Solid(builder.Turned(walls));
}

inline ClosedBody ExtrudedSpline(BodyBuilder builder) {
  const Dtk_NurbsCurvePtr profile =
      approximate_curve_points(
          {.points = {{12, 0, 0}, {0, 7, 0}, {-9, 1, 0}, {1, -5, 0}, {12, 0, 0}},
           .parameters = {0, 1, 2, 3, 4},
           .closed = true})
          .value;
  profile->SetClosedFlag(true);
  double area = 0;
  // The enclosed area is the integral of x dy around the profile. It is taken span by span,
  // because the spline is a single polynomial only between neighbouring parameters. The points run
  // counterclockwise, so it is positive.
  for (int span = 0; span < 4; ++span)
    area += Integrate(
        [&](double t) { return profile->EvaluatePoint(t)->x * profile->EvaluateTangent(t)->y; },
        span, span + 1, 4);
  const BodyBuilder::Faces faces = builder.Prism({{profile}}, 0, 15);
  const Dtk_SurfacePtr wall = faces[2].face->GetSurface();
  // Finds the closed edge at the bottom and extrudes its very curve object. A transform that moved
  // the curve once for the edge and once for the surface would move it twice.
  for (const Dtk_EdgePtr& edge : builder.Body()->GetEntities<Dtk_Edge>())
    if (edge->GetCurve()->IsClosed() && edge->GetCurve()->StartPoint().z == 0)
      faces[2].face->SetSurface(Dtk_LinearExtrusionSurface::Create(
          edge->GetCurve(), *wall->EvaluateDerivative(0, 0, 0, 1)));
  return {"extruded spline, whose profile an edge holds", builder.Solid(faces), area * 15};
}

// A parabola's halves are two faces of one surface, whose own curve has no ends.
inline ClosedBody ParabolicPrism() {
  BodyBuilder builder;
  // Called with equal ends, as in half(0, 0), it leaves the parabola untrimmed. All three curves
  // have the same parameters, so each half's curves in (u, v) also fit the shared surface.
  const auto half = [](double from, double to) {
    const Dtk_CurvePtr curve = Dtk_Parabola::Create({{0, 0, 0}, {0, 0, -1}, {1, 0, 0}}, 2);
    if (from < to) curve->TrimByParameters(from, to);
    return curve;
  };
  const Dtk_CurvePtr upper = half(-6, 0), lower = half(0, 6);
  const BodyBuilder::Faces faces = builder.Prism(
      {{upper, lower, Dtk_Line::Create(lower->EndPoint(), upper->StartPoint())}}, 0, 5);
  const Dtk_SurfacePtr shared = Dtk_LinearExtrusionSurface::Create(
      half(0, 0), *faces[2].face->GetSurface()->EvaluateDerivative(0, 0, 0, 1));
  // Faces 2 and 3 are the two halves, in the order of the profile. The closing line's wall keeps
  // its plane.
  for (const size_t wall : {2, 3}) faces[wall].face->SetSurface(shared);
  return {"parabolic prism", builder.Solid(faces), 24 * std::sqrt(28.8)};
}

// Builds everything anew on each call, with one builder per body, so a test may change what it
// gets. The order matters, as a test takes the cylinder by its index. The parabolic prism is not
// among them.
inline std::vector<ClosedBody> ClosedBodies(const BodyStyle& style = {}) {
  using std::numbers::pi;
  const auto turned = [&](std::initializer_list<ProfilePoint> corners) {
    BodyBuilder builder(style);
    return builder.Solid(builder.Turned(corners));
  };
  const auto round = [&](double centre, double radius, const Dtk_Range& angles) {
    BodyBuilder builder(style);
    return builder.Solid(builder.Turned({builder.RoundWall({centre, 0}, radius, angles)}));
  };
  // Pappus: area times the path of its centre. The lying leg has the area 40 at radius 60, and the
  // standing one, without the shared corner, 2 x 18 = 36 at radius 51.
  const double angleVolume = 2 * pi * (60 * 40 + 51 * 36);
  return {
      {"block", MixedBlock(BodyBuilder(style)), 6000},
      {"cylinder", turned({{0, 0}, {5, 0}, {5, 20}, {0, 20}}), 500 * pi},
      {"frustum", turned({{0, 0}, {5, 0}, {3, 10}, {0, 10}}), 490 * pi / 3},
      {"cone", turned({{0, 0}, {5, 0}, {0, 12}}), 100 * pi},
      {"ruled frustum", RuledFrustum(BodyBuilder(style)), 490 * pi / 3},
      {"ball", round(0, 10, {-pi / 2, pi / 2}), 4000 * pi / 3},
      {"torus", round(10, 3, {0, 2 * pi}), 180 * pi * pi},
      {"angle, turned along v", TurnedAngle(BodyBuilder(style), Along::kV), angleVolume},
      {"angle, turned along u", TurnedAngle(BodyBuilder(style), Along::kU), angleVolume},
      ExtrudedSpline(BodyBuilder(style)),
      {"pipe", Pipe(BodyBuilder(style)), pi * (100 - 64) * 20},
  };
}
