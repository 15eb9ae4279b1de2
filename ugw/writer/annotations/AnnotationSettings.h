// What the records of a callout need to know of it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/DrawingPmi/Dtk_Fdt.h"

namespace Dtk_Ugw {

struct NewPart;

// The look of a line, an arrow head or a text.
struct AnnotationStyle {
  static constexpr uint16_t kNoColor = 0x7FFF;

  uint16_t color = 216;  // an index into the part's palette
  int32_t font = 1, width = 1;
};

// Lengths are in units of the part, angles in degrees. Points are those of the annotation, before
// it is placed.
struct AnnotationSettings {
  // Where a text point is in its block: 1 to 9, row by row from the top left.
  static constexpr int32_t kMiddleLeft = 4;
  // Justification of lines.
  static constexpr int32_t kLeft = 1, kCentre = 2, kRight = 3;

  struct Line {
    std::string text;
    double width = 0;  // an estimate
  };
  std::vector<Line> lines;  // of all texts; the first text gives the rest
  Dtk_pnt symbolPoint;      // left end of the first line's foot
  AnnotationStyle style;
  std::string fontName;
  int32_t alignmentPosition = kMiddleLeft, justification = kLeft;
  double charHeight = 0, widthRatio = 1, heightFactor = 2;
  double fontGapFactor = 0, lineGapFactor = 1;  // of the gaps between characters and lines
  double letteringAngle = 0;

  struct Leader {
    enum StubSide : int32_t { kLeftOfText = 1, kRightOfText = 2 };
    // The line of text that the stub points at.
    static constexpr int32_t kFirstLine = 1, kMiddleLine = 2, kLastLine = 3;

    Dtk_pnt tip;  // of the arrow
    AnnotationStyle lineStyle, arrowStyle;
    int32_t arrowType = 201;
    double arrowLength = 0, arrowAngle = 30.9637, dotDiameter = 0;
    StubSide stubSide = kLeftOfText;
    double stubLength = 0, textToLineGap = 0, textOverStubFactor = 0.1;
    int32_t textAlignment = kFirstLine;
  };
  std::optional<Leader> leader;

  double GetWidth() const;  // of the widest line
};

// dtkErrorCannotCompute unless the annotation is a symbol with a text and at most one leader. A
// part of format 45 takes none without a leader.
Dtk_Result<AnnotationSettings> ReadAnnotationSettings(NewPart& part, const Dtk_Fdt& annotation);

// A callout that has every attribute which the settings are read from.
Dtk_FdtPtr MakeSampleAnnotation();

}  // namespace Dtk_Ugw
