// How the seed part looks: palette, colours of new objects, grids and lights.
#include <charconv>
#include <limits>

#include "ugw/om/base/SystemRecords.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/display/DisplayRecords.h"
#include "ugw/om/display/Skeleton.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/writer/seed/SeedPart_Blocks.h"
#include "ugw/writer/seed/data/palette-45.txt.h"
#include "ugw/writer/seed/data/palette-60.txt.h"

namespace Dtk_Ugw::Seed {
namespace {

using namespace UGS;

// From a line such as "FFFABF Pale Lemon".
ShaPtr<CLRDEF> MakeColor(std::string_view line) {
  // Takes the space along too, so that the line then holds just the name, "Pale Lemon" in the
  // example.
  const std::string_view digits = TakeUntil(line, ' ');
  uint32_t rgb = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), rgb, 16);
  auto color = MakeShared<CLRDEF>();
  // FFFABF becomes 1, 250 / 255 = 0.98 and 191 / 255 = 0.749. Red has no mask, so a line must not
  // have more than six digits. Digits that can't be read leave rgb at 0, which is black.
  color->doubles = {(rgb >> 16) / 255.0, (rgb >> 8 & 0xFF) / 255.0, (rgb & 0xFF) / 255.0};
  color->strings3[0] = line;
  return color;
}

void AddPalette(const Records& records) {
  // ByFormat needs two arguments of one type, which arrays of 30 and 60 numbers wouldn't be; hence
  // the JLTab.
  const JLTab<int32_t> preferred45 = {128, 160, 124, 137, 169, 142, 152, 161, 125, 131,
                                      141, 105, 117, 155, 83,  101, 134, 69,  75,  112,
                                      47,  29,  97,  55,  216, 173, 130, 87,  44,  1};
  const JLTab<int32_t> preferred60 = {183, 124, 82,  53, 90, 65, 93, 133, 129, 171, 165, 88,
                                      117, 149, 76,  48, 55, 71, 94, 99,  104, 176, 128, 187,
                                      116, 81,  157, 52, 23, 57, 70, 27,  121, 85,  158, 80,
                                      109, 110, 40,  3,  58, 28, 34, 26,  32,  79,  122, 163,
                                      73,  111, 39,  17, 9,  8,  14, 13,  61,  91,  115, 45};

  // The temporary pointer goes away at the end of this line, but the part's list keeps the record
  // and so the reference alive.
  auto& areas = records.AddNew<COLOR_table>(PartList::kColorTables)->GetOptPointerValue();
  // TakeUntil removes at least one character from a text that isn't empty, so the loop ends, with
  // or without a line break behind the last colour.
  for (auto text = records.ByFormat(embedded::palette_45, embedded::palette_60); !text.empty();) {
    areas.AddComplexRecord(MakeColor(TakeUntil(text, '\n')), OM::OptPointerValue::kJoin);
  }
  areas.AddIntRecordArea(kIntegers, records.ByFormat(preferred45, preferred60));
}

// What the new objects of a list get in NX.
struct CreationLook {
  // Rows are written into the records as they stand. The part tells rows of one list apart, as in
  // the two for list 70, and so does the subtype, as in the two for list 3 in format 60.
  int32_t color, font, width;
  int16_t list;
  int8_t part = 0;  // of the list of solids: 1 solid bodies, 2 sheets
  int16_t subtype = -1;
};

// Lies far outside the colours, fonts and widths in the tables; like -1, it goes into the record
// unchanged.
constexpr int32_t kAsSet = std::numeric_limits<int32_t>::max();

constexpr CreationLook kLooks45[] = {
    {212, 1, 0, 0},
    {kAsSet, -1, kAsSet, 2},
    {211, kAsSet, kAsSet, 3},
    {211, kAsSet, kAsSet, 5},
    {211, kAsSet, kAsSet, 6},
    {211, kAsSet, kAsSet, 9},
    {kAsSet, -1, -1, 45},
    {81, -1, -1, 46},
    {114, kAsSet, kAsSet, 70, 1},
    {114, kAsSet, kAsSet, 70, 2},
    {kAsSet, 7, kAsSet, 164},
    {81, -1, -1, 196},
    {81, -1, -1, 197},
    {81, kAsSet, kAsSet, 257},
};

// Only the row for subtype 2 of list 3 spells out all six members: part has to be given, as 0, to
// reach the subtype behind it.
constexpr CreationLook kLooks60[] = {
    {134, 1, 10, 0},
    {kAsSet, -1, kAsSet, 2},
    {kAsSet, kAsSet, kAsSet, 3},
    {191, 3, 8, 3, 0, 2},
    {kAsSet, kAsSet, kAsSet, 5},
    {kAsSet, kAsSet, kAsSet, 6},
    {kAsSet, kAsSet, kAsSet, 9},
    {124, -1, -1, 45},
    {117, -1, -1, 46},
    {129, kAsSet, 8, 70, 1},
    {171, kAsSet, 8, 70, 2},
    {159, -1, -1, 162},
    {135, 7, kAsSet, 164},
    {117, -1, -1, 196},
    {117, -1, -1, 197},
    {124, kAsSet, kAsSet, 257},
};

void AddCreationLooks(const Records& records) {
  // The tables have 14 and 16 rows, so they are passed as spans to have one type.
  for (const auto& look : records.ByFormat<std::span<const CreationLook>>(kLooks45, kLooks60)) {
    const auto data = MakeShared<RM_creation_display_data>();
    data->numbers = {look.color, look.font, look.width};
    // The formats hold list and subtype in opposite order. The row {191, 3, 8, 3, 0, 2} gives
    // first 3 and second 2 in format 60; {212, 1, 0, 0} gives first -1 and second 0 in format 45.
    data->first = records.ByFormat(look.subtype, look.list);
    data->second = records.ByFormat(look.list, look.subtype);
    data->flag = look.part;
    records.part->subObjects.push_back(data);
  }
}

ShaPtr<OM::StorableObject> MakeSketchColors(int format) {
  // Format 45 has a class for them, with its own values; for format 60 the 24 colours are written
  // behind a carried TaggedObject.
  if (format == 45) return MakeShared<RM_sketch_color_prefs>();
  return NewCarried<OM::TaggedObject>(
      "UGS::Sketch::Colors",
      Tab<int32_t>{216, 134, 186, 181, 191, 191, 112, 194, 139, 200, 124, 60,
                   158, 87,  133, 173, 103, 206, 66,  87,  26,  189, 133, 165});
}

void AddCutterDisplay(const Records& records) {
  const auto cutter = NewCarried<RM_displayable_entity>(
      records.ByFormat("UGS::CUTTER_display", "UGS::Cam::CutterDisplay"));
  records.Add(PartList::kCutterDisplays, cutter);
  records.SetDefaultLook(*cutter);
  // The part lists this same object, so what is set after Add still gets there.
  cutter->layer = kSkeletonLayer;
}

void AddToSkeleton(const Records& records, ShaPtr<SKELETON_base> record, int16_t subtype,
                   uint16_t color, uint32_t lineWidth = Records::kThinWidth) {
  records.Add(PartList::kSkeletonGrids, record, subtype);
  record->color = color;
  record->layer = kSkeletonLayer;
  record->lineWidth = lineWidth;
}

// The spacing is a member of SKELETON_grid and set there; numbers and switches are written behind
// it, in this order, as what the class named here adds.
struct Grid {
  std::string_view className;
  int16_t subtype;
  uint16_t color;
  FixedSizeTab<double, 4> spacing;
  Tab<int32_t> numbers;
  Tab<int8_t> switches;
};

std::vector<Grid> Grids45() {
  // clang-format off
  return {
      {"UGS::SKELETON_grid_modeling", 4, 105, {0.125, 0.125, 15, 0.125},
       {4, 4, 2, 2, 105, 3, 2, 1, 4, 2}, {1, 0, 0, 1, 0, 0}},
      {"UGS::SKELETON_grid_drawing", 5, 133, {0.25, 0.25, 5, 0.25},
       {4, 4, 2, 2, 133, 3, 3, 1, 4, 2}, {0, 1, 0, 0, 0, 0}},
      {"UGS::SKELETON_grid_sketcher", 6, 87, {0.125, 0.125, 15, 0.125},
       {4, 4, 2, 2, 87, 3, 2, 1, 4, 2}, {1, 0, 0, 1, 0, 0}},
  };
  // clang-format on
}

std::vector<Grid> Grids60(double step) {
  // The colour goes into the record twice, as its display colour and as the first of the numbers,
  // where format 45 has it fifth.
  const auto usual = [step](std::string_view className, int16_t subtype, uint16_t color) {
    return Grid{className,
                subtype,
                color,
                {step, step, 90, step},
                {color, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 0, 1, 10, 1, 8},
                {0, 0, 0, 1, 1, 0, 0}};
  };
  // Differs in the first two spacings and the switches; its fourth spacing is still the step.
  Grid shed = usual("UGS::SKELETON_grid_shed", 7, 216);
  shed.spacing[0] = shed.spacing[1] = 0.05;
  shed.switches = {1, 0, 0, 1, 0, 0, 0};
  return {usual("UGS::SKELETON_grid_modeling", 4, 130), usual("UGS::SKELETON_grid_drawing", 5, 133),
          usual("UGS::SKELETON_grid_sketcher", 6, 130), shed,
          usual("UGS::SKELETON_grid_drawing_sheetzones", 11, 133)};
}

void AddSkeleton(const Records& records) {
  constexpr int16_t kBorders = 2, kAxes = 3;

  // The step is 100 in a metric part and 1 in an inch part. Both lists get built, and the one for
  // the format is used.
  for (const Grid& grid : records.ByFormat(Grids45(), Grids60(records.ByUnit(100, 1)))) {
    const auto record = NewCarried<SKELETON_grid>(grid.className, grid.numbers, grid.switches);
    record->spacing = grid.spacing;
    AddToSkeleton(records, record, grid.subtype, grid.color);
    // Comes after AddToSkeleton, since the Add in it sets record flags too.
    record->rmeFlags = Records::kOfGridsAndDrafting;
  }
  const auto color = records.ByFormat<uint16_t>(114, 76);
  AddToSkeleton(records, MakeShared<SKELETON_window_borders>(), kBorders, color,
                Records::kNormalWidth);
  AddToSkeleton(records, MakeShared<SKELETON_wcs>(), kAxes, color);
}

// The values go into the light's integers, so they are part of what is stored and mustn't be
// renumbered.
enum LightKind { kAmbient = 0, kDistant = 1, kEye = 2, kPoint = 3, kSpot = 4, kScene = 6 };

struct Light {
  const char* name;
  LightKind kind;
  double strength45, strength60;
  Dtk_pnt position, aim = {};
};

// These stand around the first picture, one unit away from the point that they aim at.
Light SceneLight(const char* name, double strength45, double strength60, const Dtk_dir& side) {
  constexpr double kMargin = 15.24, kFront = 685.8526346;

  const bool isFront = side.x == 0 && side.y == 0;
  // For the side {-1, 1, 1} the aim is (-162.956875, 85.6985417, 0), inside the edges of the
  // picture by the margin, and the light stands 0.577 off it along each axis. The front light aims
  // at (0, 0, 685.8526346) instead.
  const Dtk_pnt aim(side.x * (kHalfWidth - kMargin), side.y * (kHalfHeight - kMargin),
                    isFront ? kFront : 0);
  // The side needs no unit length, as it is divided by its own, but it mustn't be zero.
  return {name, kScene, strength45, strength60, aim + 1 / std::hypot(side.x, side.y, side.z) * side,
          aim};
}

void AddLight(const Records& records, const Light& light) {
  const auto record = MakeShared<LIGHT>();
  const auto &from = light.position, &to = light.aim;
  const bool isSpot = light.kind == kSpot;
  record->doubles = {records.ByFormat(light.strength45, light.strength60), 1, 1, 1};  // white
  // Makes fourteen numbers in all: strength, colour, position, aim and four more, of which the
  // last two are 15 and 0 for a spot, 5 and 2 for other kinds.
  record->doubles.insert(record->doubles.end(), {from.x, from.y, from.z, to.x, to.y, to.z, 1, 60,
                                                 isSpot ? 15. : 5., isSpot ? 0. : 2.});
  // Goes by kind, not by name: "Scene Ambient" counts as standard. Its integers are {0, 1, 0, 0,
  // 256, 4} in format 45 and {0, 0, 0, 256, 4, 0} in format 60, where an ambient light doesn't get
  // that flag.
  const bool isEye = light.kind == kEye, isStandard = light.kind != kScene;
  if (records.format == 45) {
    record->ints = {light.kind, isStandard, 0, isEye, 256, 4};
  } else {
    record->ints = {light.kind, isStandard && light.kind != kAmbient, isEye, 256, 4, 0};
  }
  auto& areas = records.AddNew<LIGHT_source>(PartList::kLightSources)->GetOptPointerValue();
  areas.SetName(light.name);
  areas.AddComplexRecord(record);
}

void AddLights(const Records& records) {
  const Light lights[] = {
      {"Standard Eye", kEye, 1, 1, {0, 0, 1}},
      {"Standard Z Distant", kDistant, 0.7, 0.7, {0, 0, 200}},
      {"Standard Z Point", kPoint, 1, 1, {82.55047692, 160.5224366, 92.08402107}},
      {"Standard Z Spot", kSpot, 1, 1, {82.01065996, 158.9149716, 90.61263857}},
      {"Standard Up-Right Distant", kDistant, 0.7, 0.7, {0.6963, 0.6963, 0.174}},
      {"Standard Up-Left Distant", kDistant, 0.7, 0.7, {-0.6666, 0.3333, 0.6666}},
      {"Scene Ambient", kAmbient, 0.15, 0.12, {0, 0, 1}},
      SceneLight("Scene Left Top", 0.45, 0.4, {-1, 1, 1}),
      SceneLight("Scene Top", 0.1, 0.1, {0, 1, 0}),
      SceneLight("Scene Right Top", 0.85, 0.68, {1, 1, 1}),
      SceneLight("Scene Front", 0.15, 0.15, {0, 0, 1}),
      SceneLight("Scene Left Bottom", 0.1, 0.23, {-1, -1, 1}),
      SceneLight("Scene Bottom", 0.1, 0.1, {0, -1, 0}),
      SceneLight("Scene Right Bottom", 0.1, 0.23, {1, -1, 1}),
  };
  for (const Light& light : lights) AddLight(records, light);
}

}  // namespace

// The records are const, but the part behind their pointer gets filled. Colours are given as
// numbers and not looked up in the palette here, so no step reads what an earlier one made.
void AddDisplay(const Records& records) {
  AddPalette(records);
  AddCreationLooks(records);
  records.part->link = MakeSketchColors(records.format);
  AddCutterDisplay(records);
  AddSkeleton(records);
  AddLights(records);
}

}  // namespace Dtk_Ugw::Seed
