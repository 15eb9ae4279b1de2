// What holds for every surface, whatever its class. A row is a surface with finite ranges and the
// equation of its shape, which stands about the tilted axis of `table::kFrame`. For TEST_P:
// testing::ValuesIn(rows), named by RowName, and a test for each of the Expect functions.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

// The signed distance from a shape's meridian, of a point so far from the axis and so high.
using Meridian = std::function<double(double radius, double height)>;

// `make` builds a fresh surface on every call, so a check may move or cut its own without touching
// the row. `meridian` leaves the offset out; ExpectPointsOnShape adds it.
struct SurfaceRow {
  std::string name;
  std::function<std::unique_ptr<CDtk3d_Surf>()> make;
  Meridian meridian;  // of the carrier
};

// googletest finds this by the argument's type and prints the name in place of the raw bytes of
// the row.
inline void PrintTo(const SurfaceRow& row, std::ostream* stream) { *stream << row.name; }
// googletest takes letters, digits and underscores here, and wants each name once per suite; the
// suffixes given to Changed and Over have to keep to that.
inline std::string RowName(const testing::TestParamInfo<SurfaceRow>& info) {
  return info.param.name;
}

namespace table {

using cdtk::Distance;

// The two vectors are perpendicular, -2 + 4 - 2 = 0, and both 3 long. No axis of the frame is
// parallel to one of the world, so a mixed-up or dropped coordinate shows in the results.
inline const CDtk3d_Axis3 kFrame({3, -2, 5}, Dtk_dir(2, 2, -1), Dtk_dir(-1, 2, 2));
inline Dtk_pnt At(double x, double y, double z) { return kFrame.FromLocal({x, y, z}); }
inline constexpr double kExact = 2e-8;  // a billionth of the shapes' size

inline double Plane(double, double height) { return height; }
inline double Cylinder(double radius, double) { return radius - 10; }
// The factors are the cosine and the sine of 30 degrees, which turn the gap in radius into a
// distance square to the slope. At the apex, radius 0 and height -17.32, both terms are 8.66 and
// cancel.
inline double Cone(double radius, double height) {  // radius 10 at the origin, 30 degrees
  return (radius - 10) * std::sqrt(0.75) - height / 2;
}
inline double Sphere(double radius, double height) { return std::hypot(radius, height) - 10; }
inline double Torus(double radius, double height) { return std::hypot(radius - 10, height) - 3; }
// The tube's radius 5 is more than its centre's distance 3 from the axis, so the circle reaches
// over to negative radii, which SignedDistance passes for the side -1.
inline double Spindle(double radius, double height) { return std::hypot(radius - 3, height) - 5; }

// Nothing is built here. The new factory calls the old one and then applies the change, so changes
// can be stacked and run in the order in which they were added.
inline SurfaceRow Changed(SurfaceRow row, const std::string& suffix,
                          std::function<void(CDtk3d_Surf&)> change) {
  row.name += suffix;
  // The capture copies the old factory before the assignment replaces it.
  row.make = [make = row.make, change] {
    auto surface = make();
    change(*surface);
    return surface;
  };
  return row;
}

// The ranges are captured by value, as the factory outlives this call. u is set before v.
inline SurfaceRow Over(const SurfaceRow& row, const std::string& suffix, Dtk_Range u, Dtk_Range v) {
  return Changed(row, suffix, [=](CDtk3d_Surf& surface) {
    surface.SetRange(kU, u.start, u.end);
    surface.SetRange(kV, v.start, v.end);
  });
}

// Each row as it is, and moved to either side by a tenth of the smallest radius.
inline std::vector<SurfaceRow> WithOffsets(const std::vector<SurfaceRow>& bare) {
  std::vector<SurfaceRow> rows;
  // Three rows come from each one, so 13 rows give 39. The smallest radius in the table is the
  // torus' tube of 3, hence 0.3.
  for (const SurfaceRow& row : bare)
    rows.insert(rows.end(), {row, Changed(row, "Ahead", [](CDtk3d_Surf& s) { s.SetOffset(0.3); }),
                             Changed(row, "Behind", [](CDtk3d_Surf& s) { s.SetOffset(-0.3); })});
  return rows;
}

// So far through the ranges, from 0 to 1.
inline Dtk_2dpnt Place(const CDtk3d_Surf& surface, double u, double v) {
  // std::lerp gives the ends exactly at 0 and 1, so corners are hit without rounding. The ranges
  // have to be finite.
  return {std::lerp(surface.Range(kU).min, surface.Range(kU).max, u),
          std::lerp(surface.Range(kV).min, surface.Range(kV).max, v)};
}

inline std::vector<Dtk_2dpnt> Places(const CDtk3d_Surf& surface) {
  // The fixed seed gives the same places on every call, so two surfaces with equal ranges are
  // probed at the same parameters.
  std::mt19937 random(7);
  // Keeps clear of the ends, which leaves room for the small steps of ExpectDerivatives and the
  // shifted starts of ExpectPointsFoundAgain.
  std::uniform_real_distribution<double> share(0.08, 0.92);
  std::vector<Dtk_2dpnt> places(20);
  for (Dtk_2dpnt& uv : places) {
    // Drawn in a statement of its own: the order in which arguments are evaluated is not fixed,
    // and two draws in one call could swap u and v.
    const double u = share(random);
    uv = Place(surface, u, share(random));
  }
  return places;
}

// From the carrier. The point may belong to either half of the meridian's plane.
inline double SignedDistance(const Meridian& meridian, const Dtk_pnt& point, double side) {
  // Holds the local coordinates of the point, though its type is a direction. For the spindle, a
  // point 1 from the axis at height 3 gives hypot(-4, 3) - 5 = 0 with side -1, but -1.39 with side
  // 1.
  const Dtk_dir local = kFrame.ToLocal(point);
  return meridian(side * std::hypot(local.x, local.y), local.z);
}

inline void ExpectPointsOnShape(const SurfaceRow& row) {
  const auto surface = row.make();
  for (const Dtk_2dpnt& uv : Places(*surface)) {
    const Dtk_pnt point = surface->PointAt(uv);
    // Sizes are compared without signs, so a surface whose normal points inwards passes as well.
    const auto miss = [&](double side) {
      return std::abs(std::abs(SignedDistance(row.meridian, point, side)) -
                      std::abs(surface->OffsetDistance()));
    };
    // The half of the meridian that fits is chosen once and kept for the steps below, so that both
    // ends of a step are measured against the same branch.
    const double side = miss(1) < kExact ? 1 : -1;
    EXPECT_LT(miss(side), kExact) << uv;
    // Only along the gradient does the distance grow as fast as the way.
    const Dtk_dir step = 1e-3 * surface->Normal(uv);
    // A normal tilted by an angle a would give 2e-3 times cos a, so the tolerance of 1e-9 lets
    // through a tilt of about 0.001.
    EXPECT_NEAR(std::abs(SignedDistance(row.meridian, point + step, side) -
                         SignedDistance(row.meridian, point - step, side)),
                2e-3, 1e-9)
        << uv;
    // Ties the sign of the distance argument to the direction of Normal.
    EXPECT_LT(Distance(surface->PointAt(uv, 1e-3), point + step), kExact) << uv;
  }
}

inline void ExpectDerivatives(const SurfaceRow& row, int order = 2, double tolerance = 1e-5) {
  const auto surface = row.make();
  for (const Dtk_2dpnt& uv : Places(*surface)) {
    for (const Along along : kBothDirections) {
      // The step follows the length of the range, since u may be an angle on one surface and a
      // length on another.
      const double h = 1e-6 * surface->Range(along).Length();
      const Dtk_2ddir step(cdtk::Uv(along, h, 0));
      CDtk3d_SurfPoint at, before, after;
      ASSERT_TRUE(surface->Evaluate(at, uv, order) && surface->Evaluate(before, uv - step, order) &&
                  surface->Evaluate(after, uv + step, order));
      // Compares with a central difference over 2h. The allowance is absolute for small
      // derivatives and relative for large ones.
      const auto expect = [&](const Dtk_dir& derivative, const Dtk_dir& difference) {
        EXPECT_LT((derivative - difference / (2 * h)).Norm(), tolerance * (1 + derivative.Norm()))
            << uv;
      };
      expect(at.D1(along), after.P - before.P);
      // The second derivatives come from differences of the first, so the mixed one is checked
      // along both directions.
      for (const Along other : kBothDirections)
        expect(at.D2(along, other), after.D1(other) - before.D1(other));
      if (order < 3) continue;
      // Stepping along u checks Duuu and Duvv, along v Duuv and Dvvv: between them the four third
      // derivatives.
      expect(along == kU ? at.Duuu : at.Duuv, after.Duu - before.Duu);
      expect(along == kU ? at.Duvv : at.Dvvv, after.Dvv - before.Dvv);
    }
  }
}

inline void ExpectPointsFoundAgain(const SurfaceRow& row) {
  const auto surface = row.make();
  // Adds 7 % of the range to u and takes 7 % from v. As Places keeps 8 % from the ends, the start
  // stays inside the ranges.
  const Dtk_2ddir aside = 0.07 * (Place(*surface, 1, 0) - Place(*surface, 0, 1));  // 10 % off
  for (const Dtk_2dpnt& uv : Places(*surface)) {
    const Dtk_pnt point = surface->PointAt(uv);
    for (const auto& start : {std::optional<Dtk_2dpnt>(), std::optional(uv + aside)}) {
      const auto foot = surface->ProjectPoint(point, start, 1e-7);
      ASSERT_TRUE(foot) << uv;
      EXPECT_LT(Distance(surface->PointAt(foot->uv), point), 1e-6) << uv;
      // Without a start the same point may come back at other parameters, so (u, v) is compared
      // only when a start was given.
      if (start) {
        EXPECT_LT(Distance(foot->uv, uv), 1e-4) << "on the start's side of the seam";
      }
    }
  }
}

// Samples 17 by 17 points, the borders and corners among them. The ranges must be finite. A failed
// ASSERT leaves this helper, but the calling test goes on.
inline void ExpectBoxHolds(const CDtk3d_Surf& surface) {
  const CDtk3d_Box& box = surface.GetBoundingBox();
  ASSERT_TRUE(box.IsBounded());
  for (int i = 0; i <= 16; ++i)
    for (int j = 0; j <= 16; ++j)
      ASSERT_TRUE(box.ContainsPoint(surface.PointAt(Place(surface, i / 16.0, j / 16.0)), 1e-7));
}

// Works on the common base class, so the same motion can be applied to a surface and to the
// CDtk3d_Axis1 that carries a point of it. That gives the expected image without repeating the
// formula.
struct Motion {
  const char* name;
  std::function<void(CDtk3d_Abs&)> apply;
};

inline std::vector<Motion> Motions() {
  // Of length 1, as (1, 2, -2) is 3 long.
  const Dtk_dir slant = Dtk_dir(1, 2, -2) / 3;
  const CDtk3d_Matrix turn = CDtk3d_Matrix::Rotation(slant, 0.8);
  return {{"translated",
           [](CDtk3d_Abs& s) {
             s.Translate({40, -5, 6});
           }},
          {"rotated",
           [=](CDtk3d_Abs& s) {
             s.Rotate({{1, 1, 0}, slant}, 2);
           }},
          {"scaled",
           [](CDtk3d_Abs& s) {
             s.Scale({1, 2, 3}, 2.5);
           }},
          {"mirrored",
           [=](CDtk3d_Abs& s) {
             s.Mirror({{0, 1, 2}, slant});
           }},
          {"turned by a matrix", [=](CDtk3d_Abs& s) { s.Transform(turn); }},
          {"mirrored and shrunk by a matrix", [=](CDtk3d_Abs& s) { s.Transform(turn * -0.5); }}};
}

// The images lie on the moved surface, inside its ranges. Grid and box were there before.
inline void ExpectMoves(const SurfaceRow& row, const std::vector<Motion>& motions = Motions()) {
  const auto original = row.make();
  ExpectBoxHolds(*original);
  for (const Motion& motion : motions) {
    SCOPED_TRACE(motion.name);
    // The box is asked for before the clone is taken, and the source is gone when the clone is
    // moved: the clone has to stand alone and must not keep a box from its old place.
    const auto moved = [&] {
      const auto source = row.make();
      source->GetBoundingBox();
      return source->Clone();
    }();
    motion.apply(*moved);
    for (const Dtk_2dpnt& uv : Places(*original)) {
      CDtk3d_Axis1 image(original->PointAt(uv), {0, 0, 1});
      motion.apply(image);
      // A motion may change the parameters, so they are looked up instead of being taken over from
      // uv.
      const Dtk_2dpnt found = moved->ParamOfPoint(image.origin);
      ASSERT_LT(Distance(moved->PointAt(found), image.origin), 1e-6) << uv;
      CDtk2d_Box ranges;
      // The two opposite corners are enough to span the box of the ranges.
      for (const double end : {0, 1}) ranges.AddPoint(Place(*moved, end, end));
      EXPECT_TRUE(ranges.ContainsPointPeriodic(found, moved->GetPeriods(), 0)) << found;
    }
    ExpectBoxHolds(*moved);
  }
}

// Scaling takes each (u, v) to the one that GetParamScaleFactors says, a mirror to that of
// GetReverseParamMap.
inline void ExpectParametersFollow(const SurfaceRow& row) {
  const auto original = row.make();
  // `move` acts on a shape, `follow` on parameters: the point that was at uv must now be at
  // follow(uv).
  const auto expect = [&](const auto& move, const auto& follow) {
    const auto moved = row.make();
    move(*moved);
    for (const Dtk_2dpnt& uv : Places(*original)) {
      CDtk3d_Axis1 image(original->PointAt(uv), {0, 0, 1});
      move(image);
      EXPECT_LT(Distance(moved->PointAt(follow(uv)), image.origin), 1e-6) << uv;
    }
  };
  // The negative factor also turns the shape through the centre, which changes its handedness.
  for (const double factor : {2.5, -2.0}) {
    SCOPED_TRACE(factor);
    // No factors means that the parameters stay as they are, hence (1, 1). The missing map of a
    // mirror is treated alike below.
    const Dtk_2ddir factors = original->GetParamScaleFactors(factor).value_or(Dtk_2ddir(1, 1));
    expect(
        [&](CDtk3d_Abs& shape) {
          shape.Scale({1, 2, 3}, factor);
        },
        [&](const Dtk_2dpnt& uv) {
          return Dtk_2dpnt{factors.x * uv.x, factors.y * uv.y};
        });
  }
  const CDtk3d_ParamMap reversed = original->GetReverseParamMap().value_or(CDtk3d_ParamMap());
  expect(
      [](CDtk3d_Abs& shape) {
        shape.Mirror({{0, 1, 2}, Dtk_dir(1, 2, -2) / 3});
      },
      [&](const Dtk_2dpnt& uv) { return reversed.Apply(uv); });
}

// The curve runs along the image of the straight pcurve, and projects to something that does.
inline void ExpectThereAndBack(const CDtk3d_Surf& surface, const CDtk3d_Curve* curve,
                               const Dtk_2dpnt& from, const Dtk_2dpnt& to, double tolerance) {
  ASSERT_TRUE(curve);
  const auto offCurve = [&](const Dtk_2dpnt& uv) {
    const Dtk_pnt point = surface.PointAt(uv);
    // The foot may lie beyond an end of the curve, so t is clamped and the distance is taken to
    // the piece in use.
    const double t = curve->ProjectPoint(point, std::nullopt, 1e-7).t;
    return Distance(curve->PointAt(std::clamp(t, curve->Start(), curve->End())), point);
  };
  const auto back = surface.ProjectCurve(*curve, tolerance, 1e-6);
  ASSERT_TRUE(back);
  // Uneven shares, so that a curve which is right only at its ends and regular divisions does not
  // pass.
  for (const double share : {0.0, 0.13, 0.37, 0.5, 0.81, 1.0}) {
    EXPECT_LT(offCurve(from + share * (to - from)), 2 * tolerance) << share;
    EXPECT_LT(offCurve(back->PointAt(std::lerp(back->Start(), back->End(), share))), 3 * tolerance)
        << share;
  }
  EXPECT_LT(Distance(curve->StartPoint(), surface.PointAt(from)), tolerance);
  EXPECT_LT(Distance(surface.PointAt(back->StartPoint()), surface.PointAt(from)), 2 * tolerance);
  // Compares the way from start to end, not the ends, so a shift by a whole period is allowed but
  // a reversed curve is not.
  EXPECT_LT(Distance(back->EndPoint() - back->StartPoint(), to - from), 0.01 * Distance(from, to));
}

inline void ExpectCurves(const SurfaceRow& row, double tolerance = 0.01) {
  const auto surface = row.make();
  const Dtk_2dpnt low = Place(*surface, 0.1, 0.15), high = Place(*surface, 0.85, 0.9);
  // Each curve is made both ways round, to see that falling parameters keep their sense.
  for (const auto& [from, to] : {std::pair(low, high), std::pair(high, low)}) {
    ExpectThereAndBack(*surface, surface->IsoCurve(kU, from.x, from.y, to.y).get(), from,
                       {from.x, to.y}, tolerance);
    ExpectThereAndBack(*surface, surface->IsoCurve(kV, from.y, from.x, to.x).get(), from,
                       {to.x, from.y}, tolerance);
  }
  ExpectThereAndBack(*surface,
                     surface->Make3dCurve(*CDtk2d_Line::Through(low, high), tolerance).get(), low,
                     high, tolerance);
}

// Answers whether there is a map.
inline bool ExpectMapCarriesPoints(const CDtk3d_Surf& surface, const CDtk3d_Surf& other,
                                   double tolerance = kExact) {
  // The map takes parameters of `other` to those of `surface`, so the places are drawn from
  // `other`, whose ranges must be finite.
  const CDtk3d_ParamMap map = surface.GetParamMapTo(other);
  // A missing map is no failure here, since some callers expect none.
  if (!map.Exists()) return false;
  for (const Dtk_2dpnt& uv : Places(other))
    EXPECT_LT(Distance(surface.PointAt(map.Apply(uv)), other.PointAt(uv)), tolerance) << uv;
  return true;
}

}  // namespace table
