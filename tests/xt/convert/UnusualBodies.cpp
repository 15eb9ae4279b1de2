#include "tests/xt/convert/UnusualBodies.h"

void PrintTo(const Unusual& body, std::ostream* stream) { *stream << body.name; }

void UnusualBodies::ExpectWhole(const std::vector<Dtk_BodyPtr>& bodies) {
  constexpr double kShare = 1e-4;  // for what is approximated
  const Unusual& row = GetParam();
  double sum = 0;
  for (const Dtk_BodyPtr& body : bodies)
    for (const BodyReport& found : Convert(body, row.setup).bodies) sum += row.figure(found);
  EXPECT_NEAR(sum / row.expected, 1, kShare);
}

std::vector<Dtk_BodyPtr> UnusualBodies::Prepare(const Dtk_BodyPtr& body) {
  std::vector<std::byte> unused;
  EXPECT_EQ(writer.OpenBuffer(unused), 0);
  if (GetParam().setup) GetParam().setup(writer.GetContext()->options);
  Dtk_EntityPtr prepared = body;
  const Dtk_tab<Dtk_BodyPtr> pieces = writer.WriteBodyWithIds(prepared, false);
  EXPECT_EQ(writer.EndWrite(XtEndMode::kReportOnly), 0);
  if (pieces.IsEmpty()) return {Dtk_BodyPtr::DynamicCastFrom(prepared)};
  for (const Dtk_BodyPtr& piece : pieces) Unrepaired(piece);
  return {pieces.begin(), pieces.end()};
}

TEST_P(UnusualBodies, ComeOutWhole) { ExpectWhole({GetParam().make()}); }

TEST_P(UnusualBodies, ComeOutWholeInParts) { ExpectWhole(Prepare(GetParam().make())); }
