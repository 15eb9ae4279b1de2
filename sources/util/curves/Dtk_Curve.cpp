/*
 * Answers length, straightness and boxes of a curve from two forms of it, NURBS and polyline, and
 * looks after their keeping. Queries here go through ReadNurbs and ReadPolyline, which use a kept
 * form where it will do and have one made otherwise, while the CopyKept functions make copies to
 * hand out. The forms show the curve as trimmed, so a change of trim or shape has to release them
 * before the next query.
 */
#include "sources/util/curves/Dtk_Curve.h"

#include <algorithm>
#include <utility>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"

namespace {

constexpr double kLengthTolerance = 0.001;  // chords that measure a curve or tell it straight
constexpr double kBoxTolerance = 1e-8;      // chords that give a box

Dtk_tab<Dtk_pnt> ControlPoints(const Dtk_NurbsCurve& curve) {
  Dtk_tab<Dtk_pnt> points;
  points.Reserve(curve.GetNumPoints());
  for (size_t i = 0; i < curve.GetNumPoints(); ++i) points.PushBack(curve.GetPoint(i));
  return points;
}

}  // namespace

size_t Dtk_Curve::GetSize() const {
  return Dtk_Entity::GetSize() + sizeof(Dtk_Curve) - sizeof(Dtk_Entity) +
         (m_nurbs ? m_nurbs->GetSize() : 0) + (m_polyline ? m_polyline->GetSize() : 0);
}

int Dtk_Curve::Transform(const Dtk_transfo& transform) {
  // The range stays as it is: a class that moves its own data must keep the parameters of its
  // points, or the trim no longer fits.
  if (IsTrimmed()) {
    m_trim.start = transform.TransformPoint(m_trim.start);
    m_trim.end = transform.TransformPoint(m_trim.end);
  }
  ReleaseForms();
  if (GetInfo()) Dtk_KernelData::TransformCurvePoints(*GetInfo(), transform);
  SetTransformedFlag();
  return dtkNoError;
}

int Dtk_Curve::Serialize(Dtk_SerialFile& file) {
  Dtk_Entity::Serialize(file);
  file.Transfer(m_dimension);
  int8_t mode = static_cast<int8_t>(m_trim.mode);
  file.Transfer(mode);
  if (!file.IsWriting()) {
    // The byte is checked before it becomes a mode. A 3 fails the file and counts as untrimmed, so
    // that no range or points are read after it.
    if (mode < 0 || mode > static_cast<int8_t>(TrimMode::kByPoints)) {
      file.Fail();
      mode = 0;
    }
    SetTrim({static_cast<TrimMode>(mode), {}, {}, {}});
  }
  if (IsTrimmed()) {
    file.Transfer(m_trim.range.start);
    file.Transfer(m_trim.range.end);
    file.Transfer(m_trim.start);
    file.Transfer(m_trim.end);
  }
  return file.Status();
}

void Dtk_Curve::CopyBaseData(const Dtk_Curve& other) {
  m_dimension = other.m_dimension;
  // SetTrim also drops this curve's forms, which showed the old trim.
  SetTrim(other.m_trim);
}

Dtk_Result<Dtk_dir> Dtk_Curve::EvaluateTangent(double t) const {
  constexpr double kStep = 1e-6;
  const double last = std::max(GetParamMin(), GetParamMax());
  // Near the upper end the step goes backwards, to stay on the curve: with the end at 1 and t = 1
  // the second point lies at 0.999999. Dividing by the signed step keeps the tangent pointing to
  // rising parameters.
  const double step = t + 2 * kStep > last ? -kStep : kStep;
  const Dtk_Result<Dtk_pnt> point = EvaluatePoint(t);
  if (!point) return {point.status};
  const Dtk_Result<Dtk_pnt> next = EvaluatePoint(t + step);
  if (!next) return {next.status};
  return {dtkNoError, (*next - *point) / step};
}

Dtk_Result<Dtk_PointAndTangent> Dtk_Curve::EvaluatePointAndTangent(double t) const {
  const Dtk_Result<Dtk_pnt> point = EvaluatePoint(t);
  if (!point) return {point.status};
  const Dtk_Result<Dtk_dir> tangent = EvaluateTangent(t);
  // The point has been found by now, so the status is that of the tangent alone.
  return {tangent.status, {*point, *tangent}};
}

Dtk_Result<Dtk_dir> Dtk_Curve::EvaluateDerivative(double, int, Dtk_Extension) const {
  return {dtkErrorNotYetImplemented};
}

double Dtk_Curve::GetLength() const {
  // The tolerance bounds how far the chords stray from the curve, not the error of their sum.
  // Without a polyline the length is 0.
  const Dtk_PolylinePtr polyline = ReadPolyline(1, kLengthTolerance);
  double length = 0;
  for (size_t i = 1; polyline && i < polyline->GetNumPoints(); ++i)
    length += (polyline->GetPoint(i) - polyline->GetPoint(i - 1)).Norm();
  return length;
}

bool Dtk_Curve::IsStraight() const {
  const Dtk_PolylinePtr polyline = ReadPolyline(1, kLengthTolerance);
  return polyline && polyline->IsStraight();
}

Dtk_Box Dtk_Curve::BoxOf(std::span<const Dtk_pnt> points) const {
  Dtk_Box box;
  for (const Dtk_pnt& point : points) box.Merge(point);
  // Done after merging, so that any z of the points is dropped.
  if (m_dimension <= 2) box.min.z = box.max.z = 0;
  return box;
}

Dtk_Result<Dtk_Box> Dtk_Curve::GetBoundingBox(bool fromDiscretisation) const {
  if (fromDiscretisation) {
    const Dtk_PolylinePtr polyline = ReadPolyline(3, kBoxTolerance);
    if (!polyline) return {dtkTypeNotSupported};
    return {dtkNoError, BoxOf(polyline->GetPoints())};
  }
  const Dtk_NurbsCurvePtr nurbs = ReadNurbs();
  if (!nurbs) return {dtkTypeNotSupported};
  // A curve with positive weights lies within the hull of its control points, so this box can be
  // too large but not too small. A parabola with the control points (0, 0), (1, 2), (2, 0) rises
  // only to 1, its box to 2.
  return {dtkNoError, BoxOf(ControlPoints(*nurbs))};
}

Dtk_Result<Dtk_Box> Dtk_Curve::GetBoxInFrame(const Dtk_transfo& frame) const {
  const Dtk_NurbsCurvePtr nurbs = ReadNurbs();
  if (!nurbs) return {dtkTypeNotSupported};
  // The inverse takes points from space into the frame, so the box is in the frame's own
  // coordinates.
  Dtk_transfo intoFrame = frame;
  intoFrame.Invert();
  Dtk_Box box;
  for (const Dtk_pnt& point : ControlPoints(*nurbs)) box.Merge(intoFrame.TransformPoint(point));
  return {dtkNoError, box};
}

void Dtk_Curve::ReleaseForms() const {
  // The tolerance may stay, as it is read only while there is a polyline.
  m_nurbs = nullptr;
  m_polyline = nullptr;
}

void Dtk_Curve::KeepPolyline(const Dtk_PolylinePtr& form, double tolerance) const {
  m_polyline = form;
  m_polylineTolerance = tolerance;
}

bool Dtk_Curve::HasPolyline(int samples, double tolerance) const {
  // A finer polyline serves a coarser request, not the reverse: 40 points made with 0.001 do for
  // 10 samples at 0.01, but not for 50 samples or for 1e-8. The comparison minds the sign, so a
  // negative count isn't taken for a huge one.
  return m_polyline && m_polylineTolerance <= tolerance &&
         std::cmp_greater_equal(m_polyline->GetNumPoints(), samples);
}

void Dtk_Curve::GiveAttributes(Dtk_Curve& form) const {
  form.SetInfo(GetInfo() ? GetInfo()->Clone() : nullptr);
  form.SetDimension(m_dimension);
}

Dtk_NurbsCurvePtr Dtk_Curve::CopyKeptNurbs() const {
  if (!m_nurbs) return nullptr;
  const Dtk_NurbsCurvePtr copy = Dtk_NurbsCurve::CreateCopy(*m_nurbs);
  // Given to the copy at this moment, because SetDimension doesn't release the forms and the kept
  // one may have an older dimension.
  GiveAttributes(*copy);
  return copy;
}

Dtk_PolylinePtr Dtk_Curve::CopyKeptPolyline(int samples, double tolerance) const {
  if (!HasPolyline(samples, tolerance)) return nullptr;
  const Dtk_PolylinePtr copy = Dtk_Polyline::CreateCopy(*m_polyline);
  GiveAttributes(*copy);
  return copy;
}

// The answer may be the kept form itself, shared with copies of the curve, so callers must not
// change it.
Dtk_NurbsCurvePtr Dtk_Curve::ReadNurbs() const { return m_nurbs ? m_nurbs : ToNurbs(); }

Dtk_PolylinePtr Dtk_Curve::ReadPolyline(int samples, double tolerance) const {
  return HasPolyline(samples, tolerance) ? m_polyline : Discretize(samples, tolerance);
}
