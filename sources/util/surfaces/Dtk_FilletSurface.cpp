/*
 * Evaluates a fillet either as arcs about its spine or through a stored NURBS approximation.
 * EvaluatePoint chooses between the two, while derivatives and the NURBS form need the
 * approximation. Create shares the caller's curves and supports but clones the approximation; the
 * copy constructor clones them all. IsFillet guards both creation and reading, which is why the
 * other methods use the spine without a null test and divide by the section span.
 */
#include "sources/util/surfaces/Dtk_FilletSurface.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Similarity.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/GeometryCopy.h"
#include "sources/util/GeometryReference.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/ProfileCurve.h"

namespace {

// A negative span is allowed. An empty list of adjacent curves passes too, so PointOnArc checks
// their number itself, and supports may be null.
bool IsFillet(const Dtk_FilletDefinition& fillet) {
  constexpr double kSmallestSpan = 1e-10;
  return fillet.spine && std::isfinite(fillet.sectionSpan) &&
         std::abs(fillet.sectionSpan) >= kSmallestSpan &&
         std::ranges::all_of(fillet.adjacentCurves,
                             [](const Dtk_CurvePtr& curve) { return curve != nullptr; });
}

// Serves both directions: in writing, the resize leaves the table as it is; in reading, it makes
// room for the count that has just come in.
template <class T, class TransferOne>
void TransferTable(Dtk_SerialFile& file, Dtk_tab<T>& table, const TransferOne& transferOne) {
  size_t count = table.Count();
  file.TransferCount(count, 1);
  table.Resize(count);
  for (T& element : table) transferOne(file, element);
}

void Transfer(Dtk_SerialFile& file, Dtk_FilletDefinition& fillet) {
  const auto transferValue = [](Dtk_SerialFile& to, double& value) { to.Transfer(value); };
  TransferTable(file, fillet.supportSurfaces, Dtk_SerializeSurfaceRef);
  TransferTable(file, fillet.adjacentCurves, Dtk_SerializeCurveRef);
  TransferTable(file, fillet.firstValues, transferValue);
  TransferTable(file, fillet.secondValues, transferValue);
  Dtk_SerializeCurveRef(file, fillet.spine);
  // The record also holds the spans as they were at creation. Nothing changes them.
  double initialSection = fillet.sectionSpan, initialSecond = fillet.secondSpan;
  // The order of this list is the order in the record, so it must stay as it is for existing files
  // to be read.
  for (double* value : {&fillet.sectionSpan, &fillet.secondSpan, &initialSection, &initialSecond,
                        &fillet.upperVBound})
    file.Transfer(*value);
  Dtk_SurfacePtr form = fillet.nurbs;
  Dtk_SerializeSurfaceRef(file, form);
  fillet.nurbs = Dtk_NurbsSurfacePtr::DynamicCastFrom(form);
  // Having no approximation is fine, but a surface of another kind in its place makes the record
  // invalid.
  if (form && !fillet.nurbs) file.Fail();
}

}  // namespace

Dtk_FilletSurfacePtr Dtk_FilletSurface::Create(Dtk_FilletDefinition definition) {
  if (!IsFillet(definition)) return nullptr;
  definition.nurbs.CloneInto(definition.nurbs);
  return new Dtk_FilletSurface(std::move(definition));
}

Dtk_FilletSurface::Dtk_FilletSurface(const Dtk_FilletSurface& other)
    : Dtk_Surface(other), m_fillet(other.m_fillet) {
  // Copying the definition has copied only pointers to the geometry, so the clones made here and
  // in UnshareGeometry part the two fillets.
  m_fillet.nurbs.CloneInto(m_fillet.nurbs);
  Dtk_FilletSurface::UnshareGeometry();
}

// Leaves the approximation alone, since Create and the copy constructor have already cloned it.
void Dtk_FilletSurface::UnshareGeometry() {
  m_fillet.spine = Dtk_CloneCurve(m_fillet.spine);
  for (Dtk_CurvePtr& curve : m_fillet.adjacentCurves) curve = Dtk_CloneCurve(curve);
  for (Dtk_SurfacePtr& support : m_fillet.supportSurfaces) support = Dtk_CloneSurface(support);
}

Dtk_CurvePtr Dtk_FilletSurface::GetAdjacentCurve(size_t i) const {
  return i < GetNumAdjacentCurves() ? m_fillet.adjacentCurves[i] : nullptr;
}

Dtk_SurfacePtr Dtk_FilletSurface::GetSupportSurface(size_t i) const {
  return i < GetNumSupportSurfaces() ? m_fillet.supportSurfaces[i] : nullptr;
}

size_t Dtk_FilletSurface::GetSize() const {
  // An estimate: each entry counts as one double, whether it is a value or a pointer, and the
  // curves and supports behind the pointers aren't included. Two of each and no values add four
  // doubles.
  const size_t entries = GetNumSupportSurfaces() + GetNumAdjacentCurves() +
                         GetFirstValues().Count() + GetSecondValues().Count();
  return Dtk_Surface::GetSize() + sizeof m_fillet + m_fillet.spine->GetSize() +
         entries * sizeof(double);
}

// The supports are the surfaces of other faces, so the fillet moves copies of them.
int Dtk_FilletSurface::Transform(const Dtk_transfo& transform) {
  // Refused before anything has moved, so the fillet stays whole.
  if (!IsSimilarity(transform)) return dtkErrorCannotCompute;
  // Read first, because the domain may come from the spine, which the next line changes.
  const Dtk_Range range = RangeOf(GetDomain(), Along::kU);
  Dtk_MoveProfile(m_fillet.spine, range, transform);
  for (Dtk_CurvePtr& curve : m_fillet.adjacentCurves) Dtk_MoveProfile(curve, range, transform);
  // The copy replaces the support inside the condition, so a null entry stays null and isn't
  // moved.
  for (Dtk_SurfacePtr& support : m_fillet.supportSurfaces)
    if ((support = Dtk_CloneSurface(support))) support->Transform(transform);
  if (m_fillet.nurbs) m_fillet.nurbs->Transform(transform);
  // Forms derived before the move would still show the old place.
  ReleaseForms();
  return dtkNoError;
}

int Dtk_FilletSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_Surface::Serialize(file);
  // Reading fills a blank definition, which replaces the member only once the whole record has
  // passed. A failed read leaves the old fillet as it was.
  Dtk_FilletDefinition fillet = file.IsWriting() ? m_fillet : Dtk_FilletDefinition();
  Transfer(file, fillet);
  if (!IsFillet(fillet)) file.Fail();
  if (!file.HasFailed()) m_fillet = std::move(fillet);
  return file.Status();
}

Dtk_Result<Dtk_Domain> Dtk_FilletSurface::GetNaturalDomain() const {
  if (m_fillet.nurbs) return m_fillet.nurbs->GetNaturalDomain();
  // Without an approximation, u comes from the spine and v starts at 0. A spine from 0 to 10 with
  // a section span of 1.5 and no upper bound gives 0 to 10 by 0 to 1.5.
  const Dtk_Range range = Dtk_ProfileDomain(*m_fillet.spine);
  return {dtkNoError,
          {range.start, range.end, 0,
           m_fillet.upperVBound == kUnbounded ? m_fillet.sectionSpan : m_fillet.upperVBound}};
}

Dtk_Result<Dtk_pnt> Dtk_FilletSurface::EvaluatePoint(double u, double v) const {
  // The configuration is asked only once a session has started; without one, the approximation is
  // preferred.
  const bool isExact = Dtk_API::IsStarted() && Dtk_API::GetConfiguration().exactFillets;
  return isExact || !m_fillet.nurbs ? PointOnArc(u, v) : m_fillet.nurbs->EvaluatePoint(u, v);
}

// Turns the first contact point about the centre by the share v / sectionSpan of the angle between
// the contacts. With the centre at the origin, contacts at (1, 0, 0) and (0, 1, 0) and a span of
// 2, v = 1 turns by 45 degrees to about (0.707, 0.707, 0). The second contact gives only the angle
// and the plane; the radius is that of the first.
Dtk_Result<Dtk_pnt> Dtk_FilletSurface::PointOnArc(double u, double v) const {
  constexpr double kSamePoint = 1e-8;
  if (GetNumAdjacentCurves() < 2) return {dtkErrorCannotCompute};
  const Dtk_Result<Dtk_pnt> centre = m_fillet.spine->EvaluatePoint(u);
  const Dtk_Result<Dtk_pnt> start = m_fillet.adjacentCurves[0]->EvaluatePoint(u);
  const Dtk_Result<Dtk_pnt> end = m_fillet.adjacentCurves[1]->EvaluatePoint(u);
  for (const int status : {centre.status, start.status, end.status})
    if (status != dtkNoError) return {status};
  const Dtk_dir from = *start - *centre, to = *end - *centre;
  // An arc without radius shrinks to its centre, and one whose ends meet shrinks to that point,
  // whatever v is.
  if (from.Norm() < kSamePoint) return centre;
  if ((*end - *start).Norm() < kSamePoint) return start;

  Dtk_dir axis = from.CrossProduct(to);
  // The length of the cross product is needed here, so this must come before the axis is
  // normalized. The angle lies between 0 and pi.
  const double angle = std::atan2(axis.Norm(), from.DotProduct(to));
  // Contacts in opposite directions leave no axis, so the plane of the arc is unknown. Contacts in
  // the same direction leave none either, but their angle is 0 and no turn is needed.
  if (!(axis.Normalize() > 0) && angle > 0)
    return {dtkErrorCannotCompute};  // half a turn, but which?
  return {dtkNoError, *centre + from.Rotate(axis, v * angle / m_fillet.sectionSpan)};
}

Dtk_Result<Dtk_dir> Dtk_FilletSurface::EvaluateDerivative(double u, double v, int uOrder,
                                                          int vOrder,
                                                          Dtk_Extension extension) const {
  // The arcs have no derivative formula here, so without an approximation there is nothing to ask.
  if (!m_fillet.nurbs) return {dtkErrorNotYetImplemented};
  return m_fillet.nurbs->EvaluateDerivative(u, v, uOrder, vOrder, extension);
}

int Dtk_FilletSurface::EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                                           std::span<Dtk_dir> table,
                                           Dtk_Extension extension) const {
  if (!m_fillet.nurbs) return dtkErrorNotYetImplemented;
  return m_fillet.nurbs->EvaluateDerivatives(u, v, orders, table, extension);
}

const Dtk_NurbsSurface* Dtk_FilletSurface::ReadNurbs() const { return m_fillet.nurbs.get(); }

Dtk_NurbsSurfacePtr Dtk_FilletSurface::MakeNurbs(const std::optional<Dtk_Domain>&) const {
  // Hands out a copy of the whole approximation, whatever box was asked for; ReadNurbs gives the
  // stored one itself.
  return m_fillet.nurbs ? Dtk_NurbsSurface::Create(*m_fillet.nurbs) : nullptr;
}
