// Annotations of the Zovuviz model from the items of a callout, whose points lie in its plane.
#pragma once

#include <optional>

#include "framework/ExtensionData.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/DrawingPmi/Dtk_CompositeText.h"
#include "sources/util/DrawingPmi/Dtk_Leader.h"

namespace ZEK {

inline constexpr const char* kNeitherNoteNorLabel = "is neither a note nor a label";
inline constexpr const char* kFurtherArrows =
    "has several arrows, of which part files keep the last";

// Nothing in the items is left to the consumer any more: sizes and spacings are set.
class CalloutBuilder {
 public:
  void AddText(const PMI3DAExtensionData::ALTextItem& item, const Dtk_string& font);
  // Each goes on where the one before has ended.
  void AddLeaderSegment(const Dtk_pnt& first, const Dtk_pnt& second);
  void SetArrow(const PMI3DAExtensionData::ALArrowItem& item);

  bool HasText() const { return texts_.GetNumTexts() > 0; }
  bool HasFurtherTips() const { return hasFurtherTips_; }  // beside that of the leader

  // Both need a text.
  Dtk_FdtPtr MakeNote(const Dtk_transfo& frame) const;
  Dtk_FdtPtr MakeLabel(const Dtk_transfo& frame) const;

 private:
  struct Arrow {
    Dtk_terminator_type type = TerminatorTypeClosedArrow;
    double width = 0;
    double angle = 0;  // in degrees
    std::optional<Dtk_pnt> tip;
  };

  Dtk_LeaderPtr Leader() const;
  Dtk_pnt FarEnd() const;
  Dtk_tab<Dtk_pnt> PointsBehind(const Dtk_pnt& tip) const;

  Dtk_CompositeText texts_;
  Dtk_tab<Dtk_pnt> leaderPoints_;
  Arrow arrow_;
  bool hasFurtherTips_ = false;
};

}  // namespace ZEK
