/*
 * Checks the tables of layers and colours, whose entries are reached by position or by an id of
 * their own. Defaults are positions, and -1 means that none is set. Clones of the two tables
 * differ: the colour set keeps its default, while the layer set drops its default layer and
 * default filter.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sources/util/entities/Dtk_ColorInfosSet.h"
#include "sources/util/entities/Dtk_LayerInfosSet.h"

namespace {

using testing::ElementsAre;

TEST(LayerInfosSet, NumbersLayersByPositionUntilTheyHaveAnId) {
  const auto layers = Dtk_LayerInfosSet::Create(257);
  EXPECT_EQ(*layers->GetLayerID(12), 12u);
  EXPECT_EQ(layers->SetLayerID(12, 300), 0);
  EXPECT_EQ(layers->SetLayerName(12, "Sketches"), 0);
  EXPECT_EQ(*layers->GetLayerID(13), 13u);
  EXPECT_EQ(*layers->GetLayerNameById(300), "Sketches");
  // Once layer 12 has the id 300, its position no longer works as an id.
  EXPECT_EQ(layers->GetLayerNameById(12).status, dtkErrorOutOfRange);
  EXPECT_EQ(layers->GetLayerName(13).status, dtkErrorNullPointer);
  EXPECT_EQ(layers->SetLayerName(257, "x"), dtkErrorOutOfRange);

  EXPECT_EQ(layers->SetDefaultLayer(256), 0);
  EXPECT_EQ(*layers->GetDefaultLayer(), 256);
  // 300 is an id here, not one of the positions 0 to 256. The refused call also drops the earlier
  // default.
  EXPECT_EQ(layers->SetDefaultLayer(300), dtkErrorOutOfRange);
  EXPECT_EQ(layers->GetDefaultLayer().status, dtkErrorOutOfRange);
  EXPECT_EQ(*layers->GetDefaultLayer(), -1);
}

TEST(LayerInfosSet, SelectsLayersByFilters) {
  const auto layers = Dtk_LayerInfosSet::Create(8);
  const Dtk_LayerFilterInfosPtr some = layers->AddLayerFilter("A", "", false, true);
  EXPECT_THAT(some->GetSelectedLayers(), ElementsAre());
  // Layers run from 0 to 7, so 8 and the largest number are ignored.
  some->SelectLayers({5, 1, 8, ~uint64_t{0}});
  EXPECT_THAT(some->GetSelectedLayers(), ElementsAre(1, 5));
  // This filter starts with all layers selected, the first one with none.
  const Dtk_LayerFilterInfosPtr all = layers->AddLayerFilter("B", "", true, false);
  all->UnselectLayers({0, 2, 3, 4, 6});
  EXPECT_THAT(all->GetSelectedLayers(), ElementsAre(1, 5, 7));
  EXPECT_EQ(*layers->GetDefaultLayerFilter(), 0);

  layers->SetDefaultLayer(3);
  const auto copy = layers->Clone();
  // The clone holds the same filter objects, not copies of them.
  EXPECT_EQ(copy->GetLayerFilterByPos(1), all);
  EXPECT_FALSE(copy->GetLayerFilterByPos(2));
  EXPECT_EQ(*copy->GetDefaultLayerFilter(), -1);
  EXPECT_EQ(*copy->GetDefaultLayer(), -1);
}

TEST(ColorInfosSet, CopiesWithAllItHolds) {
  const Dtk_RGB red{.red = 255, .green = 0, .blue = 0};
  const auto colors = Dtk_ColorInfosSet::Create(4);
  EXPECT_EQ(colors->AddColor(7, "", {}), 0u);
  EXPECT_EQ(colors->AddColor(9, "Red", red), 1u);
  EXPECT_EQ(colors->SetDefaultColor(1), 0);
  const auto copy = colors->Clone();
  EXPECT_EQ(*copy->GetColorNameById(9), "Red");
  EXPECT_EQ(*copy->GetColor(1), red);
  EXPECT_EQ(*copy->GetDefaultColor(), 1);
  // An empty name counts as no name.
  EXPECT_EQ(copy->GetColorName(0).status, dtkErrorNullPointer);
  EXPECT_EQ(copy->GetColor(2).status, dtkErrorOutOfRange);
}

}  // namespace
