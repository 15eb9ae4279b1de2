// An edge: a curve between two vertices, used by coedges.
#pragma once

#include "sources/util/topology/Dtk_TopologicalEntity.h"

class Dtk_Edge : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_EDGE;

  static Dtk_EdgePtr Create(const Dtk_BodyPtr& body);

  // The stored curve itself: clone it before you change it. "At vertices" first trims it to the
  // points of the edge's vertices.
  enum class Trim { kAsStored, kAtVertices };
  Dtk_CurvePtr GetCurve(Trim trim = Trim::kAtVertices) const;
  void SetCurve(const Dtk_CurvePtr& curve) { m_curve = curve; }

  Dtk_ID GetStartVertexId() const { return m_start; }
  Dtk_ID GetEndVertexId() const { return m_end; }
  Dtk_Result<Dtk_VertexPtr> GetStartVertex() const;
  Dtk_Result<Dtk_VertexPtr> GetEndVertex() const;
  int SetStartVertex(Dtk_ID vertex);
  int SetEndVertex(Dtk_ID vertex);
  int SetStartVertex(const Dtk_VertexPtr& vertex);
  int SetEndVertex(const Dtk_VertexPtr& vertex);

  size_t GetNumCoedges() const { return m_coedges.Count(); }
  Dtk_Result<Dtk_ID> GetCoedgeId(size_t index) const;
  Dtk_Result<Dtk_CoedgePtr> GetCoedge(size_t index) const;
  int AddCoedgeId(Dtk_ID coedge);  // dtkWarningNonManifoldTopology from the third one on
  int AddCoedge(const Dtk_CoedgePtr& coedge);
  void RemoveCoedgeId(Dtk_ID coedge);

  // dtkWarningDefaultValue until it is set.
  Dtk_Result<double> GetTolerance() const { return m_tolerance.Get(); }
  void SetTolerance(double tolerance) { m_tolerance.Set(tolerance); }

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_TopologicalEntity::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Serialize(Dtk_SerialFile& file) override;

 private:
  Dtk_Edge() = default;
  Dtk_TopologicalEntityPtr Copy() const override;
  int SetVertex(Dtk_ID& end, const Dtk_VertexPtr& vertex);  // m_start or m_end

  Dtk_CurvePtr m_curve;
  Dtk_IdList m_coedges;
  Dtk_ID m_start = kNoEntity, m_end = kNoEntity;
  Dtk_Tolerance m_tolerance;
};
