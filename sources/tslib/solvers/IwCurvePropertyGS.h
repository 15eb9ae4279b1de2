// The global solver for a property of one curve: all of its zeros, or its best values.
#pragma once

#include "include/tslib/IwGlobalSolver.h"
#include "sources/tslib/solvers/LeafSpan.h"

constexpr bool IwIsRateProperty(IwProperty property) {  // least or greatest speed or radius
  return property >= IwProperty::kLeastSpeed && property <= IwProperty::kGreatestRadius;
}
constexpr bool IwIsAngleProperty(IwProperty property) {
  return property >= IwProperty::kLeastElevation && property <= IwProperty::kLeastAngle;
}
constexpr bool IwIsAxisDistanceProperty(IwProperty property) {
  return property == IwProperty::kNearestToAxis || property == IwProperty::kFarthestFromAxis;
}

// The angle or the distance from the axis that such a property gives a point. A point on the axis
// has no angle.
std::optional<double> IwMeasureAboutAxis(const IwPropertyQuestion& question,
                                         const IwVector3d& point);

class IwCurvePropertyGS final : public IwGlobalSolver {
 public:
  IwCurvePropertyGS(const IwTree& tree, IwExtent1d interval, const IwPropertyQuestion& property)
      : IwGlobalSolver(&tree), m_interval(interval), m_property(property) {}

 private:
  struct Leaf : IwLeafSpan {
    const IwNodeGroup& group;
  };

  bool IsQuestionComplete() const override;
  bool IsSolutionPossible(const IwNodeGroup& group) const override;
  IwResult<Split> ChooseSplit(const IwNodeGroup& group) const override;
  IwResult<Leaves> LocalSolve(const IwNodeGroup& group) override;

  double HeightOf(const IwVector3d& point) const;
  bool MayMeetPlane(const IwTreeNode& node) const;
  bool MayHoldLesserAngle(const std::array<IwVector3d, 8>& corners) const;

  void Record(const Leaf& leaf, const IwSolution& solution);
  bool RecordIfInPlane(const Leaf& leaf);
  void RecordSharpEnds(const Leaf& leaf);
  std::vector<double> SeedsOn(const Leaf& leaf) const;
  IwStatus SearchFromSeeds(const Leaf& leaf);
  void RecordRateExtremes(const Leaf& leaf);
  void RecordTurningPoints(const Leaf& leaf);
  void RecordCrossingsOfLeastAngle(const Leaf& leaf);

  IwExtent1d m_interval;
  IwPropertyQuestion m_property;
};
