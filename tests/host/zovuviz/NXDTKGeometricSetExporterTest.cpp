#include "host/zovuviz/NXDTKGeometricSetExporter.h"

#include <gmock/gmock.h>

#include "sources/util/curves/Dtk_Point.h"
#include "tests/host/zovuviz/ExporterTest.h"

namespace ZEK {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class GeometricSets : public ExporterTest {
 protected:
  GeometricSets() { options.GroupConversionSettings()->SetWantConvertGeometricSetToGroup(true); }

  Dtk_Info& AddPoint(MemoryGeometricSet& set) {
    const auto& point = source.AddTo<MemoryPoint>(set);
    const auto proxy = std::make_shared<NXDTKGeometryProxy>(Dtk_Point::Create({}));
    model.AddGeometryProxy(point.Id(), proxy);
    return proxy->Info();
  }
  // As the back end does; what the set holds comes first.
  void Consume(const MemoryGeometricSet& set) {
    model.AddGeometryProxies(set.Id(), NXDTKGeometricSetExporter(model, set).Export());
    model.AddGeometricSet(set.Id());
  }
};

TEST_F(GeometricSets, BecomeGroupsNamedFromTheOutermostOn) {
  const struct {
    const char16_t* inner;
    const char16_t* path;
  } cases[] = {{u"Inner", u"Outer\\Inner\\Leaf\\"},
               {u"In\\ner", u"Outer\\In_ner\\Leaf\\"},
               {u"", u"Outer\\Leaf\\"}};
  for (const auto& [name, path] : cases) {
    auto& outer = source.Add<MemoryGeometricSet>(u"Outer");
    auto& inner = source.AddTo<MemoryGeometricSet>(outer, name);
    auto& leaf = source.AddTo<MemoryGeometricSet>(inner, u"Leaf");
    AddPoint(leaf);
    for (const MemoryGeometricSet* set : {&leaf, &inner, &outer}) Consume(*set);
    const NXDTKGroup* group = model.Group(leaf.Id());
    ASSERT_TRUE(group);
    EXPECT_EQ(group->path, path);
    EXPECT_EQ(group->info->FindAttribute("NXGROUPS")->GetString(), path);
    EXPECT_THAT(group->members, ElementsAre(leaf.ChildAt(0)));
    EXPECT_EQ(model.GeometryProxies(outer.Id()).size(), 1);
  }
}

TEST_F(GeometricSets, HideAndShowWhatTheyHold) {
  auto& outer = source.Add<MemoryGeometricSet>(u"Outer");
  auto& shown = source.AddTo<MemoryGeometricSet>(outer, u"Shown");
  const Dtk_Info& point = AddPoint(shown);
  AddPoint(shown).SetBlankedStatus(1);
  Consume(shown);
  EXPECT_EQ(model.GeometryProxies(shown.Id())[1]->Info().GetBlankedStatus(), 0);
  outer.isVisible = false;
  Consume(outer);
  EXPECT_EQ(point.GetBlankedStatus(), 1);
  EXPECT_EQ(model.Group(shown.Id())->info->GetBlankedStatus(), 1);
}

TEST_F(GeometricSets, GiveNoEmptyGroupsUnlessAsked) {
  auto& outer = source.Add<MemoryGeometricSet>(u"Outer");
  const auto& empty = source.AddTo<MemoryGeometricSet>(outer, u"Empty");
  Consume(empty);
  Consume(outer);
  EXPECT_THAT(model.Groups(), IsEmpty());
  options.GroupConversionSettings()->SetWantEmptyGroup(true);
  NXDTKGeometricSetExporter(model, empty).Export();
  EXPECT_TRUE(model.Group(empty.Id()));
}

TEST_F(GeometricSets, DissolveWhenNoGroupsAreWanted) {
  options.GroupConversionSettings()->SetWantConvertGeometricSetToGroup(false);
  auto& set = source.Add<MemoryGeometricSet>(u"Set");
  set.isVisible = false;
  const Dtk_Info& point = AddPoint(set);
  Consume(set);
  EXPECT_EQ(model.GeometryProxies(set.Id()).size(), 1);
  EXPECT_EQ(point.GetBlankedStatus(), 0);
  EXPECT_THAT(model.Groups(), IsEmpty());
}

}  // namespace
}  // namespace ZEK
