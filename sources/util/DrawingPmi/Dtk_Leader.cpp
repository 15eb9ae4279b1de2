/*
 * Builds and changes a leader: a line through points, with an arrow head at its first point. The
 * arrow head is held as two vectors whose lengths are its size, one along the line and one across
 * it. The look of the line is kept in an attribute set of its own, which GetLeaderCurve copies
 * onto each polyline that it makes.
 */
#include "sources/util/DrawingPmi/Dtk_Leader.h"

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/DrawingPmi/AnnotationTools.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"

namespace {

// Anything shorter is taken to have no direction.
constexpr double kShortestDirection = 1e-8;

}  // namespace

// All three attribute sets exist from the start, since Clone and the SetRecords methods use them
// without a check.
Dtk_Leader::Dtk_Leader() : m_info(Dtk_Info::Create()), m_look(Dtk_Info::Create()) {
  m_arrow.info = Dtk_Info::Create();
}

Dtk_LeaderPtr Dtk_Leader::Create(const ArrowSize& size, const Dtk_pnt& location,
                                 Dtk_terminator_type type, const Dtk_tab<Dtk_pnt>& points) {
  Dtk_LeaderPtr leader = new Dtk_Leader();
  leader->m_type = TypeLinear;
  leader->m_points.PushBack(location);
  leader->m_points.Append(points);

  // The arrow lies along the first stretch of the line, or along X when there are no points or the
  // first one falls on the location.
  Dtk_dir along = points.IsEmpty() ? Dtk_dir() : points[0] - location;
  if (along.Norm() < kShortestDirection) along = Dtk_dir(1, 0, 0);
  ArrowHead& arrow = leader->m_arrow;
  arrow.type = type;
  arrow.location = location;
  arrow.reference = along;
  // Across the line in the XY plane: for a line along X this is Y.
  arrow.axis = Dtk_dir(0, 0, 1).CrossProduct(along);
  // Comes last because it only sets the lengths of directions that are already there. For a
  // stretch of (5, 0, 0), width 3 and height 2, the reference becomes (3, 0, 0) and the axis (0,
  // 1, 0).
  leader->SetArrowSize(size);
  return leader;
}

Dtk_LeaderPtr Dtk_Leader::Clone() const {
  Dtk_LeaderPtr clone = new Dtk_Leader(*this);
  // The copy constructor has copied only the handles, so each set is replaced by a copy before the
  // clone is handed out.
  for (Dtk_InfoPtr* info : {&clone->m_info, &clone->m_arrow.info, &clone->m_look})
    *info = (*info)->Clone();
  clone->m_zone = GetApplicationZone();
  return clone;
}

void Dtk_Leader::SetArrowSize(const ArrowSize& size) {
  m_arrow.reference = m_arrow.reference.GetNormalized() * size.width;
  // The axis reaches from the middle of the arrow head to one side, hence half the height.
  m_arrow.axis = m_arrow.axis.GetNormalized() * (size.height / 2);
}

Dtk_CurvePtr Dtk_Leader::GetLeaderCurve() const {
  const Dtk_PolylinePtr curve = Dtk_Polyline::Create(m_points);
  // A copy, so that changing the curve's look does not change the leader's. Curves handed out
  // earlier likewise keep theirs.
  if (curve) curve->SetInfo(m_look->Clone());
  return curve;
}

void Dtk_Leader::SetRecordsColor(const Dtk_RGB& color) { m_look->SetColor(color); }
void Dtk_Leader::SetRecordsLineType(uint32_t lineType) { m_look->SetCurveLineType(lineType); }
void Dtk_Leader::SetRecordsThickness(double millimetres) {
  // Zero or a negative number leaves the former thickness.
  if (millimetres > 0) m_look->SetCurveThicknessInMM(millimetres);
}

Dtk_ApplicationZone Dtk_Leader::GetApplicationZone() const {
  return {m_zone.type, CloneEntities(m_zone.geometries)};
}

void Dtk_Leader::SetExtensionLinePoints(const Dtk_tab<Dtk_pnt>& points) {
  // An empty list keeps the former line.
  if (!points.IsEmpty()) m_extension = Dtk_Polyline::Create(points);
}

Dtk_tab<Dtk_pnt> Dtk_Leader::GetExtensionLinePoints() const {
  const Dtk_Polyline* line = dtk_Cast<Dtk_Polyline>(m_extension.get());
  return line ? line->GetPoints() : Dtk_tab<Dtk_pnt>();
}

void Dtk_Leader::Transform(const Dtk_transfo& transform) {
  for (Dtk_pnt& point : m_points) point = transform.TransformPoint(point);
  if (m_extension) m_extension->Transform(transform);
  TransformEntities(m_zone.geometries, transform);
  // The two vectors are transformed as directions, without the shift, but they do take on the
  // scale, so the arrow head grows with the leader.
  m_arrow.reference = transform.TransformDir(m_arrow.reference);
  m_arrow.axis = transform.TransformDir(m_arrow.axis);
  m_arrow.location = transform.TransformPoint(m_arrow.location);
}
