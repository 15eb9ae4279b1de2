/*
 * Stores the display settings whose layout depends on the format or is longer than a line. The
 * background and the face analysis change their layout after format 49, while the root has one
 * layout for 45, one for 49 and one for the others. The root stores its settings as sub-objects
 * inside itself.
 */
#include "ugw/om/display/DisplayRecords.h"

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

constexpr int kLastOldFormat = 49;
const auto kNoSubObject = constant<int16_t>(-1);

}  // namespace

void DISPLAY_background::Serialize(Flux& f) {
  f(colors);
  if (f.format() <= kLastOldFormat) {
    f(constants<int32_t>(1, 2));
  } else {
    f(text, rest);
  }
}

void DISPLAY_face_analysis::Serialize(Flux& f) {
  const bool isOld = f.format() <= kLastOldFormat;
  // The size must be right before the values are stored. Going from 63 to 59 drops the last four.
  values.resize(isOld ? 63 : 59);
  f(values);
  if (isOld) {
    f(restTo49);
  } else {
    f(text, number, restFrom50);
  }
}

void Display::SimpleHighEndDisplay::Serialize(Flux& f) {
  f(values, text, link, constants<int8_t>(0, 5));
  f(constant<int32_t>(4), constant<int32_t>(1), constant<int32_t>(2));
  f(constants<int8_t>(0, 5), constants<int8_t>(1, 4));
}

void DISPLAY_root::Serialize(Flux& f) {
  RM_entity::Serialize(f);
  // In formats other than these three the table keeps the size it has.
  if (f.format() == 45) values.resize(4);
  if (f.format() == 49) values.resize(5);
  if (f.format() == 60) values.resize(10);
  f(values, faceAnalysis, expansion, background, randomColor);

  if (f.format() == 45) {
    f(constant<int32_t>(1), layout, rest45);
  } else if (f.format() == 49) {
    f(constants<int8_t>(-1, 6), layout, rest49);
  } else {
    // Places without a member get a fixed -1, so that the sub-objects after them keep their
    // positions.
    f(highEndDisplay, kNoSubObject, lightweightShadows, softShadows, ambientShadows, emphasis);
    f(displayBodies, kNoSubObject, kNoSubObject, faceting, kNoSubObject, rayTracing);
    f(kNoSubObject, animation, kNoSubObject, kNoSubObject, link, rest);
  }
}

void DISPLAY_root::CollectReferencedObjects(ReferencedObjects& objects) const {
  // The container lives inside the root, so the root has to name its bodies for it.
  if (const auto container = displayBodies.GetObject()) objects.Add(container->bodies);
}

}  // namespace Dtk_Ugw::UGS
