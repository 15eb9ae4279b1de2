// Views, cameras, layouts and display settings. No part of format 60 that NX saved can be read
// here, so only these bytes hold its layouts.
#include <gtest/gtest.h>

#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/display/DisplayRecords.h"
#include "ugw/om/geometry/Datums.h"
#include "ugw/om/view/Camera.h"
#include "ugw/om/view/Layouts.h"
#include "ugw/om/view/Views.h"

namespace Dtk_Ugw::UGS {
namespace {

using ViewRecords = RecordFields;

TEST_F(ViewRecords, FieldsOfACamera) {
  // Takes number 0, so that the links below are 1, 2 and 3 and can't be mistaken for zeros.
  Add();
  Display::Camera camera;
  camera.angle = 1;
  camera.scale = 2;
  camera.frontZclip = 3;
  camera.backZclip = 4;
  camera.values = {5, 6};
  const auto perspective = MakeShared<VIEW_perspective_relative>();
  perspective->values = {7, 0, 0};
  camera.perspective = perspective;
  camera.eye = Add<POINT>();
  camera.target = Add<POINT>();
  camera.view = Add<VIEW_base>();
  camera.numbers = {4, 5, 6, 7};
  camera.first = 8;
  camera.second = 9;

  const std::string start = Doubles({1, 2, 3, 4, 5, 6});
  // The first 00 00 is the class number of the perspective, with its three doubles behind it. In
  // the row of numbers, eye 1 and target 2 come before the camera's own 4 to 7, and the view 3
  // comes last.
  const std::string middle = "00 00 " + Doubles({7, 0, 0}) + "00 " + Ints({1, 2, 4, 5, 6, 7, 3});
  // Format 60 has sixteen more bytes behind the doubles and one more number before 8 and 9.
  ExpectFields(camera, start + middle + Ints({8, 9}), start + "00*16 " + middle + Ints({0, 8, 9}));
}

TEST_F(ViewRecords, FieldsOfAStandardView) {
  Add();
  VIEW_canned view;
  view.firstStyle = 2;
  view.secondStyle = 3;
  view.thirdStyle = 4;
  view.fourthStyle = 5;
  view.camera = Add<Display::Camera>();

  // The first two styles take four bytes each, with 173 between them; the third and fourth take
  // only two.
  const std::string styles = Ints({2, 173, 3}), shortStyles = "04 00 05 00 01 00 ";
  const std::string doubles = "01 01 " + Doubles({0, 100, 50, 0, 0, 0});
  ExpectFields(view,
               "FF*4 00 FF*6 " + styles + "FF*4 01 00*7 " + shortStyles + doubles +
                   Doubles({-1, -1}) + "FF*2 00 FF*12 00*2 FF*2 01 00*3 FF*10 00*2 " +
                   "01 07 00 01 00 01 01",
               "FF*4 00 FF*10 " + styles + "01 00 " + shortStyles + "00*7 " + doubles +
                   "00 FF*12 00*2 FF*2 01 00*3 FF*10 00 FF*12 00 00 01 07 00 01 00 01 01");

  VIEW_parametric old, later;
  // The formats order these values differently: the 1 that ends the row in format 45 leads it in
  // format 60.
  EXPECT_EQ(OwnFields(old, 45), Bytes(Doubles({0, 0, 0, 0.35, 1})));
  EXPECT_TRUE(OwnFields(later, 60).starts_with(Bytes(Doubles({1, 0, 0, 0, 0.35}))));
  EXPECT_NEAR(later.values.at(5), 0.003490658504, 1e-12);
}

TEST_F(ViewRecords, FieldsOfALayout) {
  Add();
  const auto member = MakeShared<LAYOUT_member_view>();
  member->window = {1, 2, 3, 4};
  member->view = Add<VIEW_base>();
  LAYOUT_base layout;
  layout.members = {member};
  layout.caches = {Add()};
  layout.mainView = Add<VIEW_base>();
  layout.flag = 4;

  // The list of members has its count 1 and, for its only member, class number 0, the window and
  // the view 1. After the next 01 come the count of the caches, the cache 2 and the main view 3.
  // The flag 4 ends the layout.
  const std::string fields =
      "01 01 00*3 00 00 " + Doubles({1, 2, 3, 4}) + "01 00*3 01 " + Ints({1, 2, 3}) + "01 00 04";
  ExpectFields(layout, fields, fields);
}

// Each sub-object shows by the number of its class, which rises in the order of the file.
TEST_F(ViewRecords, PlacesOfTheDisplaySettings) {
  Add();
  // The ten sub-objects are of ten classes, which get the numbers 0 to 9 when they are first
  // written. Two that changed places in the file would still show rising numbers, but the gaps
  // between them would no longer fit.
  DISPLAY_root root;
  root.expansion = MakeShared<DISPLAY_view_expstat>();
  root.randomColor = MakeShared<DISPLAY_random_color>();
  root.lightweightShadows = MakeShared<Display::LWRTShadows>();
  root.softShadows = MakeShared<Display::SoftShadows>();
  root.ambientShadows = MakeShared<Display::AmbientShadows>();
  root.emphasis = MakeShared<Display::PartEmphasis>();
  root.displayBodies = MakeShared<Display::DisplayBodyContainer>();
  root.faceting = MakeShared<Display::FacetingOptionsShadedViews>();
  root.rayTracing = MakeShared<DISPLAY_IrayPlusRayTracedStudioRenderSetting>();
  root.animation = MakeShared<DISPLAY_IrayPlusAnimationSetting>();
  root.layout = Add<LAYOUT_canned>();
  root.link = Add();

  const std::string common = "FF*2 00 00 00 FF*2 01 00 00*12 ";
  // Format 45 has room for the first two sub-objects only; numbers 2 to 9 appear in format 60
  // alone. FF*2 stands where a sub-object is absent.
  ExpectFields(root, "00*32 " + common + "01 00*3 01 00*3 00*34",
               "00*80 " + common +
                   "FF*4 02 00 00*8 03 00 00*17 04 00 00*28 05 00 00*162 06 00 FF*4 FF*4 "
                   "07 00 00*8 FF*2 00*6 FF*2 08 00 00*124 FF*2 09 00 00*89 FF*4 02 00*3 00*83");
}

}  // namespace
}  // namespace Dtk_Ugw::UGS
