#include "ugw/writer/annotations/AnnotationWriting.h"

#include <algorithm>
#include <numbers>

#include "sources/util/entities/Dtk_Info.h"
#include "ugw/om/annotation/AnnotationRecords.h"
#include "ugw/om/annotation/Fonts.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/geometry/Datums.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/annotations/AnnotationLayout.h"
#include "ugw/writer/part/RecordAttributes.h"

// Numbers without a name are the same in all callouts, and their meaning isn't known.
namespace Dtk_Ugw {
namespace {

using Leader = AnnotationSettings::Leader;
using UGS::OM::OptPointerValue;
namespace PartList = UGS::PartList;

// Codes of record areas.
constexpr int32_t kLeaderPoint = 0xC080280, kLinePoints = 0xC100640, kTextFactors = 0xC1055C0,
                  kStyles = 0x949C0, kAnnotationOfView = 0x8010181, kViewOfAnnotation = 0x28010181;

// What the steps share that make the records of a callout.
struct AnnotationBuildContext {
  NewPart& part;
  const AnnotationSettings& settings;
  const AnnotationLayout& layout;
  UGS::DRAFT_base& annotation;

  void AddRecord(ShaPtr<UGS::RM_complex_record> record) const {
    annotation.GetOptPointerValue().AddComplexRecord(std::move(record), OptPointerValue::kJoin);
  }
  double SmallestGap() const { return part.FromMillimetres(0.0508); }
};

// An area holds one record or several.
template <class Record>
std::vector<ShaPtr<Record>> GetRecords(const UGS::RM_entity& entity) {
  JLTab<SubBloc<UGS::RM_complex_record>> items;
  if (const auto one = entity.FindValue<UGS::RM_one_complex_record_area>(Record::kRecordCode)) {
    items = {one->value};
  } else if (const auto all = entity.FindValue<UGS::RM_complex_record_area>(Record::kRecordCode)) {
    items = all->value;
  }
  std::vector<ShaPtr<Record>> records;
  for (const auto& item : items) {
    auto record = DynamicCast<Record>(item.GetObject());
    if (record) records.push_back(std::move(record));
  }
  return records;
}

double ToRadians(double degrees) { return degrees * std::numbers::pi / 180; }

// --- Text ---

// Each line is stored with the character that ends it.
void AddTextLines(const AnnotationSettings& settings, OptPointerValue& values) {
  constexpr char kNextLine = 0x0D, kEndOfText = 0x03;
  constexpr double kWidthUnits = 63.90447;  // in the height of a character

  for (const AnnotationSettings::Line& line : settings.lines) {
    const bool isLast = &line == &settings.lines.back();
    const auto record = MakeShared<UGS::EDTEXT>();
    record->strings4[0] = line.text + (isLast ? kEndOfText : kNextLine);
    record->ints[0] = static_cast<int32_t>(line.width / settings.charHeight * kWidthUnits);
    values.AddComplexRecord(record, OptPointerValue::kJoin);
  }
}

ShaPtr<UGS::ANN_TEXT_dim_or_main_text> AddMainText(const AnnotationBuildContext& context) {
  const auto& [part, settings, layout, annotation] = context;
  const auto& [x, y, z] = layout.textPoint;
  const double appendedHeight = part.FromMillimetres(3.5);  // of texts beside the main one

  const auto text = MakeShared<UGS::ANN_TEXT_dim_or_main_text>();
  text->SetRecordFlags(3, 3, 1);
  text->style = {2, 0, 1, 0, 3};
  text->values = {x, y, z, 0, layout.textWidth, appendedHeight, settings.charHeight, 1, 1, 1};
  text->justification = static_cast<int8_t>(settings.justification);
  if (settings.leader) text->lineAlignment = static_cast<int8_t>(settings.leader->textAlignment);
  AddTextLines(settings, text->GetOptPointerValue());
  part.records->AddToPartTab(PartList::kAnnotationPieces, text);
  return text;
}

void AddTextBlock(const AnnotationBuildContext& context,
                  const ShaPtr<UGS::ANN_TEXT_dim_or_main_text>& text) {
  const auto& [part, settings, layout, annotation] = context;
  auto& fonts =
      dynamic_cast<UGS::UGFONT_table&>(*part.records->GetFirstInPartTab(PartList::kFontTables));
  const int32_t font = FindOrAddFont(fonts, settings.fontName, part.format());
  const int32_t width = settings.style.width, color = settings.style.color;

  const auto block = MakeShared<UGS::TXTBL1>();
  block->doubles = {
      settings.symbolPoint.x, settings.symbolPoint.y, ToRadians(settings.letteringAngle),
      settings.charHeight,    layout.textWidth,       layout.textHeight,
      settings.charHeight,    settings.widthRatio,    settings.fontGapFactor,
      settings.lineGapFactor};
  block->links[0] = text;
  if (part.format() == 45) {
    block->ints = {width, settings.justification, color, 1, font};
  } else {
    block->ints = {1, font, width, settings.justification, color};
  }
  context.AddRecord(block);
}

// --- Leader ---

template <class Line>
void AddLine(const AnnotationBuildContext& context, const Dtk_pnt& from, const Dtk_pnt& to,
             int32_t kind) {
  const auto line = MakeShared<Line>();
  line->SetRecordFlags(1, 3, 1);
  line->GetOptPointerValue().AddDoubleRecordArea(kLinePoints, {from.x, from.y, to.x, to.y});
  context.part.records->AddToPartTab(PartList::kAnnotationPieces, line);

  const auto block = MakeShared<UGS::LINEBK>();
  block->links[0] = line;
  block->ints = {kind, 3};
  context.AddRecord(block);
}

// The arrow head's direction is that of the leader, away from the tip.
void AddArrowBlock(const AnnotationBuildContext& context, const Leader& leader) {
  const Dtk_dir direction = context.layout.stubEnd - leader.tip;
  const int32_t filling = leader.arrowType / 100, shape = leader.arrowType % 100 + 256;
  const auto block = MakeShared<UGS::ARWBLK>();
  block->doubles = {leader.tip.x,
                    leader.tip.y,
                    direction.PolarAngle(),
                    context.SmallestGap(),
                    ToRadians(leader.arrowAngle),
                    context.part.FromMillimetres(1.013)};
  if (context.part.format() == 45) {
    block->ints = {filling, shape, 3};
  } else {
    block->ints = {shape, 3, filling};
  }
  context.AddRecord(block);
}

void AddLabelBlock(const AnnotationBuildContext& context, const Leader& leader) {
  const auto block = MakeShared<UGS::PBLBL4>();
  block->doubles = {leader.arrowLength,           leader.stubLength,
                    leader.textToLineGap,         context.SmallestGap(),
                    ToRadians(leader.arrowAngle), leader.dotDiameter};
  const int32_t first[] = {context.settings.alignmentPosition,
                           leader.textAlignment * 4 + 3,
                           3,
                           leader.arrowType % 100,
                           leader.stubSide,
                           2,
                           1,
                           2};
  const int32_t last[] = {leader.arrowType / 100, 216, 1};
  std::ranges::copy(first, block->ints.begin());
  std::ranges::copy(last, block->ints.end() - std::ssize(last));
  context.AddRecord(block);
}

// Where the arrow points: at no object, only at a place.
void AddLeaderPoint(const AnnotationBuildContext& context, const Dtk_pnt& tip) {
  context.AddRecord(MakeShared<UGS::ANASOC>());
  context.annotation.GetOptPointerValue().AddDoubleRecordArea(kLeaderPoint, {tip.x, tip.y});
}

void AddLeader(const AnnotationBuildContext& context, const Leader& leader) {
  enum { kLeaderLine = 260, kStubLine = 261 };

  const AnnotationLayout& layout = context.layout;
  AddArrowBlock(context, leader);
  AddLine<UGS::ANN_LINE_stub_line>(context, layout.stubStart, layout.stubEnd, kStubLine);
  AddLine<UGS::ANN_LINE_dimension_line1>(context, leader.tip, layout.stubEnd, kLeaderLine);
  AddLabelBlock(context, leader);
  context.annotation.SetStubTextFactor(leader.textOverStubFactor);
}

// --- Both kinds ---

void AddNoteBlock(const AnnotationBuildContext& context) {
  const auto block = MakeShared<UGS::PBNOT3>();
  for (const size_t length : {0, 1, 3}) {
    block->doubles[length] = context.part.FromMillimetres(block->doubles[length]);
  }
  context.AddRecord(block);
}

void AddAnnotationValueAreas(const AnnotationBuildContext& context) {
  const auto block = MakeShared<UGS::PBFMDP>(context.settings.heightFactor);
  block->doubles[1] = context.SmallestGap();
  context.AddRecord(block);

  const Leader leader = context.settings.leader.value_or(Leader());
  JLTab<int32_t> styles;
  for (const AnnotationStyle& style : {leader.lineStyle, leader.lineStyle, leader.arrowStyle}) {
    styles.insert(styles.end(), {style.color, style.font, style.width});
  }
  OptPointerValue& values = context.annotation.GetOptPointerValue();
  values.AddDoubleRecordArea(kTextFactors, {0.001, 0.002, 1.003, 1.004});
  values.AddIntRecordArea(kStyles, std::move(styles));
}

void SetLayout(const AnnotationBuildContext& context) {
  UGS::DRAFT_base& annotation = context.annotation;
  UGS::DRAFT_base::Layout layout;
  layout.assocPoint = MakeShared<UGS::ASSOC_annotation_point>();
  layout.lowestCorner = context.layout.box.min;
  layout.highestCorner = context.layout.box.max;
  layout.horizontalBeforeGapFactor = layout.verticalAboveGapFactor = 0.5;
  annotation.SetLayout(layout);

  const auto scale = [&part = context.part](double& length) {
    length = part.FromMillimetres(length);
  };
  scale(annotation.breakSetting.GetObject()->gap);
  scale(annotation.foreshortening.GetObject()->width);
  scale(annotation.foreshortening.GetObject()->height);
}

ShaPtr<UGS::DRAFT_base> MakeAnnotation(int format, bool hasLeader) {
  ShaPtr<UGS::DRAFT_base> annotation;
  if (format == 45) {
    annotation = MakeShared<UGS::ANN_LABEL>();
  } else if (hasLeader) {
    annotation = MakeShared<UGS::Annot::LabelObject>();
  } else {
    annotation = MakeShared<UGS::Annot::BasicNote>();
  }
  annotation->SetRecordFlags(hasLeader ? 2 : 1, 3, 0);
  return annotation;
}

// The records know the orientation of the annotation's plane, and hold points along its axes. False
// when there is no such plane.
bool MoveToPlane(AnnotationSettings& settings, const Dtk_transfo& placement,
                 const UGS::MATRIX& plane) {
  Dtk_transfo toPlane = plane.GetTransfo();
  if (toPlane.Invert() != 0) return false;
  toPlane = toPlane * placement;
  settings.symbolPoint = toPlane.TransformPoint(settings.symbolPoint);
  if (settings.leader) settings.leader->tip = toPlane.TransformPoint(settings.leader->tip);
  return true;
}

void LinkAnnotationToViews(UGS::RM_part& part, const ShaPtr<UGS::DRAFT_base>& annotation) {
  for (const ShaPtr<UGS::RM_entity>& view : part.GetPartTabList(PartList::kViews)) {
    view->GetOptPointerValue().AddLinkRecord(kAnnotationOfView, annotation, OptPointerValue::kJoin);
    annotation->GetOptPointerValue().AddLinkRecord(kViewOfAnnotation, view, OptPointerValue::kJoin);
  }
}

// The annotation with its text and lines, which are listed in the part; it is not.
ShaPtr<UGS::DRAFT_base> BuildAnnotationRecords(NewPart& part, const AnnotationSettings& settings,
                                               const AnnotationLayout& layout) {
  auto annotation = MakeAnnotation(part.format(), settings.leader.has_value());
  const AnnotationBuildContext context{part, settings, layout, *annotation};
  if (settings.leader) AddLeaderPoint(context, settings.leader->tip);
  AddTextBlock(context, AddMainText(context));
  if (settings.leader) {
    AddLeader(context, *settings.leader);
  } else {
    AddNoteBlock(context);
  }
  AddAnnotationValueAreas(context);
  SetLayout(context);
  return annotation;
}

std::string GetAnnotationName(const Dtk_Fdt& entity) {
  const Dtk_string name = entity.GetName();
  return name.IsEmpty() ? "Annotation" : name.ToUtf8();
}

}  // namespace

int WriteAnnotation(NewPart& part, const Dtk_FdtPtr& entity) {
  if (!entity) return dtkErrorNullPointer;
  Dtk_Result<AnnotationSettings> read = ReadAnnotationSettings(part, *entity);
  if (!read) return read.status;
  AnnotationSettings& settings = read.value;
  const auto matrix = MakeShared<UGS::MATRIX>(entity->GetTransfo());
  if (!MoveToPlane(settings, entity->GetTransfo(), *matrix))
    return part.Refuse(dtkErrorCannotCompute, "its placement spans no plane");

  const AnnotationLayout layout(settings);
  const auto annotation = BuildAnnotationRecords(part, settings, layout);
  annotation->GetOptPointerValue().SetName(GetAnnotationName(*entity));
  annotation->SetOriginPoint(matrix->GetTransfo().TransformPoint(layout.textPoint));
  annotation->GetOptPointerValue().AddLinkRecord(UGS::kOrientationArea, matrix);
  SetDisplayFromInfo(*annotation, entity->GetInfo(), part.colors.get());
  part.records->AddToPartTab(PartList::kMatrices, matrix);
  part.records->AddToPartTab(PartList::kAnnotations, annotation);
  LinkAnnotationToViews(*part.records, annotation);
  return dtkNoError;
}

int32_t FindOrAddFont(UGS::UGFONT_table& table, std::string_view name, int format) {
  std::vector<std::string> names;
  if (format == 45) {
    for (const auto& font : GetRecords<UGS::FTE>(table)) names.push_back(font->strings3[0].text);
  } else {
    for (const auto& font : table.entries) names.push_back(font.GetObject()->name.text);
  }
  const auto found = std::ranges::find(names, name);
  if (found != names.end()) return static_cast<int32_t>(found - names.begin()) + 1;
  if (name.empty()) return 1;

  if (format == 45) {
    const auto font = MakeShared<UGS::FTE>();
    font->strings3[0] = name;
    table.GetOptPointerValue().AddComplexRecord(font, OptPointerValue::kJoin);
  } else {
    table.entries.push_back(MakeShared<UGS::UGFONT_entry>(name));
  }
  return static_cast<int32_t>(names.size()) + 1;
}

std::vector<AnnotationTextLine> GetTextLines(const UGS::ANN_TEXT_dim_or_main_text& text) {
  std::vector<AnnotationTextLine> lines;
  for (const auto& record : GetRecords<UGS::EDTEXT>(text)) {
    std::string line = record->strings4[0].text;
    if (!line.empty()) line.pop_back();
    lines.push_back({std::move(line), record->ints[0]});
  }
  return lines;
}

}  // namespace Dtk_Ugw
