// The settings records of the seed part. Format 45 keeps all of them in one list; format 60 has
// moved some into lists of their own.
#include "ugw/om/annotation/AnnotationPreferences.h"
#include "ugw/om/annotation/Fonts.h"
#include "ugw/om/annotation/PmiRecords.h"
#include "ugw/om/collections/Sets.h"
#include "ugw/om/display/DisplayRecords.h"
#include "ugw/om/drawing/DrawingRecords.h"
#include "ugw/om/material/Units.h"
#include "ugw/om/part/LayerRecords.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/solid/SolidRecords.h"
#include "ugw/serial/Constants.h"
#include "ugw/writer/seed/SeedPart_Blocks.h"

namespace Dtk_Ugw::Seed {
namespace {

using namespace UGS;
using PartList::kParameters;
using Links = JLTab<StrongLink<OM::StorableObject>>;

// They tell the records of the shared list kParameters apart. Where format 60 gives a record its
// own list, the layer settings go in with 0 instead, while the modelling settings keep their
// number.
enum Subtype : int16_t {
  kModelling = 13,
  kApplication = 20,
  kDisplay = 21,
  kLayerSettings = 22,
  kModelBounds = 25,
  kMemberViews = 33,
  kTolerancing = 34,
  kLineFonts = 36,
  kDrawingControl = 38,
  kRetainedAnnotations = 40,
  kDrawings = 44,
  kUnits = 48,
  kPmi = 63,
  kInterfaceSet = 64,
  kDrafting = 87,
};

// It stands among integers and doubles alike; Times<double> turns it into -939.0.
constexpr int32_t kNotSet = -939;
const auto kNoTable = constant<int8_t>(0);

// Masks have 17 integers: layer L is bit L mod 32 of number L / 32.
constexpr uint32_t kFirstLayerBit = 1 << 1, kSkeletonLayerBit = 1 << kSkeletonLayer % 32;

// Settings whose values are all among their record areas.
OM::OptPointerValue& AddAreas(const Records& records, std::string_view className, Subtype subtype) {
  // The record is an ES_base_parameter that carries another class name, so no type of its own is
  // needed here. The reference returned lets the caller append its areas directly.
  return records.Add(kParameters, NewCarried<ES_base_parameter>(className), subtype)
      ->GetOptPointerValue();
}

// Each record counts the links to it.
void AddLinkArea(OM::OptPointerValue& areas, Links links) {
  // A link is counted once for each place it has, so a record listed twice gains two. An empty
  // link, or one to something other than an RM_entity, keeps its place in the area but raises no
  // count. The counting comes before the links are moved away below.
  for (const auto& link : links) {
    if (const auto record = DynamicCast<RM_entity>(link.Target())) ++record->cptLect;
  }
  areas.stack.items.push_back(MakeShared<RM_link_record_area>(kLinks, std::move(links)));
}

// The members have N bytes together.
template <size_t N, class... Members>
void Fill(UnreadData<N>& bytes, Members... members) {
  // The members are written one after the other to a buffer, and the bytes are then read back from
  // it. Their order and element types make the layout: an int32_t in place of an int16_t shifts
  // all that follows.
  WFlux f(0);
  f(members...);
  RFlux(f.Written(), 0)(bytes);
}

// Where NX leaves numbers that differ in every part, these have 0. Saving puts the unit in.
JLTab<int32_t> ApplicationNumbers(const Records& records) {
  using Run = JLTab<int32_t>;
  // 1 + 7 + 1 + 8 = 17 numbers. Layer 1 is bit 1 of number 0. The skeleton layer's bit is put in
  // number 8, which holds layers 256 to 287, so kSkeletonLayer must stay in that range or the run
  // must change with it.
  const Run layers =
      Joined<int32_t>({{kFirstLayerBit}, Times(7, 0), {kSkeletonLayerBit}, Times(8, 0)});
  // 1 + 17 + 1 + 17 = 36 numbers, as many as the zeros that format 60 has in their place. Both
  // formats thus end up with 90 integers, and whatever follows a run keeps its position. A change
  // to one choice of ByFormat must keep the length of the other.
  const Run workLayerAndMasks = Joined<int32_t>({{1}, layers, {0}, layers});
  return Joined<int32_t>({records.ByFormat<Run>({-1, -1, 2, -1, 114}, {0, 0, 2, 0, 76}),
                          {1, 0, 1, 0, 0, kNotSet, kNotSet},
                          Times(6, 0),
                          {1, 0, 0, 1, 4, 4793490, 0, 1, 5, 40, 0, 1, 1},
                          Times(6, 0),
                          {194, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 0},
                          records.ByFormat(workLayerAndMasks, Times(36, 0)),
                          {1, 1, 0, 2}});
}

JLTab<double> ApplicationValues(const Records& records) {
  using Run = JLTab<double>;
  // 42 values in either unit. ByUnit takes the metric choice first. Some pairs are exact
  // conversions, such as 0.125 * 25.4 = 3.175, or 1e-12 * 645.16 = 6.4516e-10 for a squared
  // length; others are round numbers of their own, such as 6 and 0.25.
  return Joined<double>(
      {{1, 0, 0},
       records.ByUnit<Run>({3.175, 6}, {0.125, 0.25}),
       Times<double>(4, kNotSet),
       {1e-10},
       records.ByUnit<Run>({2.54e-9, 6.4516e-18, 1, 1, 1}, {1e-10, 1e-20, 0.05, 0.05, 0.05}),
       {kNotSet, records.ByUnit(6.4516e-10, 1e-12)},
       Times<double>(8, kNotSet),
       Times(15, 0.0),
       {1, 0}});
}

void AddApplication(const Records& records) {
  const auto application = records.AddNew<ACOM_parameter>(kParameters, kApplication);
  application->applicationName = records.ByFormat("UG_APP_MODELING", "");
  // Record areas are sub-objects too, so this has to come before the areas are added; afterwards
  // it would remove them.
  application->subObjects.items.clear();
  auto& areas = application->GetOptPointerValue();
  areas.AddIntRecordArea(kIntegers, ApplicationNumbers(records));
  areas.AddDoubleRecordArea(kDoubles, ApplicationValues(records));
  // The second of the three places stays empty but must be there, so that workSystem keeps the
  // third. Both records come from AddViews, which must have run.
  AddLinkArea(areas, {records.identity, {}, records.workSystem});
}

// Saving puts the tolerances and the density in.
void AddModelling(const Records& records) {
  constexpr int32_t kOwnList = 1606;

  // Format 45 puts the record in the shared list and leaves it as constructed. The values below
  // are for the record in format 60's own list.
  const auto modelling =
      records.AddNew<Solid::Parameter>(records.ByFormat(kParameters, kOwnList), kModelling);
  if (records.format == 45) return;
  modelling->subObjects.items.clear();  // the record areas of format 45
  modelling->optimizeCurveDistanceFactor = 5;
  modelling->optimizeCurveAngleFactor = 1;
  modelling->checkOptimizeCurve = 1;
  // The inch value is rounded, not converted: 0.2 / 25.4 is about 0.00787. The same goes for 10
  // and 0.4 below.
  modelling->facetDistanceTolerance = records.ByUnit(0.2, 0.0079);
  modelling->facetAngularTolerance = 5;
  modelling->facetMaximumWidth = modelling->facetMaximumChordLength = records.ByUnit(10.0, 0.4);
}

void AddLayers(const Records& records) {
  constexpr int32_t kOwnList = 651;

  const auto layers = records.AddNew<LAYER_parameter>(records.ByFormat(kParameters, kOwnList),
                                                      records.ByFormat<int16_t>(kLayerSettings, 0));
  LayerMasks masks;
  // Index 1 is layer 1, the only one switched on in these masks.
  masks.visible[1] = masks.selectable[1] = true;
  layers->SetLayerMasks(masks);
  // This assigns the last number of both copies and doesn't combine it with the old one, so it
  // must follow SetLayerMasks, and the skeleton layer's bit is the only one left in that number.
  layers->selectableCopy.back() = layers->visibleCopy.back() = kSkeletonLayerBit;
}

void AddMemberViews(const Records& records) {
  auto& areas = AddAreas(records, "UGS::DWG_member_view_parameter", kMemberViews);
  areas.AddLinkRecord(kLinks, nullptr);
  areas.AddRecordArea(kIntegers, 0);
}

void AddRetainedAnnotations(const Records& records) {
  AddAreas(records, "UGS::ANNOT_retain_parameter", kRetainedAnnotations)
      .AddIntRecordArea(kIntegers, {1, 193, 2, 0});
}

void AddModelBounds(const Records& records) {
  // Low and high end of each axis in turn, x, y, z. The same half sizes frame the top view in
  // kViews, so the bounds and that view agree.
  AddAreas(records, "UGS::MDL_BND_parameter", kModelBounds)
      .AddDoubleRecordArea(
          kDoubles, {-kHalfWidth, kHalfWidth, -kHalfHeight, kHalfHeight, -kHalfDepth, kHalfDepth});
}

void AddInterfaceSet(const Records& records) {
  records.Add(kParameters,
              NewCarried<ES_base_parameter>("UGS::ProdInt::InterfaceSet", kNoTable,
                                            constants<int32_t>(0, 3)),
              kInterfaceSet);
}

void AddDrawingControl(const Records& records) {
  auto& areas = AddAreas(records, "UGS::DWG_control_parameter", kDrawingControl);
  // Two places in both formats. Format 45 names the first layout in both, which raises its count
  // by two; format 60 names the model layout and leaves the second place empty.
  AddLinkArea(areas, records.ByFormat<Links>({records.firstLayout, records.firstLayout},
                                             {records.modelLayout, {}}));
  areas.AddIntRecordArea(kIntegers, {records.ByFormat(2, 1), 1, 0, 1});
  areas.AddDoubleRecordArea(kDoubles, {1, 0, 0, 0, 1, 0, 0, 0, 0});
}

// --- Format 45 alone ---
// Its values are known from parts in inches only. Two lengths are converted, the others stand.

ShaPtr<DISPLAY_face_analysis> MakeFaceAnalysis() {
  auto analysis = MakeShared<DISPLAY_face_analysis>();
  Tab<double>& values = analysis->values;
  // 20 values here, 8 * 4 from the loop and 11 at the end make 63. The reference means that the
  // table of the record itself grows, so nothing is copied back.
  values = {1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 100000, 1, 0.005, 0.005, 15, 0.3, 0, 0};
  for (int i = 0; i < 8; ++i) values.insert(values.end(), {100000, 1, 0, 0});
  values.insert(values.end(), {0, 0, 0, 100000, 1, 0, 0, 0, 0, 0, 0});
  // Two single bytes come before 44 integers. Fill packs them without the padding that a struct
  // would put between them.
  Fill(analysis->restTo49, Tab<int8_t>{3, 1},
       Tab<int32_t>{0, 0, 0, 2, 0, 1, 32, 0, 0,   2, 0, 0, 2, 0, 0, 2, 0, 0, 8, 0, 0, 2,
                    0, 0, 2, 0, 0, 2, 0,  1, 100, 0, 0, 0, 2, 0, 2, 0, 0, 0, 0, 2, 2, 0});
  return analysis;
}

void AddDisplayRoot45(const Records& records) {
  const auto background = MakeShared<DISPLAY_background>();
  background->colors = {150, 190, 220, 230, 230, 230, 255, 255, 255, 255, 255, 255};
  // The colours are given from 0 to 255, three numbers to a colour, and stored from 0 to 1: 150
  // becomes about 0.588.
  for (double& component : background->colors) component /= 255;
  const auto randomColor = MakeShared<DISPLAY_random_color>();
  Fill(randomColor->rest, Tab<int32_t>{0, 1, 0});

  const auto root = records.AddNew<DISPLAY_root>(kParameters, kDisplay);
  // One of the two converted lengths: 0.005 * 25.4 = 0.127. The 15 between its uses isn't a length
  // and stays the same in both units.
  const double facetTolerance = records.ByUnit(0.127, 0.005);
  root->values = {facetTolerance, 15, facetTolerance, facetTolerance};
  root->faceAnalysis = MakeFaceAnalysis();
  root->expansion = MakeShared<DISPLAY_view_expstat>();
  root->background = background;
  root->randomColor = randomColor;
  // The cast succeeds because AddLayouts makes the first layout, "L1", as a LAYOUT_canned. With
  // another class there, the root would have no layout.
  root->layout = DynamicCast<LAYOUT_canned>(records.firstLayout);
  Fill(root->rest45,
       Tab<int16_t>{0, 0, 0, 0, 0, 0, 114, 188, 216, 44, 0, 44, 1, 188, 256, 256, 256});
}

void AddDrawingsRoot45(const Records& records) {
  // Eleven doubles and then raw bytes, written without a gap. The doubles are the inch values in
  // metric parts too.
  Fill(records.AddNew<DRAWINGS_root>(kParameters, kDrawings)->rest45,
       Tab<double>{0.125, 0.05, 0, 0, 1, 0.125, 0.125, 0.005, 0.005, 15, 0.7},
       fixedBytes("00FFFFFFFF00FFFFFFFFFFFFFFFF000001000000020004000000020003000000"
                  "000000000000820000000000000000000000000000000000000000004E000100"
                  "0000010001000000000000000000000001010001000000010000010000000001"
                  "01000100010001010000000101000101000000000100000000000000010000"));
}

// The names of the line fonts, then their patterns.
void AddLineFonts45(const Records& records) {
  // Seven names, six patterns and a file name. The first font has no pattern, so the pattern of
  // the font at place n is at n + 6: CENTER_LINE is at 3 and its " - ------" at 9. A new font
  // needs its text in both runs.
  JLTab<UgString<3>> texts = {
      "",   "DASHED",      "PHANTOM",   "CENTER_LINE", "DOTTED",   "LONG_DASHED", "DOTTED_DASHED",
      " -", " - - ------", " - ------", " .",          "  ------", " . ---",      "ug_default.sbf"};
  // Marks the empty first name as a text that is there, not a null one. It has to happen before
  // the list is moved into the area.
  texts.front().isNull = false;
  auto& areas =
      records.AddNew<UGFONT_table_parameter>(kParameters, kLineFonts)->GetOptPointerValue();
  areas.AddStringRecordArea(kTexts, std::move(texts));
  areas.AddIntRecordArea(kIntegers, {2, 2, 2, 2, 2, 2, 0});
}

void AddTolerancing45(const Records& records) {
  auto& areas = records.AddNew<TOLCOM_parameter>(kParameters, kTolerancing)->GetOptPointerValue();
  // 5 + 10 + 101 + 10 + 9 + 45 = 180 integers. The runs are told apart by position alone, so a
  // value may be changed but not added or dropped.
  areas.AddIntRecordArea(kIntegers, Joined<int32_t>({{0, 5, 6, 1, 1},
                                                     Times(10, 0),
                                                     Times(101, 1),
                                                     Times(10, 0),
                                                     {2, 2, 1, 2, 0, 2, 1, 2, 2},
                                                     Times(45, 0)}));
  // One text padded with blanks to 40 characters.
  areas.AddStringRecordArea(kTexts, {"V" + std::string(39, ' ')});
  // 3 + 31 + 3 + 2 + 11 = 50 values. The length among them is the other converted one, with 2.5 as
  // a round metric value for 0.1 inches.
  areas.AddDoubleRecordArea(kDoubles, Joined<double>({{0, 0, 6},
                                                      Times(31, 0.0),
                                                      {records.ByUnit(2.5, 0.1), 7, 0},
                                                      {0.034906585, 20},
                                                      Times(11, 0.0)}));
  // Ten empty places, with parentheses since braces would make a list holding 10. None of them
  // points at a record, so no count changes.
  AddLinkArea(areas, Links(10));
}

void AddPmiRoot45(const Records& records) {
  const auto filters =
      NewCarried<OM::Set>("UGS::PMI_filter_collection", kNoTable, constant<int32_t>(0));
  // The set itself is empty, in keeping with the zeros that are carried behind it.
  filters->count = 0;
  records.AddNew<PMI_root>(kParameters, kPmi)->filters = filters;
}

// The links in these records need what AddViews has stored in records: identity, workSystem and
// firstLayout. It must therefore run after the views are made.
void AddSettings45(const Records& records) {
  AddApplication(records);
  AddDisplayRoot45(records);
  AddMemberViews(records);
  AddDrawingsRoot45(records);
  AddLayers(records);
  AddLineFonts45(records);
  AddModelling(records);
  AddRetainedAnnotations(records);
  AddModelBounds(records);
  AddTolerancing45(records);
  AddInterfaceSet(records);
  AddDrawingControl(records);
  // The table is parsed anew from the embedded text for each part, so no two parts share its
  // measures.
  records.AddNew<UNIT_root>(kParameters, kUnits)->table = MakeMeasures45();
  AddPmiRoot45(records);
}

// --- Format 60 alone ---

void AddSettings60(const Records& records) {
  constexpr int32_t kUnitList = 602, kAttributeDescriptionList = 603;

  AddApplication(records);
  AddMemberViews(records);
  // The only record here whose flags are set by hand after it was added.
  records.Add(kParameters, NewCarried<ES_base_parameter>("UGS::Drafting::PartRoot"), kDrafting)
      ->rmeFlags = Records::kOfGridsAndDrafting;
  AddRetainedAnnotations(records);
  AddModelBounds(records);
  AddInterfaceSet(records);
  AddDrawingControl(records);
  // The table stays as constructed, without measures, unlike that of format 45.
  records.AddNew<Part::Unit::Root>(kUnitList)->table = MakeShared<Part::Unit::MeasuresTable>();
  records.Add(kAttributeDescriptionList,
              NewCarried<RM_entity>("UGS::Attr::DAttributeDescriptionDepository", kNoTable,
                                    constant<int32_t>(0)));
  // These two choose their list by format themselves, so the calls look the same as in
  // AddSettings45 though the records land elsewhere.
  AddLayers(records);
  AddModelling(records);
}

}  // namespace

void AddSettings(const Records& records) {
  // Any format other than 45 is treated as 60, here and in the other choices by format.
  records.format == 45 ? AddSettings45(records) : AddSettings60(records);
}

}  // namespace Dtk_Ugw::Seed
