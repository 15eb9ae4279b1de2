// One entity on its way into a part: the objects that the toolkit makes of it, their name,
// visibility and colour, and what is lost of it.
#pragma once

#include "host/legacy/LegacyModel.h"

namespace ZEK {

// Whatever the toolkit has refused is a loss of the thing with this name. True for the code 0.
bool CheckToolkit(int code, const char* operation, const IEntity& entity, LossReport& losses);

class EntityObjects {
 public:
  EntityObjects(LegacyModel& model, UGW_PART& part, const IEntity& entity)
      : model(model), part(part), entity_(entity) {}

  bool Check(int code, const char* operation) const {
    return CheckToolkit(code, operation, entity_, model.losses);
  }
  void Lose(const UTF8String& reason) const { model.losses.ReportLoss(entity_, reason); }
  // Keeps the tag of an object that was made.
  bool Take(const UGW_RESULT<UGW_TAG>& made, const char* operation);
  void Add(UGW_TAG tag) { tags_.push_back(tag); }
  const UGW_TAGS& Tags() const { return tags_; }

  // Name and visibility of the entity, and the colour of the first of these styles.
  void ApplyAttributes(const IdSet& renderStyles) const;
  void ApplyRenderStyle(const IdSet& renderStyles) const;
  void ApplyColour(const RGBColor& colour) const;

  LegacyModel& model;
  UGW_PART& part;

 private:
  const IEntity& entity_;
  UGW_TAGS tags_;
};

}  // namespace ZEK
