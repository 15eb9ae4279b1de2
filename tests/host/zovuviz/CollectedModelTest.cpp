#include "host/zovuviz/CollectedModel.h"

#include <gmock/gmock.h>

#include "sources/util/curves/Dtk_Point.h"
#include "tests/host/zovuviz/ExporterTest.h"

namespace ZEK {
namespace {

using testing::ElementsAre;
using CollectedModelTest = ExporterTest;

TEST_F(CollectedModelTest, GivesEachComponentTheTolerancesOfItsFirstBodies) {
  struct Tolerances {
    double distance, angle;
  };
  const struct {
    std::vector<Tolerances> bodies;
    std::optional<double> distance, angle;
  } components[] = {
      {{{0, 0}, {0.01, 0.2}, {0.02, 0.3}}, 0.01, 0.05},
      {{{0.03, 0.00001}}, 0.03, 0.0001},
      {{{0, 2}}, std::nullopt, 0.5},
      {{}, std::nullopt, std::nullopt},
  };
  for (const auto& component : components) {
    for (const Tolerances& tolerances : component.bodies) {
      auto& body = source.Add<MemoryBrep>();
      body.distanceTolerance = tolerances.distance;
      body.angleTolerance = tolerances.angle;
      model.UpdateTolerances(body);
    }
    const ModelingTolerances taken = model.TakeTolerances();
    EXPECT_EQ(taken.distance, component.distance);
    EXPECT_EQ(taken.angle, component.angle);
  }
}

TEST_F(CollectedModelTest, KeepsTheFirstOfTwoEntitiesWithOneId) {
  const auto first = std::make_shared<NXDTKGeometryProxy>(Dtk_Point::Create({1, 0, 0}));
  const auto second = std::make_shared<NXDTKGeometryProxy>(Dtk_Point::Create({2, 0, 0}));
  model.AddGeometryProxy("point", first);
  model.AddGeometryProxy("point", second);
  EXPECT_THAT(model.GeometryProxies("point"), ElementsAre(first));
  EXPECT_THAT(model.GeometryProxies("other"), ElementsAre());
}

TEST_F(CollectedModelTest, NamesWhatIsLost) {
  EXPECT_FALSE(model.HasLosses());
  model.ReportLoss(source.Add<MemoryBrep>(u"Gehäuse"), "no transmit data");
  const auto& unnamed = source.Add<MemoryBrep>();
  model.ReportLoss(unnamed, "no transmit data");
  EXPECT_TRUE(model.HasLosses());
  EXPECT_THAT(Losses(), ElementsAre("Gehäuse: no transmit data",
                                    unnamed.Id().Value() + ": no transmit data"));
}

}  // namespace
}  // namespace ZEK
