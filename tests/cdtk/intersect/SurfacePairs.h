// What an intersection of two surfaces promises, checked against the shapes' own equations.
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "cdtk/intersect/CDtkIntSf_Intersection.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cone.h"
#include "cdtk/surfaces/analytic/CDtk3d_Cylinder.h"
#include "cdtk/surfaces/analytic/CDtk3d_Plan.h"
#include "cdtk/surfaces/analytic/CDtk3d_Sphere.h"
#include "cdtk/surfaces/analytic/CDtk3d_Torus.h"

namespace pairs {

using Results = std::vector<CDtkIntSf_Result>;
inline constexpr double kExact = 1e-6, kTraced = 0.03;

struct Shape {
  std::shared_ptr<CDtk3d_Surf> surface;
  std::function<double(const Dtk_pnt&)> distance;  // signed; true near the shape
};

// One general position. At gives a frame in it; x need only lean the right way.
inline const CDtk3d_Axis3 kPosition({3, -2, 5}, {2, 1, 2}, {-2, 2, 1});
inline CDtk3d_Axis3 At(const Dtk_pnt& origin = {}, const Dtk_dir& z = {0, 0, 1},
                       const Dtk_dir& x = {1, 0, 0}) {
  const auto turned = [](const Dtk_dir& v) { return kPosition.FromLocal(v) - kPosition.origin; };
  const Dtk_dir y = z.CrossProduct(x);
  return {kPosition.FromLocal(origin), turned(y.CrossProduct(z)), turned(y)};
}

// The distance is given in a meridian, by the distance from the axis and the height.
template <class Surface>
Shape Turned(Surface surface, const CDtk3d_Axis3& frame, auto distance) {
  return {std::make_shared<Surface>(std::move(surface)), [=](const Dtk_pnt& point) {
            const Dtk_dir p = frame.ToLocal(point);
            return distance(std::hypot(p.x, p.y), p.z);
          }};
}
inline Shape Plane(const CDtk3d_Axis3& frame, double half = 20) {
  CDtk3d_Plan plane(frame);
  for (const Along along : kBothDirections) plane.SetRange(along, -half, half);
  return Turned(plane, frame, [](double, double z) { return z; });
}
inline Shape Cylinder(double radius, const CDtk3d_Axis3& frame, double half = 15) {
  CDtk3d_Cylinder cylinder(radius, frame);
  cylinder.SetRange(kV, -half, half);
  return Turned(cylinder, frame, [=](double r, double) { return r - radius; });
}
inline Shape Cone(double angle, double radius, const CDtk3d_Axis3& frame, Dtk_Range heights) {
  CDtk3d_Cone cone(angle, frame, radius);
  cone.SetRange(kV, heights.start, heights.end);
  return Turned(cone, frame, [=](double r, double z) {
    return (r - radius) * std::cos(angle) - z * std::sin(angle);
  });
}
inline Shape Sphere(double radius, const CDtk3d_Axis3& frame) {
  return Turned(CDtk3d_Sphere(radius, frame), frame,
                [=](double r, double z) { return std::hypot(r, z) - radius; });
}
inline Shape Torus(double major, double minor, const CDtk3d_Axis3& frame) {
  return Turned(CDtk3d_Torus::Periodic(minor, major, frame), frame,
                [=](double r, double z) { return std::hypot(r - major, z) - minor; });
}

// A missing end is taken 20 from the other one, or from 0.
inline double ParamAt(const CDtk_CurveState& curve, double part) {
  const bool starts = curve.Start() > -kUnbounded, ends = curve.End() < kUnbounded;
  const double from = starts ? curve.Start() : (ends ? curve.End() : 0) - 20;
  const double to = ends ? curve.End() : (starts ? curve.Start() : 0) + 20;
  return std::lerp(from, to, part);
}

inline std::vector<Dtk_pnt> Polyline(const CDtk3d_Curve& curve) {
  std::vector<Dtk_pnt> points;
  const int chords = curve.Kind() == CDtk3d_Kind::kLine ? 1 : 300;
  for (int i = 0; i <= chords; ++i)
    points.push_back(curve.PointAt(ParamAt(curve, 1.0 * i / chords)));
  return points;
}

inline double DistanceTo(const std::vector<Dtk_pnt>& polyline, const Dtk_pnt& point) {
  double least = kUnbounded;
  for (size_t i = 1; i < polyline.size(); ++i) {
    const Dtk_dir chord = polyline[i] - polyline[i - 1], way = point - polyline[i - 1];
    const double part = std::clamp(way.DotProduct(chord) / (chord.SquareNorm() + 1e-30), 0.0, 1.0);
    least = std::min(least, (way - part * chord).SquareNorm());
  }
  return std::sqrt(least);
}

// Of the bounded results. A curve that comes for both sides of a seam counts once.
inline double Length(const Results& results) {
  std::vector<Dtk_pnt> seen;
  double length = 0;
  for (const auto& result : results) {
    if (!result.curve->IsBounded()) continue;
    const std::vector<Dtk_pnt> points = Polyline(*result.curve);
    const Dtk_pnt inner = result.curve->PointAt(ParamAt(*result.curve, 0.4));
    if (std::ranges::any_of(seen, [&](const Dtk_pnt& p) { return p.IsEqual(inner, kExact); }))
      continue;
    seen.push_back(inner);
    for (size_t i = 1; i < points.size(); ++i) length += cdtk::Distance(points[i - 1], points[i]);
  }
  return length;
}

// The curves lie on both shapes, and the pcurves' images run along them from end to end.
inline void ExpectOnBoth(const Results& results, const Shape& first, const Shape& second,
                         double tolerance = kTraced) {
  const Shape* shapes[] = {&first, &second};
  for (const auto& result : results) {
    ASSERT_TRUE(result.IsComplete());
    const CDtk3d_Curve& curve = *result.curve;
    const std::vector<Dtk_pnt> polyline = Polyline(curve);
    for (const size_t side : {0u, 1u}) {
      SCOPED_TRACE(testing::Message() << "result " << &result - results.data() << " side " << side);
      const CDtk2d_Curve& pcurve = *result.pcurves[side];
      const auto image = [&](double part) {
        // A ray's pcurves are whole lines that have their origin at its end.
        const double t = pcurve.IsBounded() ? ParamAt(pcurve, part) : ParamAt(curve, part);
        return shapes[side]->surface->PointAt(pcurve.PointAt(t));
      };
      double offShape = 0, offCurve = 0;
      for (int i = 0; i < 50; ++i) {
        const double part = i / 49.0;
        const Dtk_pnt point = curve.PointAt(ParamAt(curve, part));
        offShape = std::max(offShape, std::abs(shapes[side]->distance(point)));
        offCurve = std::max(offCurve, curve.IsBounded()
                                          ? DistanceTo(polyline, image(part))
                                          : std::abs(shapes[1 - side]->distance(image(part))));
      }
      EXPECT_LT(offShape, tolerance);
      EXPECT_LT(offCurve, kTraced);
      const Dtk_dir ahead = curve.PointAt(ParamAt(curve, 0.1)) - polyline.front();
      EXPECT_GT((image(0.1) - image(0)).DotProduct(ahead), 0);
      if (!curve.IsBounded()) continue;
      EXPECT_LT(cdtk::Distance(image(0), polyline.front()), kTraced);
      EXPECT_LT(cdtk::Distance(image(1), polyline.back()), kTraced);
    }
  }
}

// Along N0 x N1, curves of contact aside.
inline void ExpectOriented(const Results& results, const Shape& first, const Shape& second) {
  for (const auto& result : results) {
    if (result.flags & CDtkIntSf_Result::kContact) continue;
    const double t = ParamAt(*result.curve, 0.37);
    const auto normal = [&](const Shape& shape) {
      return shape.surface->Normal(shape.surface->ParamOfPoint(result.curve->PointAt(t)));
    };
    EXPECT_GT(normal(first).CrossProduct(normal(second)).DotProduct(result.curve->DerivativeAt(t)),
              0);
  }
}

// Where the second shape's equation changes sign along a grid of the first, a result passes. So
// the second has to reach as far as it meets the first.
inline void ExpectNothingMissing(const Results& results, const Shape& first, const Shape& second,
                                 double tolerance = kTraced) {
  constexpr int kCells = 80;
  std::vector<std::vector<Dtk_pnt>> polylines;
  for (const auto& result : results) polylines.push_back(Polyline(*result.curve));
  const CDtk3d_Surf& surface = *first.surface;
  const auto point = [&](const Dtk_2dpnt& cell) {
    const auto &u = surface.Range(kU), &v = surface.Range(kV);
    return surface.PointAt(
        {std::lerp(u.min, u.max, cell.x / kCells), std::lerp(v.min, v.max, cell.y / kCells)});
  };
  const auto value = [&](const Dtk_2dpnt& cell) { return second.distance(point(cell)); };
  double worst = 0;
  const auto check = [&](Dtk_2dpnt from, Dtk_2ddir step) {
    const double start = value(from);
    if (start * value(from + step) > -1e-14) return;
    for (int i = 0; i < 20; ++i) {
      step /= 2;
      if (start * value(from + step) > 0) from += step;
    }
    double least = kUnbounded;
    for (const auto& line : polylines) least = std::min(least, DistanceTo(line, point(from)));
    worst = std::max(worst, least);
  };
  for (double across = 0; across <= kCells; ++across) {
    for (double along = 0; along < kCells; ++along) {
      check({along, across}, {1, 0});
      check({across, along}, {0, 1});
    }
  }
  EXPECT_LT(worst, tolerance) << "a part of the intersection is missing";
}

}  // namespace pairs
