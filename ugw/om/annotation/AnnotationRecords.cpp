/*
 * Fills and stores the records that place an annotation and describe its text and lines. An origin
 * passes through SetOrigin, which rounds it to float precision, whether it comes from a whole
 * layout or from a single point. DRAFT_base has one layout for format 45 and another for all other
 * formats; its members are shared by both.
 */
#include "ugw/om/annotation/AnnotationRecords.h"

#include <algorithm>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

FixedSizeTab<float, 3> ToFloats(const FixedSizeTab<double, 3>& point) {
  FixedSizeTab<float, 3> floats;
  std::ranges::transform(point, floats.begin(), [](double x) { return static_cast<float>(x); });
  return floats;
}

}  // namespace

void ASSOC_annotation_point::SetAssocPointData(const Dtk_pnt& newPoint) {
  // Whatever links and view held before is overwritten, so only the new coordinates remain.
  links.fill(std::byte{0xFF});
  point = {newPoint.x, newPoint.y, newPoint.z};
  view.fill(std::byte{0xFF});
}

void ASSOC_annotation_point::Serialize(Flux& f) {
  ASSOC::Serialize(f);
  f(links, point, view);
}

void Annot::BreakSetting::Serialize(Flux& f) { f(gap, constant<int8_t>(0)); }

void DRAFT_base::SetLayout(const Layout& layout) {
  SetOrigin(layout.origin);
  assocPoint = layout.assocPoint;
  verticalAboveGapFactor = static_cast<float>(layout.verticalAboveGapFactor);
  verticalBelowGapFactor = static_cast<float>(layout.verticalBelowGapFactor);
  horizontalBeforeGapFactor = static_cast<float>(layout.horizontalBeforeGapFactor);
  horizontalAfterGapFactor = static_cast<float>(layout.horizontalAfterGapFactor);
  // The z of both corners is dropped: (1, 2, 0) and (5, 4, 0) become 1, 2, 5, 4.
  box = {layout.lowestCorner.x, layout.lowestCorner.y, layout.highestCorner.x,
         layout.highestCorner.y};
}

void DRAFT_base::SetOriginPoint(const Dtk_pnt& point) {
  SetOrigin(point);
  const auto place = MakeShared<ATTDIS>();
  // Copies the origin after rounding, while the associated point below gets the full value. An x
  // of 0.1 is about 0.1000000015 here and stays 0.1 there.
  std::ranges::copy(origin, place->doubles.begin());
  GetOptPointerValue().AddComplexRecord(place);
  if (const auto target = assocPoint.GetTarget()) target->SetAssocPointData(point);
}

void DRAFT_base::SetOrigin(const Dtk_pnt& point) {
  std::ranges::copy(ToFloats({point.x, point.y, point.z}), origin.begin());
}

void DRAFT_base::Serialize(Flux& f) {
  RM_displayable_entity::Serialize(f);
  f.format() == 45 ? Serialize45(f) : SerializeLater(f);
}

// Break setting, foreshortening, unit factor and symbol aspect ratio have no field in this layout,
// so reading leaves them as they are.
void DRAFT_base::Serialize45(Flux& f) {
  f(kindCode, constant<int8_t>(0), assocPoint, constants<int8_t>(-1, 14), constants<int8_t>(0, 8));
  f(verticalAboveGapFactor, verticalBelowGapFactor);
  f(horizontalBeforeGapFactor, horizontalAfterGapFactor);
  f(constants<int8_t>(-1, 8), constants<int8_t>(0, 7), constants<int8_t>(-1, 4));

  // Serves both directions: saving writes the converted values, reading replaces them, and the
  // copy back then brings them into the origin.
  auto floats = ToFloats(origin);
  f(floats);
  std::ranges::copy(floats, origin.begin());
  f(box, fixedBytes("0100FFFF000000"));
}

void DRAFT_base::SerializeLater(Flux& f) {
  f(kindCode, assocPoint, constants<int8_t>(-1, 22), breakSetting, foreshortening);
  f(constant<int32_t>(-1), constants<int32_t>(0, 2));
  f(verticalAboveGapFactor, verticalBelowGapFactor);
  f(horizontalBeforeGapFactor, horizontalAfterGapFactor);
  f(unitFactor, constant<int32_t>(0), constants<int8_t>(-1, 8), constant<int32_t>(0));
  f(constant<int8_t>(6), reservedA, origin, constant<int32_t>(-1), box);
  f(constant<int16_t>(1), constant<int16_t>(-1));
  f(reservedB, symbolAspectRatio, constant<int32_t>(0));
}

// Leaves justification and lineAlignment alone, although they are stored with the rest.
void ANN_TEXT_dim_or_main_text::InitMainTextPlaceholder() {
  SetRecordFlags(3, 3, 1);
  style = {2, 0, 1, 0, 3};
  values = {0.03f, 0.031f, 0.032f, 0.033f, 33.9719f, 3.5034f, 3.5035f, 1.036f, 1.037f, 1.038f};
}

void ANN_TEXT_dim_or_main_text::Serialize(Flux& f) {
  ANN_SUBENT_text::Serialize(f);
  f(style, values, justification, lineAlignment);
}

void ANN_LINE::Serialize(Flux& f) {
  ANN_SUBENT_geom::Serialize(f);
  f(number, style);
}

}  // namespace Dtk_Ugw::UGS
