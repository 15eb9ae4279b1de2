// The record manager's block of the seed part, and the records in it that content is added to.
#include "ugw/om/annotation/Fonts.h"
#include "ugw/om/part/LayerRecords.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/ReferenceSets.h"
#include "ugw/writer/seed/SeedPart_Blocks.h"

namespace Dtk_Ugw::Seed {
namespace {

using namespace UGS;

// It has no name: that would be the file's.
void AddPartAttribute(const Records& records) {
  const auto attribute = records.AddNew<ES_part_attribute>(PartList::kPartAttributes);
  records.SetDefaultLook(*attribute);
  attribute->layer = kPartLayer;
}

void AddCategoryOfAllLayers(const Records& records) {
  constexpr int32_t kLayerMask = 0x110620;

  auto& areas = records.AddNew<LAYER_category>(PartList::kLayerCategories)->GetOptPointerValue();
  areas.SetName("ALL");
  // 17 numbers with one bit per layer: -2 has each bit but bit 0, so it covers layers 1 to 31; the
  // seven -1 cover layers 32 to 255; the 1 is bit 0 of number 8, layer 256. Layer 0 and the layers
  // above 256 stay out.
  areas.AddIntRecordArea(kLayerMask, Joined<int32_t>({{-2}, Times(7, -1), {1}, Times(8, 0)}));
}

void AddFonts(const Records& records) {
  const auto table = records.AddNew<UGFONT_table>(PartList::kFontTables);
  // Format 45 keeps its single font as an FTE inside the record areas. Otherwise each font is an
  // entry of the table itself.
  if (records.format == 45) {
    const auto font = MakeShared<FTE>();
    font->strings3[0] = "blockfont";
    table->GetOptPointerValue().AddRecordArea(kIntegers, 1);
    table->GetOptPointerValue().AddComplexRecord(font);
    return;
  }
  for (const auto& [name, number] :
       {std::pair{"Arial", 1}, {"blockfont", 0}, {"NX ANSI Symbols", 1}}) {
    const auto font = MakeShared<UGFONT_entry>(name);
    font->number = number;
    table->entries.push_back(font);
  }
}

// The sets "MODEL" and "FACET" come with the first body.
void AddEmptyReferenceSet(const Records& records) {
  ShaPtr<ES_base_reference_set> set;
  if (records.format == 45) {
    set = records.AddNew<ASSY_reference_design>(PartList::kReferenceSets);
  } else {
    set = records.AddNew<Assy::ReferenceSet>(PartList::kReferenceSets);
  }
  records.SetDefaultLook(*set);
  FillReferenceSet(set, "Empty", records.identity, {});
  // Counts the set's use of the identity matrix, as AddWorkSystem does for the coordinate system.
  // AddViews must have set identity by now.
  ++records.identity->cptLect;
}

void AddComponentSet45(const Records& records) {
  constexpr int32_t kComponentSets = 204;

  records.Add(kComponentSets, MakeComponentSet("CurrentComponents", nullptr));
}

}  // namespace

// AddViews has to run first: it sets identity, workSystem, firstLayout and modelLayout, which the
// reference set and the settings read. Only the part leaves this function; those shortcuts end
// with the local records.
ShaPtr<RM_part> MakeRecords(int format, bool isMetric) {
  Records records{format, isMetric};
  AddViews(records);
  AddPartAttribute(records);
  AddCategoryOfAllLayers(records);
  AddFonts(records);
  AddEmptyReferenceSet(records);
  AddDisplay(records);
  AddSettings(records);
  if (format == 45) {
    AddComponentSet45(records);
    records.part->flags = 0x12401;
  }
  return records.part;
}

}  // namespace Dtk_Ugw::Seed
