// Data that some entities carry beside their own: layer categories on a file or a component, the
// content of an annotation callout. A consumer announces the types that it understands.
#pragma once

#include <string_view>
#include <variant>
#include <vector>

#include "framework/Export.h"
#include "framework/IEntity.h"
#include "framework/Maths.h"

namespace ZEK {

struct ZEK_API ExtensionData {
  virtual ~ExtensionData() = default;
};

// Null when the entity carries none.
template <class Data>
const Data* FindExtensionData(const IEntity& entity) {
  return dynamic_cast<const Data*>(entity.ExtensionDataOfType(Data::kExtensionDataTypeId));
}

namespace LayerCategoryExtensionData {

struct Category {
  UTF8String name;
  UTF8String description;
  std::vector<int> layerNumbers;
};

struct ZEK_API CategoryExtensionData : ExtensionData {
  static constexpr std::string_view kExtensionDataTypeId = "B2682940-196C-4F9F-9B51-CBD6686027DA";

  std::vector<Category> categories;
};

}  // namespace LayerCategoryExtensionData

// Announced by a consumer that works with lower bounds of tolerances; no entity carries such data.
namespace TighterToleranceLowerBoundExtensionData {
inline constexpr std::string_view kExtensionData_TighterToleranceLowerBoundSupport =
    "5D0C6E0B-8B1F-4C86-9E53-2A7C0F4B91D7";
}

// Points are in the label's own coordinates.
namespace PMI3DAExtensionData {

struct ALTextItem {
  enum class TextJustification { kLeft = 1, kCentre = 2, kRight = 3 };

  std::vector<UTF8String> lines;
  Position origin;
  double size = 0;  // height of a capital; 0 leaves it to the consumer
  double height = 0;
  double aspectRatio = 1;
  double angle = 0;        // in radians
  double gap = 0;          // between characters, as a part of the size
  double lineSpacing = 0;  // as a part of the size; 0 leaves it to the consumer
  RGBColor textColor;
  TextJustification textJustification = TextJustification::kLeft;
  int textAlignment = 4;  // the anchor on the text's box, 1 (top left) to 9 (bottom right) by rows
  int textType = 1;       // 1 to 7
  int lineWidthType = 1;  // 1 to 3
};

struct ALLeaderItem {
  enum class LeaderDirection { kForward = 1, kBackward = 2 };
  struct Segment {
    Position first, second;
  };

  std::vector<std::vector<Segment>> lineBreaks;  // the pieces of the line between its breaks
  LeaderDirection leaderDirection = LeaderDirection::kForward;
};

struct ALArrowItem {
  enum class ArrowType { kClosed = 1, kOpen = 2, kCross = 3, kNone = 6 };
  enum class ArrowFillType { kHollow = 0, kFilled = 1 };

  ArrowType arrowType = ArrowType::kClosed;
  ArrowFillType arrowFillType = ArrowFillType::kHollow;
  Position origin;           // the tip
  double width = 0;          // along the leader; 0 leaves it to the consumer
  double height = 0;         // across; 0 leaves it to the consumer
  double angle = 0;          // in radians
  double includedAngle = 0;  // in degrees; 0 leaves it to the consumer
};

using ALDataItem = std::variant<ALTextItem, ALLeaderItem, ALArrowItem>;

struct ZEK_API AnnotationLabelExtensionData : ExtensionData {
  static constexpr std::string_view kExtensionDataTypeId = "0E5A3C9E-6B0B-4B0E-8F0D-7D1F3B1C52A4";

  enum class LocatorType { kUnknown = 0, kNote = 3, kLabel = 4 };

  LocatorType locatorType = LocatorType::kUnknown;
  std::vector<ALDataItem> items;
  Position origin;
  Matrix3d transform;  // takes the label's points into the model
};

}  // namespace PMI3DAExtensionData

}  // namespace ZEK
