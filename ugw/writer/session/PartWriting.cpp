/*
 * Checks what the caller hands over and puts it into the part's accum lists, from which the
 * records are made when the part is closed. The functions don't depend on each other, except that
 * WriteDtkBody uses AddWire for free curves and points.
 */
#include "ugw/writer/session/PartWriting.h"

#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/entities/Dtk_MetaData.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/bodies/FaceBodies.h"
#include "ugw/writer/bodies/TransmitAttributes.h"
#include "ugw/writer/part/RecordAttributes.h"
#include "xt/writer/DtkParasolidWriter.h"

namespace Dtk_Ugw {

int AddParasolidBuffer(NewPart& part, std::span<const std::byte> transmitData,
                       const Dtk_InfoPtr& attributes) {
  if (const int status = AddNXAttributesToTransmitBuffer(part, transmitData)) return status;
  // The call above has put the new body at the end of the list, so this has to follow it before
  // another body is added.
  Parasolid::SAnalyse::Body& body = part.accum.bodies.back();
  ApplyFaceColours(body);
  body.info = attributes;
  return dtkNoError;
}

int WriteDtkBody(NewPart& part, const Dtk_BodyPtr& body) {
  if (!body) return dtkErrorNullPointer;
  // A failure here doesn't keep the faces out. Both are tried, and the status of the faces counts
  // first: if only the wires fail, theirs is answered.
  const int wires = body->HasWires() ? AddWire(part, body) : dtkNoError;
  if (!NeedsTransmitData(*body)) return wires;
  // A session may outlive another one, whose end took the writer along.
  if (!Dtk_InternalXmtWriter::GetCurrentWriter()) DtkParasolidWriter::Register();
  const int faces = AddFaces(part, body, *Dtk_InternalXmtWriter::GetCurrentWriter());
  return faces != dtkNoError ? faces : wires;
}

int AddWire(NewPart& part, const Dtk_BodyPtr& body) {
  if (!body) return dtkErrorNullPointer;
  const Dtk_Body::Wires found = body->GetWireCurvesAndPoints();
  // Goes into the list before the check, and stays there when a curve is refused, so that the
  // usable curves are kept.
  const Wire& wire = part.accum.wires.emplace_back(found.curves, found.points, body->GetInfo());
  const int status = wire.Check();
  return status ? part.Refuse(status, "a curve has no end, or no form that a part can hold") : 0;
}

int AddWorkGeometry(NewPart& part, const Dtk_BodyPtr& body) {
  const auto refuse = [&] {
    return part.Refuse(dtkErrorNullPointer, "work geometry is one plane, one line or one point");
  };
  if (!body || body->GetNumOpenShells() != 1) return refuse();
  const Dtk_ShellPtr shell = body->GetOpenShell(0).value;
  // One wire decides for an axis or a point, and the faces aren't looked at. Any other number of
  // wires leads on to the single face.
  if (shell->GetNumWires() == 1) {
    const Dtk_tab<Dtk_EntityPtr> wire = shell->GetWireCurves(0).value;
    if (wire.Count() != 1) return refuse();
    if (const auto line = Dtk_LinePtr::DynamicCastFrom(wire[0])) {
      part.accum.datumAxes.push_back({line, body->GetInfo(), nullptr});
    } else if (const auto point = Dtk_PointPtr::DynamicCastFrom(wire[0])) {
      part.accum.datumPoints.push_back({point, body->GetInfo(), nullptr});
    } else {
      return refuse();
    }
    return dtkNoError;
  }
  if (shell->GetNumFaces() != 1) return refuse();
  const auto plane = Dtk_PlaneSurfacePtr::DynamicCastFrom(shell->GetFace(0)->face->GetSurface());
  if (!plane) return refuse();
  part.accum.datumPlanes.push_back({plane, body->GetInfo(), nullptr});
  return dtkNoError;
}

int AddAxisSystem(NewPart& part, const Dtk_SmartPtr<Dtk_AxisSystem>& axisSystem) {
  if (!axisSystem) return dtkErrorNullPointer;
  part.accum.axisSystems.emplace_back().axisSystem = axisSystem;
  return dtkNoError;
}

int AddJtBody(NewPart& part, std::span<const std::byte> jtData, const Dtk_InfoPtr& attributes) {
  // This record is made now and not on closing, because the JT chunk is filed under it. The list
  // below keeps the same record for later.
  const auto record = CreateJtBody(*part.records, attributes);
  part.file.jtData.AddChunk(record, {jtData.begin(), jtData.end()});
  part.accum.jtBodies.push_back({record, attributes});
  return dtkNoError;
}

int AddMetaData(NewPart& part, const Dtk_MetaDataPtr& entry) {
  if (!entry) return dtkErrorNullPointer;
  // Only collected here; RmContent sets all entries together on one record.
  part.accum.metaData.PushBack(entry);
  return dtkNoError;
}

}  // namespace Dtk_Ugw
