// How the objects of a part are shown: background, lights, shadows, faceting. A new part takes
// these settings over as they are; most members have no known meaning.
#pragma once

#include "ugw/om/base/RM_entity.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

struct LAYOUT_canned;

// Everything is in the LIGHT among its record areas.
struct LIGHT_source : Named<"UGS::LIGHT_source", RM_entity> {};

// --- Settings in all formats ---

struct DISPLAY_background : Named<"UGS::DISPLAY_background", OM::SubObject> {
  FixedSizeTab<double, 12> colors;  // of four places: red, green, blue
  UgString<3> text;                 // this and the rest from format 50 on
  UnreadData<12> rest;

  void Serialize(Flux& f) override;
};

struct DISPLAY_face_analysis : Named<"UGS::DISPLAY_face_analysis", OM::SubObject> {
  Tab<double> values;
  UnreadData<178> restTo49;
  UgString<3> text;  // this, the number and the other rest from format 50 on
  int16_t number = 0;
  UnreadData<173> restFrom50;

  void Serialize(Flux& f) override;
};

struct DISPLAY_random_color : Named<"UGS::DISPLAY_random_color", OM::SubObject> {
  UnreadData<12> rest;

  void Serialize(Flux& f) override { f(rest); }
};

struct DISPLAY_view_expstat : Named<"UGS::DISPLAY_view_expstat", OM::SubObject> {
  int8_t flag = 0;

  void Serialize(Flux& f) override { f(flag); }
};

// --- Settings in later formats only ---

struct DISPLAY_IrayPlusAnimationSetting
    : Named<"UGS::DISPLAY_IrayPlusAnimationSetting", OM::SubObject> {
  FixedSizeTab<double, 4> values;
  FixedSizeTab<UgString<4>, 3> texts;
  UnreadData<54> rest;

  void Serialize(Flux& f) override { f(values, texts, rest); }
};

struct DISPLAY_IrayPlusRayTracedStudioRenderSetting
    : Named<"UGS::DISPLAY_IrayPlusRayTracedStudioRenderSetting", OM::SubObject> {
  FixedSizeTab<double, 2> values;
  UgString<4> text;
  UnreadData<107> rest;

  void Serialize(Flux& f) override { f(values, text, rest); }
};

namespace Display {

struct AmbientShadows : Named<"UGS::Display::AmbientShadows", OM::SubObject> {
  FixedSizeTab<double, 2> values;
  UnreadData<12> rest;

  void Serialize(Flux& f) override { f(values, rest); }
};

struct LWRTShadows : Named<"UGS::Display::LWRTShadows", OM::SubObject> {
  double value = 0;

  void Serialize(Flux& f) override { f(value); }
};

struct SoftShadows : Named<"UGS::Display::SoftShadows", OM::SubObject> {
  double value = 0;
  UnreadData<9> rest;

  void Serialize(Flux& f) override { f(value, rest); }
};

struct PartEmphasis : Named<"UGS::Display::PartEmphasis", OM::SubObject> {
  FixedSizeTab<double, 15> values;
  UnreadData<42> rest;

  void Serialize(Flux& f) override { f(values, rest); }
};

struct SimpleHighEndDisplay : Named<"UGS::Display::SimpleHighEndDisplay", OM::SubObject> {
  FixedSizeTab<double, 20> values;
  UgString<3> text;
  StrongLink<OM::StorableObject> link;

  void Serialize(Flux& f) override;
};

// Links the set of bodies that are shown in place of the part's own.
struct DisplayBodyContainer : Named<"UGS::Display::DisplayBodyContainer", OM::SubObject> {
  StrongLink<OM::StorableObject> bodies;

  void Serialize(Flux& f) override { f(bodies); }
};

struct FacetingOptions : Named<"UGS::Display::FacetingOptions", OM::SubObject> {};

struct FacetingOptionsAdvVisViews
    : Named<"UGS::Display::FacetingOptionsAdvVisViews", FacetingOptions> {
  UnreadData<5> rest;

  void Serialize(Flux& f) override { f(rest); }
};

struct FacetingOptionsShadedViews
    : Named<"UGS::Display::FacetingOptionsShadedViews", FacetingOptions> {
  double value = 0;
  StackSub subObjects;
  UnreadData<5> rest;
  JLTab<int32_t> numbers;

  void Serialize(Flux& f) override { f(value, subObjects, rest, numbers); }
};

struct FacetingTolerances : Named<"UGS::Display::FacetingTolerances", OM::SubObject> {};

struct FacetingTolerancesAdvVisViews
    : Named<"UGS::Display::FacetingTolerancesAdvVisViews", FacetingTolerances> {};

}  // namespace Display

// --- All of them together ---

// Each format has its own choice of the members. What a format doesn't store keeps its value.
struct DISPLAY_root : Named<"UGS::DISPLAY_root", RM_entity> {
  Tab<double> values;
  SubBloc<DISPLAY_face_analysis> faceAnalysis;
  SubBloc<DISPLAY_view_expstat> expansion;
  SubBloc<DISPLAY_background> background;
  SubBloc<DISPLAY_random_color> randomColor;

  StrongLink<LAYOUT_canned> layout;  // in formats 45 and 49 only
  UnreadData<34> rest45;
  UnreadData<68> rest49;

  // In the other formats.
  SubBloc<Display::SimpleHighEndDisplay> highEndDisplay;
  SubBloc<Display::LWRTShadows> lightweightShadows;
  SubBloc<Display::SoftShadows> softShadows;
  SubBloc<Display::AmbientShadows> ambientShadows;
  SubBloc<Display::PartEmphasis> emphasis;
  SubBloc<Display::DisplayBodyContainer> displayBodies;
  SubBloc<Display::FacetingOptionsShadedViews> faceting;
  SubBloc<DISPLAY_IrayPlusRayTracedStudioRenderSetting> rayTracing;
  SubBloc<DISPLAY_IrayPlusAnimationSetting> animation;
  StrongLink<OM::StorableObject> link;
  UnreadData<83> rest;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

}  // namespace Dtk_Ugw::UGS
