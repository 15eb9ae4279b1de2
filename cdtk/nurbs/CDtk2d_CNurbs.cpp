// The NURBS curve in a plane: making, comparing, moving, evaluating and joining it.
#include "cdtk/nurbs/CDtk2d_CNurbs.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "cdtk/nurbs/NurbsJoin.h"

using cdtk::kCoarseTolerance;
using cdtk::kTolerance;

namespace {

// Different numbers of poles also make the curves unequal. The periods are those of the first
// curve.
bool HaveSamePoles(const CDtk2d_CNurbs& curve, const CDtk2d_CNurbs& other, double tolerance) {
  return curve.Order() == other.Order() &&
         std::ranges::equal(curve.Shape().Poles(), other.Shape().Poles(),
                            [&](const Dtk_2dpnt& a, const Dtk_2dpnt& b) {
                              return a.IsEqualPeriodic(b, curve.Periods(), tolerance);
                            });
}

}  // namespace

// Making

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::Make(NurbsData data) {
  // Starts from an empty curve, so the result has the default offset and periods. A refused shape
  // passes through WithShape as null.
  return CDtk2d_CNurbs().WithShape(NurbsShape::Make(std::move(data)));
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromPoles(int order, std::vector<Dtk_2dpnt> poles,
                                            std::vector<double> weights, bool periodic) {
  Ptr curve = Make({order, std::move(poles), std::move(weights), {}, {periodic, true}});
  if (curve) curve->NormalizeRange();
  return curve;
}

// Takes an optional so that the result of a shape operation can be handed on directly, failed or
// not.
CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::WithShape(std::optional<NurbsShape> shape) const {
  if (!shape) return nullptr;
  auto curve = std::make_unique<CDtk2d_CNurbs>(std::move(*shape));
  curve->m_offset = m_offset;
  curve->m_periods = m_periods;
  return curve;
}

// Comparing and measuring

bool CDtk2d_CNurbs::IsEqual(const CDtk2d_Abs& other, double tolerance) const {
  // This has to come first: the cast below is dereferenced without a check and relies on other
  // kinds having been turned away.
  if (!CDtk2d_Curve::IsEqual(other, tolerance)) return false;
  const CDtk2d_CNurbs& nurbs = *other.As<CDtk2d_CNurbs>();
  return m_shape.FlagWord() == nurbs.m_shape.FlagWord() && HaveSamePoles(*this, nurbs, tolerance) &&
         std::ranges::equal(m_shape.Weights(), nurbs.m_shape.Weights(),
                            [&](double a, double b) { return std::abs(a - b) < tolerance; });
}

bool CDtk2d_CNurbs::IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const {
  const auto* nurbs = other.As<CDtk2d_CNurbs>();
  return nurbs && std::abs(m_offset - nurbs->m_offset) <= tolerance &&
         HaveSamePoles(*this, *nurbs, tolerance);
}

CDtk2d_Box CDtk2d_CNurbs::ComputeBoundingBox() const {
  // Kept until DropCaches clears it, so whatever moves poles must lead there. A box of poles can
  // be larger than the curve.
  if (!m_box.valid) m_box = BoxOfPoles<CDtk2d_Box>();
  return m_box;
}

double CDtk2d_CNurbs::AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const {
  constexpr int kLongCurve = 750;
  constexpr int kPointsPerPole = 5;
  // A curve of 10 poles gets at least 51 points, five chords for each pole; one of 800 poles gets
  // 750 and no more.
  const int points = PoleCount() > kLongCurve
                         ? kLongCurve
                         : std::max(m_sampleCount, kPointsPerPole * PoleCount() + 1);
  double area = 0;
  Dtk_2dpnt from = StartPoint();
  for (int i = 1; i < points; ++i) {
    // Dividing by points - 1 makes the last chord end at m_end itself, so the chain covers the
    // whole range.
    const Dtk_2dpnt to = PointAt(std::lerp(m_start, m_end, static_cast<double>(i) / (points - 1)));
    area += ChordAreaIntegral(from, to, reference, axis);
    from = to;
  }
  return area;
}

std::optional<Dtk_2dAxis> CDtk2d_CNurbs::IsStraight(double tolerance) const {
  if (m_closed) return std::nullopt;
  Dtk_2dAxis line{m_shape.FirstPole(), m_shape.LastPole() - m_shape.FirstPole()};
  // Normalize returns the old length and leaves a unit direction, which the offset below needs.
  // Two poles are straight anyway, so they need only differ by kTolerance; with more poles, ends
  // closer than the given tolerance yield no direction to rely on.
  if (line.direction.Normalize() < (PoleCount() == 2 ? kTolerance : tolerance) ||
      !m_shape.IsStraight(tolerance))
    return std::nullopt;
  if (HasOffset()) line.point += m_offset * line.direction.Normal();
  return line;
}

bool CDtk2d_CNurbs::HasBadKnots() {
  constexpr double kSameKnot = 1e-6;
  constexpr double kShortestSpan = 9.999999999999999e-06;
  constexpr double kMostUnequalSpans = 1000;
  const auto [values, multiplicities] = GetDistinctKnots(m_shape.ParameterLimit(kSameKnot));
  for (size_t i = 0; i < values.size(); ++i) {
    const bool isEnd = i == 0 || i + 1 == values.size();
    // At order 4 an end knot may occur four times and an inner one three times. A fourth inner one
    // would let the curve break apart there.
    if (multiplicities[i] > (isEnd ? Order() : Order() - 1)) return true;
  }
  // Two distinct knots make a single span, which has no other to be compared with.
  if (values.size() < 3) return false;
  double shortest = std::numeric_limits<double>::infinity();
  double longest = 0;
  for (size_t i = 1; i < values.size(); ++i) {
    shortest = std::min(shortest, values[i] - values[i - 1]);
    longest = std::max(longest, values[i] - values[i - 1]);
  }
  // Spans of 0.001 and 2 differ by 2000 and count as bad. The first test also keeps a shortest
  // span of zero out of the division.
  return shortest < kShortestSpan || longest / shortest > kMostUnequalSpans;
}

// Evaluating

bool CDtk2d_CNurbs::EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int order, Beyond) const {
  // On knots from 0 to 10 with period 10, t = 12 becomes 2. One period is the limit: t = 25
  // becomes 15, and the clamp then holds it at 10.
  if (m_periodic && t < m_shape.KnotStart()) {
    t += m_period;
  } else if (m_periodic && t > m_shape.KnotEnd()) {
    t -= m_period;
  }
  at = m_shape.Evaluate(std::clamp(t, m_shape.KnotStart(), m_shape.KnotEnd()), order);
  return true;
}

bool CDtk2d_CNurbs::Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond) const {
  // Signed: on knots from 0 to 10 it is 2 for t = 12, -1 for t = -1, and 0 inside.
  const double overshoot = t - std::clamp(t, m_shape.KnotStart(), m_shape.KnotEnd());
  const bool goesOn =
      !m_periodic && !m_closed && std::abs(overshoot) > m_shape.ParameterLimit(kTolerance);
  // An offset moves points along the normal, which comes from the first derivative, so its
  // derivatives take one order more. Going on past the end needs the first derivative even when
  // only the point is asked for.
  EvaluateDerivsRaw(at, t, HasOffset() ? order + 1 : std::max(order, goesOn ? 1 : 0));
  if (goesOn) {
    // For an overshoot of 2 the point moves on by twice the end derivative. That part is a
    // straight line, so the higher derivatives are zero. The offset comes afterwards, and so is
    // applied to the extended line too.
    at.P += at.D1 * overshoot;
    at.D2 = at.D3 = {};
  }
  if (HasOffset()) ApplyOffset(at, order);
  // The caller's parameter, not the folded or clamped one that was evaluated.
  at.t = t;
  return true;
}

// Moving

void CDtk2d_CNurbs::Scale(const Dtk_2dpnt& centre, double factor) {
  MovePoles([&](const Dtk_2dpnt& pole) { return pole.ScaleAbout(centre, factor); });
  // Offset and periods are lengths in the same plane as the poles; left alone, they would no
  // longer fit the scaled curve.
  ScaleOffsetAndPeriods(factor);
}

void CDtk2d_CNurbs::Rotate(const Dtk_2dpnt& centre, double angle) {
  const CDtk2d_Matrix rotation = CDtk2d_Matrix::Rotation(angle);
  MovePoles([&](const Dtk_2dpnt& pole) { return pole.TransformAbout(centre, rotation); });
}

void CDtk2d_CNurbs::Transform(const CDtk2d_Matrix& matrix) {
  MovePoles([&](const Dtk_2dpnt& pole) { return pole.Transformed(matrix); });
  TransformOffsetAndPeriods(matrix);
}

void CDtk2d_CNurbs::ScaleAxes(double sx, double sy) {
  MovePoles([&](const Dtk_2dpnt& pole) { return cdtk::Stretched(pole, {sx, sy}); });
  ScaleOffsetAndPeriods(sx, sy);
}

// Other tables

std::vector<double> CDtk2d_CNurbs::ElevatedKnots(int more) const {
  return ElevateKnots(GetKnots(), more, m_shape.ParameterLimit(kTolerance));
}

std::optional<CDtk2d_NurbsShape> CDtk2d_CNurbs::RefineKnots(std::vector<double> knots,
                                                            bool periodic) const {
  return m_shape.Refined(std::move(knots), periodic);
}

std::optional<CDtk2d_NurbsShape> CDtk2d_CNurbs::ElevateDegree(int order, std::vector<double> knots,
                                                              bool periodic) const {
  return m_shape.Interpolated(order, std::move(knots), periodic);
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::RaiseOrder(int order) const {
  constexpr int kMostPoles = 500;
  Ptr curve = Copy();
  if (order <= Order()) return curve;
  NurbsShape raised = m_shape.Raised(order);
  // The count is known only once the shape has been raised, so a result that is too large is
  // dropped here and the plain copy returned.
  if (order > 3 && raised.PoleCount() > kMostPoles) return curve;
  curve->SetEquivalentShape(std::move(raised));
  // AreaIntegral reads the sample count, so it has to follow the new shape.
  curve->UpdateSampleCount();
  return curve;
}

// Joining

std::unique_ptr<CDtk2d_Curve> CDtk2d_CNurbs::Join(const CDtk2d_Curve& next) const {
  const auto* nurbs = next.As<CDtk2d_CNurbs>();
  if (!nurbs) return JoinGeneric(*this, next, false, kCoarseTolerance);
  // Just the parts within the two ranges take part. The tail isn't const because it is shifted
  // later on.
  const auto head = ShapeOverRange();
  auto tail = nurbs->ShapeOverRange();
  if (!head || !tail) return nullptr;

  // The next curve may lie whole periods away.
  const auto nearTo = [&](const Dtk_2dpnt& near, const Dtk_2dpnt& pole) {
    // With a period of 10, a pole at 0.1 near 9.8 is taken as 10.1: the difference of -9.7 becomes
    // 0.3.
    return near + (pole - near).PeriodicShortest(m_periods);
  };
  const double headLength = GetLength(kCoarseTolerance);
  const double tailLength = next.GetLength(kCoarseTolerance);
  // A head this short is not chained; the tail's first pole moves to where the head began, so the
  // start is kept. The result is made from the next curve and has that one's offset. WithShape
  // gets a copy, so the tail can still be read afterwards.
  if (headLength < kNegligibleInJoin * tailLength) {
    Ptr joined = nurbs->WithShape(tail);
    joined->SetPole(nearTo(tail->FirstPole(), head->FirstPole()), 0);
    return joined;
  }
  // The mirror case: this curve stays, and its last pole moves to where the tail ends.
  if (tailLength < kNegligibleInJoin * headLength) {
    Ptr joined = WithShape(head);
    joined->SetPole(nearTo(head->LastPole(), tail->LastPole()), joined->PoleCount() - 1);
    return joined;
  }
  // At a corner, curves beside one carrier don't meet.
  const Dtk_2ddir aside = EndPoint() - head->LastPole();
  // Both vectors lead from the carrier to the curve at the joint. With offset 1 at a right angle
  // they lie 1.41 apart, so carriers that meet would leave the curves themselves apart. Such a
  // pair goes to JoinGeneric.
  const Dtk_2ddir nextAside = next.StartPoint() - tail->FirstPole();
  if (std::abs(m_offset - nurbs->m_offset) > kTolerance ||
      cdtk::Distance(aside, nextAside) > kCoarseTolerance)
    return JoinGeneric(*this, next, true, kCoarseTolerance);

  // The whole tail moves by this, so its shape stays and its first pole lands on the head's last.
  // Whole periods between the two are covered as well.
  const Dtk_2ddir gap = head->LastPole() - tail->FirstPole();
  for (int i = 0; i < tail->PoleCount(); ++i) tail->SetPole(i, tail->Pole(i) + gap);
  // A straight piece of a polyline keeps its ends.
  const bool hasStraightPiece =
      std::max(Order(), nurbs->Order()) == 2 && std::min(head->PoleCount(), tail->PoleCount()) == 2;
  Ptr joined =
      WithShape(ChainedByLength<Dtk_2dpnt>({*head, headLength}, {*tail, tailLength},
                                           hasStraightPiece ? Joint::kAsItIs : Joint::kSmoothed));
  // When the two shapes can't be chained, the generic way is still open, so this is not yet a
  // failure.
  if (!joined) return JoinGeneric(*this, next, true, kCoarseTolerance);
  return joined;
}
