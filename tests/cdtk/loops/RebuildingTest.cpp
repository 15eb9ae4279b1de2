// Whatever has happened to the coedges of a face, rebuilding brings its loops back whole.
#include <gtest/gtest.h>

#include "cdtk/loops/DomainFitting.h"
#include "cdtk/loops/LoopRebuilding.h"
#include "cdtk/loops/PCurveRenewal.h"
#include "cdtk/loops/SurfaceReplacement.h"
#include "tests/cdtk/topology/SolidTable.h"

namespace {

using cdtk::Coordinate;
using cdtk::kPi;
using cdtk::kTwoPi;
using cdtk::Uv;

// What the preparation of a solid asks for.
constexpr LoopModes kUsual = LoopMode::kRetrim | LoopMode::kBridgeLoosely | LoopMode::kRemoveSeams;
constexpr double kTolerance = 1e-4;

// Stops at the first face that stays open. The result is a text, empty for success, so that a
// failed comparison prints what went wrong.
std::string RebuildAll(CDtkTopo_Solid& solid, LoopModes mode) {
  for (CDtkTopo_Face& face : solid.Faces()) {
    if (RebuildLoops(face, mode, kTolerance) == LoopState::kStillOpen) return "a loop is open";
  }
  return {};
}

// Loops in (u, v) that may go round a surface.

struct UVLoop {
  std::vector<Dtk_2dpnt> points;
  // Zero for a loop that closes in (u, v), one period for a loop that goes round the surface.
  Dtk_2ddir turn{};  // from the first point to where the loop ends

  // The last side ends at the first point moved by `turn`. For a loop round a cylinder that starts
  // at (0, v), with a turn of (10 pi, 0), this is (10 pi, v) and not (0, v).
  Dtk_2dpnt PointBehind(size_t i) const {
    return i + 1 < points.size() ? points[i + 1] : points[0] + turn;
  }
};

// Each row carries its area formula, so that the expected areas come from the loops and not from
// the code under test.
struct SurfaceRow {
  std::string name;
  SolidBuilder::Surface surface;
  Along round;                           // the direction that always wraps
  Dtk_Range across;                      // what the loops may use of the other one
  double pole;                           // where that one starts to count
  std::function<double(double)> column;  // the area between the pole and there, by `round`
};

std::vector<SurfaceRow> SurfaceRows() {
  const CDtk3d_Axis3 frame({1, 2, 3}, {1, 0, 0}, {0, 0.6, 0.8});
  // On the cone v is the height above the apex. The radius is v * tan(a) and the slanted length is
  // 1 / cos(a) for each unit of v, so a strip has sin(a) / cos(a)^2 * v. Integrated from the apex
  // this gives slope * v * v / 2.
  const double halfAngle = 0.5, slope = std::sin(halfAngle) / std::pow(std::cos(halfAngle), 2);
  auto cone = std::make_shared<CDtk3d_Cone>(halfAngle, frame, 0.0);
  cone->SetRange(kV, 0, 20);
  // The cylinder's u is a length, so its column is just v. On the sphere a column is the integral
  // of 100 * cos(u) from the lower pole, which gives 100 * (1 + sin(u)). All the way up and round
  // that makes 400 pi, the whole sphere.
  return {{"cylinder",
           std::make_shared<CDtk3d_Cylinder>(5, frame, 20),
           kU,
           {0, 20},
           0,
           [](double v) { return v; }},
          {"cone", cone, kU, {0, 20}, 0, [=](double v) { return slope * v * v / 2; }},
          {"sphere",
           std::make_shared<CDtk3d_Sphere>(10, frame),
           kV,
           {-kPi / 2, kPi / 2},
           -kPi / 2,
           [](double u) { return 100 * (1 + std::sin(u)); }},
          {"torus", std::make_shared<CDtk3d_Torus>(3, 10, frame), kV, {0, kTwoPi}, 0, [](double u) {
             // The integral of 3 * (10 + 3 * cos(u)): the tube's radius times the distance from
             // the axis.
             return 30 * u + 9 * std::sin(u);
           }}};
}

// Of what lies to the left of the loops.
double AreaInside(const SurfaceRow& row, const std::vector<UVLoop>& loops) {
  // Adds up columns along the loops by the midpoint rule, with 500 steps for each line. Loops that
  // go round need no closing side, because every column starts at the same level.
  constexpr int kSteps = 500;
  double sum = 0;
  for (const UVLoop& loop : loops) {
    for (size_t i = 0; i < loop.points.size(); ++i) {
      const Dtk_2ddir step = loop.PointBehind(i) - loop.points[i];
      for (int k = 0; k < kSteps; ++k) {
        const Dtk_2dpnt at = loop.points[i] + step * ((k + 0.5) / kSteps);
        sum += row.column(Coordinate(at, Across(row.round))) * Coordinate(step, row.round) / kSteps;
      }
    }
  }
  // To the left of a loop the area is the integral of u dv, but minus the integral of v du.
  return row.round == kU ? -sum : sum;
}

class LoopMaker {
 public:
  // The row is kept by reference and has to outlive the maker. The same seed gives the same loops
  // again.
  LoopMaker(const SurfaceRow& row, unsigned seed)
      : m_row(row), m_period(Coordinate(row.surface->GetPeriods(), row.round)), m_random(seed) {}

  double Any(double low, double high) {
    return std::uniform_real_distribution(low, high)(m_random);
  }
  double AnyTurn() { return Any(0, m_period); }
  // A share from 0 to 1 of what may be used across: 0.5 is height 10 on the cylinder and the
  // equator on the sphere.
  double Level(double share) const {
    return std::lerp(m_row.across.start, m_row.across.end, share);
  }

  // A star round a point; its size is a share of the surface's.
  UVLoop Star(double turn, double level, double size, bool isHole) {
    // Six corners, 60 degrees apart, each at 0.6 to 1 times the size. Scaling by the period and by
    // the length across lets the same sizes fit every surface. A hole goes round the other way, so
    // that the face lies to its left as well.
    constexpr int kPoints = 6;
    UVLoop loop;
    for (int i = 0; i < kPoints; ++i) {
      const double angle = (isHole ? -1 : 1) * kTwoPi * i / kPoints, reach = size * Any(0.6, 1);
      const Dtk_2dpnt centre = Uv(m_row.round, turn, Level(level));
      const Dtk_2dpnt radii = Uv(m_row.round, m_period, m_row.across.Length());
      loop.points.push_back({centre.x + reach * radii.x * std::cos(angle),
                             centre.y + reach * radii.y * std::sin(angle)});
    }
    return loop;
  }
  // All the way, with the near side of the other direction to its left or right.
  UVLoop WayRound(double level, bool lowIsLeft) {
    constexpr int kPoints = 4;
    constexpr double kWave = 0.1;
    // Going up in v has low u to the left, while going up in u has high v there. So the direction
    // depends on both the wanted side and the axis.
    const double step = (lowIsLeft == (m_row.round == kV) ? 1 : -1) * m_period;
    const double start = AnyTurn();
    UVLoop loop;
    for (int i = 0; i < kPoints; ++i)
      loop.points.push_back(
          Uv(m_row.round, start + step * i / kPoints, Level(level + Any(-kWave, kWave))));
    // The points stop at three quarters of the way; the turn adds the last quarter and makes the
    // loop end exactly one period on, at the level where it began.
    loop.turn = Dtk_2ddir(Uv(m_row.round, step, 0));
    return loop;
  }

 private:
  const SurfaceRow& m_row;
  double m_period;
  std::mt19937 m_random;
};

// Without edges on seams or at poles.
void AddFace(SolidBuilder& body, const CDtk3d_Surf& surface, const std::vector<UVLoop>& loops,
             bool sameSense) {
  // Every corner gets one vertex, which the edges on both sides share.
  std::vector<SolidBuilder::Loop> traced;
  for (const UVLoop& loop : loops) {
    std::vector<CDtkTopo_Vertex*> corners;
    for (const Dtk_2dpnt& uv : loop.points)
      corners.push_back(&body.solid.MakeVertex(surface.PointAt(uv)));
    traced.emplace_back();
    for (size_t i = 0; i < corners.size(); ++i) {
      const std::shared_ptr<CDtk2d_Curve> line =
          CDtk2d_Line::Through(loop.points[i], loop.PointBehind(i));
      // The last edge returns to the first vertex, while its line in (u, v) ends at the first
      // point plus the turn. A loop that goes round is thus closed in space but not in (u, v).
      traced.back().push_back({&body.solid.MakeEdge(corners[i], corners[(i + 1) % corners.size()],
                                                    surface.Make3dCurve(*line, 0.001)),
                               false, line});
    }
  }
  body.solid.AddShell();
  // The face gets a copy of the surface, because rebuilding may change it and the row is used
  // again for other loops.
  body.Face(surface.Clone(), traced, sameSense);
}

}  // namespace

TEST(Rebuilding, SpoiltSolidsComeBackWhole) {
  for (const SolidRow& row : SolidTable()) {
    for (const Spoiling& spoiling : kSpoilings) {
      SolidBuilder body;
      row.BuildIn(body);
      // A fixed seed, new for each solid, lets a failing pair of solid and spoiling be run again
      // by itself.
      std::mt19937 generator(1);
      spoiling.apply(body, generator);
      ASSERT_EQ(RebuildAll(body.solid, kUsual), "") << row.name << ", " << spoiling.name;
      ASSERT_EQ(FaultBeside(body.solid, row.volume), "") << row.name << ", " << spoiling.name;
    }
  }
}

// The solids go in unspoilt, so whatever a mode does, the loops must stay closed and the volume
// must stay the same.
TEST(Rebuilding, EveryModeKeepsSoundSolids) {
  for (const LoopModes mode : {0x0u, 0x4u, 0x100u, 0x200u, 0x2000u, 0x4000u, 0x4100u, 0x8100u}) {
    for (const SolidRow& row : SolidTable()) {
      if (row.form == SurfaceForm::kNurbs) continue;
      SolidBuilder body;
      row.BuildIn(body);
      ASSERT_EQ(RebuildAll(body.solid, mode), "") << row.name << ", mode " << mode;
      ASSERT_EQ(FaultBeside(body.solid, row.volume), "") << row.name << ", mode " << mode;
    }
  }
}

TEST(Rebuilding, LoopsWithoutSeamsBoundTheirFaces) {
  const struct {
    std::string name;
    std::function<std::vector<UVLoop>(LoopMaker&)> make;
  } shapes[] = {{"a patch with a hole",
                 [](LoopMaker& maker) -> std::vector<UVLoop> {
                   // Patch and hole share their centre. The patch's sides stay at least 0.4 * 0.6
                   // * cos(30 degrees), about 0.208, away from it, and the hole reaches 0.15 at
                   // most, so they can't touch.
                   const double turn = maker.AnyTurn();
                   return {maker.Star(turn, 0.5, 0.4, false), maker.Star(turn, 0.5, 0.15, true)};
                 }},
                {"a band with a hole",
                 [](LoopMaker& maker) -> std::vector<UVLoop> {
                   // With their waves the borders keep to 0.1 to 0.3 and 0.7 to 0.9, and the hole
                   // to 0.4 to 0.6. The face lies above the lower border and below the upper one.
                   return {maker.WayRound(0.2, false), maker.WayRound(0.8, true),
                           maker.Star(maker.AnyTurn(), 0.5, 0.1, true)};
                 }},
                {"a cap", [](LoopMaker& maker) -> std::vector<UVLoop> {
                   // One loop all the way round with the face on its low side; the pole there
                   // takes the place of a second border.
                   return {maker.WayRound(0.5, true)};
                 }}};
  for (const SurfaceRow& row : SurfaceRows()) {
    for (const auto& [name, make] : shapes) {
      // Without a pole, a single loop round the surface bounds nothing.
      if (name == "a cap" && !row.surface->HasDegenerateBoundary()) continue;
      for (unsigned seed = 0; seed < 4; ++seed) {
        SCOPED_TRACE(name + " of a " + row.name + ", " + std::to_string(seed));
        LoopMaker maker(row, seed);
        const std::vector<UVLoop> loops = make(maker);
        SolidBuilder body;
        // The seed also chooses the variant. Even seeds give the face the surface's sense and odd
        // ones the opposite. Seeds 0 and 3 leave the curves as they are, 1 moves them by periods,
        // and 2 shuffles the coedges as well.
        AddFace(body, *row.surface, loops, seed % 2 == 0);
        std::mt19937 generator(seed);
        if (seed % 3 > 0) solid_table::MovePCurvesByPeriods(body, generator);
        if (seed % 3 > 1) solid_table::ShuffleCoEdges(body, generator);

        EXPECT_EQ(RebuildAll(body.solid, kUsual), "");
        const CDtkTopo_Face& face = *body.solid.GetFirstFace();
        EXPECT_EQ(first_fault::OfFace(face, 0.005), "");
        EXPECT_EQ(face.IsSameSense(), seed % 2 == 0);
        // The expected area comes from the loops as they were made, before anything was moved or
        // shuffled.
        const double area = AreaInside(row, loops);
        EXPECT_NEAR(SurfaceArea(*body.solid.Shells().First()).value_or(0), area, 1e-4 * area);
      }
    }
  }
}

// The edges that led to the pole and back have cancelled each other.
TEST(Rebuilding, ALineAlongAPoleMeansNothingBesideALoopThatCloses) {
  for (const SurfaceRow& row : SurfaceRows()) {
    if (!row.surface->HasDegenerateBoundary()) continue;
    for (const bool rising : {false, true}) {
      LoopMaker maker(row, 1);
      // The star stays between 0.3 and 0.7 of the way across, well clear of the pole.
      const std::vector<UVLoop> loops{maker.Star(maker.AnyTurn(), 0.5, 0.2, false)};
      SolidBuilder body;
      AddFace(body, *row.surface, loops, true);
      CDtkTopo_Face& face = *body.solid.GetFirstFace();
      const double period = Coordinate(row.surface->GetPeriods(), row.round);
      // The line runs a whole period along the pole, once in each direction, since either could be
      // taken for the border of a cap.
      const std::shared_ptr<CDtk2d_Curve> line =
          CDtk2d_Line::Through(Uv(row.round, rising ? 0 : period, row.pole),
                               Uv(row.round, rising ? period : 0, row.pole));
      // All points of the line are one point in space, so the edge starts and ends at one vertex
      // and has no curve.
      CDtkTopo_Vertex& pole = body.solid.MakeVertex(row.surface->PointAt(line->StartPoint()));
      face.AddWire()
          .AddCoEdge(
              std::make_unique<CDtkTopo_CoEdge>(&body.solid.MakeEdge(&pole, &pole, nullptr), line))
          .Set(CoEdgeFlag::kInLoop);

      EXPECT_EQ(RebuildLoops(face, kUsual, kTolerance), LoopState::kClosed) << row.name;
      // The face must still be the star alone; a pole taken for a border would change the area.
      const double area = AreaInside(row, loops);
      EXPECT_NEAR(SurfaceArea(*body.solid.Shells().First()).value_or(0), area, 1e-4 * area)
          << row.name;
    }
  }
}

// The vertex on the seam stands for the crossing, and the loop has to close there.
TEST(Rebuilding, ACurveMayBeginAHairBesideTheSeam) {
  const CDtk3d_Sphere sphere(2, {{}, {1, 0, 0}, {0, 1, 0}});
  SolidBuilder body;
  AddFace(body, sphere,
          {{{{0.5, 0}, {0.5, 2}, {0.5, 4}}, {0, kTwoPi}},
           {{{0.1, 1}, {0.1, -1}, {0.1, -3}}, {0, -kTwoPi}}},
          false);
  CDtkTopo_Face& face = *body.solid.GetFirstFace();
  CDtkTopo_CoEdge& first = *face.Wires().First()->GetFirstCoEdge();
  // The curve now starts 0.0025 before the seam, which is about 0.0044 in space at this latitude,
  // while its vertex still lies on the seam at v = 0.
  first.SetPCurve(CDtk2d_Line::Through({0.5, -0.0025}, {0.5, 2}));
  // The curve in space has to follow the changed line, or the two would disagree about where the
  // edge begins.
  first.Edge()->SetCurve(sphere.Make3dCurve(*first.PCurve(), 1e-6));
  EXPECT_EQ(RebuildLoops(face, kUsual, kTolerance), LoopState::kClosed);
  // The band between the latitudes 0.1 and 0.5 on a radius of 2: 2 * pi * 2 * 2 * (sin(0.5) -
  // sin(0.1)).
  EXPECT_NEAR(SurfaceArea(*body.solid.Shells().First()).value_or(0),
              8 * kPi * (std::sin(0.5) - std::sin(0.1)), 1e-4);
}

// They keep their place in space while loops are cut at the seam, and while a torus gets other
// parameters because its seams had lain in any periods.
TEST(Rebuilding, LooseCoEdgesComeBack) {
  // The volumes are pi * 25 * 20 for the cylinder and 2 * pi * pi * 10 * 9 for the torus.
  const struct {
    const char* name;
    void (*build)(SolidBuilder& body);
    LoopModes mode;
    double volume;
  } rows[] = {{"cylinder", [](SolidBuilder& body) { body.Turned(5, 5, 20); }, kUsual, 500 * kPi},
              {"torus",
               [](SolidBuilder& body) {
                 body.Revolve({SolidBuilder::Arc({10, 0}, 3, 0, kTwoPi)});
               },
               LoopMode::kRetrim, 180 * kPi * kPi}};
  for (const auto& [name, build, mode, volume] : rows) {
    for (unsigned seed = 0; seed < 10; ++seed) {
      SCOPED_TRACE(name + std::to_string(seed));
      SolidBuilder body;
      build(body);
      std::mt19937 generator(seed);
      // This comes before the loose edge is added, so only the curves of the solid's own loops are
      // moved.
      solid_table::MovePCurvesByPeriods(body, generator);
      CDtkTopo_Face& side = *body.solid.GetFirstFace();
      const Dtk_2dpnt from(3, 2), to(5, 4);
      const std::shared_ptr<CDtk2d_Curve> line = CDtk2d_Line::Through(from, to);
      // The middle is noted in space beforehand, because its parameters may be different after the
      // rebuilding.
      const Dtk_pnt middle = side.Surface()->PointAt(line->PointAt(line->End() / 2));
      CDtkTopo_Edge& edge =
          body.solid.MakeEdge(&body.solid.MakeVertex(side.Surface()->PointAt(from)),
                              &body.solid.MakeVertex(side.Surface()->PointAt(to)),
                              side.Surface()->Make3dCurve(*line, 0.001));
      // The new coedge doesn't get kInLoop, and that is what makes it loose.
      const CDtkTopo_CoEdge& loose =
          side.AddWire().AddCoEdge(std::make_unique<CDtkTopo_CoEdge>(&edge, line));

      EXPECT_EQ(RebuildLoops(side, mode, kTolerance), LoopState::kClosed);
      ASSERT_EQ(loose.Face(), &side);
      // A loose coedge bounds nothing: its wire stays marked as open although the face counts as
      // closed, and the volume is that of the plain solid.
      EXPECT_TRUE(loose.Wire()->Has(WireFlag::kOpen));
      EXPECT_TRUE(side.Surface()->PointAt(loose.GetMidPoint2d()).IsEqual(middle, 1e-9));
      EXPECT_NEAR(VolumeOf(body.solid), volume, 1e-6 * volume);
    }
  }
}

// The loop closes at the pole only once it has been bridged there.
TEST(Rebuilding, LooseCoEdgesFollowALoopWithACornerAtAPole) {
  // The sphere is turned into a surface of revolution, on which v leads to the pole and u goes
  // round.
  const SolidBuilder::Surface ball =
      CDtk3d_SRevol::FromSurface(CDtk3d_Sphere(10, SolidBuilder::Level(0)));
  const double pole = ball->Range(kV).boundMax;
  SolidBuilder body;
  body.solid.AddShell();
  SolidBuilder::Loop octant = body.OutlineOn(*ball, {{1, pole}, {1, pole - 1}, {2, pole - 1}});
  // The outline's third edge would run slantwise from (2, pole - 1) back to (1, pole). This one
  // goes straight up to (2, pole) instead, which leaves a gap from u = 2 to u = 1 along the pole.
  octant.back() = body.OutlineOn(*ball, {{2, pole - 1}, {2, pole}}).front();
  // With its neighbours' vertices the loop is closed in space; just the way along the pole is
  // missing in (u, v).
  octant.back().edge->SetStartVertex(octant[1].edge->EndVertex());
  octant.back().edge->SetEndVertex(octant[0].edge->StartVertex());
  CDtkTopo_Face& face = body.Face(ball, {octant});
  body.AddLoop(face, {body.OutlineOn(*ball, {{1.4, pole - 0.6}, {1.6, pole - 0.6}}).front()});
  CDtkTopo_CoEdge& loose = *face.Wires().Last()->CoEdges().First();
  loose.Clear(CoEdgeFlag::kInLoop);
  // Halfway between 1.4 and 1.6, inside the octant, which reaches from 1 to 2.
  const Dtk_pnt middle = ball->PointAt({1.5, pole - 0.6});
  EXPECT_EQ(RebuildLoops(face, kUsual, kTolerance), LoopState::kClosed);
  EXPECT_TRUE(face.Surface()->PointAt(loose.GetMidPoint2d()).IsEqual(middle, 1e-9));
}

// The corner at (6, 10) divides one side of the square into 4 and 6. The shortest side, of length
// 4, is taken out. With kBridgeLoosely a new coedge makes five again; without it four remain and
// the face is flagged.
TEST(Rebuilding, AMissingSideIsBridgedOnRequest) {
  for (const LoopModes mode : {kUsual, kUsual & ~LoopModes{LoopMode::kBridgeLoosely}}) {
    SolidBuilder body;
    body.Prism({{{0, 0}, {10, 0}, {10, 10}, {6, 10}, {0, 10}}}, 0, 5);
    CDtkTopo_Face& roof = *body.solid.GetLastFace();
    const auto loop = roof.Wires().First()->Loop();
    const auto lengthOf = [](const auto* coedge) { return coedge->Curve()->GetLength(0.01); };
    roof.Wires().First()->RemoveCoEdge(**std::ranges::min_element(loop, {}, lengthOf));

    const bool bridges = mode & LoopMode::kBridgeLoosely;
    EXPECT_EQ(RebuildLoops(roof, mode, kTolerance) == LoopState::kClosed, bridges);
    EXPECT_EQ(roof.Has(FaceFlag::kInvalidLoops), !bridges);
    EXPECT_EQ(roof.CountCoEdges(), bridges ? 5 : 4);
  }
}

// Nothing crashes or goes on for ever, and a face with open loops says so.
TEST(Rebuilding, DamagedFacesAreToldFromWholeOnes) {
  // A coedge can lose its place in the wire, its curve in (u, v), its edge's curve, its edge's
  // start vertex or its whole edge, or its surface can lose its limits.
  void (*const damages[])(CDtkTopo_CoEdge&) = {
      [](CDtkTopo_CoEdge& coedge) { coedge.Wire()->RemoveCoEdge(coedge); },
      [](CDtkTopo_CoEdge& coedge) { coedge.SetPCurve(nullptr); },
      [](CDtkTopo_CoEdge& coedge) { coedge.Edge()->SetCurve(nullptr); },
      [](CDtkTopo_CoEdge& coedge) { coedge.Edge()->SetStartVertex(nullptr); },
      [](CDtkTopo_CoEdge& coedge) {
        // The coedge leaves the ring of partners first; after that the edge pointer can go without
        // leaving it in the ring.
        coedge.DetachFromEdge();
        coedge.SetEdge(nullptr);
      },
      [](CDtkTopo_CoEdge& coedge) {
        for (const Along along : kBothDirections)
          coedge.Face()->EditSurface()->SetRange(along, -kUnbounded, kUnbounded);
      }};
  std::mt19937 random(1);
  for (const SolidRow& row : SolidTable()) {
    SolidBuilder body;
    row.BuildIn(body);
    for (CDtkTopo_Face& face : body.solid.Faces()) {
      const std::vector<CDtkTopo_CoEdge*> coedges = face.CoEdges();
      // One damage for each face. What is done to an edge also reaches the face on its other side,
      // so a face may have to cope with more than its own.
      damages[random() % std::size(damages)](*coedges[random() % coedges.size()]);
      const LoopState state = RebuildLoops(face, kUsual, kTolerance);
      const auto isOpen = [](const CDtkTopo_CoEdge* coedge) {
        return coedge->Has(CoEdgeFlag::kInLoop) && coedge->Wire()->Has(WireFlag::kOpen);
      };
      // A face that isn't reported as still open may not keep an open wire with a coedge that
      // belongs to a loop.
      EXPECT_TRUE(state == LoopState::kStillOpen || std::ranges::none_of(face.CoEdges(), isOpen))
          << row.name;
      // A state other than kClosed has to show on the face as well, unless no wires are left.
      EXPECT_TRUE(state == LoopState::kClosed || face.Has(FaceFlag::kInvalidLoops) ||
                  face.Wires().IsEmpty())
          << row.name;
    }
  }
}

// Both holes are triangles with legs of 0.005. While their edges also bound the walls inside, they
// have to stay, or the solid would be torn there.
TEST(Rebuilding, OnlyTinyLoopsWithoutNeighboursAreNegligible) {
  SolidBuilder body;
  body.Prism({{{0, 0}, {100, 0}, {100, 100}, {0, 100}},
              {{10, 10}, {10, 10.005}, {10.005, 10}},
              {{20, 20}, {20, 20.005}, {20.005, 20}}},
             0, 5);
  CDtkTopo_Face& roof = *body.solid.GetLastFace();
  EXPECT_TRUE(FindNegligibleLoops(roof, LoopMode::kRetrim).empty());
  CDtkTopo_Wire* last = roof.Wires().Last();
  // Cut off from the walls, this hole is the one that may go, and then just when the mode asks for
  // kRetrim.
  for (CDtkTopo_CoEdge& coedge : last->CoEdges()) coedge.DetachFromEdge();
  EXPECT_EQ(FindNegligibleLoops(roof, LoopMode::kRetrim), std::vector{last});
  EXPECT_TRUE(FindNegligibleLoops(roof, LoopMode::kRemoveSeams).empty());
}

TEST(DomainFitting, LoopsMoveIntoTheFirstPeriod) {
  const double turn = 10 * kPi;
  // Start and arrival are in turns. 1.3 loses a turn, -0.2 gains one and 0.4 stays. A loop that
  // starts exactly at 0 is expected one turn on.
  for (const auto& [start, arrives] : {std::pair(1.3, 0.3), {-0.2, 0.8}, {0.4, 0.4}, {0.0, 1.0}}) {
    SolidBuilder body;
    body.Turned(5, 5, 20);
    CDtkTopo_Face& side = *body.solid.GetFirstFace();
    side.Wires().First()->TranslatePCurves({start * turn, 0});
    ShiftLoopsToFirstPeriod(side);
    EXPECT_NEAR(side.GetUVBox().min.x, arrives * turn, 1e-9) << start;
  }
}

// The bodies of the table on NURBS surfaces get the analytic ones back.
TEST(SurfaceReplacement, KeepsTheSolid) {
  for (const SolidRow& row : SolidTable()) {
    if (row.form != SurfaceForm::kNurbs) continue;
    SolidBuilder body, model;
    row.BuildIn(body);
    row.build(model);
    // The model is the same body on its analytic surfaces. Its faces are walked in step with those
    // of the NURBS body, which relies on both having been built in the same order.
    CDtkTopo_SolidFaceIter original = model.solid.Faces();
    for (CDtkTopo_Face& face : body.solid.Faces()) {
      const CDtk3d_Surf& surface = *(*original).Surface();
      // The face gets a copy, so the model keeps its own surface.
      EXPECT_TRUE(ReplaceSurface(face, surface.Clone(), kTolerance)) << row.name;
      original.Next();
    }
    EXPECT_EQ(FaultBeside(body.solid, row.volume), "") << row.name;
  }
}

TEST(PCurveRenewal, CoEdgesThatCannotHaveAPCurveGo) {
  SolidBuilder body;
  // The fourth corner lies 0.0005 beside the third, which gives the roof a fifth side that is too
  // short for a curve in (u, v).
  body.Prism({{{0, 0}, {10, 0}, {10, 10}, {10 - 0.0005, 10}, {0, 10}}}, 0, 5);
  CDtkTopo_Face& roof = *body.solid.GetLastFace();
  CDtkTopo_Wire& wire = *roof.Wires().First();
  const auto isShort = [](const auto* coedge) { return coedge->Curve()->GetLength(0.001) < 0.001; };
  const auto loop = wire.Loop();
  CDtkTopo_Edge& tiny = *(*std::ranges::find_if(loop, isShort))->Edge();
  // The edge's first coedge may belong to either face, so the one outside the roof is picked. This
  // has to happen before the roof's coedge is removed.
  CDtkTopo_Wire& beside = tiny.GetCoEdge()->Wire() == &wire ? *tiny.GetCoEdge()->Partner().Wire()
                                                            : *tiny.GetCoEdge()->Wire();
  ComputePCurves(wire, RenewalFlag::kPCurvesOnly, {});
  EXPECT_EQ(wire.CountCoEdges(), 4);
  // The wall still uses the tiny edge, so its curve has to stay until the wall has dropped its
  // coedge too.
  EXPECT_TRUE(tiny.Curve());
  ComputePCurves(beside, RenewalFlag::kPCurvesOnly, {});
  EXPECT_FALSE(tiny.Curve());

  // Now the gap that the tiny side left has to be closed as well: the wire is no longer open, and
  // the roof has its area of 10 * 10.
  ComputePCurves(wire, RenewalFlag::kClean, {});
  EXPECT_FALSE(wire.Has(WireFlag::kOpen));
  EXPECT_NEAR(wire.GetSignedArea(), 100, 0.01);

  // Without curves in space there is nothing to compute from, so every coedge goes. The wire
  // itself stays, empty, and the face is flagged.
  for (const CDtkTopo_CoEdge& coedge : wire.CoEdges()) coedge.Edge()->SetCurve(nullptr);
  ComputePCurves(wire, RenewalFlag::kPCurvesOnly, {});
  EXPECT_TRUE(wire.CoEdges().IsEmpty() && roof.Has(FaceFlag::kWireEmptied));
}
