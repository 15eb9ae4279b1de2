/*
 * Answers questions about a straight line with two numbers: the foot parameter along the direction
 * and the signed distance across it. The axis holds the carrier; range, offset and periods sit
 * beside it, so a move has to bring them all into step. Since t is a length, a change of scale
 * also scales the range. Moves by a matrix first lay the carrier through the offset points, then
 * settle what is left of the offset. Joins work on end points, which already contain the offset.
 */
#include "cdtk/curves2d/CDtk2d_Line.h"

#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CurveRules.h"

using cdtk::CrossNorm;
using cdtk::kTolerance;

std::unique_ptr<CDtk2d_Line> CDtk2d_Line::Through(const Dtk_2dpnt& from, const Dtk_2dpnt& to) {
  const double length = cdtk::Distance(from, to);
  // Written as a negated test so that a NaN distance, which fails every comparison, is turned away
  // too.
  if (!(length >= kTolerance && length < kUnbounded)) return nullptr;
  auto line = std::make_unique<CDtk2d_Line>(from, to - from);
  line->StoreRange({0, length});
  return line;
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Line::Clone() const {
  return std::make_unique<CDtk2d_Line>(*this);
}

void CDtk2d_Line::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk2d_Curve::Write(file, owners);
  m_axis.Write(file);
}

// Points

bool CDtk2d_Line::EvaluateDerivsRaw(CDtk2d_CurvePoint& at, double t, int, Beyond) const {
  // The result is filled before the test, so a caller who gets false still finds the origin and
  // the direction in it.
  at = {t, Origin(), Direction()};
  if (std::abs(t) == kUnbounded) return false;
  at.P += t * Direction();
  return true;
}

// The offset runs across the direction and so drops out. From the origin (1, 0) along (1, 0), the
// point (4, 3) has its foot at 3.
double CDtk2d_Line::FootParameter(const Dtk_2dpnt& point) const {
  return (point - Origin()).DotProduct(Direction());
}

double CDtk2d_Line::ParamOfPoint(const Dtk_2dpnt& point) const {
  // A bit more than half a period, so that both ends of a line round the surface stay.
  constexpr double kReach = 0.55;
  const Dtk_2dpnt middle = IsBounded() ? Origin() + (m_start + m_end) / 2 * Direction() : Origin();
  // With a period of 10 in x and a line from x = 0 to 10, x = 10 is 5 from the middle and stays,
  // while x = 12 is 7 away and becomes 2.
  const Dtk_2dpnt folded = point.FoldNearPoint(middle, m_periods, kReach);

  // A helix of several turns has points far from its middle, and folding takes them off it.
  const double t = FootParameter(point);
  // A tie goes to the folded point. For a line from (0, 0) to (30, 30) and a period of 10 in x,
  // (2, 2) folds to (12, 2), about 7.07 off the line; as given it is on the line and in range, so
  // t is about 2.83.
  const bool isNearerAsGiven =
      m_start - kTolerance <= t && t <= m_end + kTolerance &&
      std::abs(SignedDistance(point)) < std::abs(SignedDistance(folded)) - kTolerance;
  return isNearerAsGiven ? t : FootParameter(folded);
}

// The foot has a closed form, so no starting value is used. It is not held to the range.
CDtk2d_Foot CDtk2d_Line::ProjectPoint(const Dtk_2dpnt& point, std::optional<double>) const {
  const double t = ParamOfPoint(point);
  return {t, PointAt(t), std::abs(t) < kUnbounded};
}

double CDtk2d_Line::SignedDistance(const Dtk_2dpnt& point) const {
  return point.SignedDistanceToLine(m_axis.AsLine()) - m_offset;
}

bool CDtk2d_Line::IsOnLine(const Dtk_2dpnt& point, double tolerance) const {
  return std::abs(SignedDistance(point)) < tolerance;
}

// The coefficients a, b, c make a * x + b * y + c zero on the line, offset included. Through (0,
// 2) along (1, 0) they are 0, 1, -2, which is y - 2.
Dtk_2dLineEquation CDtk2d_Line::GetLineEquation() const {
  return {-Direction().y, Direction().x, Dtk_2ddir(PointAt(0)).CrossProduct(Direction())};
}

// Size

CDtk2d_Box CDtk2d_Line::ComputeBoundingBox() const {
  CDtk2d_Box box;
  if (IsBounded()) {
    box.AddPoint(StartPoint());
    box.AddPoint(EndPoint());
    return box;
  }
  box.Set({-kUnbounded, -kUnbounded}, {kUnbounded, kUnbounded});
  // A line parallel to an axis keeps one finite coordinate: a level one at y = 3 gets a box of no
  // height there.
  if (std::abs(Direction().y) < kTolerance) box.min.y = box.max.y = PointAt(0).y;
  if (std::abs(Direction().x) < kTolerance) box.min.x = box.max.x = PointAt(0).x;
  return box;
}

double CDtk2d_Line::AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const {
  return ChordAreaIntegral(StartPoint(), EndPoint(), reference, axis);
}

// The length has a sign, negative for t2 < t1, and the parameters are not held to the range.
double CDtk2d_Line::ArcLength(double t1, double t2, double) const {
  return IsBounded() ? Direction().Norm() * (t2 - t1) : kUnbounded;
}

// Comparison

bool CDtk2d_Line::IsEqual(const CDtk2d_Abs& other, double tolerance) const {
  // The base comparison has to come first, because the result of the cast is used without a test
  // for null.
  return CDtk2d_Curve::IsEqual(other, tolerance) &&
         m_axis.IsSameAxis(other.As<CDtk2d_Line>()->m_axis, m_periods, tolerance);
}

bool CDtk2d_Line::IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const {
  const auto* line = other.As<CDtk2d_Line>();
  // The cross product also vanishes for opposite directions, so the dot product has to rule those
  // out. The range plays no part.
  if (!line || std::abs(m_offset - line->m_offset) > tolerance ||
      CrossNorm(Direction(), line->Direction()) > kTolerance ||
      Direction().DotProduct(line->Direction()) < 0) {
    return false;
  }
  // Folding takes a point of a slanted line off it, so the plain difference has its say too.
  const Dtk_2ddir apart = line->Origin() - Origin();
  // With a period of 10 in x, origins (20, 20) apart on a 45 degree line pass only by the plain
  // difference. With one of 10 in y, level lines (0, 10) apart pass only by the folded one.
  return CrossNorm(apart, Direction()) < tolerance ||
         CrossNorm(apart.PeriodicShortest(m_periods), Direction()) < tolerance;
}

// Moves

void CDtk2d_Line::Scale(const Dtk_2dpnt& centre, double factor) {
  m_axis.Scale(centre, factor);
  // A negative factor is also a half turn about the centre, so the direction flips while lengths
  // take the factor's size: by -2, the range [1, 3] becomes [2, 6].
  if (factor < 0) m_axis.direction.Reverse();
  ScaleRange(std::abs(factor));
  ScaleOffsetAndPeriods(factor);
}

void CDtk2d_Line::Distort(const CDtk2d_Matrix& matrix, double anchor) {
  const Dtk_2ddir step = Direction().Transformed(matrix);
  m_axis = {PointAt(anchor).Transformed(matrix), step};
  // The anchor is taken off before scaling, as it is still in old lengths. With anchor 2 and a
  // stretch by 3, [2, 5] becomes [0, 3] and then [0, 9].
  StoreRange({m_start - anchor, m_end - anchor});
  ScaleRange(step.Norm());
}

void CDtk2d_Line::Transform(const CDtk2d_Matrix& matrix) {
  Distort(matrix, IsBounded() ? m_start : 0);
  TransformOffsetAndPeriods(matrix);
  // A bounded line gives its offset up to the carrier, so the step below moves nothing. An
  // unbounded one keeps the mapped offset, and its carrier steps back by as much.
  if (IsBounded()) m_offset = 0;
  Offset(-m_offset);  // the carrier was laid through the points themselves
}

void CDtk2d_Line::ScaleAxes(double sx, double sy) {
  Distort({Dtk_2ddir(sx, 0), Dtk_2ddir(0, sy)}, 0);
  ScaleOffsetAndPeriods(sx, sy);
  // Distort has put the offset into the carrier already; kept here, it would count twice.
  m_offset = 0;
}

// Range and offset

void CDtk2d_Line::SetRange(double t1, double t2) {
  CDtk2d_Curve::SetRange(std::min(t1, t2), std::max(t1, t2));
}

void CDtk2d_Line::SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) {
  // One point gives no direction, so axis and range stay as they are.
  if (cdtk::Distance(first, last) <= kTolerance) {
    m_closed = true;
    return;
  }
  m_axis.direction = (last - first).Normalized();
  // The direction must be set by now. The old origin drops onto the new carrier, so t = 0 stays
  // beside it: with no offset, origin (0, 0) and limits (2, 1) and (5, 1) give the origin (0, 1)
  // and the range [2, 5].
  m_axis.origin = Origin().ProjectOnLine({first - m_offset * Direction().Normal(), Direction()});
  SetRange(FootParameter(first), FootParameter(last));
}

void CDtk2d_Line::Reverse() {
  m_axis.direction.Reverse();
  // The normal turns with the direction, so the offset changes sign to stay on the same side.
  m_offset = -m_offset;
  StoreRange({-m_end, -m_start});
}

bool CDtk2d_Line::Offset(double distance) {
  Translate(distance * Direction().Normal());
  return true;
}

CDtk2d_Line CDtk2d_Line::OffsetCopy(double distance) const {
  return Translated(distance * Direction().Normal());
}

// New curves

std::unique_ptr<CDtk3d_Curve> CDtk2d_Line::Make3d() const {
  auto line = std::make_unique<CDtk3d_Line>(cdtk::InSpace(PointAt(0)), cdtk::InSpace(Direction()));
  line->SetRange(m_start, m_end);
  return line;
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Line::Join(const CDtk2d_Curve& next) const {
  if (next.Kind() == CDtk2d_Kind::kPolygon) return JoinPolygon(next);
  if (const auto* line = next.As<CDtk2d_Line>()) {
    // Lines that fail here still get the generic join, whereas the answer for a polygon is final,
    // null included.
    if (auto joined = JoinLine(*line)) return joined;
  }
  return JoinGeneric(*this, next, false, cdtk::kCoarseTolerance);
}

// A polygon can take in what follows it, so both are run backwards.
std::unique_ptr<CDtk2d_Curve> CDtk2d_Line::JoinPolygon(const CDtk2d_Curve& next) const {
  const auto polygon = next.Clone(), line = Clone();
  polygon->Reverse();
  line->Reverse();
  auto joined = polygon->Join(*line);
  if (!joined) return nullptr;
  joined->Reverse();
  const Dtk_2ddir back = StartPoint() - joined->StartPoint();
  joined->Translate(back - back.PeriodicShortest(m_periods));  // into this line's period
  return joined;
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Line::JoinLine(const CDtk2d_Line& next) const {
  const Dtk_2ddir shift = EndPoint() - next.StartPoint();
  if (!IsBounded() || std::abs(m_offset - next.m_offset) > kTolerance ||
      CrossNorm(Direction(), next.Direction()) > cdtk::kJoinableLines ||
      shift.PeriodicNorm(m_periods) > cdtk::kCoarseTolerance) {
    return nullptr;
  }
  // The shift puts the next line's start on this end, across periods too: with a period of 10, x
  // from 0 to 4 and from 14 to 17 join as 0 to 7. The new line runs straight from end to end,
  // which takes out a slight kink.
  auto joined = Through(StartPoint(), next.EndPoint() + shift);
  if (!joined || !cdtk::IsJoinOf(*joined, *this, next, shift)) return nullptr;
  joined->SetPeriods(m_periods);
  return joined;
}
