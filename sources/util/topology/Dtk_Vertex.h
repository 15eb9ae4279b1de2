// A vertex: a point where edges meet.
#pragma once

#include "sources/util/topology/Dtk_TopologicalEntity.h"

// Holds its point by handle but its edges by id, so the point stays reachable after the vertex has
// lost its body, while the edges don't.
class Dtk_Vertex : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_VERTEX;

  static Dtk_VertexPtr Create(const Dtk_BodyPtr& body);

  Dtk_PointPtr GetPoint() const;  // the stored one
  // Stores the handle without copying the point, so later changes to that point show in the
  // vertex.
  void SetPoint(const Dtk_PointPtr& point) { m_point = point; }

  size_t GetNumEdges() const { return m_edges.Count(); }
  Dtk_Result<Dtk_EdgePtr> GetEdge(size_t index) const;
  int AddEdge(const Dtk_EdgePtr& edge);
  // Doesn't check that the id belongs to an edge of the body, which AddEdge does first. Neither of
  // them filters duplicates.
  void AddEdgeId(Dtk_ID edge) { m_edges.PushBack(edge); }

  // dtkWarningDefaultValue until it is set.
  Dtk_Result<double> GetTolerance() const { return m_tolerance.Get(); }
  // From here on GetTolerance answers dtkNoError, even if the value equals the default.
  void SetTolerance(double tolerance) { m_tolerance.Set(tolerance); }

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_TopologicalEntity::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Serialize(Dtk_SerialFile& file) override;

 private:
  Dtk_Vertex() = default;
  Dtk_TopologicalEntityPtr Copy() const override;

  Dtk_PointPtr m_point;
  Dtk_IdList m_edges;
  Dtk_Tolerance m_tolerance;
};
