// A coedge: the use of an edge by one loop, with its curve in the face's parameter plane.
#pragma once

#include "sources/util/topology/Dtk_TopologicalEntity.h"

class Dtk_Coedge : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_COEDGE;

  static Dtk_CoedgePtr Create(const Dtk_BodyPtr& body);

  const Dtk_CurvePtr& GetUVCurve() const { return m_uvCurve; }
  void SetUVCurve(const Dtk_CurvePtr& curve);  // becomes a curve of dimension 2

  Dtk_Result<Dtk_EdgePtr> GetEdge() const;
  int SetEdge(const Dtk_EdgePtr& edge);
  int SetEdge(Dtk_ID edge);
  Dtk_LoopPtr GetLoop() const;
  Dtk_ID GetLoopId() const { return m_loop; }
  int SetLoop(const Dtk_LoopPtr& loop);
  void SetLoop(Dtk_ID loop) { m_loop = loop; }
  Dtk_Result<Dtk_FacePtr> GetFace() const;
  Dtk_Result<Dtk_SurfacePtr> GetSurface() const;  // bounded to its face

  // The other coedges on the same edge.
  size_t GetNumOtherCoedges() const;
  Dtk_Result<Dtk_CoedgePtr> GetOtherCoedge(size_t index) const;

  Dtk_Orientation GetOrientation() const { return m_orientation; }  // on the edge
  void SetOrientation(Dtk_Orientation orientation) { m_orientation = orientation; }
  Dtk_Mark IsDegenerated() const;  // unset when it can't be told

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_TopologicalEntity::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Serialize(Dtk_SerialFile& file) override;
  void Reset() override;

 private:
  Dtk_Coedge() = default;
  Dtk_TopologicalEntityPtr Copy() const override;

  Dtk_CurvePtr m_uvCurve;
  Dtk_ID m_edge = kNoEntity, m_loop = kNoEntity;
  Dtk_Orientation m_orientation = Dtk_Orientation::kUnset;
};
