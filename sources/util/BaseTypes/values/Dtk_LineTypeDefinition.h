// The line style of a curve. Curves refer to a definition by its index in the session's table.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

// The standard line styles. A number that is none of them counts as DTK_NO_PATTERN.
enum Dtk_FontLineType : uint32_t {
  DTK_NO_PATTERN = 0,
  DTK_SOLIDLINE = 1,
  DTK_DASHED = 2,
  DTK_PHANTOM = 3,
  DTK_CENTERLINE = 4,
  DTK_DOTTED = 5,
  DTK_LONG_DASHED = 6,
  DTK_DOTTED_DASHED = 7,
  DTK_BREAKLINE = 8,
};

// A named pattern of dashes, dots and gaps, with the standard style that comes closest to it. A
// definition without a pattern stands for that style itself.
class Dtk_LineTypeDefinition : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LINE_TYPE_DEFINITION;

  enum PatternType : uint32_t { kDash = 1, kDot = 2, kGap = 3 };
  struct BoldSegments {  // drawn where the curve changes its direction
    double thickness = 0, length = 0;
  };

  explicit Dtk_LineTypeDefinition(Dtk_string name, std::optional<BoldSegments> bold = {})
      : m_name(std::move(name)), m_boldSegments(bold) {}
  explicit Dtk_LineTypeDefinition(Dtk_FontLineType type)
      : m_name(""), m_closestFontLineType(type) {}

  static Dtk_SmartPtr<Dtk_LineTypeDefinition> Create(Dtk_string name,
                                                     std::optional<BoldSegments> bold = {}) {
    return new Dtk_LineTypeDefinition(std::move(name), bold);
  }
  static Dtk_SmartPtr<Dtk_LineTypeDefinition> Create(Dtk_FontLineType type) {
    return new Dtk_LineTypeDefinition(type);
  }
  Dtk_SmartPtr<Dtk_LineTypeDefinition> Clone() const { return new Dtk_LineTypeDefinition(*this); }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  const Dtk_string& GetName() const { return m_name; }
  Dtk_FontLineType GetClosestFontLineType() const { return m_closestFontLineType; }
  void SetClosestFontLineType(Dtk_FontLineType type) { m_closestFontLineType = type; }
  const std::optional<BoldSegments>& GetBoldSegments() const { return m_boldSegments; }

  void AddDash(double length) { m_pattern.PushBack({kDash, length}); }
  void AddDot() { m_pattern.PushBack({kDot, 0}); }
  void AddGap(double length) { m_pattern.PushBack({kGap, length}); }

  // dtkErrorOutOfRange behind the pattern; for the lengths also where no dash or gap stands.
  size_t GetPatternLength() const { return m_pattern.Count(); }
  Dtk_Result<PatternType> GetPatternType(size_t position) const;
  Dtk_Result<double> GetDashLength(size_t position) const { return GetLength(position, kDash); }
  Dtk_Result<double> GetGapLength(size_t position) const { return GetLength(position, kGap); }

 private:
  struct PatternElement {
    PatternType type;
    double length;
  };
  Dtk_Result<double> GetLength(size_t position, PatternType type) const;

  Dtk_string m_name;
  Dtk_FontLineType m_closestFontLineType = DTK_SOLIDLINE;
  Dtk_tab<PatternElement> m_pattern;
  std::optional<BoldSegments> m_boldSegments;
};
