/*
 * Takes content into an open part. Transmit data are parsed into a graph and end up as bodies in
 * the accumulator, and JT data get their record at once. Wires, work geometry, axis systems and
 * metadata are only noted, and their records are made when the part is closed. A null body, axis
 * system or metadata entry is refused before anything is added.
 */
#include "ugw/writer/PartWriting.h"

#include "sources/util/Dtk_AxisSystem.h"
#include "sources/util/Dtk_MetaData.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/FaceBodies.h"
#include "ugw/writer/RecordAttributes.h"
#include "ugw/writer/TransmitAttributes.h"

namespace Dtk_Ugw {
namespace {

// The data are bytes or the path of a file.
template <class Data>
int Register(NewPart& part, const Data& transmitData, const Dtk_BodyPtr& source) {
  // Tested before the data are parsed, because the attributes of the source are needed once the
  // body is in.
  if (!source) return dtkErrorNullPointer;
  XMT_Modifier graph(transmitData);
  const int status = AddTransmitData(part, graph);
  // The new body is the last in accum.bodies, which holds only after AddTransmitData has
  // succeeded.
  if (status == dtkNoError) AttachZovuvizAttributes(part.accum.bodies.back(), *source);
  return status;
}

}  // namespace

int AddParasolidBuffer(NewPart& part, std::span<const std::byte> transmitData,
                       const Dtk_InfoPtr& attributes) {
  XMT_Modifier graph(transmitData);
  if (const int status = AddTransmitData(part, graph)) return status;
  Parasolid::SAnalyse::Body& body = part.accum.bodies.back();
  ApplyFaceColours(body);
  // Kept for the records made at closing; BuildCMBodyRecords, for one, takes the feature's name
  // from it.
  body.info = attributes;
  return dtkNoError;
}

int RegisterParasolidBuffer(NewPart& part, std::span<const std::byte> transmitData,
                            const Dtk_BodyPtr& source) {
  return Register(part, transmitData, source);
}

int RegisterParasolidFile(NewPart& part, const Dtk_string& path, const Dtk_BodyPtr& source) {
  return Register(part, path, source);
}

int WriteDtkBody(NewPart& part, const Dtk_BodyPtr& body) {
  if (!body) return dtkErrorNullPointer;
  // Wires first: converting the faces may cut them.
  const int wires = body->HasWires() ? AddWire(part, body) : dtkNoError;
  const int faces = body->HasFaces() ? AddFaces(part, body) : dtkNoError;
  // The faces are added even when the wires failed, and their error takes precedence; a failure of
  // the wires alone is still reported. A body with neither answers dtkNoError and adds nothing.
  return faces != dtkNoError ? faces : wires;
}

int AddWire(NewPart& part, const Dtk_BodyPtr& body) {
  if (!body) return dtkErrorNullPointer;
  const Dtk_Body::Wires found = body->GetWireCurvesAndPoints();
  // This reference stays valid because accum.wires doesn't grow again in this function. The item
  // references below are used only until the next emplace_back, which may move the items.
  Wire& wire = part.accum.wires.emplace_back();
  wire.info = body->GetInfo();
  for (const Dtk_CurvePtr& curve : found.curves) {
    WireCurveItem& item = wire.curves.emplace_back();
    item.curve = curve;
    item.info = curve->GetInfo();
  }
  for (const Dtk_PointPtr& point : found.points) {
    WirePointItem& item = wire.points.emplace_back();
    item.point = point;
    item.info = point->GetInfo();
  }
  return dtkNoError;
}

// The shape of the body decides what it becomes. Its one open shell must hold either a wire with a
// single line (axis) or a single point (point), or one planar face (plane). Other shapes get the
// same code as a null body. Only the body is stored here; the item's record link stays null for
// now.
int AddWorkGeometry(NewPart& part, const Dtk_BodyPtr& body) {
  if (!body || body->GetNumOpenShells() != 1) return dtkErrorNullPointer;
  const Dtk_ShellPtr shell = body->GetOpenShell(0).value;
  if (shell->GetNumWires() == 1) {
    const Dtk_tab<Dtk_EntityPtr> wire = shell->GetWireCurves(0).value;
    // A wire of two lines gets DTK_TYPE_ENTITY, which matches neither branch below, so it is
    // refused.
    const Dtk_TypeId type = wire.Count() == 1 ? wire[0]->GetType() : DTK_TYPE_ENTITY;
    if (type == DTK_TYPE_LINE) {
      part.accum.datumAxes.emplace_back().body = body;
    } else if (type == DTK_TYPE_POINT) {
      part.accum.datumPoints.emplace_back().body = body;
    } else {
      return dtkErrorNullPointer;
    }
    return dtkNoError;
  }
  if (shell->GetNumFaces() != 1) return dtkErrorNullPointer;
  const Dtk_SurfacePtr surface = shell->GetFace(0)->face->GetSurface();
  if (!Dtk_PlaneSurfacePtr::DynamicCastFrom(surface)) return dtkErrorNullPointer;
  part.accum.datumPlanes.emplace_back().body = body;
  return dtkNoError;
}

int AddAxisSystem(NewPart& part, const Dtk_SmartPtr<Dtk_AxisSystem>& axisSystem) {
  if (!axisSystem) return dtkErrorNullPointer;
  part.accum.axisSystems.emplace_back().axisSystem = axisSystem;
  return dtkNoError;
}

int AddJtBody(NewPart& part, std::span<const std::byte> jtData, const Dtk_InfoPtr& attributes) {
  const auto record = CreateJtBody(*part.records, attributes);
  // The chunk is filed under its record, so the record has to be made first.
  part.file.jtData.AddChunk(record, {jtData.begin(), jtData.end()});
  part.accum.jtBodies.push_back({record, attributes});
  return dtkNoError;
}

int AddMetaData(NewPart& part, const Dtk_MetaDataPtr& entry) {
  if (!entry) return dtkErrorNullPointer;
  part.accum.metaData.PushBack(entry);
  return dtkNoError;
}

}  // namespace Dtk_Ugw
