// The plane in which a callout is drawn, and its items in that plane.
#pragma once

#include <vector>

#include "framework/ExtensionData.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace ZEK {

class CalloutPlane {
 public:
  // The label outlives it.
  CalloutPlane(const PMI3DAExtensionData::AnnotationLabelExtensionData& label, bool isMetric);

  const Dtk_transfo& Frame() const { return frame_; }  // see NXDTKAnnotationFrame
  // In the model: two for each segment, in the direction of its leader.
  const std::vector<Dtk_pnt>& LeaderPoints() const { return leaderPoints_; }

  Position ToPlane(const Position& ofLabel) const;
  Dtk_pnt FromModel(const Dtk_pnt& point) const { return toFrame_.TransformPoint(point); }

  // With their places in the plane, and the usual sizes where the items leave them open. The angles
  // of an arrow stay.
  PMI3DAExtensionData::ALTextItem Settled(PMI3DAExtensionData::ALTextItem text) const;
  PMI3DAExtensionData::ALArrowItem Settled(PMI3DAExtensionData::ALArrowItem arrow) const;

 private:
  double FromMillimetres(double length) const;

  const Matrix3d& toModel_;
  const bool isMetric_;
  std::vector<Dtk_pnt> leaderPoints_;
  Dtk_transfo frame_, toFrame_;
};

}  // namespace ZEK
