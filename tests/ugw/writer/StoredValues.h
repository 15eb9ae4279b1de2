// What a reader finds in the records of a SavedPart: among their record areas, behind their links
// and along their chains.
#pragma once

#include <gmock/gmock.h>

#include <stdexcept>
#include <string>
#include <vector>

#include "tests/ugw/writer/SavedPart.h"
#include "ugw/file/ExternLinks.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/attributes/Attributes.h"
#include "ugw/om/facet/FacetData.h"
#include "ugw/om/geometry/Datums.h"

namespace Dtk_Ugw::Stored {

// --- Numbers ---

inline auto AreNear(std::vector<double> expected, double tolerance = 1e-12) {
  return testing::Pointwise(testing::DoubleNear(tolerance), std::move(expected));
}

// In the palette of format 45, for red, green and blue in fifths.
constexpr uint16_t CubeColor(int red, int green, int blue) {
  return static_cast<uint16_t>(1 + 36 * (5 - green) + 6 * (5 - red) + 5 - blue);
}
constexpr uint16_t kRed = CubeColor(5, 0, 0);  // in that of format 60 too
constexpr uint16_t kNoColor = 0x7FFF;

// --- Record areas ---

// The entity's complex record of this class, or one of several; null when it has none.
template <class Record>
ShaPtr<Record> RecordOf(const UGS::RM_entity& entity, size_t i = 0) {
  if (const auto one = entity.FindValue<UGS::RM_one_complex_record_area>(Record::kRecordCode)) {
    return DynamicCast<Record>(one->value.GetObject());
  }
  const auto several = entity.FindValue<UGS::RM_complex_record_area>(Record::kRecordCode);
  return several ? DynamicCast<Record>(several->value.at(i).GetObject()) : nullptr;
}

inline std::vector<double> DoublesOf(const UGS::RM_entity& entity,
                                     int32_t code = UGS::kPointsArea) {
  const auto area = entity.FindValue<UGS::RM_double_record_area>(code);
  return area ? std::vector(area->value.begin(), area->value.end()) : std::vector<double>();
}

// --- Links ---

using Objects = std::vector<ShaPtr<UGS::OM::StorableObject>>;

inline Objects TargetsOf(const JLTab<StrongLink<UGS::OM::StorableObject>>& links) {
  Objects targets;
  for (const auto& link : links) targets.push_back(link.GetTarget());
  return targets;
}

// The targets of the first record area of this code, be it of one link or of several.
inline Objects LinksOf(const UGS::RM_entity& entity, int64_t code) {
  const auto area = static_cast<int32_t>(code);  // some are written with their highest bit set
  if (const auto one = entity.FindValue<UGS::RM_one_link_record_area>(area)) {
    return {one->value.GetTarget()};
  }
  const auto several = entity.FindValue<UGS::RM_link_record_area>(area);
  return several ? TargetsOf(several->value) : Objects();
}

inline ShaPtr<UGS::MATRIX> OrientationOf(const UGS::RM_entity& entity) {
  return DynamicCast<UGS::MATRIX>(LinksOf(entity, UGS::kOrientationArea).at(0));
}

// The object of another block that a link reaches through its extern link node; else null.
inline ShaPtr<UGS::OM::StorableObject> Behind(const StrongLink<UGS::OM::StorableObject>& link) {
  const auto node = DynamicCast<UGS::Tail2>(link.GetTarget());
  return node ? node->object : nullptr;
}

// --- Texts ---

inline std::string NameOf(const UGS::RM_entity& entity) {
  const auto name = RecordOf<UGS::NAMREC>(entity);
  return name ? name->strings3[0].text : "";
}

// The first of this class with this name.
template <class Record>
ShaPtr<Record> RecordNamed(const SavedPart& part, std::string_view name) {
  for (const auto& record : part.All<Record>()) {
    if (NameOf(*record) == name) return record;
  }
  throw std::runtime_error("no record " + std::string(name));
}

// The name of a record; the class for one without.
inline std::string Label(const ShaPtr<Serializable>& object) {
  const auto record = DynamicCast<UGS::RM_entity>(object);
  if (!record) return "no record";
  const std::string name = NameOf(*record);
  return name.empty() ? std::string(record->GetClassName()) : name;
}

using Labels = std::vector<std::string>;

template <class Records>
Labels LabelsOf(const Records& records) {
  Labels labels;
  for (const auto& record : records) labels.push_back(Label(record));
  return labels;
}

// Titles and values in turn, wherever the format keeps them. Of two attributes or more.
inline std::vector<std::string> UserAttributesOf(const UGS::RM_entity& record) {
  std::vector<std::string> texts;
  if (const auto area = record.FindValue<UGS::RM_complex_record_area>(UGS::ATTRBT::kRecordCode)) {
    for (const auto& item : area->value) {
      for (const auto& text : item.GetObject()->strings4) texts.push_back(text.text);
    }
  }
  for (const auto& subObject : record.subObjects.items) {
    const auto list = DynamicCast<UGS::OM::OptPointerValue>(subObject);
    if (!list || list->attributeName != "m_userAttributeList") continue;
    for (const auto& item : list->stack.items) {
      const auto& attribute = dynamic_cast<const UGS::Attr::LWStringTAttribute&>(*item);
      texts.insert(texts.end(), {attribute.title.text, attribute.value.text});
    }
  }
  return texts;
}

// --- Features and components ---

// In the order of their chain.
inline std::vector<ShaPtr<UGS::FEATURE_RECORD>> FeaturesOf(const SavedPart& part) {
  const size_t most = part.Block(BlocType::kCM).GetObjects().size();
  std::vector<ShaPtr<UGS::FEATURE_RECORD>> chain;
  auto feature = part.Features().features.empty() ? nullptr : part.Features().features.front();
  while (feature && chain.size() <= most) {
    chain.push_back(feature);
    feature = DynamicCast<UGS::FEATURE_RECORD>(feature->owner.GetTarget());
    if (feature == chain.front()) break;
  }
  return chain;
}

inline std::vector<std::string> FeatureKinds(const SavedPart& part) {
  std::vector<std::string> kinds;
  for (const auto& feature : FeaturesOf(part)) kinds.push_back(feature->kind.text);
  return kinds;
}

// Fails the test unless each links its parent.
inline std::vector<ShaPtr<UGS::OCC_part_occurrence>> ChildrenOf(
    const UGS::OCC_part_occurrence& parent) {
  std::vector<ShaPtr<UGS::OCC_part_occurrence>> children;
  for (auto child = parent.child.GetTarget(); child; child = child->right.GetTarget()) {
    EXPECT_EQ(child->pred.GetTarget().get(), &parent);
    children.push_back(child);
  }
  return children;
}

// --- Meshes ---

// The data of all facet blocks.
inline std::vector<ShaPtr<UGS::FACET_float_model_data>> MeshesOf(const SavedPart& part) {
  std::vector<ShaPtr<UGS::FACET_float_model_data>> found;
  for (const StandardBloc* block : part.GetFile().GetFBBlocs()) {
    found.push_back(block->GetPartObject<UGS::FACET_float_model_data>());
  }
  return found;
}

// In cubic metres; negative when the triangles face inwards.
inline double SignedVolume(const UGS::FACET_float_model_data& mesh) {
  const JLTab<uint32_t>& corners = mesh.topology.GetTarget()->points;
  const auto pointAt = [&](size_t corner) {
    const size_t x = 3 * size_t{corners[corner]};
    return Dtk_dir(mesh.points[x], mesh.points[x + 1], mesh.points[x + 2]);
  };
  double sixfold = 0;
  for (size_t i = 0; i + 2 < corners.size(); i += 3) {
    sixfold += Dtk_dir::TripleProduct(pointAt(i), pointAt(i + 1), pointAt(i + 2));
  }
  return sixfold / 6;
}

}  // namespace Dtk_Ugw::Stored
