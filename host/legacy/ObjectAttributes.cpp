#include "host/legacy/ObjectAttributes.h"

namespace ZEK {

bool CheckToolkit(int code, const char* operation, const IEntity& entity, LossReport& losses) {
  if (code == 0) return true;
  losses.ReportLoss(entity, std::string("the toolkit refuses ") + operation + " (code " +
                                std::to_string(code) + ")");
  return false;
}

bool EntityObjects::Take(const UGW_RESULT<UGW_TAG>& made, const char* operation) {
  if (!Check(made.code, operation)) return false;
  Add(made.value);
  return true;
}

void EntityObjects::ApplyAttributes(const IdSet& renderStyles) const {
  const UTF8String name = entity_.Name();
  for (const UGW_TAG tag : tags_) {
    if (!name.IsEmpty()) Check(part.SetName(tag, name.Value()), "its name");
    Check(part.SetBlanked(tag, !entity_.IsVisible()), "its visibility");
  }
  ApplyRenderStyle(renderStyles);
}

void EntityObjects::ApplyRenderStyle(const IdSet& renderStyles) const {
  if (renderStyles.IsEmpty()) return;
  if (const auto colour = model.renderStyles.Find(renderStyles.At(0))) ApplyColour(*colour);
}

void EntityObjects::ApplyColour(const RGBColor& colour) const {
  for (const UGW_TAG tag : tags_) Check(part.SetColor(tag, colour), "its colour");
}

}  // namespace ZEK
