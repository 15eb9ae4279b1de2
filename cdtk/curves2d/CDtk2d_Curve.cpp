#include "cdtk/curves2d/CDtk2d_Curve.h"

#include "cdtk/base/CDtkTools_BrepFile.h"
#include "cdtk/curves/CDtk3d_Curve.h"
#include "cdtk/curves/CurveRules.h"

using cdtk::kTolerance;

// Comparing and writing

bool CDtk2d_Curve::IsEqual(const CDtk2d_Abs& other, double tolerance) const {
  return CDtk2d_Abs::IsEqual(other, tolerance) &&
         HasSameState(static_cast<const CDtk2d_Curve&>(other), tolerance, tolerance);
}

bool CDtk2d_Curve::IsSameGeometry(const CDtk2d_Curve&, double) const { return false; }

void CDtk2d_Curve::Write(CDtkTools_BrepFile& file, int owners) const {
  CDtk2d_Abs::Write(file, owners);
  file.WriteDoubles(std::array{m_start, m_end, m_offset, m_period});
  file.WriteInt3(m_closed, m_periodic, m_sampleCount);
}

// The range

bool CDtk2d_Curve::IsClosed() const {
  if (m_closed || Kind() == CDtk2d_Kind::kLine) return m_closed;
  if (!IsBounded() || m_periods.IsNull(kTolerance)) return false;
  return (EndPoint() - StartPoint()).PeriodicNorm(m_periods) < kTolerance;
}

void CDtk2d_Curve::SetRange(double t1, double t2) {
  if (std::abs(t1 - t2) < kTolerance) {
    m_closed = true;
    return;
  }
  if (t1 > t2) {
    if (m_periodic) {
      t2 += m_period;
    } else if (IsClosed()) {
      t2 += m_end - m_start;
    } else {
      std::swap(t1, t2);
    }
  }
  m_start = t1;
  m_end = t2;
  m_closed = false;
  DropCaches();
}

void CDtk2d_Curve::SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) {
  if (cdtk::Distance(first, last) < kTolerance) {
    m_closed = true;
  } else {
    SetRange(ParamOfPoint(first), ParamOfPoint(last));
  }
}

void CDtk2d_Curve::SetEndPointAndTangent(const Dtk_2dpnt&, const Dtk_2ddir&, bool) {}

// Offset and periods

bool CDtk2d_Curve::Offset(double distance) {
  SetOffset(m_offset + distance);
  return true;
}

void CDtk2d_Curve::SetOffset(double distance) {
  m_offset = distance;
  DropCaches();
}

void CDtk2d_Curve::ApplyOffset(CDtk2d_CurvePoint& at, int order) const {
  if (!HasOffset()) return;
  cdtk::AddOffset(at, {at.D1.Normal(), at.D2.Normal(), at.D3.Normal(), {}}, m_offset,
                  std::min(order, 2));
}

void CDtk2d_Curve::ScaleOffsetAndPeriods(double factor) { ScaleOffsetAndPeriods(factor, factor); }

void CDtk2d_Curve::ScaleOffsetAndPeriods(double sx, double sy) {
  m_periods = {m_periods.x * std::abs(sx), m_periods.y * std::abs(sy)};
  SetOffset(m_offset * std::copysign(sx, sx * sy));  // a mirror exchanges left and right
}

void CDtk2d_Curve::TransformOffsetAndPeriods(const CDtk2d_Matrix& matrix) {
  const double determinant = matrix.Determinant();
  const double factor = cdtk::ScaleFactor(std::sqrt(std::abs(determinant)));
  ScaleOffsetAndPeriods(factor, std::copysign(factor, determinant));
}

// Evaluation

bool CDtk2d_Curve::Evaluate(CDtk2d_CurvePoint& at, double t, int order, Beyond beyond) const {
  if (!HasOffset()) return EvaluateDerivsRaw(at, t, order, beyond);
  if (!EvaluateDerivsRaw(at, t, std::min(order + 1, 3), beyond)) return false;
  ApplyOffset(at, order);
  return true;
}

std::optional<CDtk2d_CurvePoint> CDtk2d_Curve::EvaluateDerivs(double t, int order) const {
  CDtk2d_CurvePoint at;
  if (!Evaluate(at, t, order)) return std::nullopt;
  return at;
}

Dtk_2dpnt CDtk2d_Curve::PointAt(double t, Beyond beyond) const {
  CDtk2d_CurvePoint at;
  Evaluate(at, t, 0, beyond);
  return at.P;
}

Dtk_2ddir CDtk2d_Curve::TangentAt(double t, Beyond beyond) const {
  CDtk2d_CurvePoint at;
  Evaluate(at, t, 1, beyond);
  return at.D1;
}

CDtk2d_Curve::Bend CDtk2d_Curve::NormalAt(double t) const {
  const auto at = EvaluateD2(t);
  if (!at) return {};
  const double speed = at->D1.Norm();
  if (speed < kTolerance) return {at->D1.Normal()};
  return {at->D1.Normal(), (at->D1 / speed).CrossProduct(at->D2 / speed) / speed};
}

// Size

double CDtk2d_Curve::GetLength(double tolerance) const {
  return IsBounded() ? ArcLength(m_start, m_end, tolerance) : kUnbounded;
}

double CDtk2d_Curve::LengthTo(double t, double tolerance) const {
  return std::abs(t - m_end) < kTolerance ? GetLength(tolerance) : ArcLength(m_start, t, tolerance);
}

double ChordAreaIntegral(const Dtk_2dpnt& from, const Dtk_2dpnt& to, const Dtk_2dpnt& reference,
                         AreaAxis axis) {
  if (axis == AreaAxis::kX) return ((from.y + to.y) / 2 - reference.y) * (from.x - to.x);
  return ((from.x + to.x) / 2 - reference.x) * (from.y - to.y);
}

// Points onto the curve

double CDtk2d_Curve::ParamOfPoint(const Dtk_2dpnt& point) const {
  return ProjectPoint(point, std::nullopt).t;
}

double CDtk2d_Curve::InsertPoint(const Dtk_2dpnt& point, const Dtk_2ddir&, double) {
  return ParamOfPoint(point);
}

// New curves

std::unique_ptr<CDtk2d_Curve> CDtk2d_Curve::Join(const CDtk2d_Curve& next) const {
  const bool sameKind = Kind() == next.Kind();
  const bool sameOffset = std::abs(m_offset - next.m_offset) <= kTolerance;
  if (sameKind && sameOffset) {
    if (auto joined = ProlongedOver(next)) return joined;
  }
  return JoinGeneric(*this, next, sameKind && !sameOffset, cdtk::kCoarseTolerance);
}

std::unique_ptr<CDtk2d_Curve> CDtk2d_Curve::ProlongedOver(const CDtk2d_Curve& next) const {
  const Dtk_2ddir shift = EndPoint() - next.StartPoint();
  if (shift.PeriodicNorm(m_periods) > kTolerance) return nullptr;

  auto joined = Clone();
  joined->m_periods = {};  // the points that it is asked for are in place already
  joined->m_end = m_periodic ? m_start + m_period : kUnbounded;
  const Dtk_2dpnt end = next.EndPoint() + shift;
  joined->m_closed = m_periodic && cdtk::Distance(end, StartPoint()) < kTolerance;
  if (!joined->m_closed) joined->m_end = joined->ParamOfPoint(end);
  joined->DropCaches();
  if (!cdtk::IsJoinOf(*joined, *this, next, shift)) return nullptr;
  joined->m_periods = m_periods;
  return joined;
}

std::unique_ptr<CDtk3d_Curve> CDtk2d_Curve::FinishMake3d(
    std::unique_ptr<CDtk3d_Curve> carrier) const {
  constexpr int kFewestSamples = 3;
  carrier->SetSampleCount(std::max(kFewestSamples, m_sampleCount));
  if (HasOffset()) carrier->Offset(m_offset, {0, 0, 1});
  return carrier;
}
