#include "host/zovuviz/EntityAttributes.h"

#include "sources/util/curves/Dtk_Point.h"
#include "tests/host/zovuviz/ExporterTest.h"

namespace ZEK {
namespace {

using EntityAttributes = ExporterTest;

TEST_F(EntityAttributes, GoOntoTheGeometry) {
  const UTF8String red = AddStyle({1, 0, 0}), blue = AddStyle({0, 0, 1});
  auto& entity = source.Add<MemoryPoint>(u"Spitze");
  entity.isVisible = false;
  entity.renderStyles = {red, blue};

  NXDTKGeometryProxy proxy(Dtk_Point::Create({1, 2, 3}));
  Dtk_Info& info = proxy.Info();
  NXDTKApplyRenderStyleColorIfUndefined(info, {"unknown"}, model.RenderStyles());
  EXPECT_TRUE(info.GetColor().IsUndefined());
  NXDTKApplyEntityAttributes(info, NXDTKEntityAttributes(entity), model.RenderStyles());
  NXDTKApplyRenderStyleColorIfUndefined(info, {blue}, model.RenderStyles());
  EXPECT_EQ(info.GetName(), u"Spitze");
  EXPECT_EQ(info.FindAttribute("NXNAME")->GetString(), u"Spitze");
  EXPECT_EQ(info.GetBlankedStatus(), 1);
  EXPECT_EQ(info.GetColor(), (Dtk_RGB{255, 0, 0}));
  EXPECT_EQ(&info, &proxy.Info());
}

}  // namespace
}  // namespace ZEK
