// Balls and rings with holes, notches and islands.
#include <cmath>
#include <numbers>

#include "sources/util/curves/ConicToNurbs.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_RevolutionSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "tests/xt/convert/Shapes.h"
#include "tests/xt/convert/UnusualBodies.h"

namespace {

using std::numbers::pi;
using Faces = BodyBuilder::Faces;
using Ring = BodyBuilder::Ring;
using Side = BodyBuilder::Side;

constexpr TurnedCircle kTorus{10, 3}, kBall{0, 10};

// --- Rings with a window ---

// Between the angles 1 and 2, both ways.
Ring WindowOfTorus(BodyBuilder& b) { return kTorus.Window(b, {1, 2}, {1, 2}); }
const double kWindowArea = kTorus.AreaBetween(1, 2) / (2 * pi);

Dtk_BodyPtr NurbsTorusInTwoFaces() {
  BodyBuilder b;
  const Ring window = WindowOfTorus(b);
  const Dtk_SurfacePtr torus = Dtk_ToroidalSurface::Create({}, {kTorus.middle, kTorus.radius})
                                   ->ToNurbs({0, 2 * pi, 0, 2 * pi});
  return b.Solid({b.Face(torus, torus->GetDomain(), true, {b.Backwards(window)}),
                  b.Face(torus, torus->GetDomain(), true, {window})});
}

Dtk_BodyPtr TurnedRingWithAHole() {
  BodyBuilder b;
  const Dtk_CurvePtr circle = kTorus.Meridian(0, 0, 2 * pi);
  const Dtk_SurfacePtr ring = Dtk_RevolutionSurface::Create(
      Dtk_EllipseToRationalNurbs(static_cast<const Dtk_Ellipse&>(*circle)), {});
  return b.Sheet({b.Face(ring, {0, 2 * pi, 0, 2 * pi}, true, {b.Backwards(WindowOfTorus(b))})});
}

// --- Edges that end at a pole or pass it ---

const double kBallArea = 4 * pi * kBall.radius * kBall.radius;
const double kBallVolume = kBallArea * kBall.radius / 3;

// It goes from pole to pole and lies over the seam, 2 to both sides.
Dtk_BodyPtr PeelOfANurbsBall() {
  BodyBuilder b(kInSpaceOnly);
  const Dtk_SurfacePtr ball =
      Dtk_SphericalSurface::Create({}, kBall.radius)->ToNurbs({0, 2 * pi, -pi / 2, pi / 2});
  const auto meridian = [&](double u) { return b.SideOn(kBall.Meridian(u, -pi / 2, pi / 2)); };
  return b.Sheet(
      {b.Face(ball, ball->GetDomain(), true, {{meridian(2), b.Backwards(meridian(-2))}})});
}

// The octant has a corner at the pole.
Ring RimOfAnOctant(BodyBuilder& b) {
  const auto quarter = [&](const Dtk_dir& axis, const Dtk_dir& from) {
    return b.SideOn(Arc({{}, axis, from}, kBall.radius, 0, pi / 2));
  };
  return {quarter(kZ, kX), quarter(kX, kY), quarter(kY, kZ)};
}

Dtk_BodyPtr BallWithoutAnOctant() {
  BodyBuilder b(kInSpaceOnly);
  const Ring rim = RimOfAnOctant(b);
  Faces faces = {
      b.Face(Dtk_SphericalSurface::Create({}, kBall.radius), {}, true, {b.Backwards(rim)})};
  const Dtk_dir axes[] = {kX, kY, kZ};
  for (size_t i = 0; i < 3; ++i) {
    const Dtk_dir &from = axes[i], &to = axes[(i + 1) % 3], &normal = axes[(i + 2) % 3];
    const Side out = b.SideOn(Dtk_Line::Create({}, Dtk_pnt() + kBall.radius * from));
    const Side back = b.SideOn(Dtk_Line::Create(Dtk_pnt() + kBall.radius * to, {}));
    faces.push_back(b.Face(Dtk_PlaneSurface::Create({{}, normal}, from, to),
                           {0, kBall.radius, 0, kBall.radius}, true, {{out, rim[i], back}}));
  }
  return b.Solid(faces);
}

// The hole takes a cap of a fifth of the radius.
Dtk_BodyPtr NotchedBallWithAHole() {
  BodyBuilder b(kInSpaceOnly);
  const Side rim = b.SideOn(
      Dtk_Ellipse::CreateCircle({{-0.8 * kBall.radius, 0, 0}, kX, kY}, 0.6 * kBall.radius));
  return b.Sheet({b.Face(Dtk_SphericalSurface::Create({}, kBall.radius), {}, true,
                         {b.Backwards(RimOfAnOctant(b)), {rim}})});
}

Dtk_BodyPtr NotchedTurnedBall() {
  BodyBuilder b(kInSpaceOnly);
  const Dtk_SurfacePtr ball = Dtk_RevolutionSurface::Create(kBall.Meridian(0, -pi / 2, pi / 2), {});
  return b.Sheet({b.Face(ball, {}, true, {b.Backwards(RimOfAnOctant(b))})});
}

// Both edges of the rim pass a pole.
Dtk_BodyPtr HalfBallAlongItsAxis() {
  BodyBuilder b(kInSpaceOnly);
  const Dtk_dir axis = kX.Rotate(kZ, 3);
  const auto half = [&](double from) {
    return b.SideOn(Arc({{}, kZ, kX}, kBall.radius, from, from + pi));
  };
  const Ring rim = {half(2), half(2 + pi)};
  return b.Solid({b.Face(Dtk_SphericalSurface::Create({{}, axis, kZ.Rotate(axis, 1)}, kBall.radius),
                         {}, true, {b.Backwards(rim)}),
                  b.Face(Dtk_PlaneSurface::Create({{}, kZ}, kX, kY), {}, true, {rim})});
}

// --- Balls so large that small loops have hardly any area in (u, v) ---

constexpr TurnedCircle kLarge{0, 50'000};

// A square of 50 mm with a hole of 2 mm. Where the sense of the loops isn't given, both run the
// same way round.
Dtk_BodyPtr HoleInALargeBall(bool hasSenses) {
  constexpr Dtk_Range kSquare{0, 50 / kLarge.radius}, kHole{20 / kLarge.radius, 22 / kLarge.radius};
  BodyBuilder b;
  const Ring hole = kLarge.Window(b, kHole, kHole);
  const Dtk_OrientedFace face =
      b.Face(Dtk_SphericalSurface::Create({}, kLarge.radius),
             {kSquare.start, kSquare.end, kSquare.start, kSquare.end}, true,
             {kLarge.Window(b, kSquare, kSquare), hasSenses ? b.Backwards(hole) : hole});
  if (!hasSenses)
    for (Dtk_Loop* loop : LoopsOf(*face.face)) loop->SetOrientation(Dtk_Orientation::kUnset);
  return b.Sheet({face});
}

// A disc with two holes, in one of which lies an island.
Dtk_BodyPtr HolesInADome() {
  BodyBuilder b(kInSpaceOnly);
  const auto circle = [&](double aside, double radius, bool isHole) -> Ring {
    const Dtk_dir out = kX.Rotate(kZ, aside / kLarge.radius);
    const Dtk_pnt centre =
        Dtk_pnt() + std::sqrt(kLarge.radius * kLarge.radius - radius * radius) * out;
    return {b.SideOn(Dtk_Ellipse::CreateCircle({centre, isHole ? -out : out, kZ}, radius))};
  };
  return b.Sheet({b.Face(
      Dtk_SphericalSurface::Create({}, kLarge.radius), {0, 2 * pi, -pi / 2, pi / 2}, true,
      {circle(0, 10, false), circle(5, 1, true), circle(-4, 3, true), circle(-4, 2, false)})});
}

// --- The cases ---

// clang-format off
const Unusual kBalls[] = {
    {"NurbsTorusInTwoFaces", NurbsTorusInTwoFaces, kVolume, kTorus.VolumeBetween(-pi, pi)},
    {"TurnedRingWithAHole", TurnedRingWithAHole, kArea, kTorus.AreaBetween(-pi, pi) - kWindowArea},
    {"PeelOfANurbsBall", PeelOfANurbsBall, kArea, 4 / (2 * pi) * kBallArea},
    {"BallWithoutAnOctant", BallWithoutAnOctant, kVolume, 7. / 8 * kBallVolume},
    {"NotchedBallWithAHole", NotchedBallWithAHole, kArea, (7. / 8 - 1. / 10) * kBallArea},
    {"NotchedTurnedBall", NotchedTurnedBall, kArea, 7. / 8 * kBallArea},
    {"HalfBallAlongItsAxis", HalfBallAlongItsAxis, kVolume, kBallVolume / 2},
    {"HoleInALargeBall", [] { return HoleInALargeBall(true); }, kArea, 50 * 50 - 2 * 2},
    {"HoleOfUnknownSense", [] { return HoleInALargeBall(false); }, kArea, 50 * 50 - 2 * 2},
    {"HoleOfUnknownSenseInAMirror", [] { return Mirrored(HoleInALargeBall(false)); }, kArea, 50 * 50 - 2 * 2},
    {"HolesInADome", HolesInADome, kArea, pi * (10 * 10 - 1 * 1 - 3 * 3 + 2 * 2)},
    {"IslandInADome", HolesInADome, FacesOf, 2},
};
// clang-format on

INSTANTIATE_TEST_SUITE_P(Balls, UnusualBodies, testing::ValuesIn(kBalls),
                         testing::PrintToStringParamName());

}  // namespace
