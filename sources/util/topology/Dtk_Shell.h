// A shell: faces with the sides they turn outwards, and wires.
#pragma once

#include "sources/util/BaseTypes/Dtk_BitTab.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/topology/Dtk_TopologicalEntity.h"

struct Dtk_OrientedFace {
  Dtk_FacePtr face;
  Dtk_Orientation orientation = Dtk_Orientation::kUnset;
};

// A wire is a face without surface whose loops carry curves or points.
class Dtk_Shell : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_SHELL;
  enum class Which { kAll = 0, kFaces = 1, kWires = 2 };

  static Dtk_ShellPtr Create(const Dtk_BodyPtr& body);
  static Dtk_ShellPtr Create(const Dtk_BodyPtr& body, size_t faces, size_t wires);  // makes room

  size_t GetNumFaces(Which which = Which::kFaces) const;
  size_t GetNumWires() const { return m_wires.Count(); }
  bool HasWires() const { return !m_wires.IsEmpty(); }
  // The orientation of a wire is unset.
  Dtk_Result<Dtk_OrientedId> GetFaceId(size_t index, Which which = Which::kFaces) const;
  Dtk_Result<Dtk_OrientedFace> GetFace(size_t index, Which which = Which::kFaces) const;
  int AddFace(const Dtk_FacePtr& face, Dtk_Orientation orientation, Which which = Which::kFaces);
  int SetFace(size_t index, const Dtk_OrientedFace& face);
  int RemoveFace(const Dtk_FacePtr& face);
  int FlipFaceOrientation(const Dtk_FacePtr& face);

  // One wire from curves in order, from edges of the body, from points or from vertices.
  int AddWire(const Dtk_tab<Dtk_CurvePtr>& curves);
  int AddWireEdges(const Dtk_tab<Dtk_EdgePtr>& edges);
  int AddWirePoints(const Dtk_tab<Dtk_PointPtr>& points);
  int AddWireVertices(const Dtk_tab<Dtk_VertexPtr>& vertices);
  void TurnFacesIntoWires();                                              // their surfaces stay
  Dtk_Result<Dtk_tab<Dtk_EntityPtr>> GetWireCurves(size_t wire) const;    // copies, and points
  Dtk_Result<Dtk_tab<Dtk_EntityPtr>> GetWireVertices(size_t wire) const;  // or edges

  Dtk_Result<Dtk_VolumePtr> GetVolume() const;
  int SetVolume(const Dtk_VolumePtr& volume);
  void SetVolume(Dtk_ID volume) { m_volume = volume; }

  bool IsClosed() const { return m_closed == Dtk_Mark::kYes; }
  // A body whose status says neither open nor closed takes the shell's. One that has shells of both
  // kinds answers dtkTopologyBodyHasClosedandOpenShell.
  int SetClosed(Dtk_Mark closed);
  Dtk_Mark IsOpen() const { return m_outer; }  // the mark of outer and of open shells
  void SetOpen(Dtk_Mark outer) { m_outer = outer; }
  bool IsTopologicallyClosed() const;  // by its edges
  Dtk_Box GetBoundingBox() const;
  int GetTopologyStatus() const { return m_status; }
  void SetTopologyStatus(int status) { m_status = status; }

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_TopologicalEntity::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Serialize(Dtk_SerialFile& file) override;
  void Reset() override;

 private:
  Dtk_Shell() = default;
  Dtk_TopologicalEntityPtr Copy() const override { return new Dtk_Shell(*this); }

  Dtk_IdList m_faces, m_wires;
  Dtk_BitTab m_orientations;  // of m_faces
  Dtk_ID m_volume = kNoEntity;
  int m_status = dtkErrTopoUnknown;
  Dtk_Mark m_closed = Dtk_Mark::kUnset, m_outer = Dtk_Mark::kUnset;
};
