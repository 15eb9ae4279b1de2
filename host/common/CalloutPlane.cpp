/*
 * Finds the plane of a callout from its leader points and moves its items into it. The constructor
 * brings the points into the model, builds the frame from them and keeps its inverse; Settled then
 * uses that inverse for places and fills in sizes that are left open.
 */
#include "host/common/CalloutPlane.h"

#include "host/common/AnnotationFrame.h"
#include "host/common/FrameworkGeometry.h"

namespace ZEK {

using namespace PMI3DAExtensionData;

CalloutPlane::CalloutPlane(const AnnotationLabelExtensionData& label, bool isMetric)
    : toModel_(label.transform), isMetric_(isMetric) {
  const auto add = [&](const Position& point) {
    leaderPoints_.push_back(NXDTKMakePoint(point.TransformBy(toModel_)));
  };
  for (const ALDataItem& item : label.items) {
    const auto* leader = std::get_if<ALLeaderItem>(&item);
    if (!leader) continue;
    const bool isForward = leader->leaderDirection == ALLeaderItem::LeaderDirection::kForward;
    for (const auto& piece : leader->lineBreaks) {
      for (const auto& [first, second] : piece) {
        add(isForward ? first : second);
        add(isForward ? second : first);
      }
    }
  }
  // The frame needs all leader points, so it comes after the loop. Only the copy is inverted.
  toFrame_ = frame_ = NXDTKAnnotationFrame(leaderPoints_);
  toFrame_.Invert();
}

Position CalloutPlane::ToPlane(const Position& ofLabel) const {
  // From the label to the model, then from the model to the plane.
  return NXDTKMakePosition(FromModel(NXDTKMakePoint(ofLabel.TransformBy(toModel_))));
}

ALTextItem CalloutPlane::Settled(ALTextItem text) const {
  constexpr double kSize = 11, kDropOfALine = 0.5;  // millimetres
  text.origin = ToPlane(text.origin);
  // Three lines lower the text by 1.5 mm, or about 0.059 in a callout that isn't metric.
  text.origin.y -= static_cast<double>(text.lines.size()) * FromMillimetres(kDropOfALine);
  // Written this way, the test also catches negative sizes and NaN.
  if (!(text.size > 0)) text.size = FromMillimetres(kSize);
  if (!(text.lineSpacing > 0)) text.lineSpacing = 1;
  return text;
}

ALArrowItem CalloutPlane::Settled(ALArrowItem arrow) const {
  constexpr double kWidth = 1.87, kHeight = 3.5;  // millimetres
  arrow.origin = ToPlane(arrow.origin);
  // Unlike the text's sizes, only an exact zero counts as open.
  if (arrow.width == 0) arrow.width = FromMillimetres(kWidth);
  if (arrow.height == 0) arrow.height = FromMillimetres(kHeight);
  return arrow;
}

double CalloutPlane::FromMillimetres(double length) const {
  constexpr double kMillimetresPerInch = 25.4;
  return isMetric_ ? length : length / kMillimetresPerInch;
}

}  // namespace ZEK
