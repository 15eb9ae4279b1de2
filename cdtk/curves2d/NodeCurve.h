// What CDtk2d_Polygon and CDtk2d_Hermite share: a curve of cubic spans through two or more nodes at
// rising parameters, from the first node to the last. Neighbouring nodes are more than 1e-7 apart
// when it is made. Cuts and insertions change the nodes, and with them the shape between the nodes
// a little.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "cdtk/curves2d/CDtk2d_Curve.h"

class CDtk2d_NodeCurve : public CDtk2d_Curve {
 public:
  struct Node {
    Dtk_2dpnt point;
    double t = 0;
    Dtk_2ddir tangent{};  // of length 1; a polygon has none
  };

  std::span<const Node> Nodes() const { return m_nodes; }
  int GetPointCount() const override { return static_cast<int>(m_nodes.size()); }
  const Dtk_2dpnt& GetPoint(int index) const;        // an index outside means the nearest end
  void SetPoint(const Dtk_2dpnt& point, int index);  // an index outside changes nothing
  // The node at which the span of t starts; the last node for a t beyond it.
  int FindSpan(double t) const;
  // The span as it is evaluated, in powers of a parameter from 0 to 1.
  virtual std::array<Dtk_2ddir, 4> GetSpanCoefficients(int span) const = 0;

  bool IsEqual(const CDtk2d_Abs& other, double tolerance) const override;
  bool IsSameGeometry(const CDtk2d_Curve& other, double tolerance) const override;
  void Write(CDtkTools_BrepFile& file, int owners) const override;

  // Matrices and factors that distort take the nodes along, and what lies between them roughly.
  void Scale(const Dtk_2dpnt& centre, double factor) override;
  void Translate(const Dtk_2ddir& vector) override;
  void Rotate(const Dtk_2dpnt& centre, double angle) override;
  void Transform(const CDtk2d_Matrix& matrix) override;
  void ScaleAxes(double sx, double sy) override;

  // Neither goes over the seam of a closed curve. SetRange takes its values in any order, and
  // SetLimits then keeps the part before the seam or the part after it.
  void SetRange(double t1, double t2) override;
  void SetLimits(const Dtk_2dpnt& first, const Dtk_2dpnt& last) override;
  // The part from t1 to t2, ending exactly in the two points; the segment between these when that
  // part holds nothing of the curve. The range starts at 0 afterwards.
  virtual void Restrict(double t1, const Dtk_2dpnt& first, double t2, const Dtk_2dpnt& last) = 0;
  void Reverse() override;
  double InsertPoint(const Dtk_2dpnt& point, const Dtk_2ddir& tangent, double hint) override;
  // The node next to the end moves onto the line through the point.
  void SetEndPointAndTangent(const Dtk_2dpnt& point, const Dtk_2ddir& direction,
                             bool atStart) override;
  std::unique_ptr<CDtk2d_Curve> Join(const CDtk2d_Curve& next) const override;

  CDtk2d_Box ComputeBoundingBox() const override;
  double ParamOfPoint(const Dtk_2dpnt& point) const override;
  double AreaIntegral(const Dtk_2dpnt& reference, AreaAxis axis) const override;  // by the chords

 protected:
  // Without the nodes that lie on their predecessor; empty unless two are left and all are finite.
  static std::vector<Node> Distinct(std::span<const Node> nodes);
  static std::vector<Node> NodesAt(std::span<const Dtk_2dpnt> points);
  void SetNodes(std::vector<Node> nodes);
  void NumberNodes();  // their parameters become 0, 1, 2 ...
  void FitRangeToNodes();

  // The point at u and the derivatives at `uOfDerivatives`, by the curve's parameter.
  void EvaluateSpan(CDtk2d_CurvePoint& at, int span, double u, double uOfDerivatives) const;
  double ShareOfSpan(double t, int span) const;
  // Of the nearest place on the chords. The point is folded next to each of them.
  double ParamOnChords(Dtk_2dpnt point, const Dtk_2ddir& periods) const;

  // Restrict, where parameters closer than `shortest` are one. Whether nodes were cut off or moved.
  bool Cut(const Node& first, const Node& last, double shortest);

  std::vector<Node> m_nodes;
  bool m_numbered = true;  // node k has the parameter k

 private:
  bool HasTangents() const { return Kind() == CDtk2d_Kind::kHermite; }
  bool EndsMeet() const;
  void SetClosed(bool closed);
  void MapNodes(const Dtk_2dpnt& centre, const CDtk2d_Matrix& matrix);
  bool HasSameNodes(const CDtk2d_NodeCurve& other, double tolerance) const;

  Node NodeFor(const Dtk_2dpnt& point, double t) const;
  void BecomeSegment(const Dtk_2dpnt& from, const Dtk_2dpnt& to);
  void CutStart(const Node& first, double endParam);
  void CutEnd(const Node& last);
  double LengthOfChords() const;
  std::vector<Node> NodesBetween(const Node& start, const Node& end) const;
  bool StaysNear(std::span<const Node> nodes, double tolerance) const;
  size_t MakeRoomFor(const Node& node);

  std::unique_ptr<CDtk2d_Curve> Merged(std::span<const Node> next, bool nextIsNumbered) const;
  // A curve of this kind. One that needn't keep the nodes' parameters gives them new ones.
  virtual std::unique_ptr<CDtk2d_Curve> MakeOfNodes(std::span<const Node> nodes,
                                                    bool keepParams) const = 0;
};
