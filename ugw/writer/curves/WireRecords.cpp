/*
 * Writes the curves and points of the part's wires in two passes. BuildWireRecords makes a record
 * for each item, lists it, names it and keeps it in the item. BuildWireFeatures must run after it,
 * because it reads those records to choose the features and link them. Both go through the wires
 * in the same order, with the curves of a wire before its points.
 */
#include "ugw/writer/curves/WireRecords.h"

#include <algorithm>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/curves/GeometryRecords.h"
#include "ugw/writer/part/RecordAttributes.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;

struct CurveRecord {
  int32_t list;  // of the part table
  ShaPtr<WireFrame::Curve> record;
};

CurveRecord WriteWireLine(const Dtk_Curve& line) {
  return {PartList::kLines, MakeShared<WireFrame::Line>(line.GetStartPoint(), line.GetEndPoint())};
}

// Lists a matrix of its own. An arc in a part always runs towards the larger angle.
CurveRecord WriteWireEllipse(NewPart& part, const Dtk_Ellipse& ellipse) {
  // Z is the one that a reader gets from X and Y. The ellipse's own may lean a little towards X,
  // and would move a centre that lies far out.
  const Dtk_dir x = ellipse.GetXDirection(), y = ellipse.GetYDirection().GetNormalized();
  const Dtk_dir z = x.CrossProduct(y), centre(ellipse.GetCenterPoint());
  const auto orientation = MakeShared<MATRIX>(Dtk_transfo(x, y, z, {}));
  part.records->AddToPartTab(PartList::kMatrices, orientation);

  // The braces matter: with a list, minmax returns copies, whereas two plain arguments would give
  // references to temporaries that are gone after this line. Parameters of 3 and 1 become a start
  // of 1 and an end of 3.
  const auto [start, end] = std::minmax({ellipse.GetParamMin(), ellipse.GetParamMax()});
  // The centre is given along the axes of the matrix, not in those of the part. With X as (0, 1,
  // 0), Y as (-1, 0, 0) and a centre at (5, 2, 0), it becomes (2, -5, 0).
  const CONIC::Shape shape{
      .centre = {centre.DotProduct(x), centre.DotProduct(y), centre.DotProduct(z)},
      .majorRadius = ellipse.GetMajorRadius(),
      .minorRadius = ellipse.GetMinorRadius(),
      .angles = {start, end}};
  // An exact comparison: radii that differ in the last digit make an ellipse, which then gets no
  // feature.
  if (shape.majorRadius == shape.minorRadius) {
    return {PartList::kArcs, MakeShared<ARC>(shape, orientation)};
  }
  return {PartList::kEllipses, MakeShared<ELLIPSE>(shape, orientation)};
}

CurveRecord WriteWireBCurve(const Dtk_NurbsCurve& curve, int format) {
  BCURVE::Shape shape{curve.Spline().degree, curve.Spline().knots, {}};
  shape.poles.reserve(4 * curve.GetNumPoints());
  for (size_t i = 0; i < curve.GetNumPoints(); ++i) {
    const Dtk_pnt& pole = curve.GetPoint(i);
    const double weight = curve.GetWeight(i);
    // Poles are stored already multiplied by their weight, with the weight as fourth number: the
    // pole (1, 3, 0) of weight 2 becomes 2, 6, 0, 2.
    shape.poles.insert(shape.poles.end(),
                       {weight * pole.x, weight * pole.y, weight * pole.z, weight});
  }
  return {PartList::kSplines, MakeShared<BCURVE>(shape, format)};
}

CurveRecord MakeCurveRecord(NewPart& part, const Dtk_Curve& curve) {
  if (const auto* ellipse = dtk_Cast<Dtk_Ellipse>(&curve)) return WriteWireEllipse(part, *ellipse);
  if (const auto* nurbs = dtk_Cast<Dtk_NurbsCurve>(&curve)) {
    return WriteWireBCurve(*nurbs, part.format());
  }
  // Whatever is neither an ellipse nor a NURBS curve is written as the straight line between its
  // end points.
  return WriteWireLine(curve);
}

// Where the host chose no name for NX: the entity's own, else that of its body.
void NameRecordFromInfo(RM_entity& record, const Dtk_InfoPtr& own, const Dtk_InfoPtr& body) {
  // ListGeometryRecord has dealt with this name already, and the entity's own must not replace it.
  if (own && own->GetAttributePtr("NXNAME")) return;
  SetNameFromInfo(record, own && !own->GetName().IsEmpty() ? own : body);
}

void WriteWireCurve(NewPart& part, WireCurveItem& item, const Dtk_InfoPtr& bodyInfo) {
  const auto [list, record] = MakeCurveRecord(part, *item.curve);
  // Has to come before the naming below, which only fills in where the host gave no name for NX.
  ListGeometryRecord(part, list, record, item.info);
  NameRecordFromInfo(*record, item.info, bodyInfo);
  // Kept for the second pass, in which the feature links to this same record.
  item.record = record;
}

void WriteWirePoint(NewPart& part, WirePointItem& item, const Dtk_InfoPtr& bodyInfo) {
  item.record = MakeShared<POINT>(item.point->GetPoint());
  ListGeometryRecord(part, PartList::kPoints, item.record, item.info);
  NameRecordFromInfo(*item.record, item.info, bodyInfo);
}

// There is no kind of feature for an ellipse.
void WriteWireCurveFeature(NewPart& part, const WireCurveItem& item) {
  // The class of the record decides, not that of the source curve, since an ellipse with equal
  // radii has become an ARC. An ELLIPSE matches no branch and is left without a feature.
  const std::string_view kind = item.record->GetClassName();
  if (kind == WireFrame::Line::kClassName) {
    AppendFeature(part, item.info)->InitLineFeature(LinkToRecord(part, item.record));
  } else if (kind == ARC::kClassName) {
    AppendFeature(part, item.info)->InitArcFeature(LinkToRecord(part, item.record));
  } else if (kind == BCURVE::kClassName) {
    AppendFeature(part, item.info)->InitSplineFeature(LinkToRecord(part, item.record));
  }
}

void WriteWirePointFeature(NewPart& part, const WirePointItem& item) {
  AppendFeature(part, item.info)->InitPointFeature(LinkToRecord(part, item.record));
}

}  // namespace

// To be called once for a part, as each call makes and lists new records for all wires.
void BuildWireRecords(NewPart& part) {
  for (Wire& wire : part.accum.wires) {
    for (WireCurveItem& item : wire.curves) WriteWireCurve(part, item, wire.info);
    for (WirePointItem& item : wire.points) WriteWirePoint(part, item, wire.info);
  }
}

void BuildWireFeatures(NewPart& part) {
  for (const Wire& wire : part.accum.wires) {
    for (const WireCurveItem& item : wire.curves) WriteWireCurveFeature(part, item);
    for (const WirePointItem& item : wire.points) WriteWirePointFeature(part, item);
  }
}

}  // namespace Dtk_Ugw
