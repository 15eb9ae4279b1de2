#include <gmock/gmock.h>

#include "host/zovuviz/EntityAttributes.h"
#include "host/zovuviz/NXDTKAssemblyExporter.h"
#include "host/zovuviz/NXDTKPartExporter.h"
#include "sources/util/curves/Dtk_Point.h"
#include "tests/host/zovuviz/ExporterTest.h"

namespace ZEK {
namespace {

using testing::ElementsAre;
using ComponentContent = ExporterTest;

TEST_F(ComponentContent, OfAPartTakesItsColourWhereItHasNone) {
  const UTF8String red = AddStyle({1, 0, 0}), grey = AddStyle({0.2, 0.2, 0.2});
  auto& part = source.Add<MemoryPart>(u"Platte");
  part.renderStyles = {grey};
  const auto add = [&](IdSet styles) {
    auto& point = source.AddTo<MemoryPoint>(part);
    point.renderStyles = std::move(styles);
    const auto proxy =
        NXDTKMakeProxy(Dtk_Point::Create({}), NXDTKEntityAttributes(point), model.RenderStyles());
    model.AddGeometryProxy(point.Id(), proxy);
    return proxy;
  };
  const auto coloured = add({red});
  const auto plain = add({});
  const auto inSet = add({});
  model.AddGeometricSet(part.children[2]);

  const NXDTKPartExporter exporter(model, part);
  EXPECT_EQ(exporter.ChildIds(), part.children);
  EXPECT_EQ(coloured->Info().GetColor(), (Dtk_RGB{255, 0, 0}));
  EXPECT_EQ(plain->Info().GetColor(), (Dtk_RGB{51, 51, 51}));
  EXPECT_TRUE(inSet->Info().GetColor().IsUndefined());
}

TEST_F(ComponentContent, OfAnAssemblyIsPlaced) {
  auto& pin = source.Add<MemoryPart>(u"Stift");
  auto& assembly = source.Add<MemoryAssembly>(u"Vorrichtung");
  auto& turned =
      source.Place(pin, assembly, {{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {200, 0, 0}}, u"links");
  const auto& point = source.AddTo<MemoryPoint>(assembly);
  auto& asItIs = source.Place(pin, assembly);
  asItIs.transform.reset();
  model.AddInstance(turned.Id(), NXDTKInstance(turned));
  model.AddInstance(asItIs.Id(), NXDTKInstance(asItIs));

  const NXDTKAssemblyExporter exporter(model, assembly);
  EXPECT_THAT(exporter.ChildIds(), ElementsAre(point.Id()));
  ASSERT_EQ(exporter.Instances().size(), 2u);
  const NXDTKInstance &first = *exporter.Instances()[0], &second = *exporter.Instances()[1];
  EXPECT_EQ(first.placement.TransformPoint({15, 45, 10}), (Dtk_pnt{155, 15, 10}));
  EXPECT_TRUE(second.placement.IsIdentity());
  EXPECT_EQ(first.info->GetName(), u"links");
  EXPECT_TRUE(second.info->GetAllAttributeKeys().IsEmpty());
  EXPECT_EQ(first.componentId, pin.Id());
  EXPECT_EQ(second.componentId, pin.Id());
}

}  // namespace
}  // namespace ZEK
