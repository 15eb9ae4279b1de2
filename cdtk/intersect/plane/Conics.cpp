// Ellipses, hyperbolas and parabolas in a plane: one curve is put into the equation of the other.
#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/intersect/plane/Routines.h"
#include "cdtk/tools/CDtkTools_ConicEquations.h"

namespace cdtk::in_plane {
namespace {

constexpr double kNegligible = 1e-10;
constexpr double kNegligibleForParabolas = 1e-16;

ConicShape ShapeOf(const CDtk2d_Conic& conic) {
  const auto* circle = conic.As<CDtk2d_Circle>();
  if (!circle) return conic.Shape();
  return {ConicShape::kEllipse, circle->GetOffsetRadius(), circle->GetOffsetRadius()};
}

// xx x^2 + yy y^2 + x1 x + constant = 0 in a conic's own frame.
class ImplicitConic {
 public:
  explicit ImplicitConic(const CDtk2d_Conic& conic)
      : m_frame(conic.Position()), m_shape(ShapeOf(conic)) {
    const double aa = m_shape.a * m_shape.a, bb = m_shape.b * m_shape.b;
    if (m_shape.form == ConicShape::kParabola) {
      m_yy = 1;
      m_x1 = -4 * m_shape.a;
    } else {
      m_xx = bb;
      m_yy = m_shape.form == ConicShape::kEllipse ? aa : -aa;
      m_constant = -aa * bb;
    }
  }

  // The equation in f and g for the points centre + f * u + g * v.
  struct Terms {
    double ff, fg, gg, f, g, constant;  // fg is half the factor of f g
  };
  Terms Substitute(const Dtk_2dpnt& centre, const Dtk_2ddir& u, const Dtk_2ddir& v) const {
    const Dtk_2ddir c = Local(centre - m_frame.origin), lu = Local(u), lv = Local(v);
    return {Product(lu, lu),
            Product(lu, lv),
            Product(lv, lv),
            Gradient(c).DotProduct(lu),
            Gradient(c).DotProduct(lv),
            Value(c)};
  }

  // To first order. The other branch of a hyperbola doesn't count.
  bool Passes(const Dtk_2dpnt& point, double tolerance) const {
    const Dtk_2ddir p = Local(point - m_frame.origin);
    if (m_shape.form == ConicShape::kHyperbola && p.x * m_shape.a < 0) return false;
    return std::abs(Value(p)) < tolerance * Gradient(p).Norm();
  }

  // The size of an unknown that is a length, counted from this point.
  double Reach(const Dtk_2dpnt& from) const {
    return std::max({std::abs(m_shape.a), std::abs(m_shape.b), Distance(from, m_frame.origin)});
  }

 private:
  Dtk_2ddir Local(const Dtk_2ddir& v) const {
    return {v.DotProduct(m_frame.X), v.DotProduct(m_frame.Y)};
  }
  double Product(const Dtk_2ddir& p, const Dtk_2ddir& q) const {
    return m_xx * p.x * q.x + m_yy * p.y * q.y;
  }
  double Value(const Dtk_2ddir& p) const { return Product(p, p) + m_x1 * p.x + m_constant; }
  Dtk_2ddir Gradient(const Dtk_2ddir& p) const { return {2 * m_xx * p.x + m_x1, 2 * m_yy * p.y}; }

  const CDtk2d_Axis2& m_frame;
  ConicShape m_shape;
  double m_xx = 0, m_yy = 0, m_x1 = 0, m_constant = 0;
};

// The parameters at which the whole of a carried curve meets the whole of a fixed conic.
struct Elimination {
  std::vector<double> OnLine(const CDtk2d_Line& line, const Dtk_2dpnt& centre) const {
    const double foot = (centre - line.Origin()).DotProduct(line.Direction());
    const Dtk_2dpnt from = line.PointAt(foot);
    return OnPolynomial(from, {}, line.Direction(), foot, kNegligible);
  }

  std::vector<double> OnConic(const CDtk2d_Conic& conic, double negligible) const {
    const ConicShape shape = ShapeOf(conic);
    const CDtk2d_Axis2& frame = conic.Position();
    if (shape.form == ConicShape::kParabola)
      return OnPolynomial(frame.origin, frame.X / (4 * shape.a), frame.Y, 0, negligible);

    const auto k = fixed.Substitute(frame.origin, shape.a * frame.X, shape.b * frame.Y);
    const auto touches = [&](double angle) { return Touches(angle - shape.phase); };
    if (shape.form == ConicShape::kHyperbola) {
      return CDtkTools_SolveHyperbolic({k.ff + k.gg, k.fg, k.f, k.g, k.constant - k.gg}, negligible,
                                       touches);
    }
    std::vector<double> roots = CDtkTools_SolveTrigonometric(
        {k.ff - k.gg, k.fg, k.f, k.g, k.constant + k.gg}, negligible, touches);
    for (double& t : roots) t = NearestTurn(t - shape.phase, conic.Range(), 0);
    return roots;
  }

  // For the points from + s * s * u + s * v at t = t0 + s.
  std::vector<double> OnPolynomial(const Dtk_2dpnt& from, const Dtk_2ddir& u, const Dtk_2ddir& v,
                                   double t0, double negligible) const {
    const double unit = fixed.Reach(from);  // makes the coefficients comparable
    const auto k = fixed.Substitute(from, unit * unit * u, unit * v);
    std::vector<double> roots =
        CDtkTools_SolveWithTouches(std::array{k.ff, 2 * k.fg, k.gg + k.f, k.g, k.constant},
                                   negligible, [&](double s) { return Touches(t0 + unit * s); });
    for (double& s : roots) s = t0 + unit * s;
    return roots;
  }

  bool Touches(double t) const { return fixed.Passes(carried.PointAt(t), tolerance); }

  // The carried curve is the first of the hits.
  Outcome HitsAt(const std::vector<double>& roots, const CDtk2d_Conic& conic,
                 const CurvePair& pair) const {
    if (roots.empty()) return {};
    const CurveEnds onCarried(carried, tolerance), onFixed(conic, tolerance);
    Hits hits;
    for (const double t : roots) {
      const Dtk_2dpnt point = carried.PointAt(t);
      if (!hits.empty() && pair.Distance(hits.back().point, point) < tolerance) continue;
      if (!conic.IsPeriodic() && !fixed.Passes(point, std::max(tolerance, kTolerance))) continue;
      const auto first = onCarried.Locate(point, t), second = onFixed.Locate(point);
      if (first && second) hits.push_back(HitOf(*first, *second));
    }
    return {Status::kDone, std::move(hits)};
  }

  ImplicitConic fixed;
  const CDtk2d_Curve& carried;
  double tolerance;
};

bool HaveOneCarrier(const CDtk2d_Conic& a, const CDtk2d_Conic& b, double tolerance) {
  const CDtk2d_Axis2 &p = a.Position(), &q = b.Position();
  const ConicShape &s = a.Shape(), &t = b.Shape();
  const bool openToOneSide = s.form == ConicShape::kEllipse || s.a * t.a * p.X.DotProduct(q.X) > 0;
  return a.Kind() == b.Kind() && openToOneSide && CrossNorm(p.X, q.X) < kTolerance &&
         CrossNorm(p.Y, q.Y) < kTolerance && Distance(p.origin, q.origin) < tolerance &&
         std::abs(std::abs(s.a) - std::abs(t.a)) < tolerance &&
         std::abs(std::abs(s.b) - std::abs(t.b)) < tolerance;
}

double LongerRadius(const CDtk2d_Conic& ellipse) {
  return std::max(std::abs(ellipse.Shape().a), std::abs(ellipse.Shape().b));
}

// Next to it the other curve has to come by whole periods.
Dtk_2dpnt ReferencePoint(const CDtk2d_Conic& conic) {
  if (conic.IsPeriodic() || !conic.IsBounded()) return conic.Position().origin;
  return conic.PointAt(conic.Range().Middle());
}

}  // namespace

Outcome IntersectLineConic(const CurvePair& pair, const CDtk2d_Line& line,
                           const CDtk2d_Conic& conic) {
  const Dtk_2dpnt& centre = conic.Position().origin;
  const CDtk2d_Line moved = LineNextTo(line, ReferencePoint(conic), line.Periods());
  if (conic.Kind() == CDtk2d_Kind::kEllipse) {
    if (std::abs(moved.SignedDistance(centre)) > LongerRadius(conic) + pair.tolerance) return {};
    if (CurveEnds(conic, pair.tolerance).IsVanishingArc()) return {Status::kRefused};
  }
  const Elimination elimination{ImplicitConic(conic), moved, pair.tolerance};
  return elimination.HitsAt(elimination.OnLine(moved, centre), conic, pair);
}

Outcome IntersectEllipseEllipse(const CurvePair& pair, const CDtk2d_Conic& a,
                                const CDtk2d_Conic& b) {
  const Dtk_2dpnt& centre = a.Position().origin;
  const CDtk2d_Ellipse moved =
      MovedNextTo(*b.As<CDtk2d_Ellipse>(), b.Position().origin, centre, a.Periods());
  if (Distance(centre, moved.Centre()) > LongerRadius(a) + LongerRadius(b) + pair.tolerance)
    return {};
  const CurveEnds second(moved, pair.tolerance);
  if (second.IsVanishingArc()) return {Status::kRefused};
  if (!HaveOneCarrier(a, moved, pair.tolerance)) return IntersectGeneral(pair);
  return OutcomeOf(OverlapEnds({a, pair.tolerance}, second));
}

Outcome IntersectWithOpenConic(const CurvePair& pair, const CDtk2d_Conic& a,
                               const CDtk2d_Conic& given) {
  using enum CDtk2d_Kind;
  const auto moved = given.Clone();
  const Dtk_2dpnt reference = ReferencePoint(given);
  moved->Move(reference, reference.FoldNearPoint(ReferencePoint(a), a.Periods(), 0.5));
  const auto& b = static_cast<const CDtk2d_Conic&>(*moved);
  if (HaveOneCarrier(a, b, pair.tolerance)) {
    if (!a.IsBounded() || !b.IsBounded()) return {};
    return OutcomeOf(OverlapEnds({a, pair.tolerance}, {b, pair.tolerance}));
  }
  const CurvePair plain{a, b, kTolerance, nullptr};
  const CurvePair& measure = a.Kind() == kCircle ? plain : pair;
  const bool carriesFirst = a.IsPeriodic() && b.Kind() == kHyperbola;
  const CDtk2d_Conic &carried = carriesFirst ? a : b, &fixed = carriesFirst ? b : a;

  const Elimination elimination{ImplicitConic(fixed), carried, measure.tolerance};
  const double negligible = a.Kind() == kParabola ? kNegligibleForParabolas : kNegligible;
  Outcome outcome = elimination.HitsAt(elimination.OnConic(carried, negligible), fixed, measure);
  if (!carriesFirst) std::ranges::transform(outcome.hits, outcome.hits.begin(), &Hit::Swapped);
  if (a.Kind() == kHyperbola && b.Kind() == kParabola) return OutcomeOf(std::move(outcome.hits));
  return outcome;
}

}  // namespace cdtk::in_plane
