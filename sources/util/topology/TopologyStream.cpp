// The records of the parts of a body in a file, field by field.
#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/GeometryReference.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Lump.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/Dtk_Volume.h"

namespace {

template <class Mark>
void TransferMark(Dtk_SerialFile& file, Mark& mark) {
  auto byte = static_cast<uint8_t>(mark);
  file.Transfer(byte);
  mark = static_cast<Mark>(byte);
}

// The ids of a list stand behind its count, or behind the counts of two lists.
void TransferCount(Dtk_SerialFile& file, Dtk_IdList& ids) {
  size_t count = ids.Count();
  file.TransferCount(count, sizeof(Dtk_ID));
  ids.Resize(count);
}

void TransferIds(Dtk_SerialFile& file, Dtk_IdList& ids) {
  file.TransferBytes(ids.data(), ids.Count() * sizeof(Dtk_ID));
}

// One byte for the orientation of each id.
void TransferOrientations(Dtk_SerialFile& file, Dtk_BitTab& bits, size_t ids) {
  size_t count = bits.Count();
  file.TransferCount(count, 1);
  if (count != ids) file.Fail();
  bits.Resize(ids);
  for (size_t i = 0; i < ids; ++i) {
    bool isForward = bits[i];
    file.Transfer(isForward);
    bits.Set(i, isForward);
  }
}

}  // namespace

void Dtk_TopologicalEntity::SerializeId(Dtk_SerialFile& file) {
  Dtk_Entity::Serialize(file);
  file.Transfer(m_id);
}

int Dtk_Lump::Serialize(Dtk_SerialFile& file) {
  SerializeId(file);
  file.Transfer(m_status);
  TransferCount(file, m_volumes);
  TransferIds(file, m_volumes);
  return file.Status();
}

int Dtk_Volume::Serialize(Dtk_SerialFile& file) {
  SerializeId(file);
  file.Transfer(m_status);
  file.Transfer(m_lump);
  TransferCount(file, m_shells);
  TransferIds(file, m_shells);
  return file.Status();
}

int Dtk_Shell::Serialize(Dtk_SerialFile& file) {
  SerializeId(file);
  file.Transfer(m_status);
  TransferMark(file, m_closed);
  TransferMark(file, m_outer);
  file.Transfer(m_volume);
  TransferCount(file, m_faces);
  TransferCount(file, m_wires);
  TransferIds(file, m_faces);
  TransferIds(file, m_wires);
  TransferOrientations(file, m_orientations, m_faces.Count());
  return file.Status();
}

int Dtk_Face::Serialize(Dtk_SerialFile& file) {
  SerializeId(file);
  file.Transfer(m_status);
  file.Transfer(m_outerLoops);
  file.Transfer(m_domain.uMin);
  file.Transfer(m_domain.uMax);
  file.Transfer(m_domain.vMin);
  file.Transfer(m_domain.vMax);
  TransferCount(file, m_loops);
  TransferCount(file, m_shells);
  TransferIds(file, m_loops);
  TransferIds(file, m_shells);
  Dtk_SerializeSurfaceRef(file, m_surface);
  return file.Status();
}

int Dtk_Loop::Serialize(Dtk_SerialFile& file) {
  SerializeId(file);
  file.Transfer(m_status);
  file.Transfer(m_face);
  TransferMark(file, m_outer);
  TransferMark(file, m_orientation);
  TransferMark(file, m_isVertexLoop);
  file.Transfer(m_vertex);
  TransferCount(file, m_coedges);
  TransferIds(file, m_coedges);
  TransferOrientations(file, m_orientations, m_coedges.Count());
  return file.Status();
}

int Dtk_Coedge::Serialize(Dtk_SerialFile& file) {
  SerializeId(file);
  file.Transfer(m_edge);
  file.Transfer(m_loop);
  TransferMark(file, m_orientation);
  Dtk_SerializeCurveRef(file, m_uvCurve);
  return file.Status();
}

int Dtk_Edge::Serialize(Dtk_SerialFile& file) {
  SerializeId(file);
  file.Transfer(m_start);
  file.Transfer(m_end);
  file.Transfer(m_tolerance.value);
  TransferCount(file, m_coedges);
  TransferIds(file, m_coedges);
  Dtk_SerializeCurveRef(file, m_curve);
  return file.Status();
}

int Dtk_Vertex::Serialize(Dtk_SerialFile& file) {
  SerializeId(file);
  file.Transfer(m_tolerance.value);
  bool hasNoPoint = !m_point;
  file.Transfer(hasNoPoint);
  TransferCount(file, m_edges);
  TransferIds(file, m_edges);
  if (hasNoPoint) return file.Status();
  if (!file.IsWriting()) m_point = Dtk_Point::Create(0, 0, 0);
  return m_point->Serialize(file);
}
