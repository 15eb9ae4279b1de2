#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/DrawingPmi/Dtk_CompositeText.h"
#include "sources/util/DrawingPmi/SymbolFontMaps.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/entities/Dtk_Info.h"

namespace {

constexpr double kPi = std::numbers::pi;

// The point of the box at s and t, each from 0 to 1.
Dtk_pnt PointOf(const Dtk_Oriented2dBBox& box, double s, double t) {
  return box.bottom_left + s * box.x_length * box.x_local_vector +
         t * box.y_length * box.y_local_vector;
}

struct RandomPlace {
  std::mt19937 random{11};

  double Number(double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
  }
  Dtk_dir Direction() { return {Number(-1, 1), Number(-1, 1), Number(-1, 1)}; }

  Dtk_transfo Similarity() {
    Dtk_transfo transform;
    transform.SetAxisRotation(Direction().GetNormalized(), Number(-kPi, kPi));
    transform.SetOrigin(100 * Direction());
    transform.SetScale(Number(0.1, 30));
    return transform;
  }
  Dtk_Oriented2dBBox Box() {
    const Dtk_transfo frame = Similarity();
    auto box =
        Dtk_Oriented2dBBox::InPlane({frame.GetOrigin(), 3 * frame.GetZdir()}, 2 * frame.GetXdir());
    box.SetXLength(Number(-50, 50));
    box.SetYLength(Number(-50, 50));
    return box;
  }
};

TEST(TextBox, HasItsAnchorAtThePoint) {
  const Dtk_pnt point{3, -2, 7};
  RandomPlace places;
  for (unsigned code = 0; code <= 8; ++code) {
    Dtk_Oriented2dBBox box = places.Box();
    box.PlaceAtAnchor(point, static_cast<Dtk_anchor_type>(code));
    const double across[] = {0, 0.5, 1}, up[] = {1, 0.5, 0};  // rows from the top
    EXPECT_EQ(PointOf(box, across[code % 3], up[code / 3]), point) << code;
  }
}

TEST(TextBox, MovesWithItsCorners) {
  RandomPlace places;
  for (int i = 0; i < 200; ++i) {
    const Dtk_Oriented2dBBox box = places.Box();
    const Dtk_transfo transform = places.Similarity();
    Dtk_Oriented2dBBox moved = box;
    moved.Transform(transform);
    for (const double s : {0, 1})
      for (const double t : {0, 1})
        EXPECT_TRUE(
            PointOf(moved, s, t).IsEqual(transform.TransformPoint(PointOf(box, s, t)), 1e-9));
    EXPECT_GE(moved.x_length, 0);
    EXPECT_NEAR(moved.x_local_vector.Norm(), 1, 1e-12);
  }
}

TEST(TextBox, KeepsTheDirectionsOfAnEmptyBox) {
  Dtk_Oriented2dBBox box;
  box.SetXLength(-2);
  EXPECT_EQ(PointOf(box, 1, 0), (Dtk_pnt{2, 0, 0}));
  box.SetXLength(0);
  box.Transform(Dtk_transfo({0, 2, 0}, {-2, 0, 0}, {0, 0, 2}, {}));
  EXPECT_EQ(box.y_local_vector, Dtk_dir(-1, 0, 0));
  EXPECT_EQ(box.y_length, 0);
}

TEST(Text, ScalesItsCharactersWithTheModel) {
  const Dtk_transfo inches({25.4, 0, 0}, {0, 25.4, 0}, {0, 0, 25.4}, {1, 0, 0});
  const auto frameLine = Dtk_AxisSystem::Create();
  Dtk_Text text;
  text.frame = {DTK_FRAME_TYPE_RECTANGLE, {frameLine, nullptr}};
  text.Transform(inches);
  EXPECT_DOUBLE_EQ(text.style.char_height, 3.5 * 25.4);
  EXPECT_DOUBLE_EQ(text.style.char_width, 2.1 * 25.4);
  EXPECT_EQ(text.style.ratio, 1);
  EXPECT_EQ(frameLine->GetTransfo(), inches);
  text.Translate({0, 0, 4});
  EXPECT_EQ(text.outer_box.bottom_left, (Dtk_pnt{1, 0, 4}));
  EXPECT_EQ(frameLine->GetTransfo().GetOrigin(), (Dtk_pnt{1, 0, 4}));
}

TEST(Text, KeepsItsSizesPositiveInAMirror) {
  Dtk_CompositeText texts({Dtk_Text()});
  texts.SetWidth(4);
  texts.Transform(Dtk_transfo({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}, -2));
  EXPECT_EQ(texts[0].style.char_height, 7);
  EXPECT_EQ(texts.GetBoundingBox().x_length, 8);
}

TEST(Text, SwapsLengthsOnce) {
  Dtk_Text text;
  text.outer_box.x_length = 6;
  text.outer_box.y_length = 2;
  text.SetLengthsSwapped(true);
  text.SetLengthsSwapped(true);
  EXPECT_EQ(text.outer_box.x_length, 2);
  EXPECT_EQ(text.outer_box.y_length, 6);
}

TEST(CompositeText, GrowsWithTextsOfTheirOwnAndSharedAttributes) {
  const Dtk_InfoPtr info = Dtk_Info::Create();
  const Dtk_Text first({.text = "first"}, info);
  EXPECT_NE(first.GetInfo(), info);

  Dtk_CompositeText texts;
  texts.AddText(first);
  for (int i = 0; i < 20; ++i) texts.AddTexts(Dtk_CompositeText({texts[0]}));
  Dtk_CompositeText copy = texts;
  copy[20].text = "changed";
  EXPECT_EQ(texts.GetNumTexts(), 21u);
  EXPECT_EQ(texts[20].text, "first");
  EXPECT_EQ(copy[20].GetInfo(), first.GetInfo());
  EXPECT_EQ(copy.GetInfo(), texts.GetInfo());
}

TEST(CompositeText, HasABoxAroundItsTextsOfAtLeastItsWidth) {
  Dtk_Text text;
  text.outer_box = {{1, 1, 0}, {0, 1, 0}, {-1, 0, 0}, 4, 2};  // reads upwards
  Dtk_CompositeText texts({text, text});
  texts[1].Translate({3, -1, 0});
  Dtk_Oriented2dBBox box = texts.GetBoundingBox();
  EXPECT_EQ(PointOf(box, 0, 0), (Dtk_pnt{4, 0, 0}));
  EXPECT_EQ(PointOf(box, 1, 1), (Dtk_pnt{-1, 5, 0}));
  texts.SetWidth(7);
  box = texts.GetBoundingBox();
  EXPECT_EQ(PointOf(box, 1, 1), (Dtk_pnt{-1, 7, 0}));

  Dtk_CompositeText none;
  none.SetWidth(7);
  EXPECT_EQ(none.GetBoundingBox().x_length, 7);
}

TEST(SymbolFonts, KnowTheirLetters) {
  EXPECT_EQ(dtk_SymbolFontChar1001('b'), u'\u2385');
  EXPECT_EQ(dtk_SymbolFontChar1003('b'), u'\u22A5');
  EXPECT_EQ(dtk_SymbolFontChar1002('~'), u'\u203E');
  EXPECT_EQ(dtk_SymbolFontChar1001('~'), u'~');
  EXPECT_EQ(dtk_SymbolFontChar1003(0xB0), 0xB0);
}

}  // namespace
