// One test for every class of curves. Whatever is done to a curve, it stays the arc that it should
// be, and its points, its NURBS form, its polyline and its box agree. A class joins with a line:
//
//   CheckCurve({ellipse, [](double t) { return Dtk_pnt{2 * cos(t), sin(t), 0}; }, {0, 2 * M_PI}});
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <string>
#include <utility>

#include "numeric/PeriodicValue.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"

struct CurveCase {
  Dtk_CurvePtr curve;  // untrimmed, about as large as 1 to 10, without crossing itself
  std::function<Dtk_pnt(double)> formula;
  Dtk_Range range;                // of the formula: the whole curve, or a part of an endless one
  double nurbsTolerance = 1e-10;  // how far the NURBS form may stray
};

class CurveChecker {
 public:
  CurveChecker(const CurveCase& curveCase, unsigned seed)
      : m_case(curveCase), m_curve(Copy(*curveCase.curve)), m_random(seed) {
    m_isClosed =
        (m_case.formula(m_case.range.end) - m_case.formula(m_case.range.start)).Norm() < 1e-9;
  }

  // So many random steps, with a look at the curve after about half of them: what is asked early
  // must not change what comes later.
  void Run(int steps) {
    using Step = void (CurveChecker::*)();
    const std::pair<const char*, Step> all[] = {
        {"trim by points", &CurveChecker::TrimByPoints},
        {"trim by parameters", &CurveChecker::TrimByParameters},
        {"reverse", &CurveChecker::Reverse},
        {"move", &CurveChecker::Move},
        {"copy", &CurveChecker::Replace}};
    std::string history = Begin();
    for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) {
      const auto& [name, step] = all[Index(5)];
      (this->*step)();
      history = history + ", " + name;
      if (Index(2) == 0 && i + 1 < steps) continue;
      history += " (looked at)";
      SCOPED_TRACE(history);
      Check();
    }
  }

 private:
  static Dtk_CurvePtr Copy(const Dtk_Curve& curve) {
    return Dtk_CurvePtr::DynamicCastFrom(curve.Clone());
  }
  double Number(double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(m_random);
  }
  int Index(int count) { return std::uniform_int_distribution<int>(0, count - 1)(m_random); }

  // Where the arc should be, from 0 at its start to 1 at its end.
  Dtk_pnt Expected(double fraction) const {
    return OnFormula(m_arc.start + fraction * m_arc.Length());
  }
  Dtk_pnt OnFormula(double t) const {
    if (m_isClosed) t = PeriodicValue(t, m_case.range.start, m_case.range.end);
    return m_placement.TransformPoint(m_case.formula(t));
  }

  // --- Steps ---

  // With the whole curve, forwards or backwards, or with a part of it.
  const char* Begin() {
    const Dtk_Range domain = m_curve->GetDomain().value;
    const int choice = domain.end < kUnbounded ? Index(3) : 0;
    if (choice == 0) {
      TrimByPoints();
      return "trim by points";
    }
    m_arc = m_case.range;
    if (choice == 1) return "whole";
    std::swap(m_arc.start, m_arc.end);
    EXPECT_EQ(m_curve->TrimByParameters(domain.end, domain.start), dtkNoError);
    return "whole backwards";
  }

  // Now and then an end of the formula, which is the seam of a closed one.
  double RandomPlace() {
    if (Index(4) == 0) return Index(2) ? m_case.range.start : m_case.range.end;
    return Number(m_case.range.start, m_case.range.end);
  }
  Dtk_Range RandomArc() {
    const double whole = m_case.range.Length();
    const double start = RandomPlace();
    if (m_isClosed) {
      const double other = start + (Index(2) ? 1 : -1) * Number(0.05, 0.95) * whole;
      return Index(2) ? Dtk_Range{start, other} : Dtk_Range{other, start};
    }
    double end;
    do end = RandomPlace();
    while (std::abs(end - start) < 0.05 * whole);
    return {start, end};
  }
  bool RunsForwards() const { return (m_arc.Length() > 0) == m_followsFormula; }

  void TrimByPoints() {
    m_arc = RandomArc();
    // Two points of a closed curve mean the way along its direction.
    if (m_isClosed && !RunsForwards()) std::swap(m_arc.start, m_arc.end);
    m_curve->SetTrimmingPoints(Expected(0), Expected(1));
  }

  void TrimByParameters() {
    m_arc = RandomArc();
    const double start = m_curve->GetParameterOfPoint(Expected(0)).value;
    double end = m_curve->GetParameterOfPoint(Expected(1)).value;
    if (m_isClosed && (end > start) != RunsForwards())
      end += (RunsForwards() ? 1 : -1) * m_curve->GetDomain()->Length();
    EXPECT_EQ(m_curve->TrimByParameters(start, end), dtkNoError);
  }

  void Reverse() {
    m_curve->Reverse();
    std::swap(m_arc.start, m_arc.end);
    m_followsFormula = !m_followsFormula;
  }

  // There, and back the next time.
  void Move() {
    Dtk_transfo move = m_placement;
    if (m_placement.IsIdentity())
      m_placement = move = RandomTransform();
    else {
      move.Invert();
      m_placement = Dtk_transfo();
    }
    m_curve->Transform(move);
  }

  // Similar, mirrored, as from inches, or oblique. That gives an ellipse other axes, so a whole one
  // starts elsewhere.
  Dtk_transfo RandomTransform() {
    const Dtk_dir x = m_vectors.UnitVector();
    const Dtk_dir y = x.AnyPerpendicular();
    const Dtk_dir z = x.CrossProduct(y);
    const Dtk_pnt origin = m_vectors.Vector();
    switch (Index(m_curve->IsTrimmed() ? 4 : 3)) {
      case 0:
        return {x, y, z, origin, 2.5};
      case 1:
        return {x, y, -z, origin, 0.5};
      case 2:
        return {25.4 * x, 25.4 * y, 25.4 * z, origin};
      default:
        return {x, 1.5 * y + 0.5 * x, z - 0.7 * y, origin};
    }
  }

  // Goes on with a copy; the old curve is spoilt.
  void Replace() {
    const Dtk_CurvePtr old = m_curve;
    m_curve = Copy(*old);
    Spoil(*old);
  }
  static void Spoil(Dtk_Curve& curve) {
    curve.Reverse();
    curve.Transform(Dtk_transfo({2, 0, 0}, {0, 2, 0}, {0, 0, 2}, {100, 100, 100}));
  }

  // --- What must hold ---

  void Check() {
    m_stretch = std::max({m_placement.TransformDir({1, 0, 0}).Norm(),
                          m_placement.TransformDir({0, 1, 0}).Norm(),
                          m_placement.TransformDir({0, 0, 1}).Norm(), 1.0});
    CheckEnds(*m_curve);
    CheckPoints();
    CheckNurbs();
    CheckPolyline();
  }

  void ExpectNear(const Dtk_pnt& actual, const Dtk_pnt& expected, double tolerance,
                  const char* what) const {
    EXPECT_LE((actual - expected).Norm(), tolerance * m_stretch)
        << what << ": " << actual << " for " << expected;
  }

  void CheckEnds(const Dtk_Curve& curve, double tolerance = kExact) const {
    ExpectNear(curve.GetStartPoint(), Expected(0), tolerance, "start");
    ExpectNear(curve.GetEndPoint(), Expected(1), tolerance, "end");
    ExpectNear(curve.EvaluatePoint(curve.GetParamMin()).value, Expected(0), tolerance,
               "first parameter");
    ExpectNear(curve.EvaluatePoint(curve.GetParamMax()).value, Expected(1), tolerance,
               "last parameter");
  }

  // The points of the formula lie on the curve, in their order.
  void CheckPoints() const {
    constexpr int kCount = 20;
    const double first = m_curve->GetParamMin();
    const double last = m_curve->GetParamMax();
    EXPECT_EQ(last > first, RunsForwards());
    double before = first;
    for (int i = 1; i < kCount; ++i) {
      const Dtk_pnt expected = Expected(static_cast<double>(i) / kCount);
      const Dtk_Result<double> found = m_curve->GetParameterOfPoint(expected);
      double t = found.value;
      if (m_isClosed) {
        const double low = std::min(first, last);
        t = PeriodicValue(t, low, low + m_curve->GetDomain()->Length());
      }
      EXPECT_TRUE(found);
      EXPECT_EQ(t > before, last > first) << "order of points";
      ExpectNear(m_curve->EvaluatePoint(t).value, expected, kExact, "point");
      before = t;
    }
    EXPECT_EQ(last > before, last > first) << "order of points";
  }

  // The same points at the same parameters; counted from the other end when the curve runs against
  // its direction.
  void CheckNurbs() const {
    constexpr int kCount = 1000;
    const Dtk_NurbsCurvePtr form = m_curve->ToNurbs();
    ASSERT_TRUE(form);
    CheckEnds(*form, std::max(m_case.nurbsTolerance, kExact));
    const double first = m_curve->GetParamMin();
    const double length = m_curve->GetParamMax() - first;
    const Dtk_Range range = form->GetDomain().value;
    EXPECT_NEAR(range.Length(), std::abs(length), 1e-9 * std::abs(length));
    const Dtk_Box box = m_curve->GetBoundingBox().value;
    for (int i = 0; i <= kCount; ++i) {
      const double fraction = static_cast<double>(i) / kCount;
      const Dtk_pnt point = m_curve->EvaluatePoint(first + fraction * length).value;
      ExpectNear(form->EvaluatePoint(range.start + fraction * range.Length()).value, point,
                 m_case.nurbsTolerance, "NURBS form");
      Dtk_Box grown = box;
      grown.Merge(point);
      ExpectNear(grown.min, box.min, std::max(m_case.nurbsTolerance, kExact), "box");
      ExpectNear(grown.max, box.max, std::max(m_case.nurbsTolerance, kExact), "box");
      if (testing::Test::HasFailure()) return;
    }
    Spoil(*form);
  }

  void CheckPolyline() const {
    constexpr int kCount = 200;
    for (const double tolerance : {0.1, 0.01}) {
      const Dtk_PolylinePtr polyline = m_curve->Discretize(3, tolerance);
      ASSERT_TRUE(polyline);
      CheckEnds(*polyline);
      for (int i = 0; i <= kCount; ++i) {
        const Dtk_pnt expected = Expected(static_cast<double>(i) / kCount);
        const double t = polyline->GetParameterOfPoint(expected).value;
        const Dtk_pnt nearest = polyline->EvaluatePoint(t).value;
        EXPECT_LE((nearest - expected).Norm(), 1.5 * tolerance) << "polyline";
        if (testing::Test::HasFailure()) return;
      }
      Spoil(*polyline);
    }
  }

  static constexpr double kExact = 1e-8;

  const CurveCase& m_case;
  Dtk_CurvePtr m_curve;
  std::mt19937 m_random;
  RandomGeometry m_vectors;
  bool m_isClosed = false;
  Dtk_Range m_arc;               // in parameters of the formula
  bool m_followsFormula = true;  // the curve's own direction, whatever the trim
  Dtk_transfo m_placement;
  double m_stretch = 1;
};

inline void CheckCurve(const CurveCase& curveCase) {
  for (unsigned seed = 0; seed < 60 && !testing::Test::HasFailure(); ++seed)
    CurveChecker(curveCase, seed).Run(8);
}
