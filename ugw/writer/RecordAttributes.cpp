/*
 * Carries over to a record what the host attached to an entity: display settings, name and user
 * attributes. A null info leaves the record as it was, so callers needn't test for it. User
 * attributes take one of two forms depending on the format, separate records for 45 and a list of
 * sub-objects otherwise.
 */
#include "ugw/writer/RecordAttributes.h"

#include "sources/util/Dtk_Info.h"
#include "sources/util/Dtk_MetaData.h"
#include "ugw/om/attributes/Attributes.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/part/RM_part.h"

namespace Dtk_Ugw {
namespace {

constexpr int32_t kHighestLayer = 257;
constexpr uint32_t kHighestFont = 7, kSolidFont = 1;

// Lists of the part table.
constexpr int32_t kColorTable = 28, kFacetBodies = 139;

// The records of one call share an area.
void AddRecords(UGS::RM_entity& record, const Dtk_tab<Dtk_MetaDataPtr>& attributes) {
  using UGS::OM::OptPointerValue;
  // The first record is added with kAppend, and exchange leaves kJoin for those after it: three
  // attributes give kAppend, kJoin, kJoin.
  auto joining = OptPointerValue::kAppend;
  for (const Dtk_MetaDataPtr& attribute : attributes) {
    const auto text = std::make_shared<UGS::ATTRBT>();
    text->strings4 = {attribute->GetTitle().ToUtf8(), attribute->GetValue().ToUtf8()};
    record.GetOptPointerValue().AddComplexRecord(text,
                                                 std::exchange(joining, OptPointerValue::kJoin));
  }
}

ShaPtr<Serializable> MakeAttribute(const Dtk_MetaData& attribute) {
  const std::string title = attribute.GetTitle().ToUtf8(), value = attribute.GetValue().ToUtf8();
  const std::string category = attribute.GetCategory().ToUtf8();
  // The category decides the class, since only the second one has a place for it.
  if (category.empty()) return std::make_shared<UGS::Attr::LWStringTAttribute>(title, value);
  return std::make_shared<UGS::Attr::LWStringCAttribute>(title, value, category);
}

}  // namespace

void SetDisplayFromInfo(UGS::RM_displayable_entity& record, const Dtk_InfoPtr& info,
                        UGS::COLOR_table* colors) {
  if (!info) return;
  const int32_t layer = info->GetLayer();
  if (layer >= 1 && layer <= kHighestLayer) record.layer = static_cast<uint16_t>(layer);
  // Without a colour table, or with colour id -1, the record keeps the colour it has. Otherwise it
  // gets the table's nearest match, which needn't be the exact colour.
  if (colors && info->GetColorId() != -1) record.color = colors->FindNearestColor(info->GetColor());
  record.isShown = info->GetBlankedStatus() == 0;
  const uint32_t font = info->GetCurveLineType();
  // Being unsigned, font turns a negative line type into a large number, so one comparison covers
  // both ends: 8 and -1 both become the solid font.
  record.lineFont = font <= kHighestFont ? font : kSolidFont;
  record.lineWidth = record.GetWidthIndex(info->GetCurveThicknessInMM());
}

void SetNameFromInfo(UGS::RM_entity& record, const Dtk_InfoPtr& info, const Dtk_string& key) {
  if (!info) return;
  Dtk_string name = info->GetName();
  // A key replaces the entity's own name and doesn't fall back on it: if the attribute is missing
  // or has no string value, no name is set.
  if (!key.IsEmpty()) {
    const Dtk_Val* const value = info->GetAttributePtr(key);
    name = value ? value->GetString().value_or(Dtk_string()) : Dtk_string();
  }
  if (!name.IsEmpty()) record.GetOptPointerValue().SetName(name.ToUtf8());
}

void SetUserAttributes(UGS::RM_entity& record, const Dtk_tab<Dtk_MetaDataPtr>& attributes,
                       int format) {
  if (format == 45) return AddRecords(record, attributes);
  // An empty table adds no list at all. Format 45 needs no such test, as its loop then does
  // nothing.
  if (attributes.IsEmpty()) return;
  const auto list = std::make_shared<UGS::OM::OptPointerValue>("m_userAttributeList");
  for (const Dtk_MetaDataPtr& attribute : attributes) {
    list->stack.items.push_back(MakeAttribute(*attribute));
  }
  record.AddSubObject(list);
}

void SetUserAttributesFromInfo(UGS::RM_entity& record, const Dtk_InfoPtr& info, int format) {
  if (info) SetUserAttributes(record, info->GetMetaData(), format);
}

std::optional<uint8_t> GetTranslucency(const Dtk_InfoPtr& info) {
  const int32_t alpha = info ? info->GetColor().alpha : -1;
  if (alpha < 0) return std::nullopt;
  // Opacity from 0 to 255 becomes a percentage of translucency, rounded down: 255 gives 0, 128
  // gives 12700 / 255 = 49, and 0 gives 100.
  return static_cast<uint8_t>((255 - alpha) * 100 / 255);
}

ShaPtr<UGS::Facet::JT::Body> CreateJtBody(UGS::RM_part& part, const Dtk_InfoPtr& info) {
  const auto body = std::make_shared<UGS::Facet::JT::Body>();
  part.AddToPartTab(kFacetBodies, body);
  // The cast gives null when the part table has no colour table, and the body then keeps its
  // default colour. The colour table therefore has to be in place before JT bodies are added.
  const auto colors =
      std::dynamic_pointer_cast<UGS::COLOR_table>(part.GetFirstInPartTab(kColorTable));
  SetDisplayFromInfo(*body, info, colors.get());
  body->Init();
  SetNameFromInfo(*body, info);
  return body;
}

}  // namespace Dtk_Ugw
