// A vertex: a point where edges meet.
#pragma once

#include "sources/util/topology/Dtk_TopologicalEntity.h"

class Dtk_Vertex : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_VERTEX;

  static Dtk_VertexPtr Create(const Dtk_BodyPtr& body);

  Dtk_PointPtr GetPoint() const;  // the stored one
  void SetPoint(const Dtk_PointPtr& point) { m_point = point; }

  size_t GetNumEdges() const { return m_edges.Count(); }
  Dtk_Result<Dtk_EdgePtr> GetEdge(size_t index) const;
  int AddEdge(const Dtk_EdgePtr& edge);
  void AddEdgeId(Dtk_ID edge) { m_edges.PushBack(edge); }

  Dtk_Result<double> GetTolerance() const;  // dtkWarningDefaultValue until it is set
  void SetTolerance(double tolerance);

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_TopologicalEntity::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Serialize(Dtk_SerialFile& file) override;
  Dtk_TopologicalEntityPtr CloneInBody(Dtk_Body& body) const override;

 private:
  Dtk_Vertex() = default;

  Dtk_PointPtr m_point;
  Dtk_tab<Dtk_ID> m_edges;
  double m_tolerance = 1e-8;
  bool m_hasTolerance = false;
};
