// A loop: coedges in a ring, or a single vertex.
#pragma once

#include "sources/util/BaseTypes/Dtk_BitTab.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/topology/Dtk_TopologicalEntity.h"

struct Dtk_OrientedCoedge {
  Dtk_CoedgePtr coedge;
  Dtk_Orientation orientation = Dtk_Orientation::kUnset;
};

class Dtk_Loop : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LOOP;

  static Dtk_LoopPtr Create(const Dtk_BodyPtr& body, size_t coedges = 4);  // makes room

  size_t GetNumCoedges() const { return m_coedges.Count(); }
  // dtkTopologyLoopIsVertex for a vertex loop.
  Dtk_Result<Dtk_OrientedId> GetCoedgeId(size_t index) const;
  Dtk_Result<Dtk_OrientedCoedge> GetCoedge(size_t index) const;
  Dtk_tab<Dtk_OrientedCoedge> GetCoedges() const;  // in the order in which the loop runs
  int AddCoedge(const Dtk_CoedgePtr& coedge, Dtk_Orientation orientation);
  int SetCoedge(size_t index, const Dtk_OrientedCoedge& coedge);
  void SetCoedges(const Dtk_tab<Dtk_OrientedCoedge>& coedges);
  int RemoveCoedge(const Dtk_CoedgePtr& coedge);
  Dtk_Result<size_t> FindCoedge(const Dtk_CoedgePtr& coedge) const;
  void FlipCoedgeOrientations();

  Dtk_Result<Dtk_FacePtr> GetFace() const;
  int SetFace(const Dtk_FacePtr& face);
  void SetFace(Dtk_ID face) { m_face = face; }
  Dtk_ID GetFaceId() const { return m_face; }

  bool IsVertexLoop() const { return m_isVertexLoop == Dtk_Mark::kYes; }
  Dtk_VertexPtr GetVertex() const;
  int SetVertex(const Dtk_VertexPtr& vertex);

  Dtk_Mark IsOuter() const { return m_outer; }
  void SetOuter(Dtk_Mark outer) { m_outer = outer; }
  Dtk_Orientation GetOrientation() const { return m_orientation; }
  void SetOrientation(Dtk_Orientation orientation) { m_orientation = orientation; }

  // With kComplete the face first gets the curves that a coedge lacks, as far as they can be made.
  enum class Missing { kLeave, kComplete };
  // Copies of the loop's curves, in the order and sense in which it is walked. Coedges without one
  // are left out; for parameter curves the status then is dtkWarningTopologyIncomplete.
  Dtk_tab<Dtk_CurvePtr> GetEdgeCurves(Missing missing = Missing::kLeave) const;
  Dtk_Result<Dtk_tab<Dtk_CurvePtr>> GetUVCurves(Missing missing = Missing::kLeave) const;
  // With u in x and v in y; a vertex loop takes a whole turn in u. For a coedge that is left
  // without parameter curve the feet of its edge count, with dtkWarningTopologyIncomplete;
  // dtkErrorCannotCompute when there are none.
  Dtk_Result<Dtk_Box> GetUVBoundingBox(Missing missing = Missing::kLeave) const;
  Dtk_Result<Dtk_Box> GetBoundingBox() const;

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
  Dtk_Loop() = default;
  Dtk_TopologicalEntityPtr Copy() const override { return new Dtk_Loop(*this); }

  Dtk_IdList m_coedges;
  Dtk_BitTab m_orientations;  // of m_coedges
  Dtk_ID m_face = kNoEntity, m_vertex = kNoEntity;
  int m_status = dtkErrTopoUnknown;
  Dtk_Orientation m_orientation = Dtk_Orientation::kUnset;
  Dtk_Mark m_isVertexLoop = Dtk_Mark::kUnset, m_outer = Dtk_Mark::kUnset;
};
