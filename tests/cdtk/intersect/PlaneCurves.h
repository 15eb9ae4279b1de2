// Curves of every kind in a plane, at random, and how often two of them cross.
#pragma once

#include <gtest/gtest.h>

#include <random>

#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_OpenConics.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"

inline constexpr CDtk2d_Kind kPlaneKinds[] = {
    CDtk2d_Kind::kLine,      CDtk2d_Kind::kCircle,   CDtk2d_Kind::kCNurbs,  CDtk2d_Kind::kEllipse,
    CDtk2d_Kind::kHyperbola, CDtk2d_Kind::kParabola, CDtk2d_Kind::kHermite, CDtk2d_Kind::kPolygon};

// Bounded, about `size` large and near the origin; turned, and mirrored half of the time.
inline std::unique_ptr<CDtk2d_Curve> RandomPlaneCurve(CDtk2d_Kind kind, double size,
                                                      std::mt19937& random) {
  using enum CDtk2d_Kind;
  const auto between = [&](double a, double b) {
    return std::uniform_real_distribution(a, b)(random);
  };
  const double a = between(0.4, 0.7), b = between(0.8, 1.2), start = between(0, 6);
  std::vector<Dtk_2dpnt> wave;
  for (int k = -20; k <= 20; k += kind == kCNurbs ? 5 : 1)
    wave.push_back({k / 15.0, a * std::sin(start + k / 6.0)});

  std::unique_ptr<CDtk2d_Curve> curve;
  if (kind == kLine) curve = CDtk2d_Line::Through({-2, 0}, {2, 0});
  if (kind == kCircle) curve = CDtk2d_Circle(start < 3 ? b : -b, {}).Clone();
  if (kind == kEllipse) curve = CDtk2d_Ellipse(b, a, {}, {1, 0}, {0, 1}, between(0, 6)).Clone();
  if (kind == kHyperbola) curve = CDtk2d_Hyperbola(b, a, {-1, 0}).Clone();
  if (kind == kParabola) curve = CDtk2d_Parabola(a / 2, {-0.5, 0}).Clone();
  if (kind == kCNurbs) curve = CDtk2d_CNurbs::FromPoles(4, wave);
  if (kind == kHermite) curve = CDtk2d_Hermite::Make(wave, std::vector<Dtk_2ddir>(wave.size()));
  if (kind == kPolygon) curve = CDtk2d_Polygon::Make(wave);
  if (kind == kCircle || kind == kEllipse) curve->SetRange(start, start + 5.5);
  if (kind == kHyperbola || kind == kParabola) curve->SetRange(-1.3, 1.5);

  if (between(0, 1) < 0.5) curve->Reverse();
  curve->Rotate({}, between(0, 6));
  curve->Translate({between(-0.4, 0.4), between(-0.4, 0.4)});
  curve->Scale({}, size);
  return curve;
}

// By chords between many samples. None when that isn't clear: when the curves cross flatly, come
// near each other without crossing, or one ends near the other.
inline std::optional<int> CountCrossings(const CDtk2d_Curve& a, const CDtk2d_Curve& b,
                                         double size) {
  constexpr size_t kChords = 150;
  const auto p = a.SamplePoints(a.Start(), a.End(), kChords + 1);
  const auto q = b.SamplePoints(b.Start(), b.End(), kChords + 1);
  int count = 0;
  for (size_t i = 0; i < kChords; ++i) {
    for (size_t j = 0; j < kChords; ++j) {
      if (std::abs(q[j].x - p[i].x) > 0.1 * size || std::abs(q[j].y - p[i].y) > 0.1 * size)
        continue;
      const Dtk_2ddir u = p[i + 1] - p[i], v = q[j + 1] - q[j], w = q[j] - p[i];
      const double cross = u.CrossProduct(v);
      const bool atEnd = i == 0 || j == 0 || i + 1 == kChords || j + 1 == kChords;
      if (atEnd || std::abs(cross) < 0.1 * u.Norm() * v.Norm()) return std::nullopt;
      const double s = w.CrossProduct(v) / cross, t = w.CrossProduct(u) / cross;
      count += 0 <= s && s < 1 && 0 <= t && t < 1;
    }
  }
  return count;
}

// For each pair of kinds and two sizes, calls check(a, b, crossings, size) with clear cases.
template <class Check>
void ForClearPairs(CDtk2d_Kind first, int casesEach, const Check& check) {
  std::mt19937 random(static_cast<unsigned>(first));
  for (const CDtk2d_Kind second : kPlaneKinds) {
    for (const double size : {0.01, 100.0}) {
      for (int done = 0; done < casesEach;) {
        const auto a = RandomPlaneCurve(first, size, random);
        const auto b = RandomPlaneCurve(second, size, random);
        const auto count = CountCrossings(*a, *b, size);
        if (!count) continue;
        SCOPED_TRACE(testing::Message()
                     << "kinds " << static_cast<int>(first) << " and " << static_cast<int>(second)
                     << ", size " << size << ", case " << done++);
        check(*a, *b, *count, size);
      }
    }
  }
}

// For each kind of second curve, calls check(a, s, b, t) with shares of their ranges of which one
// at least is an end.
template <class Check>
void ForTouchingEnds(CDtk2d_Kind first, const Check& check) {
  std::mt19937 random(static_cast<unsigned>(first));
  for (const CDtk2d_Kind second : kPlaneKinds) {
    for (const auto& [s, t] : {std::pair{0.0, 0.0}, {1, 0}, {0, 1}, {1, 1}, {0.4, 1}, {0, 0.7}}) {
      SCOPED_TRACE(testing::Message() << "kinds " << static_cast<int>(first) << " at " << s
                                      << " and " << static_cast<int>(second) << " at " << t);
      const auto a = RandomPlaneCurve(first, 10, random), b = RandomPlaneCurve(second, 10, random);
      check(*a, s, *b, t);
    }
  }
}
