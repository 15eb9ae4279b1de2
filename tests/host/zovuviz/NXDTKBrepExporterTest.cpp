#include "host/zovuviz/NXDTKBrepExporter.h"

#include <gmock/gmock.h>

#include "tests/host/zovuviz/ExporterTest.h"

namespace ZEK {
namespace {

using testing::ElementsAre;

std::shared_ptr<const ParasolidBody> Body(int version, char content) {
  return std::make_shared<ParasolidBody>(
      ParasolidBody{{version, {static_cast<std::byte>(content)}}});
}

// The first bytes of transmit data, and "-" for a curve.
std::string Contents(const NXDTKGeometryProxyList& proxies) {
  std::string contents;
  for (const NXDTKGeometryProxyPtr& proxy : proxies) {
    const auto* buffer = std::get_if<ZEKParaSolidBufferWrapper>(&proxy->GetContent());
    contents += buffer ? static_cast<char>(*buffer->records->bytes) : '-';
  }
  return contents;
}

using NXDTKBrepExporterTest = ExporterTest;

TEST_F(NXDTKBrepExporterTest, GoesByTheKindOfTheBody) {
  const struct {
    BodyKind kind;
    BodyContent content;
    const char *withParasolidBody, *withoutOne;
  } cases[] = {
      {BodyKind::kSolid, BodyContent::kWires, "a", ""},
      {BodyKind::kSheets, BodyContent::kNone, "a", ""},
      {BodyKind::kWire, BodyContent::kNone, "a", "--"},
      {BodyKind::kWires, BodyContent::kSolids, "a", "--"},
      {BodyKind::kUnknown, BodyContent::kSolidsAndSheets, "a", ""},
      {BodyKind::kUnknown, BodyContent::kWires, "--", "--"},
      {BodyKind::kUnknown, BodyContent::kNone, "", ""},
  };
  Edge edge;
  edge.curve = IStraightData{};
  for (const auto& expected : cases) {
    for (const bool hasParasolidBody : {true, false}) {
      MemoryBrep body;
      body.kind = expected.kind;
      body.content = expected.content;
      body.edges = {edge, edge};
      if (hasParasolidBody) body.parasolidBodies = {Body(18, 'a')};
      CollectedModel collected("out.prt", options);
      const std::string made = Contents(NXDTKBrepExporter(collected, body).Export());
      EXPECT_EQ(made, hasParasolidBody ? expected.withParasolidBody : expected.withoutOne);
      EXPECT_EQ(collected.HasLosses(), made.empty());
    }
  }
}

TEST_F(NXDTKBrepExporterTest, NamesTheBodiesThatGiveNoData) {
  auto& body = source.Add<MemoryBrep>(u"Motor");
  body.parasolidBodies = {Body(18, 'a'), Body(33, 'b'), Body(18, 'c')};
  options.SetNXVersion(NXConsumerOptions::NXVersionEnum::kFormat45);
  CollectedModel old("out.prt", options);
  const NXDTKGeometryProxyList proxies = NXDTKBrepExporter(old, body).Export();
  EXPECT_EQ(Contents(proxies), "ac");
  for (const auto& proxy : proxies) EXPECT_EQ(proxy->Info().GetName(), u"Motor");
  EXPECT_THAT(Losses(),
              ElementsAre("Motor: no transmit data of version 18 or older (Parasolid error 2)"));
  EXPECT_EQ(Contents(NXDTKBrepExporter(model, body).Export()), "abc");
}

}  // namespace
}  // namespace ZEK
