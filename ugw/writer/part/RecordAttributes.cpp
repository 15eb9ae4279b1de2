/*
 * Copies what the model says about an entity, from display values and name to user attributes,
 * into the record made for it. A null attribute set ends the setters that take one early, so
 * callers needn't test for it. User attributes take one of two shapes: format 45 gets records in
 * the areas of the entity's record, other formats a list object below it. A JT body is listed
 * first and then goes through the same setters.
 */
#include "ugw/writer/part/RecordAttributes.h"

#include <algorithm>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_MetaData.h"
#include "ugw/om/attributes/Attributes.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/part/NameLists.h"

namespace Dtk_Ugw {
namespace {

constexpr int32_t kHighestLayer = 257;
constexpr int32_t kOpaque = 255;  // as an alpha
constexpr uint32_t kHighestFont = 7, kSolidFont = 1;

// The records of one call share an area.
void AddAttributeRecords(UGS::RM_entity& record, const Dtk_tab<Dtk_MetaDataPtr>& attributes) {
  using UGS::OM::OptPointerValue;
  auto joining = OptPointerValue::kAppend;
  for (const ShaPtr<UGS::ATTRBT>& attribute : MakeAttributeRecords(attributes)) {
    // The exchange hands out kAppend once and kJoin from then on: three attributes go in as
    // append, join, join.
    record.GetOptPointerValue().AddComplexRecord(attribute,
                                                 std::exchange(joining, OptPointerValue::kJoin));
  }
}

ShaPtr<Serializable> MakeAttribute(const Dtk_MetaData& attribute) {
  const std::string title = attribute.GetTitle().ToUtf8(), value = attribute.GetValue().ToUtf8();
  const std::string category = attribute.GetCategory().ToUtf8();
  if (category.empty()) return MakeShared<UGS::Attr::LWStringTAttribute>(title, value);
  return MakeShared<UGS::Attr::LWStringCAttribute>(title, value, category);
}

}  // namespace

void SetDisplayFromInfo(UGS::RM_displayable_entity& record, const Dtk_InfoPtr& info,
                        UGS::COLOR_table* colors) {
  if (!info) return;
  const int32_t layer = info->GetLayer();
  if (layer >= 1 && layer <= kHighestLayer) record.layer = static_cast<uint16_t>(layer);
  const Dtk_RGB color = info->GetColor();
  // A negative red marks an entity without a colour. Otherwise the record gets the palette's
  // nearest colour, not the exact one.
  if (colors && color.red >= 0) record.color = colors->FindNearestColor(color);
  record.isShown = info->GetBlankedStatus() == 0;
  const uint32_t font = info->GetCurveLineType();
  // Fonts above 7 become solid, and so would a negative one, which is huge as unsigned.
  record.lineFont = font <= kHighestFont ? font : kSolidFont;
  record.lineWidth = record.GetWidthIndex(info->GetCurveThicknessInMM());
}

void SetNameFromInfo(UGS::RM_entity& record, const Dtk_InfoPtr& info, const Dtk_string& key) {
  if (!info) return;
  // A missing key and a value that is no text both come back empty, so the record's name stays.
  const Dtk_string name = key.IsEmpty() ? info->GetName() : GetTextAttribute(info, key);
  if (!name.IsEmpty()) record.GetOptPointerValue().SetName(name.ToUtf8());
}

ShaPtr<UGS::ATTRBT> MakeAttributeRecord(const Dtk_MetaData& attribute) {
  const auto record = MakeShared<UGS::ATTRBT>();
  record->strings4 = {attribute.GetTitle().ToUtf8(), attribute.GetValue().ToUtf8()};
  return record;
}

std::vector<ShaPtr<UGS::ATTRBT>> MakeAttributeRecords(const Dtk_tab<Dtk_MetaDataPtr>& attributes) {
  std::vector<ShaPtr<UGS::ATTRBT>> records;
  for (const Dtk_MetaDataPtr& attribute : attributes)
    records.push_back(MakeAttributeRecord(*attribute));
  return records;
}

void SetUserAttributes(UGS::RM_entity& record, const Dtk_tab<Dtk_MetaDataPtr>& attributes,
                       int format) {
  if (format == 45) return AddAttributeRecords(record, attributes);
  // An entity without attributes gets no list object, rather than an empty one.
  if (attributes.IsEmpty()) return;
  const auto list = MakeShared<UGS::OM::OptPointerValue>("m_userAttributeList");
  for (const Dtk_MetaDataPtr& attribute : attributes) {
    list->stack.items.push_back(MakeAttribute(*attribute));
  }
  record.AddSubObject(list);
}

int SetUserAttributesFromInfo(UGS::RM_entity& record, const Dtk_InfoPtr& info, int format) {
  if (!info) return -1;
  SetUserAttributes(record, info->GetMetaData(), format);
  return 0;
}

std::optional<uint8_t> GetTranslucency(const Dtk_InfoPtr& info) {
  // A missing attribute set counts as an unknown alpha, which is negative.
  const int32_t alpha = info ? info->GetColor().alpha : -1;
  if (alpha < 0) return std::nullopt;
  // Alpha 255 gives 0 percent, 128 gives 127 * 100 / 255 = 49, rounded down, and 0 gives 100. The
  // min keeps the result from turning negative for alphas above 255.
  return static_cast<uint8_t>((kOpaque - std::min(alpha, kOpaque)) * 100 / kOpaque);
}

ShaPtr<UGS::Facet::JT::Body> CreateJtBody(UGS::RM_part& part, const Dtk_InfoPtr& info) {
  const auto body = MakeShared<UGS::Facet::JT::Body>();
  part.AddToPartTab(UGS::PartList::kFacetBodies, body);
  const auto colors =
      DynamicCast<UGS::COLOR_table>(part.GetFirstInPartTab(UGS::PartList::kColorTables));
  // The cast gives null when the part has no palette, and then the colour stays.
  SetDisplayFromInfo(*body, info, colors.get());
  body->Init();
  SetNameFromInfo(*body, info);
  return body;
}

}  // namespace Dtk_Ugw
