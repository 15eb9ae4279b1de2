/*
 * Turns the label data of a callout into toolkit records and creates notes or a label from them.
 * WriteCallout remembers the part's work coordinate system, lets a LabelWriter switch to the
 * callout's plane and create the objects, then gives them attributes and colour and switches back.
 * Problems on the way are recorded as losses in the shared EntityObjects and not thrown, so that
 * the way back is still reached.
 */
#include "host/legacy/AnnotationLabelWriter.h"

#include <algorithm>

#include "host/common/CalloutBuilder.h"
#include "host/common/CalloutPlane.h"
#include "host/common/FrameworkGeometry.h"
#include "sources/util/PolarAngle.h"

namespace ZEK {
namespace {

using namespace PMI3DAExtensionData;
using LabelData = AnnotationLabelExtensionData;

// The toolkit numbers as the framework does, within its ranges; else it gets their first code.
template <class Value>
int Code(Value value, int first, int last) {
  const int number = static_cast<int>(value);
  // With the range 1 to 9, 4 stays 4, while 0 and 12 both become 1.
  return number >= first && number <= last ? number : first;
}

// Serves one callout. It keeps references to the label and the objects, so both must outlive it.
class LabelWriter {
 public:
  LabelWriter(const LabelData& label, EntityObjects& objects)
      : label_(label),
        objects_(objects),
        part_(objects.part),
        plane_(label, objects.model.IsMetric()),
        origin_(label.origin.TransformBy(label.transform)) {}

  void Write() {
    // The plane comes first, because the objects are created while it is the work coordinate
    // system.
    if (!EnterPlane()) return;
    UGW_ANNOTATION* const annotations = part_.GetAnnotation();
    if (!annotations) return objects_.Lose("the toolkit takes no annotations");
    const std::vector<UGW_TEXT> texts = All<ALTextItem, UGW_TEXT>();
    if (texts.empty()) return objects_.Lose("has no text");
    if (label_.locatorType == LabelData::LocatorType::kLabel)
      return WriteLabel(*annotations, texts);
    // The notes share one origin, that of the label in the model.
    for (const UGW_TEXT& text : texts)
      objects_.Take(annotations->CreateNote(text, origin_), "a note");
  }

 private:
  bool EnterPlane() const {
    const Dtk_transfo& frame = plane_.Frame();
    const auto& points = plane_.LeaderPoints();
    const auto isFirst = [&](const Dtk_pnt& point) { return point == points[0]; };
    // Without leader points, or when they all coincide, the work system stays as it is. For an
    // empty list the predicate isn't called, so points[0] is never read there.
    if (std::ranges::all_of(points, isFirst)) return true;

    auto made =
        part_.CreateMatrix(NXDTKMakeVector(frame.GetXdir()), NXDTKMakeVector(frame.GetYdir()));
    // Each step runs only if the one before gave code 0, and takes its value: first the matrix,
    // then the coordinate system made from it. The code left at the end is thus that of the first
    // failure, and one check is enough.
    if (made.code == 0) made = part_.CreateCsys({}, made.value);
    if (made.code == 0) made.code = part_.SetWorkCsys(made.value);
    if (made.code == 0) made.code = part_.SetBlanked(made.value, true);
    return objects_.Check(made.code, "its plane");
  }

  void WriteLabel(UGW_ANNOTATION& annotations, const std::vector<UGW_TEXT>& texts) const {
    const std::vector<UGW_LEADER> leaders = All<ALLeaderItem, UGW_LEADER>();
    const std::vector<UGW_ARROW> arrows = All<ALArrowItem, UGW_ARROW>();
    if (leaders.empty() || arrows.empty())
      return objects_.Lose("is a label without leader or arrow");
    // Only a note of the loss: the label is still created, with the last text.
    if (texts.size() > 1) objects_.Lose("has several texts, of which a label keeps the last");
    objects_.Take(annotations.CreateLabel(texts.back(), leaders, arrows, origin_), "the label");
  }

  UGW_TEXT RecordOf(ALTextItem item) const {
    // The item is a copy, so the line added here and the settled values don't reach the label. A
    // text without lines thus goes out with one empty line.
    if (item.lines.empty()) item.lines.emplace_back();
    item = plane_.Settled(item);
    UGW_TEXT text{.alignment = Code(item.textAlignment, 1, 9),
                  .justification = Code(item.textJustification, 1, 3),
                  .lineWidth = Code(item.lineWidthType, 1, 3),
                  .textType = Code(item.textType, 1, 7),
                  .colour = item.textColor,
                  .font = Font(),
                  .origin = item.origin,
                  .size = item.size,
                  .angle = item.angle,
                  .height = item.height,
                  .aspectRatio = item.aspectRatio,
                  .gap = item.gap,
                  .lineSpacing = item.lineSpacing,
                  .lines = {}};
    for (const UTF8String& line : item.lines) text.lines.push_back(line.Value());
    return text;
  }

  UGW_LEADER RecordOf(const ALLeaderItem& item) const {
    UGW_LEADER leader{.pieces = {}, .direction = Code(item.leaderDirection, 1, 2)};
    for (const auto& segments : item.lineBreaks) {
      // Empty pieces are left out: pieces of 2, 0 and 1 segments give a leader of two pieces.
      if (segments.empty()) continue;
      UGW_LEADER_BREAK& piece = leader.pieces.emplace_back();
      for (const auto& [first, second] : segments) {
        piece.segments.push_back({plane_.ToPlane(first), plane_.ToPlane(second)});
      }
    }
    return leader;
  }

  UGW_ARROW RecordOf(const ALArrowItem& given) const {
    constexpr double kUsualIncludedAngle = 0.5;
    const ALArrowItem item = plane_.Settled(given);
    // An included angle of 0 leaves both angles to this code: the arrow follows the leader and
    // gets the usual opening.
    const bool isLeftToUs = item.includedAngle == 0;
    return {.arrowType = Code(item.arrowType, 1, 7),
            .fill = Code(item.arrowFillType, 0, 1),
            .origin = item.origin,
            .angle = isLeftToUs ? AngleOfLeader() : item.angle,
            .includedAngle =
                isLeftToUs ? kUsualIncludedAngle : item.includedAngle * MathUtil::kPI / 180,
            .width = item.width,
            .height = item.height};
  }

  template <class Item, class Record>
  std::vector<Record> All() const {
    // Picks the items of one kind in the order of the label, and the type of the item selects the
    // RecordOf that converts it. The order matters to WriteLabel, which uses the last text.
    std::vector<Record> records;
    for (const ALDataItem& item : label_.items) {
      if (const Item* wanted = std::get_if<Item>(&item)) records.push_back(RecordOf(*wanted));
    }
    return records;
  }

  int Font() const {
    constexpr int kFirstWithTahoma = 5, kFirstFont = 1;
    const bool hasTahoma = objects_.model.NXVersion() >= kFirstWithTahoma;
    const auto [code, font] = part_.FindFont(hasTahoma ? "Tahoma" : "blockfont", hasTahoma);
    // If the font can't be found, the text is still written, with the first font.
    return code == 0 ? font : kFirstFont;
  }

  // From its last point back to the one before.
  double AngleOfLeader() const {
    const auto& points = plane_.LeaderPoints();
    // A direction takes two points; with fewer the angle is 0. If the last two are (3, 1) and (1,
    // 1) in the plane, the way back points along +x, which also gives 0.
    if (points.size() < 2) return 0;
    const Dtk_dir back =
        plane_.FromModel(points[points.size() - 2]) - plane_.FromModel(points.back());
    return Dtk_PolarAngle2d(back);
  }

  const LabelData& label_;
  EntityObjects& objects_;
  UGW_PART& part_;
  const CalloutPlane plane_;
  const Position origin_;
};

}  // namespace

void WriteCallout(const IAnnotationCallout& callout, EntityObjects& objects) {
  using enum LabelData::LocatorType;
  const LabelData* label = FindExtensionData<LabelData>(callout);
  // Nothing to write means nothing lost, so this isn't reported.
  if (label && label->items.empty()) return;
  if (!label || (label->locatorType != kNote && label->locatorType != kLabel)) {
    return objects.Lose(kNeitherNoteNorLabel);
  }
  // Asked before anything changes. If the part can't tell its work system, there would be no way
  // back, and the callout isn't begun.
  const auto [code, workSystem] = objects.part.AskWorkCsys();
  if (!objects.Check(code, "its plane")) return;
  LabelWriter(*label, objects).Write();
  objects.ApplyAttributes({});
  objects.ApplyColour({0, 0, 0});
  // Reached also when Write gave up halfway; otherwise later objects would be created in the plane
  // of this callout.
  objects.Check(objects.part.SetWorkCsys(workSystem), "the way back from its plane");
}

}  // namespace ZEK
