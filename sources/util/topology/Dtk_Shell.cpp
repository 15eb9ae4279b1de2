/*
 * Maintains the faces and wires of a shell as ids into its body, with one orientation bit for each
 * face. Faces come in one by one and are linked back to the shell, while wires are also built here
 * from curves, edges, points or vertices, as faces whose loops carry them. Changes to the face
 * list have to keep the orientation bits in step. Marking the shell open or closed can also change
 * the status of the whole body.
 */
#include "sources/util/topology/Dtk_Shell.h"

#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/Dtk_Volume.h"

namespace {

// A wire of edges, each one asked for when its coedge exists.
template <class EdgeAt>
Dtk_FacePtr MakeWire(const Dtk_BodyPtr& body, size_t edges, EdgeAt edgeAt) {
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  const Dtk_LoopPtr loop = Dtk_Loop::Create(body, edges);
  for (size_t i = 0; i < edges; ++i) {
    const Dtk_CoedgePtr coedge = Dtk_Coedge::Create(body);
    coedge->SetEdge(edgeAt(i));
    loop->AddCoedge(coedge, Dtk_Orientation::kForward);
  }
  face->AddOuterLoop(loop);
  return face;
}

}  // namespace

Dtk_ShellPtr Dtk_Shell::Create(const Dtk_BodyPtr& body) {
  return Enter<Dtk_Shell>(new Dtk_Shell(), body);
}

Dtk_ShellPtr Dtk_Shell::Create(const Dtk_BodyPtr& body, size_t faces, size_t wires) {
  const Dtk_ShellPtr shell = Create(body);
  // Only reserves room: the counts stay zero until faces and wires are added.
  shell->m_faces.Reserve(faces);
  shell->m_orientations.Reserve(faces);
  shell->m_wires.Reserve(wires);
  return shell;
}

size_t Dtk_Shell::GetNumFaces(Which which) const {
  switch (which) {
    case Which::kAll:
      return m_faces.Count() + m_wires.Count();
    case Which::kWires:
      return m_wires.Count();
    default:
      return m_faces.Count();
  }
}

Dtk_Result<Dtk_OrientedId> Dtk_Shell::GetFaceId(size_t index, Which which) const {
  // The range depends on the selection, so this test covers the list accesses below for each of
  // the three.
  if (index >= GetNumFaces(which)) return {dtkErrorOutOfRange};
  if (which == Which::kWires) return {dtkNoError, {m_wires[index]}};
  // Under kAll the wires follow the faces: with 3 faces and 2 wires, index 4 gives m_wires[1].
  // Under kFaces this is never true, as the range test has already bounded the index.
  if (index >= m_faces.Count()) return {dtkNoError, {m_wires[index - m_faces.Count()]}};
  return {dtkNoError, {m_faces[index], OrientationOf(m_orientations[index])}};
}

Dtk_Result<Dtk_OrientedFace> Dtk_Shell::GetFace(size_t index, Which which) const {
  const Dtk_Result<Dtk_OrientedId> use = GetFaceId(index, which);
  if (!use) return {use.status};
  const Dtk_FacePtr face = Find<Dtk_Face>(use->id);
  // The id is listed, but the body gives no face for it.
  if (!face) return {dtkErrorUnspecified};
  return {dtkNoError, {face, use->orientation}};
}

int Dtk_Shell::AddFace(const Dtk_FacePtr& face, Dtk_Orientation orientation, Which which) {
  if (!SharesBodyWith(face.get())) return dtkTopologyInvalidId;
  face->AddShellId(GetID());
  if (which == Which::kFaces) {
    m_faces.PushBack(face->GetID());
    // An unset orientation is stored as forward, since one bit can't hold a third state. It is
    // read back as kForward, not kUnset.
    m_orientations.PushBack(IsForward(orientation));
  } else {
    // kAll ends up here as well as kWires. The orientation passed in is dropped.
    m_wires.PushBack(face->GetID());
  }
  return dtkNoError;
}

int Dtk_Shell::SetFace(size_t index, const Dtk_OrientedFace& face) {
  if (!SharesBodyWith(face.face.get())) return dtkTopologyInvalidId;
  if (index >= m_faces.Count()) return dtkErrorOutOfRange;
  // The former face lets go of the shell before the new one is linked. When the same face is put
  // back with another orientation, the reverse order would take away the link just made.
  if (const Dtk_FacePtr former = Find<Dtk_Face>(m_faces[index])) former->RemoveShellId(GetID());
  face.face->AddShellId(GetID());
  m_faces[index] = face.face->GetID();
  m_orientations.Set(index, IsForward(face.orientation));
  return dtkNoError;
}

int Dtk_Shell::RemoveFace(const Dtk_FacePtr& face) {
  const std::optional<size_t> index = face ? IndexOf(face->GetID(), m_faces) : std::nullopt;
  if (!index) return dtkErrorNotProcessed;
  // Mirrors what RemoveId does to m_faces, where the last id moves into the gap. With faces 7, 8,
  // 9, removing 7 leaves 9, 8, so the bit of 9 has to move to index 0 too. The index must be found
  // before either list changes.
  m_orientations.Set(*index, m_orientations[m_orientations.Count() - 1]);
  m_orientations.PopBack();
  RemoveId(face->GetID(), m_faces);
  face->RemoveShellId(GetID());
  // A shell that lost a face is no longer marked closed. A body whose status is closed keeps it,
  // as SetClosed doesn't turn closed into open.
  SetClosed(Dtk_Mark::kNo);
  return dtkNoError;
}

int Dtk_Shell::FlipFaceOrientation(const Dtk_FacePtr& face) {
  const std::optional<size_t> index = face ? IndexOf(face->GetID(), m_faces) : std::nullopt;
  if (!index) return dtkErrorNotProcessed;
  m_orientations.Flip(*index);
  return dtkNoError;
}

int Dtk_Shell::AddWire(const Dtk_tab<Dtk_CurvePtr>& curves) {
  const Dtk_BodyPtr body = GetBody();
  // Creates a new edge in the body for each curve, in the order given. An empty list still adds a
  // wire, with a loop that has no coedges.
  const Dtk_FacePtr wire = MakeWire(body, curves.Count(), [&](size_t i) {
    const Dtk_EdgePtr edge = Dtk_Edge::Create(body);
    edge->SetCurve(curves[i]);
    return edge;
  });
  m_wires.PushBack(wire->GetID());
  return dtkNoError;
}

int Dtk_Shell::AddWireEdges(const Dtk_tab<Dtk_EdgePtr>& edges) {
  // All edges are checked before anything is created, so a null or foreign edge leaves body and
  // shell as they were.
  for (const Dtk_EdgePtr& edge : edges)
    if (!SharesBodyWith(edge.get())) return dtkTopologyInvalidId;
  const auto edgeAt = [&](size_t i) { return edges[i]; };
  m_wires.PushBack(MakeWire(GetBody(), edges.Count(), edgeAt)->GetID());
  return dtkNoError;
}

int Dtk_Shell::AddWirePoints(const Dtk_tab<Dtk_PointPtr>& points) {
  const Dtk_BodyPtr body = GetBody();
  const Dtk_FacePtr wire = Dtk_Face::Create(body);
  for (const Dtk_PointPtr& point : points) {
    const Dtk_VertexPtr vertex = Dtk_Vertex::Create(body);
    vertex->SetPoint(point);
    // The vertex takes over the attributes of its point. A null point still yields a vertex, only
    // without attributes.
    if (point) vertex->SetInfo(point->GetInfo());
    wire->AddVertexLoop(vertex);
  }
  m_wires.PushBack(wire->GetID());
  return dtkNoError;
}

int Dtk_Shell::AddWireVertices(const Dtk_tab<Dtk_VertexPtr>& vertices) {
  // Checked in a pass of its own, so that a bad vertex late in the list can't leave a half-built
  // wire in the body.
  for (const Dtk_VertexPtr& vertex : vertices)
    if (!SharesBodyWith(vertex.get())) return dtkTopologyInvalidId;
  const Dtk_FacePtr wire = Dtk_Face::Create(GetBody());
  for (const Dtk_VertexPtr& vertex : vertices) wire->AddVertexLoop(vertex);
  m_wires.PushBack(wire->GetID());
  return dtkNoError;
}

void Dtk_Shell::TurnFacesIntoWires() {
  // The former faces go behind the wires already there: wires 9 and faces 4, 5 become wires 9, 4,
  // 5. Their orientations are lost, since wires have none.
  m_wires.Append(m_faces);
  m_faces.Clear();
  m_orientations.Clear();
}

Dtk_Result<Dtk_VolumePtr> Dtk_Shell::GetVolume() const {
  return FindOr<Dtk_Volume>(dtkErrorUnspecified, m_volume);
}

int Dtk_Shell::SetVolume(const Dtk_VolumePtr& volume) {
  if (!SharesBodyWith(volume.get())) return dtkTopologyInvalidId;
  m_volume = volume->GetID();
  return dtkNoError;
}

int Dtk_Shell::SetClosed(Dtk_Mark closed) {
  // The shell keeps the mark even when it has no body and an error is returned.
  m_closed = closed;
  if (!Body()) return dtkErrorUnspecified;
  const int status = Body()->GetBodyStatus();
  if (status == dtkTopologyBodyHasClosedandOpenShell) return status;
  // Open and closed don't replace each other here: a closed body stays closed when one shell is
  // marked open, and the reverse. Only Dtk_Volume's methods that add a shell of a given kind turn
  // such a body into a mixed one. kUnset leaves the body's status alone.
  if (closed == Dtk_Mark::kNo && status != dtkTopologyBodyIsClosed)
    Body()->SetBodyStatus(dtkTopologyBodyIsOpen);
  if (closed == Dtk_Mark::kYes && status != dtkTopologyBodyIsOpen)
    Body()->SetBodyStatus(dtkTopologyBodyIsClosed);
  return dtkNoError;
}

void Dtk_Shell::Reset() {
  Dtk_TopologicalEntity::Reset();
  m_faces.Clear();
  m_orientations.Clear();
  m_wires.Clear();
  m_volume = kNoEntity;
  m_closed = Dtk_Mark::kUnset;
}

size_t Dtk_Shell::GetSize() const { return SizeOf(sizeof *this, m_faces); }
