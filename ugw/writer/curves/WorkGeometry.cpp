#include "ugw/writer/curves/WorkGeometry.h"

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/solid/FaceEdgeReferences.h"
#include "ugw/writer/curves/GeometryRecords.h"
#include "ugw/writer/part/OrientationMatrices.h"
#include "ugw/writer/part/RecordAttributes.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;

// How large what has no size of its own is drawn, in millimetres.
constexpr double kPlaneHalfSize = 39.9071;
constexpr double kAxisLength = 45.72;

// --- Axis systems ---

// The frame whose XY plane is the system's plane XY, YZ or ZX, with axes of length 1.
Dtk_transfo FrameOfPlane(const Dtk_transfo& system, size_t plane) {
  const std::array axes = {system.GetXdir(), system.GetYdir(), system.GetZdir()};
  const auto axis = [&](size_t i) { return axes[(plane + i) % axes.size()].GetNormalized(); };
  return {axis(0), axis(1), axis(2), system.GetOrigin()};
}

void WriteAxisSystem(NewPart& part, AxisSystemItem& item, OrientationMatrices& matrices) {
  const Dtk_transfo& system = item.axisSystem->GetTransfo();
  const Dtk_InfoPtr info = item.axisSystem->GetInfo();
  const Dtk_pnt& origin = system.GetOrigin();

  for (size_t i = 0; i < item.planes.size(); ++i) {
    const Dtk_transfo frame = FrameOfPlane(system, i);
    item.planes[i] =
        MakeShared<DPLANE>(origin, matrices.FindOrCreateMatrix(frame),
                           part.FromMillimetres(kPlaneHalfSize), DPLANE::Use::kOfAxisSystem);
    SetDisplayFromInfo(*item.planes[i], info, part.colors.get());
    part.records->AddToPartTab(PartList::kDatumPlanes, item.planes[i]);

    const Dtk_Axis axis{origin, part.FromMillimetres(kAxisLength) * frame.GetXdir()};
    item.axes[i] = MakeShared<DAXIS>(axis, static_cast<int32_t>(i + 1));
    SetDisplayFromInfo(*item.axes[i], info, part.colors.get());
    part.records->AddToPartTab(PartList::kDatumAxes, item.axes[i]);
  }

  const Dtk_transfo frame = FrameOfPlane(system, 0);
  part.records->AddToPartTab(PartList::kTransforms, MakeShared<XFORM>(frame));
  part.records->AddToPartTab(PartList::kScalars, MakeShared<SCALAR>(1.0));
  item.origin = MakeShared<POINT>(origin);
  part.records->AddToPartTab(PartList::kPoints, item.origin);
  item.csys = MakeShared<CSYSTEM>(matrices.FindOrCreateMatrix(frame), origin);
  ListGeometryRecord(part, PartList::kCoordinateSystems, item.csys, info);
}

// The drawing control of a part with axis systems links the first layout, and no other.
void TurnDrawingControlToFirstLayout(RM_part& records) {
  constexpr int32_t kLayoutLinks = 0x40010581;  // a record area
  const auto control = records.FindInPartTabByClass("UGS::DWG_control_parameter");
  const auto links = control ? control->FindValue<RM_link_record_area>(kLayoutLinks) : nullptr;
  const auto layout = records.GetFirstInPartTab(PartList::kLayouts);
  if (!links || !layout) return;
  for (auto& link : links->value) link.SetTarget(layout);
  layout->SetRecordFlags(1, 3, 1);
  layout->versionMin = 1;
  layout->versionMax = 2;
}

// The references to the planes or axes of a system, which numbers them 3, 2, 1.
template <class Reference, class Record>
ShaPtr<CM_LIST> MakeAxisSystemReferences(const NewPart& part, const ShaPtr<FEATURE_RECORD>& feature,
                                         const std::array<ShaPtr<Record>, 3>& records) {
  OM::StorableObjects references;
  int32_t number = 3;
  for (const auto& record : records) {
    references.push_back(MakeShared<Reference>(LinkToRecord(part, record), feature, number--));
  }
  return CM_LIST::MakeList(std::move(references));
}

void WriteAxisSystemFeature(NewPart& part, const AxisSystemItem& item) {
  const auto feature = AppendFeature(part, item.axisSystem->GetInfo());
  feature->faceList = MakeAxisSystemReferences<FACE_REFERENCE>(part, feature, item.planes);
  feature->edgeList = MakeAxisSystemReferences<EDGE_REFERENCE>(part, feature, item.axes);
  feature->InitDatumCsysFeature(LinkToRecord(part, item.csys), LinkToRecord(part, item.origin));
}

// --- Work planes, axes and points ---

// The U and V of a surface may have any length, angle and sense; the axes of a record may not.
Dtk_transfo FrameOf(const Dtk_PlaneSurface& surface) {
  const Dtk_dir x = surface.GetUDirection().GetNormalized();
  const Dtk_dir z = surface.GetNormal().GetNormalized();
  return {x, z.CrossProduct(x), z, surface.GetOrigin()};
}

// The rectangle around the surface's domain, in lengths along the X and Y of its frame.
Dtk_Domain ExtentInFrame(const Dtk_PlaneSurface& surface, const Dtk_transfo& frame) {
  const Dtk_Domain domain = surface.GetDomain();
  Dtk_Box box;
  for (const double u : {domain.uMin, domain.uMax}) {
    for (const double v : {domain.vMin, domain.vMax}) {
      const Dtk_dir corner = u * surface.GetUDirection() + v * surface.GetVDirection();
      box.Merge(Dtk_pnt{corner.DotProduct(frame.GetXdir()), corner.DotProduct(frame.GetYdir()), 0});
    }
  }
  return {box.min.x, box.max.x, box.min.y, box.max.y};
}

void WriteDatumPlane(NewPart& part, DatumPlaneItem& item, OrientationMatrices& matrices) {
  const Dtk_transfo frame = FrameOf(*item.surface);
  const ShaPtr<MATRIX> orientation = matrices.FindOrCreateMatrix(frame);
  if (item.surface->HasDomain()) {
    item.record =
        MakeShared<DPLANE>(frame.GetOrigin(), orientation, ExtentInFrame(*item.surface, frame));
  } else {
    item.record = MakeShared<DPLANE>(frame.GetOrigin(), orientation,
                                     part.FromMillimetres(kPlaneHalfSize), DPLANE::Use::kFree);
  }
  ListGeometryRecord(part, PartList::kDatumPlanes, item.record, item.info);
}

void WriteDatumAxis(NewPart& part, DatumAxisItem& item) {
  constexpr int32_t kOfNoSystem = 0;
  const Dtk_Axis axis{item.line->GetOrigin(), item.line->GetDirection()};
  item.record = MakeShared<DAXIS>(axis, kOfNoSystem);
  ListGeometryRecord(part, PartList::kDatumAxes, item.record, item.info);
}

void WriteDatumPoint(NewPart& part, DatumPointItem& item) {
  item.record = MakeShared<POINT>(item.point->GetPoint());
  ListGeometryRecord(part, PartList::kPoints, item.record, item.info);
}

void WriteDatumPlaneFeature(NewPart& part, const DatumPlaneItem& item) {
  const auto feature = AppendFeature(part, item.info);
  if (item.surface->HasDomain()) {
    feature->InitAbsoluteDatumPlaneFeature(FrameOf(*item.surface), LinkToRecord(part, item.record));
  } else {
    feature->InitDatumPlaneFeature(LinkToRecord(part, item.record));
  }
}

void WriteDatumAxisFeature(NewPart& part, const DatumAxisItem& item) {
  const Dtk_pnt& start = item.line->GetOrigin();
  const Dtk_pnt end = start + item.line->GetDirection();
  const auto feature = AppendFeature(part, item.info);
  feature->InitAbsoluteDatumAxisFeature(start, end, LinkToRecord(part, item.record));
}

void WriteDatumPointFeature(NewPart& part, const DatumPointItem& item) {
  AppendFeature(part, item.info)->InitPointFeature(LinkToRecord(part, item.record));
}

}  // namespace

void BuildAxisSystemRecords(NewPart& part) {
  if (part.accum.axisSystems.empty()) return;
  OrientationMatrices matrices(*part.records);
  for (AxisSystemItem& item : part.accum.axisSystems) WriteAxisSystem(part, item, matrices);
  TurnDrawingControlToFirstLayout(*part.records);
}

void BuildDatumRecords(NewPart& part) {
  if (!part.accum.datumPlanes.empty()) {
    OrientationMatrices matrices(*part.records);
    for (DatumPlaneItem& item : part.accum.datumPlanes) WriteDatumPlane(part, item, matrices);
  }
  for (DatumAxisItem& item : part.accum.datumAxes) WriteDatumAxis(part, item);
  for (DatumPointItem& item : part.accum.datumPoints) WriteDatumPoint(part, item);
}

void BuildAxisSystemFeatures(NewPart& part) {
  for (const AxisSystemItem& item : part.accum.axisSystems) WriteAxisSystemFeature(part, item);
}

void BuildDatumFeatures(NewPart& part) {
  for (const DatumPlaneItem& item : part.accum.datumPlanes) WriteDatumPlaneFeature(part, item);
  for (const DatumAxisItem& item : part.accum.datumAxes) WriteDatumAxisFeature(part, item);
  for (const DatumPointItem& item : part.accum.datumPoints) WriteDatumPointFeature(part, item);
}

}  // namespace Dtk_Ugw
