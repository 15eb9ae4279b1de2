// The views of a part.
#pragma once

#include "ugw/om/base/RM_displayable_entity.h"

namespace Dtk_Ugw::UGS {

namespace Display {
struct Camera;
}

// --- What a view shows: the model or a drawing sheet ---

struct VIEW_reference_class : Named<"UGS::VIEW_reference_class", OM::SubObject> {};
struct VIEW_parametric_base : Named<"UGS::VIEW_parametric_base", VIEW_reference_class> {};
struct VIEW_modeling : Named<"UGS::VIEW_modeling", VIEW_parametric_base> {};

// The model in one of the standard views. One that is written must have both sub-objects: other
// readers take some of the bytes behind them for a part of these.
struct VIEW_canned : Named<"UGS::VIEW_canned", VIEW_modeling> {
  SubBloc<OM::SubObject> parameters;   // a VIEW_parametric
  SubBloc<OM::SubObject> perspective;  // a VIEW_perspective_relative
  int32_t firstStyle = 0, secondStyle = 0;
  int16_t thirdStyle = 2, fourthStyle = 4;
  StrongLink<Display::Camera> camera;

  void Serialize(Flux& f) override;

 private:
  void SerializeRest45(Flux& f);
  void SerializeLaterRest(Flux& f);
};

struct VIEW_drawing_sheet : Named<"UGS::VIEW_drawing_sheet", VIEW_reference_class> {
  int16_t first = 0;
  int32_t second = 0;

  void Serialize(Flux& f) override { f(first, second); }
};

struct VIEW_base : Named<"UGS::VIEW_base", RM_displayable_entity> {
  FixedSizeTab<double, 10> values;  // origin, box, scale
  JLTab<int32_t> numbers;
  SubBloc<VIEW_reference_class> shown;

  void Serialize(Flux& f) override;
};

// --- Parts of the above ---

struct VIEW_parametric : Named<"UGS::VIEW_parametric", OM::SubObject> {
  Tab<double> values;  // new ones get those that all standard views have

  void Serialize(Flux& f) override;
};

struct VIEW_perspective : Named<"UGS::VIEW_perspective", OM::SubObject> {};

struct VIEW_perspective_relative : Named<"UGS::VIEW_perspective_relative", VIEW_perspective> {
  FixedSizeTab<double, 3> values;  // the distance first

  void Serialize(Flux& f) override { f(values); }
};

struct VIEW_lw_shading_data : Named<"UGS::VIEW_lw_shading_data", OM::SubObject> {
  FixedSizeTab<double, 8> values;
  UgString<3> text;
  FixedSizeTab<int32_t, 5> numbers;

  void Serialize(Flux& f) override;
};

struct VIEW_reflection_data : Named<"UGS::VIEW_reflection_data", OM::SubObject> {
  FixedSizeTab<double, 4> values;
  UgString<3> text;

  void Serialize(Flux& f) override;
};

namespace View {

struct AdvancedStudio : Named<"UGS::View::AdvancedStudio", OM::SubObject> {
  void Serialize(Flux& f) override;
};

}  // namespace View

}  // namespace Dtk_Ugw::UGS
