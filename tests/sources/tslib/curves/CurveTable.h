// One table of curves, each with a formula that doesn't use the kernel.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "include/tslib/IwContext.h"
#include "sources/tslib/curves/HermiteSpans.h"
#include "sources/tslib/curves/IwEllipse.h"
#include "sources/tslib/curves/IwLine.h"
#include "sources/tslib/curves/IwOpenConics.h"

namespace curve_table {

using enum IwStatus;
using V = IwVector3d;
using Formula = std::function<V(double)>;

inline constexpr double kSize = 100;
inline constexpr double kExact = 1e-11 * kSize;

template <class T>
T Must(IwResult<T> result) {
  if (!result)
    throw std::runtime_error("status " + std::to_string(static_cast<int>(result.status)));
  return std::move(result.value);
}

inline V At(const IwCurve& curve, double t) { return Must(curve.EvaluatePoint(t)); }
inline double LengthOf(const IwCurve& c) { return Must(c.GetLength(c.GetNaturalInterval(), 1e-9)); }
inline std::vector<double> Steps(IwExtent1d interval, int count = 100) {
  std::vector<double> steps;
  for (int i = 0; i <= count; ++i) steps.push_back(interval.Evaluate(1.0 * i / count));
  return steps;
}
inline double Gap(const IwCurve& curve, const Formula& formula) {
  double gap = 0;
  for (double t : Steps(curve.GetNaturalInterval())) {
    const double distance = At(curve, t).DistanceTo(formula(t));
    gap = distance <= gap ? gap : std::isnan(distance) ? kIwHuge : distance;
  }
  return gap;
}
inline Formula PointsOf(const IwCurve& curve) {
  return [&curve](double t) { return At(curve, t); };
}

inline IwAxis2Placement Slanted() {
  IwAxis2Placement placement;
  placement.SetFromZAxis({7, -3, 11}, {1, 2, 2}, V{1, 0, 0});
  return placement;
}

// By the recursion of Cox and de Boor.
inline Formula SumOfBasis(const IwBSplineData& data) {
  std::vector<double> k;
  for (size_t i = 0; i < data.knots.values.size(); ++i) {
    k.insert(k.end(), data.knots.multiplicities[i], data.knots.values[i]);
  }
  return [data, k](double t) {
    t = std::min(t, std::nextafter(k[data.poles.points.size()], -kIwHuge));
    std::vector<double> n(k.size() - 1);
    for (size_t i = 0; i < n.size(); ++i) n[i] = k[i] <= t && t < k[i + 1];
    for (int p = 1; p <= data.degree; ++p) {
      for (size_t i = 0; i + p + 1 < k.size(); ++i) {
        n[i] = (n[i] ? n[i] * (t - k[i]) / (k[i + p] - k[i]) : 0) +
               (n[i + 1] ? n[i + 1] * (k[i + p + 1] - t) / (k[i + p + 1] - k[i + 1]) : 0);
      }
    }
    V sum;
    double weight = 0;
    for (size_t i = 0; i < data.poles.points.size(); ++i) {
      const double w = n[i] * (data.poles.weights.empty() ? 1 : data.poles.weights[i]);
      sum += w * data.poles.points[i];
      weight += w;
    }
    return sum / weight;
  };
}

inline IwBSplineData RandomSpline(int degree, unsigned dimension, bool rational, bool clamped) {
  std::mt19937 random(degree * 100 + dimension * 10 + rational * 2 + clamped);
  const auto number = [&](double a, double b) {
    return std::uniform_real_distribution(a, b)(random);
  };
  IwBSplineData data{dimension, degree};
  const int count = degree + 5;
  for (int i = 0; i < count; ++i) {
    data.poles.points.push_back({10.0 * i, number(0, 30), dimension == 3 ? number(0, 30) : 0});
    if (rational) data.poles.weights.push_back(number(0.5, 2));
  }
  for (int i = 0; i < (clamped ? count - degree + 1 : count + degree + 1); ++i) {
    data.knots.values.push_back(i + number(0, 0.5));
    data.knots.multiplicities.push_back(clamped && (i == 0 || i == count - degree) ? degree + 1
                                                                                   : 1);
  }
  return data;
}

inline IwBSplineData BezierChain(int degree, std::vector<V> points, std::vector<double> knots) {
  std::vector<std::uint32_t> multiplicities(knots.size(), degree);
  multiplicities.front() = multiplicities.back() = degree + 1;
  return {3, degree, {std::move(points)}, {std::move(knots), std::move(multiplicities)}};
}

inline IwBSplineData LShape() { return BezierChain(1, {{}, {10, 0, 0}, {10, 10, 0}}, {0, 1, 2}); }

// Two pieces that join smoothly, one 1,000 times as fast as the other.
inline IwBSplineData UnevenPair() {
  return BezierChain(
      3, {{0, 0, 0}, {15, 8, 0}, {30, 10, 0}, {45, 10, 0}, {60, 10, 0}, {75, 15, 0}, {90, 25, 0}},
      {0, 1, 1.001});
}

// A closed curve through points at even angles on a circle of radius 50, touching it there. The
// legs of its polygon have these lengths in turn.
inline IwBSplineData Outline(int corners, std::vector<double> legs) {
  const auto radial = [&](int i) {
    const double angle = 2 * kIwPi * (i % corners) / corners;
    return V{std::cos(angle), std::sin(angle), 0};
  };
  const auto leg = [&](int i) { return V{0, 0, legs[i % legs.size()]}.CrossProduct(radial(i)); };
  std::vector<V> points{50 * radial(0)};
  std::vector<double> knots{0};
  for (int i = 1; i <= corners; ++i) {
    points.insert(points.end(),
                  {50 * radial(i - 1) + leg(i - 1), 50 * radial(i) - leg(i), 50 * radial(i)});
    knots.push_back(i);
  }
  return BezierChain(3, points, knots);
}
inline IwBSplineData RoundedSquare() { return Outline(4, {30}); }
// The points at 0.15 and 0.3 of it lie on the circle too.
inline IwBSplineData LobedOutline() { return Outline(20, {6}); }

struct Row {
  std::string name;
  IwBSplinePtr curve;
  Formula formula;                             // of the parameter, where there is one
  std::function<double(const V&)> distance{};  // else from the shape
  std::optional<IwSegment> ends{};
  double endTolerance = kExact;
};

inline void AddSegments(IwContext* context, std::vector<Row>& rows) {
  const IwSegment s{{1, 2, 3}, {61, -18, 43}};
  const Formula formula = [s](double t) { return s.At(t); };
  rows.push_back({"segment", Must(IwBSplineCurve::CreateLine(context, 3, s)), formula});
  rows.push_back({"cubic segment", Must(IwBSplineCurve::CreateLine(context, 3, s)), formula});
  rows.back().curve->ElevateDegree(3);
  rows.push_back(
      {"line", Must(IwBSplineCurve::CreateLine(context, 3, s, IwLineClass::kAnalytic)), formula});
}

inline void AddArcs(IwContext* context, std::vector<Row>& rows, double start, double sweep,
                    double ratio) {
  const IwAxis2Placement frame = Slanted();
  const double a = 40, b = a * ratio;
  const auto at = [&](double degrees) {
    return frame.MapUVToGlobal(
        {a * std::cos(IwRadians(degrees)), b * std::sin(IwRadians(degrees))});
  };
  const auto add = [&](std::string kind, IwBSplinePtr curve, double endTolerance = kExact) {
    const auto distance = [=](const V& point) {
      const V local = frame.MapPointToLocal(point);
      return std::hypot(std::hypot(local.x, local.y / ratio) - a, local.z);
    };
    rows.push_back({kind + testing::PrintToString(std::array{start, sweep, ratio}),
                    std::move(curve),
                    {},
                    distance,
                    IwSegment{at(start), at(start + sweep)},
                    endTolerance});
  };
  const IwExtent1d angles{start, start + sweep};
  const IwArc arc{frame, a, std::fmod(start + 360, 360), std::fmod(start + sweep + 360, 360)};
  if (ratio == 1) {
    add("circle", IwNew<IwCircle>(context, frame.GetAxes(), angles, a));
    if (sweep == 360) return;
    add("quadratic arc", Must(IwBSplineCurve::CreateArc(context, 3, arc)));
    add("quintic arc", Must(IwBSplineCurve::CreateArc(context, 3, arc, IwArcMode::kQuintic)),
        1e-6 * kSize);
  } else {
    add("ellipse", IwNew<IwEllipse>(context, frame.GetAxes(), angles, a, b));
    if (sweep < 360)
      add("elliptic arc", Must(IwBSplineCurve::CreateEllipticArc(context, 3, arc, b)));
  }
}

inline std::vector<Row> AllCurves(IwContext* context) {
  std::vector<Row> rows;
  AddSegments(context, rows);
  for (double start : {-90.0, 0.05, 300.0}) {
    for (double sweep : {1.0, 91.0, 359.95, 360.0}) {
      for (double ratio : {1.0, 0.5}) AddArcs(context, rows, start, sweep, ratio);
    }
  }
  rows.push_back(
      {"parabola", IwNew<IwParabola>(context, IwAxes{}, IwExtent1d{-2, 3}, 5.0), [](double t) {
         return V{5 * t * t, 10 * t, 0};
       }});
  rows.push_back({"hyperbola",
                  IwNew<IwHyperbola>(context, IwAxes{}, IwExtent1d{-2, 3}, 5.0, 3.0),
                  {},
                  [](const V& p) { return std::abs(5 * std::hypot(p.y / 3, 1) - p.x); }});
  const auto add = [&](std::string name, const IwBSplineData& data) {
    rows.push_back({name, Must(IwBSplineCurve::CreateFromData(context, data)), SumOfBasis(data)});
  };
  for (int i = 0; i < 16; ++i) {
    add("spline " + std::to_string(i), RandomSpline(i & 1 ? 3 : 5, i & 2 ? 2 : 3, i & 4, i & 8));
  }
  add("L-shape", LShape());
  add("uneven pair", UnevenPair());
  add("rounded square", RoundedSquare());
  add("lobed outline", LobedOutline());
  return rows;
}

class CurveTest : public testing::Test {
 protected:
  IwBSplinePtr Make(const IwBSplineData& data) {
    return Must(IwBSplineCurve::CreateFromData(&context, data));
  }
  IwBSplinePtr Segment(V from, V to, IwLineClass kind = IwLineClass::kBSpline) {
    return Must(IwBSplineCurve::CreateLine(&context, 3, {from, to}, kind));
  }
  IwBSplinePtr Arc(double radius, double from, double to, IwAxis2Placement frame = {}) {
    return Must(IwBSplineCurve::CreateArc(&context, 3, {frame, radius, from, to}));
  }
  void ForAllCurves(const std::function<void(Row&, IwBSplineCurve&, IwExtent1d)>& check) {
    for (Row& row : AllCurves(&context)) {
      SCOPED_TRACE(row.name);
      EXPECT_NO_THROW(check(row, *row.curve, row.curve->GetNaturalInterval()));
    }
  }

  IwContext context;
};

}  // namespace curve_table

#define EXPECT_AT(point, ...) EXPECT_LT((point).DistanceTo(__VA_ARGS__), curve_table::kExact)
