// The line from an annotation to what it speaks of, with its arrow head.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "sources/util/Handles.h"

enum Dtk_terminator_type : unsigned {
  TerminatorTypeNone = 0,
  TerminatorTypeOpenArrow = 1,
  TerminatorTypeClosedArrow = 2,
  TerminatorTypeFillArrow = 3,
  TerminatorTypeCrossArrow = 4,
  TerminatorTypeCircle = 5,
  TerminatorTypeFilledCircle = 6,
  TerminatorTypeSquare = 7,
  TerminatorTypeFilledSquare = 8,
  TerminatorTypeSlash = 9,
  TerminatorTypeCrossedCircle = 10,
  TerminatorTypeXCircle = 11,
  TerminatorTypeTriangle = 12,
  TerminatorTypeFilledTriangle = 13,
  TerminatorTypePlus = 14,
  TerminatorTypeXCross = 15,
  TerminatorTypeIntegral = 16,
  TerminatorTypeCircleCenter = 17,
  TerminatorTypeDoubleOpenArrow = 18,
  TerminatorTypeDoubleCloseArrow = 19,
  TerminatorTypeDoubleFillArrow = 20,
  TerminatorTypeDoubleTriangle = 21,
  TerminatorTypeTopOpenArrow = 22,
  TerminatorTypeBottomOpenArrow = 23,
  TerminatorTypeTopFillArrow = 24,
  TerminatorTypeBottomFillArrow = 25,
  TerminatorTypeDoubleCrossArrow = 26,
};

// What a leader with an application zone points at.
struct Dtk_ApplicationZone {
  enum Type : unsigned { Default = 0, AllAround = 1, AllOver = 2 };
  Type type = Default;
  Dtk_tab<Dtk_EntityPtr> geometries;
};

class Dtk_transfo;

class Dtk_Leader : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LEADER;

  struct ArrowHead {
    Dtk_InfoPtr info;  // its own attributes; never null
    Dtk_terminator_type type = TerminatorTypeOpenArrow;
    Dtk_pnt location;   // the tip
    Dtk_dir reference;  // along the leader, as long as the arrow is wide
    Dtk_dir axis;       // across it, half as long as the arrow is high

    double Width() const { return reference.Norm(); }
    double Height() const { return 2 * axis.Norm(); }
  };
  struct ArrowSize {
    double width = 0, height = 0;
  };

  // From the tip of the arrow through the points. The arrow lies in the XY plane of its annotation.
  static Dtk_LeaderPtr Create(const ArrowSize& size, const Dtk_pnt& location,
                              Dtk_terminator_type type, const Dtk_tab<Dtk_pnt>& points);
  Dtk_Leader& operator=(const Dtk_Leader&) = delete;  // copies are made by Clone

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }
  Dtk_LeaderPtr Clone() const;  // shares the extension line, nothing else

  const Dtk_InfoPtr& GetInfo() const { return m_info; }  // of the line; never null
  const ArrowHead& GetArrowHead() const { return m_arrow; }
  void SetArrowSize(const ArrowSize& size);
  void SetArrowLocation(const Dtk_pnt& location) { m_arrow.location = location; }

  // The line as a polyline, the tip first, with the look set below.
  Dtk_CurvePtr GetLeaderCurve() const;
  void SetRecordsColor(const Dtk_RGB& color);
  void SetRecordsLineType(uint32_t lineType);
  void SetRecordsThickness(double millimetres);

  enum Type : unsigned { TypeUnknown = 0, TypeLinear = 1, TypeAngular = 2 };
  Type GetLeaderType() const { return m_type; }
  Dtk_ApplicationZone GetApplicationZone() const;  // with copies of its geometry
  void SetApplicationZone(const Dtk_ApplicationZone& zone) { m_zone = zone; }
  bool GetAllAroundEnabled() const { return m_allAround; }
  void SetAllAroundEnabled(bool enabled) { m_allAround = enabled; }
  double GetStubDelta() const { return m_stubDelta; }
  void SetStubDelta(double delta) { m_stubDelta = delta; }
  const Dtk_EntityPtr& GetExtensionLine() const { return m_extension; }
  void SetExtensionLine(const Dtk_EntityPtr& line) { m_extension = line; }
  void SetExtensionLinePoints(const Dtk_tab<Dtk_pnt>& points);  // no points change nothing
  Dtk_tab<Dtk_pnt> GetExtensionLinePoints() const;

  void Transform(const Dtk_transfo& transform);

 private:
  Dtk_Leader();
  Dtk_Leader(const Dtk_Leader&) = default;

  Dtk_InfoPtr m_info;
  ArrowHead m_arrow;
  double m_stubDelta = 0;
  Type m_type = TypeUnknown;
  Dtk_ApplicationZone m_zone;
  Dtk_tab<Dtk_pnt> m_points;
  Dtk_InfoPtr m_look;  // of the curve
  bool m_allAround = false;
  Dtk_EntityPtr m_extension;
};
