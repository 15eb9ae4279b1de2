// The NURBS curve in space: cutting, prolonging and joining it, and shaping its ends.
#include <algorithm>
#include <cmath>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/nurbs/NurbsExtend.h"
#include "cdtk/nurbs/NurbsJoin.h"

using cdtk::Distance;
using cdtk::kCoarseTolerance;
using cdtk::kTolerance;

namespace {

// A short rational curve gets more poles before its polynomial goes on, so that the weights stay
// positive for longer.
CDtk3d_CNurbs::Ptr WithRoomToProlong(CDtk3d_CNurbs::Ptr curve) {
  constexpr int kFewestRationalPoles = 4;
  if (!curve || !curve->IsRational() || curve->PoleCount() >= kFewestRationalPoles) return curve;
  return curve->RaiseOrder(curve->Order() + 1)->RefineEndSpans();
}

}  // namespace

// Cutting

void CDtk3d_CNurbs::TrimToPoints(const Dtk_pnt& first, const Dtk_pnt& last) {
  if (!std::isfinite(Distance(first, last))) return;
  SetLimits(first, last);
  ClampAtEnds();
  if (HasOffset()) return;
  // An open curve keeps its direction, in whichever order the points come.
  const bool inOrder = Distance(first, m_shape.FirstPole()) + Distance(last, m_shape.LastPole()) <=
                       Distance(last, m_shape.FirstPole()) + Distance(first, m_shape.LastPole());
  m_shape.SetPole(0, inOrder ? first : last);
  SetPole(inOrder ? last : first, PoleCount() - 1);
}

bool CDtk3d_CNurbs::TrimToRange(double t1, double t2) {
  const double tolerance = m_shape.ParameterLimit(kTolerance);
  if (!std::isfinite(t2 - t1)) return false;
  const KnotRange inside{t1 < m_shape.KnotStart() + tolerance ? m_shape.KnotStart() : t1,
                         t2 > m_shape.KnotEnd() - tolerance ? m_shape.KnotEnd() : t2};
  auto part = CutShape(m_shape, inside, tolerance);
  if (!part) return false;
  const bool closed = CloseNearEnds(*part);
  SetShape(std::move(*part));
  SetClosed(closed);
  m_start = t1;
  m_end = t2;
  return true;
}

bool CDtk3d_CNurbs::Segment(double t1, double t2, Beyond beyond) {
  const double tolerance = m_shape.ParameterLimit(kTolerance);
  if (!std::isfinite(t2 - t1)) return false;
  if (std::abs(t1 - m_shape.KnotStart()) < tolerance &&
      std::abs(t2 - m_shape.KnotEnd()) < tolerance) {
    m_start = m_shape.KnotStart();
    m_end = m_shape.KnotEnd();
    DropCaches();
    return true;
  }

  const KnotRange asked{std::min(t1, t2), std::max(t1, t2)};
  const bool leavesKnots =
      asked.start < m_shape.KnotStart() - tolerance || asked.end > m_shape.KnotEnd() + tolerance;
  if (m_closed && !m_periodic && leavesKnots &&
      asked.end - asked.start < m_shape.KnotLength() + tolerance) {
    return SetShapeIfAny(OverRangeOfRing(m_shape, asked));  // over the corner at the seam
  }
  if (!m_periodic && (asked.start > m_shape.KnotEnd() - tolerance ||
                      asked.end < m_shape.KnotStart() + tolerance)) {
    return SetShapeIfAny(NurbsShape::Straight(EvaluateBase(asked.start, 0, beyond).P,
                                              EvaluateBase(asked.end, 0, beyond).P));
  }
  CDtk3d_CNurbs cut = *this;
  cut.SetRange(t1, t2);
  auto shape = cut.ShapeOverRange(beyond);
  if (shape && m_periodic) {  // a ring was cut in the turn of its knots
    const double shift = m_period * std::round((t1 - shape->KnotStart()) / m_period);
    if (shift != 0)
      shape = shape->Reparametrized(shape->KnotStart() + shift, shape->KnotEnd() + shift);
  }
  if (!cut.SetShapeIfAny(std::move(shape))) return false;
  *this = std::move(cut);
  return true;
}

// Prolonging

std::optional<CDtk3d_NurbsShape> CDtk3d_CNurbs::ExtendEndByLength(double length) const {
  constexpr double kMostTimesLastSpans = 10;
  constexpr double kShortestLastSpans = 0.001;  // in parameters
  if (IsDegenerate()) return m_shape;
  const double end = m_shape.KnotEnd();
  const double whole = GetLength(kCoarseTolerance);
  const BSpline& spline = m_shape.Spline();
  const double from = spline.knots[PointCount(spline) - static_cast<size_t>(spline.degree)];
  const double lastSpans =
      end - from > kShortestLastSpans ? ArcLength(from, end, kCoarseTolerance) : whole;
  if (length > kMostTimesLastSpans * lastSpans) return std::nullopt;
  return ProlongedTo(m_shape, end + m_shape.KnotLength() * length / whole, Beyond::kPolynomial);
}

std::optional<CDtk3d_NurbsShape> CDtk3d_CNurbs::ExtendEndByParameter(double amount,
                                                                     Beyond beyond) const {
  return ProlongedTo(m_shape, m_shape.KnotEnd() + amount, beyond);
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::ExtendedByLength(double length) const {
  constexpr double kReserve = 3;  // the curve may slow down beyond its end
  if (length < kTolerance) return Copy();
  const Ptr ready = WithRoomToProlong(WithShape(ShapeOverRange()));
  if (!ready) return nullptr;
  Ptr longer = WithShape(ready->ExtendEndByLength(kReserve * length));
  if (!longer || IsDegenerate()) return longer;
  const double end = longer->ParamAtLength(longer->Start(), GetLength(kCoarseTolerance) + length,
                                           kCoarseTolerance);
  // Lengths along chords are rough, and the old curve stays whole.
  if (end < longer->End() - m_shape.ParameterLimit(kTolerance)) {
    const double speed = DerivativeAt(m_end).Norm();
    const double byTangent = speed > 0 ? std::min(m_end + length / speed, longer->End()) : m_end;
    longer->SetRange(longer->Start(), end > m_end ? end : byTangent);
  }
  return longer;
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::ExtendedByParameter(double amount, Beyond beyond) const {
  if (amount < kTolerance) return Copy();
  Ptr ready = WithShape(ShapeOverRange(beyond));
  if (beyond == Beyond::kPolynomial) ready = WithRoomToProlong(std::move(ready));
  return ready ? WithShape(ready->ExtendEndByParameter(amount, beyond)) : nullptr;
}

// Joining

std::unique_ptr<CDtk3d_Curve> CDtk3d_CNurbs::Join(const CDtk3d_Curve& next) const {
  const auto* nurbs = next.As<CDtk3d_CNurbs>();
  if (!nurbs) return JoinGeneric(*this, next, false, kCoarseTolerance);
  if (!HasSameOffset(next, kTolerance)) return JoinGeneric(*this, next, true, kCoarseTolerance);
  const auto head = ShapeOverRange();
  const auto tail = nurbs->ShapeOverRange();
  if (!head || !tail) return nullptr;

  const double headLength = GetLength(kCoarseTolerance);
  const double tailLength = next.GetLength(kCoarseTolerance);
  if (headLength < kNegligibleInJoin * tailLength) {
    Ptr joined = nurbs->WithShape(tail);
    joined->SetPole(head->FirstPole(), 0);
    return joined;
  }
  if (tailLength < kNegligibleInJoin * headLength) {
    Ptr joined = WithShape(head);
    joined->SetPole(tail->LastPole(), joined->PoleCount() - 1);
    return joined;
  }
  // At a corner, curves beside one carrier don't meet.
  const Dtk_dir aside = EndPoint() - head->LastPole();
  const Dtk_dir nextAside = next.StartPoint() - tail->FirstPole();
  if (Distance(aside, nextAside) > kCoarseTolerance)
    return JoinGeneric(*this, next, true, kCoarseTolerance);
  Ptr joined = WithShape(
      ChainedByLength<Dtk_pnt>({*head, headLength}, {*tail, tailLength}, Joint::kSmoothed));
  if (!joined) return JoinGeneric(*this, next, true, kCoarseTolerance);
  joined->NormalizeToPoleCount();
  return joined;
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::Concatenate(const CDtk3d_CNurbs& next) const {
  const auto head = ShapeOverRange();
  const auto tail = next.ShapeOverRange();
  if (!HasSameOffset(next, kTolerance) || !head || !tail) return nullptr;
  return WithShape(Chained(*head, *tail, Joint::kSmoothed));
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::MoveSeam(double t) const {
  constexpr int kFinestShare = 1000;
  if (!m_periodic || !std::isfinite(t)) return nullptr;
  const double snapping = m_shape.ParameterLimit(1.0 / std::max(PoleCount(), kFinestShare));
  t -= m_period * std::floor((t - m_shape.KnotStart()) / m_period);
  for (const double knot : m_shape.Spline().knots) {
    if (std::abs(knot - t) < snapping) t = knot;
  }
  return WithShape(OverRangeOfRing(m_shape, {t, t + m_period}));
}

// Shaping the ends

void CDtk3d_CNurbs::AlignEndTangent(const Dtk_dir& direction, bool atEnd) {
  if (PoleCount() < 3) return;
  ClampAtEnds();
  const int neighbour = atEnd ? PoleCount() - 2 : 1;
  const Dtk_pnt end = atEnd ? m_shape.LastPole() : m_shape.FirstPole();
  SetPole(GetPole(neighbour).ProjectOnLine({end, direction}), neighbour);
}

void CDtk3d_CNurbs::FlattenEndTangent(const Dtk_dir& normal, bool atEnd) {
  if (PoleCount() < 3) return;
  ClampAtEnds();
  const int neighbour = atEnd ? PoleCount() - 2 : 1;
  const Dtk_pnt end = atEnd ? m_shape.LastPole() : m_shape.FirstPole();
  SetPole(GetPole(neighbour).ProjectOnPlane({end, normal}).point, neighbour);
}

void CDtk3d_CNurbs::CloseEnds(double tolerance) {
  if (PoleCount() < 3 || m_shape.Form().periodic || GetLength(kCoarseTolerance) < tolerance) return;
  if (!m_shape.IsClamped()) SetEquivalentShape(m_shape.Clamped());
  const bool closed = m_shape.LastPole().IsEqual(m_shape.FirstPole(), tolerance);
  if (closed) {
    const Dtk_pnt middle = m_shape.FirstPole() + (m_shape.LastPole() - m_shape.FirstPole()) / 2;
    m_shape.SetPole(0, middle);
    m_shape.SetPole(PoleCount() - 1, middle);
  }
  SetClosed(closed);
}
