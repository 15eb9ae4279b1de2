// What must hold for every curve of the library, in space and in the plane. A kind of curve brings
// its rows: `ExpectSoundCurve(row)` for all, and `ExpectSoundForms(row)` and `ExpectCutsJoin(row)`
// where its conversions and joins are exact.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "cdtk/base/CDtk2d_Matrix.h"
#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves2d/CDtk2d_Curve.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"

// Checks curves against their own evaluated points, so that no second implementation is needed. A
// row brings a curve with its tolerances; the three entry functions below take it through
// derivatives, projection, boxes, motions, conversions and cuts. Most comparisons end in
// `ExpectImage`, which looks up sample points with `Nearest` and demands that they come in the
// same order. Changes are made to clones, so the row's curve stays as it was for the next check.
template <class Curve>
struct CurveRow {
  using Pnt = typename Curve::Point;

  std::string name;
  std::shared_ptr<const Curve> curve;     // bounded
  std::function<double(Pnt)> equation{};  // 0 on the curve, where one is known
  double tolerance = 1e-7;                // for points that are found again
  double formTolerance = 1e-7;            // for the NURBS form and the other dimension
  double areaTolerance = 1e-6;            // as a share of the square of the box's diagonal
  // Lets a parameter that is found for a point differ by whole periods.
  bool paramsModuloPeriod = false;
  bool cutsOverSeam = true;  // not a NURBS curve with a corner there
};

// GoogleTest finds this by argument lookup and shows the name; without it a failing row is printed
// as raw bytes.
template <class Curve>
void PrintTo(const CurveRow<Curve>& row, std::ostream* stream) {
  *stream << row.name;
}

namespace curve_table {

using cdtk::Distance;

// Chooses between the two interfaces where calls differ, such as the tolerance that `ProjectPoint`
// takes in space.
template <class Curve>
constexpr bool kInSpace = std::is_base_of_v<CDtk3d_Curve, Curve>;

// Share 0 is the start and 1 the end: on the range 5 to 12, a share of 0.5 gives 8.5.
inline double At(const CDtk_CurveState& curve, double share) {
  return curve.Start() + share * (curve.End() - curve.Start());
}

// 20 inner parameters that miss simple fractions of the range, where knots and corners lie.
inline std::vector<double> Params(const CDtk_CurveState& curve) {
  std::vector<double> params;
  // Shares run from 0.02185 to 0.97185 in steps of 0.05, which leaves room on both sides for the
  // difference steps in `ExpectPointsAndDerivatives`.
  for (int i = 0; i < 20; ++i) params.push_back(At(curve, (i + 0.437) / 20));
  return params;
}

// The nearest point of the range, by evaluation alone: samples, then thirds around the best ones.
template <class Curve>
auto Nearest(const Curve& curve, const typename Curve::Point& point) {
  // Two dips in distance that lie closer together than the samples can be taken for one.
  constexpr int kSteps = 64;
  const auto distance = [&](double share) {
    return Distance(curve.PointAt(At(curve, share)), point);
  };
  std::vector<double> sampled;
  for (int i = 0; i <= kSteps; ++i) sampled.push_back(distance(1.0 * i / kSteps));
  struct {
    double share = 0, distance = kUnbounded;
  } best;
  for (int i = 0; i <= kSteps; ++i) {
    const int before = std::max(i - 1, 0), after = std::min(i + 1, kSteps);
    // Goes on only from a sample that is no farther than its neighbours. At either end of the
    // range the missing neighbour is the sample itself, so the ends can qualify too, and ties are
    // kept.
    if (sampled[i] > sampled[before] || sampled[i] > sampled[after]) continue;
    double low = 1.0 * before / kSteps, high = 1.0 * after / kSteps;
    // Each round keeps 51% of the interval, so 2/64 shrinks below 1e-12 after about 36 rounds. The
    // two probes lie close to the middle, and the half on the side of the farther one is dropped.
    while (high - low > 1e-12) {
      const double left = low + 0.49 * (high - low), right = low + 0.51 * (high - low);
      (distance(left) < distance(right) ? high = right : low = left);
    }
    // Strictly smaller, so of equal distances the one at the lowest share stays.
    if (distance(low) < best.distance) best = {low, distance(low)};
  }
  return best;
}

}  // namespace curve_table

// `actual` runs through the images of the points of `expected` in the same order, from the image of
// its start to that of its end.
template <class Actual, class Expected, class Image>
void ExpectImage(const Actual& actual, const Expected& expected, const Image& image,
                 double tolerance = 1e-7) {
  using namespace curve_table;
  // A failed ASSERT leaves just this function; the caller goes on with its next check.
  ASSERT_LT(actual.Start(), actual.End());
  // The ends are compared directly, since a curve that runs on beyond them would still pass the
  // search for nearest points.
  ASSERT_LT(Distance(actual.StartPoint(), image(expected.StartPoint())), tolerance) << "start";
  ASSERT_LT(Distance(actual.EndPoint(), image(expected.EndPoint())), tolerance) << "end";
  double previous = 0;
  for (const double t : Params(expected)) {
    const auto nearest = Nearest(actual, image(expected.PointAt(t)));
    ASSERT_LT(nearest.distance, tolerance) << "at " << t;
    // Rising shares rule out a curve that has the right shape but runs backwards or doubles back.
    // The first must already lie beyond 0.
    ASSERT_GT(nearest.share, previous) << "order at " << t;
    previous = nearest.share;
  }
}

// The two may be of different dimensions.
template <class Actual, class Expected>
void ExpectSameCurve(const Actual& actual, const Expected& expected, double tolerance = 1e-7) {
  // Brings the expected point into the dimension of `actual`. The branches have different types,
  // so they must be chosen at compile time.
  const auto same = [](const typename Expected::Point& p) {
    if constexpr (curve_table::kInSpace<Actual> == curve_table::kInSpace<Expected>) {
      return p;
    } else if constexpr (curve_table::kInSpace<Actual>) {
      return cdtk::InSpace(p);
    } else {
      // The height drops out of the comparison here, which is why `ExpectSoundForms` first makes
      // sure that the curve lies in z = 0.
      return cdtk::InPlane(p);
    }
  };
  ExpectImage(actual, expected, same, tolerance);
}

namespace curve_table {

template <class Curve>
auto BoxOf(const Curve& curve) {
  if constexpr (kInSpace<Curve>) {
    return curve.GetBoundingBox();
  } else {
    return curve.ComputeBoundingBox();
  }
}

// Shows that the box is large enough, not that it is tight.
template <class Curve>
void ExpectBoxHolds(const Curve& curve) {
  const auto box = BoxOf(curve);
  // Comes first, as a box with missing sides could hold the points and prove nothing.
  ASSERT_TRUE(box.IsBounded());
  for (int i = 0; i <= 100; ++i) {
    ASSERT_TRUE(box.ContainsPoint(curve.PointAt(At(curve, i / 100.0)), 1e-7)) << "box at " << i;
  }
}

// Compares each derivative with the central difference of the one below it, so the chain starts at
// the points themselves.
template <class Curve>
void ExpectPointsAndDerivatives(const CurveRow<Curve>& row) {
  const Curve& curve = *row.curve;
  // In proportion to the range: a length of 7 gives steps of 7e-5.
  const double h = 1e-5 * curve.Range().Length();
  for (const double t : Params(curve)) {
    const auto at = curve.EvaluateD3(t), below = curve.EvaluateD2(t - h),
               above = curve.EvaluateD2(t + h);
    ASSERT_TRUE(at && below && above);
    // `PointAt` and the evaluation with derivatives must agree.
    ASSERT_LT(Distance(at->P, curve.PointAt(t)), 1e-10);
    if (row.equation) {
      ASSERT_NEAR(row.equation(at->P), 0, 1e-9) << "at " << t;
    }
    const auto agrees = [&](const auto& derivative, const auto& difference) {
      // The bound is absolute for small derivatives and relative for large ones: a length of 9
      // allows 1e-3.
      return (derivative - difference / (2 * h)).Norm() < 1e-4 * (1 + derivative.Norm());
    };
    ASSERT_TRUE(agrees(at->D1, above->P - below->P)) << "first derivative at " << t;
    ASSERT_TRUE(agrees(at->D2, above->D1 - below->D1)) << "second derivative at " << t;
    // A parallel curve already contains the tangent, so its third derivative would take the fourth
    // of the curve beneath; offset curves are let off.
    ASSERT_TRUE(curve.HasOffset() || agrees(at->D3, above->D2 - below->D2)) << "third at " << t;
  }
}

// Projects points of the curve back onto it. The foot must be near the point, its parameter must
// belong to the foot, and `ParamOfPoint` must return the parameter that was started from.
template <class Curve>
void ExpectPointsFoundAgain(const CurveRow<Curve>& row) {
  const Curve& curve = *row.curve;
  for (const double t : Params(curve)) {
    const auto point = curve.PointAt(t);
    CDtk_Foot<typename Curve::Point> foot;
    if constexpr (kInSpace<Curve>) {
      foot = curve.ProjectPoint(point, std::nullopt, 1e-7);
    } else {
      foot = curve.ProjectPoint(point, std::nullopt);
    }
    ASSERT_TRUE(foot.found) << "at " << t;
    ASSERT_LT(Distance(foot.P, point), 10 * row.tolerance) << "at " << t;
    ASSERT_LT(Distance(curve.PointAt(foot.t), foot.P), row.tolerance) << "at " << t;
    // A closed NURBS curve answers within its knots, wherever its range starts.
    const double miss = curve.ParamOfPoint(point) - t;
    // `std::remainder` gives the signed distance to the nearest multiple, so a miss of just under
    // one period counts as a small negative one.
    ASSERT_NEAR(row.paramsModuloPeriod ? std::remainder(miss, curve.Period()) : miss, 0,
                1e-4 * curve.Range().Length());
  }
}

// Compares with trapezoids below 4000 chords. For a full circle of radius 10 the chords miss about
// 1.3e-4 of the area, while a tight box with its diagonal of 28.3 allows 8e-4.
inline void ExpectArea(const CurveRow<CDtk2d_Curve>& row) {
  constexpr int kChords = 4000;
  const CDtk2d_Curve& curve = *row.curve;
  // Away from the origin, so that an integral that ignores the reference shows on an open curve.
  const Dtk_2dpnt reference{1.5, -0.5};
  double alongX = 0, alongY = 0;
  for (int i = 0; i < kChords; ++i) {
    const Dtk_2ddir a = curve.PointAt(At(curve, 1.0 * i / kChords)) - reference;
    const Dtk_2ddir b = curve.PointAt(At(curve, (i + 1.0) / kChords)) - reference;
    // The sums are minus y dx and minus x dy. Once round counter-clockwise, the first gives the
    // area and the second its negative.
    alongX -= (a.y + b.y) / 2 * (b.x - a.x);
    alongY -= (a.x + b.x) / 2 * (b.y - a.y);
  }
  const double tolerance = row.areaTolerance * std::pow(BoxOf(curve).Diagonal(), 2);
  EXPECT_NEAR(curve.AreaIntegral(reference, AreaAxis::kX), alongX, tolerance);
  EXPECT_NEAR(curve.AreaIntegral(reference, AreaAxis::kY), alongY, tolerance);
}

// One change in two forms: `apply` for a curve and `image` for a single point. The points give the
// expected result independently of the curve's own code.
template <class Curve>
struct Motion {
  const char* name;
  std::function<void(Curve&)> apply;
  std::function<typename Curve::Point(typename Curve::Point)> image;
};

// The unnamed argument serves to pick the overload by dimension.
inline std::vector<Motion<CDtk3d_Curve>> Motions(const CDtk3d_Curve&) {
  const Dtk_pnt centre{1, -2, 3};
  // (1, 2, 2) has length 3, so this is a unit vector along none of the axes.
  const Dtk_dir unit = Dtk_dir(1, 2, 2) / 3;
  // The matrices used below are rotations times a factor, so they keep shapes similar; the factor
  // -0.5 also mirrors.
  const auto byMatrix = [](const char* name, const CDtk3d_Matrix& m) -> Motion<CDtk3d_Curve> {
    return {name, [=](auto& c) { c.Transform(m); },
            [=](auto p) { return p.MultiplyByMatrix3(m.Elements()); }};
  };
  return {
      {"move", [=](auto& c) { c.Move({}, centre); }, [=](auto p) { return p + Dtk_dir(centre); }},
      {"turn",
       [=](auto& c) {
         c.Rotate({centre, unit}, 2);
       },
       [=](auto p) {
         return p.RotateAroundAxis({centre, unit}, 2);
       }},
      {"mirror",
       [=](auto& c) {
         c.Mirror({centre, unit});
       },
       [=](auto p) {
         return p.MirrorAboutPlane({centre, unit});
       }},
      {"scale by -2", [=](auto& c) { c.Scale(centre, -2); },
       [=](auto p) { return centre - 2 * (p - centre); }},
      byMatrix("similar matrix", CDtk3d_Matrix::Rotation(unit, 1) * 3),
      byMatrix("mirroring matrix", CDtk3d_Matrix::Rotation(unit, 1) * -0.5)};
}

inline std::vector<Motion<CDtk2d_Curve>> Motions(const CDtk2d_Curve&) {
  // The last matrix below has perpendicular columns of length 0.5 and the determinant -0.25, so it
  // halves sizes and mirrors.
  const Dtk_2dpnt centre{1, -2};
  const auto byMatrix = [](const char* name, const CDtk2d_Matrix& m) -> Motion<CDtk2d_Curve> {
    return {name, [=](auto& c) { c.Transform(m); }, [=](auto p) { return p.Transformed(m); }};
  };
  return {
      {"move", [=](auto& c) { c.Move({}, centre); }, [=](auto p) { return p + Dtk_2ddir(centre); }},
      {"turn", [=](auto& c) { c.Rotate(centre, 2); },
       [=](auto p) { return p.RotateAbout(centre, 2); }},
      {"scale by -2", [=](auto& c) { c.Scale(centre, -2); },
       [=](auto p) { return centre - 2 * (p - centre); }},
      {"scale axes by -2 and 2", [](auto& c) { c.ScaleAxes(-2, 2); },
       [](auto p) {
         // Both factors have the same size, so a circle stays a circle, and their opposite signs
         // mirror it.
         return Dtk_2dpnt{-2 * p.x, 2 * p.y};
       }},
      byMatrix("similar matrix", CDtk2d_Matrix::Rotation(1) * 3),
      byMatrix("mirroring matrix", {Dtk_2ddir(0.3, 0.4), Dtk_2ddir(0.4, -0.3)})};
}

template <class Curve>
void ExpectMotions(const CurveRow<Curve>& row) {
  for (const auto& motion : Motions(*row.curve)) {
    SCOPED_TRACE(motion.name);
    const auto moved = row.curve->Clone();
    // A box that the motion fails to renew is then caught by `ExpectBoxHolds` below.
    BoxOf(*moved);  // so that one is kept
    motion.apply(*moved);
    ExpectImage(*moved, *row.curve, motion.image, row.tolerance);
    ExpectBoxHolds(*moved);
  }
}

template <class Curve>
void ExpectReversal(const CurveRow<Curve>& row) {
  SCOPED_TRACE("reversed");
  const auto reversed = row.curve->Clone();
  reversed->Reverse();
  // Shows the original from its end to its start, with just the members that `ExpectImage` calls.
  struct Backwards : CDtk_CurveState {
    using Point = typename Curve::Point;
    // Negated and swapped so that the range still ascends: 5 to 12 becomes -12 to -5, and -12
    // evaluates the original at 12, its end. The curve is held by reference and must outlive this
    // object.
    explicit Backwards(const Curve& c) : curve(c) { StoreRange({-c.End(), -c.Start()}); }
    Point PointAt(double t) const { return curve.PointAt(-t); }
    Point StartPoint() const { return curve.EndPoint(); }
    Point EndPoint() const { return curve.StartPoint(); }
    const Curve& curve;
  };
  ExpectImage(*reversed, Backwards(*row.curve), std::identity(), row.tolerance);
}

}  // namespace curve_table

// Equation, derivatives, feet, box, area, moves and reversal.
template <class Curve>
void ExpectSoundCurve(const CurveRow<Curve>& row) {
  SCOPED_TRACE(row.name);
  EXPECT_TRUE(row.curve->Clone()->IsEqual(*row.curve, 1e-9));
  curve_table::ExpectPointsAndDerivatives(row);
  curve_table::ExpectPointsFoundAgain(row);
  curve_table::ExpectBoxHolds(*row.curve);
  // Must be decided at compile time, as `ExpectArea` takes rows in the plane alone.
  if constexpr (!curve_table::kInSpace<Curve>) curve_table::ExpectArea(row);
  curve_table::ExpectMotions(row);
  curve_table::ExpectReversal(row);
}

// The NURBS form, and the other dimension there and back. A curve in space takes the second way
// only when it lies in z = 0.
template <class Curve>
void ExpectSoundForms(const CurveRow<Curve>& row) {
  SCOPED_TRACE(row.name);
  const Curve& curve = *row.curve;
  // Takes whatever tests as true and can be dereferenced. Its ASSERT leaves the lambda only, so
  // the calls below test a form again before they convert it back.
  const auto expectSame = [&](const char* what, const auto& form) {
    SCOPED_TRACE(what);
    ASSERT_TRUE(form);
    ExpectSameCurve(*form, curve, row.formTolerance);
  };
  if constexpr (curve_table::kInSpace<Curve>) {
    expectSame("NURBS form", CDtk3d_CNurbs::FromCurve(curve));
    for (const double t : curve_table::Params(curve)) {
      // Compared exactly: a single sample off the plane ends the check, as there is nothing to
      // flatten.
      if (curve.PointAt(t).z != 0) return;
    }
    const auto flat = curve.Make2d();
    expectSame("in the plane", flat);
    if (flat) expectSame("back in space", flat->Make3d());
  } else {
    expectSame("NURBS form", CDtk2d_CNurbs::FromCurve(curve));
    const auto lifted = curve.Make3d();
    expectSame("in space", lifted);
    if (lifted) expectSame("back in the plane", lifted->Make2d());
  }
}

// Cut into three by parameters and by points, and joined again. A closed curve is also cut over its
// seam.
template <class Curve>
void ExpectCutsJoin(const CurveRow<Curve>& row) {
  using namespace curve_table;
  SCOPED_TRACE(row.name);
  const Curve& curve = *row.curve;
  // Cuts a clone between two shares of the range, either by parameters or by the points there. A
  // `from` above `to` asks for the way over the seam.
  const auto piece = [&](double from, double to, bool byPoints) {
    const double t1 = At(curve, from), t2 = At(curve, to);
    auto cut = curve.Clone();
    byPoints ? cut->SetLimits(curve.PointAt(t1), curve.PointAt(t2)) : cut->SetRange(t1, t2);
    EXPECT_LT(Distance(cut->StartPoint(), curve.PointAt(t1)), 10 * row.tolerance) << from;
    EXPECT_LT(Distance(cut->EndPoint(), curve.PointAt(t2)), 10 * row.tolerance) << to;
    return cut;
  };
  // The middle piece is cut by points and the outer ones by parameters, so joins must accept ends
  // from both ways. A join that fails gives something that tests as false.
  const auto two = piece(0, 0.3, false)->Join(*piece(0.3, 0.8, true));
  ASSERT_TRUE(two);
  const auto three = two->Join(*piece(0.8, 1, false));
  ASSERT_TRUE(three);
  ExpectSameCurve(*three, curve, 10 * row.tolerance);
  if (!curve.IsClosed() || !row.cutsOverSeam) return;

  // The last piece followed by the first, as reference for the single cut below. On a circle from
  // 0 to 2 pi, that cut goes from about 5.03 to 1.88.
  const auto acrossSeam = piece(0.8, 1, false)->Join(*piece(0, 0.3, false));
  ASSERT_TRUE(acrossSeam);
  for (const bool byPoints : {false, true}) {
    ExpectSameCurve(*piece(0.8, 0.3, byPoints), *acrossSeam, 10 * row.tolerance);
  }
}
