// What records hold among their record areas and behind their links, as a reader finds it.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "tests/ugw/writer/SavedPart.h"
#include "ugw/file/ExternLinks.h"
#include "ugw/om/geometry/Datums.h"

namespace Dtk_Ugw::Stored {

inline auto AreNear(std::vector<double> expected, double tolerance = 1e-12) {
  return testing::Pointwise(testing::DoubleNear(tolerance), std::move(expected));
}

// In the palette of format 45, for red, green and blue in fifths.
constexpr uint16_t CubeColor(int red, int green, int blue) {
  return static_cast<uint16_t>(1 + 36 * (5 - green) + 6 * (5 - red) + 5 - blue);
}

// The entity's complex record of this class, or one of several; null when it has none.
template <class Record>
ShaPtr<Record> RecordOf(const UGS::RM_entity& entity, size_t i = 0) {
  if (const auto one = entity.FindValue<UGS::RM_one_complex_record_area>(Record::kRecordCode)) {
    return std::dynamic_pointer_cast<Record>(one->value.GetObject());
  }
  const auto several = entity.FindValue<UGS::RM_complex_record_area>(Record::kRecordCode);
  return several ? std::dynamic_pointer_cast<Record>(several->value.at(i).GetObject()) : nullptr;
}

inline std::string NameOf(const UGS::RM_entity& entity) {
  const auto name = RecordOf<UGS::NAMREC>(entity);
  return name ? name->strings3[0].text : "";
}

inline std::vector<double> DoublesOf(const UGS::RM_entity& entity,
                                     int32_t code = UGS::kPointsArea) {
  const auto area = entity.FindValue<UGS::RM_double_record_area>(code);
  return area ? std::vector(area->value.begin(), area->value.end()) : std::vector<double>();
}

// The targets of a record area of one link or of several.
inline std::vector<ShaPtr<UGS::OM::StorableObject>> LinksOf(const UGS::RM_entity& entity,
                                                            int32_t code) {
  std::vector<ShaPtr<UGS::OM::StorableObject>> targets;
  if (const auto one = entity.FindValue<UGS::RM_one_link_record_area>(code)) {
    targets.push_back(one->value.GetTarget());
  } else if (const auto several = entity.FindValue<UGS::RM_link_record_area>(code)) {
    for (const auto& link : several->value) targets.push_back(link.GetTarget());
  }
  return targets;
}

inline ShaPtr<UGS::MATRIX> OrientationOf(const UGS::RM_entity& entity) {
  return std::dynamic_pointer_cast<UGS::MATRIX>(LinksOf(entity, UGS::kOrientationArea).at(0));
}

// The object of another block that a link reaches through its extern link node; else null.
inline ShaPtr<UGS::OM::StorableObject> Behind(const StrongLink<UGS::OM::StorableObject>& link) {
  const auto node = std::dynamic_pointer_cast<UGS::Tail2>(link.GetTarget());
  return node ? node->object : nullptr;
}

// In the order of their chain.
inline std::vector<ShaPtr<UGS::FEATURE_RECORD>> FeaturesOf(const SavedPart& part) {
  const size_t most = part.Block(BlocType::kCM).GetObjects().size();
  std::vector<ShaPtr<UGS::FEATURE_RECORD>> chain;
  auto feature = part.Features().features.empty() ? nullptr : part.Features().features.front();
  while (feature && chain.size() <= most) {
    chain.push_back(feature);
    feature = std::dynamic_pointer_cast<UGS::FEATURE_RECORD>(feature->owner.GetTarget());
    if (feature == chain.front()) break;
  }
  return chain;
}

inline std::vector<std::string> FeatureKinds(const SavedPart& part) {
  std::vector<std::string> kinds;
  for (const auto& feature : FeaturesOf(part)) kinds.push_back(feature->kind.text);
  return kinds;
}

}  // namespace Dtk_Ugw::Stored
