// Groups as a reader of the file finds them.
#include "ugw/writer/structure/GroupData.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "tests/ugw/writer/AddSamples.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/om/part/GROUP.h"
#include "ugw/om/part/PartLists.h"

namespace Dtk_Ugw {
namespace {

using namespace Sample;
using namespace Stored;
using namespace UGS;
using testing::ElementsAre;

constexpr uint32_t kMembers = 0x88010601, kGroupsOfMember = 0xA8010601;

// Chains are written with "/" for readability, so "Out/In/" goes into the NXGROUPS attribute as
// "Out\In\".
Dtk_InfoPtr Member(const char* name, std::string chains) {
  std::ranges::replace(chains, '/', '\\');
  return Info(name, {{"NXGROUPS", chains.c_str()}});
}

// "Sub(a b)" for each group, in the order of their list. Fails the test unless the members link
// their groups as often as the groups link them.
Labels GroupsOf(const SavedPart& saved) {
  Labels groups;
  // Multisets, because a link may rightly occur twice: with "Out/In/" on both curves, Out links In
  // twice, and In must then link Out twice as well.
  std::multiset<std::pair<std::string, std::string>> down, up;
  for (const auto& group : saved.Listed(PartList::kGroups)) {
    std::string members;
    for (const std::string& member : LabelsOf(LinksOf(*group, kMembers))) {
      members += members.empty() ? member : ' ' + member;
      down.emplace(Label(group), member);
    }
    groups.push_back(Label(group) + '(' + members + ')');
  }
  // Goes through the records of the whole part and not just the listed groups, so a stray back
  // link from any other record makes the comparison fail.
  for (const auto& record : saved.All<RM_entity>()) {
    for (const auto& group : LabelsOf(LinksOf(*record, kGroupsOfMember)))
      up.emplace(group, Label(record));
  }
  EXPECT_EQ(up, down);
  return groups;
}

TEST(Groups, ChainsOfNames) {
  // A name counts once a separator follows it, so "Assy/Sub" gives Assy alone. An empty name ends
  // a chain: in "Out/In///Other/", a lands in In and, by a second chain, in Other. A name that
  // would close a ring is left out, as in "G/H/G/", where H holds G but G does not hold H.
  const struct {
    const char *ofA, *ofB;  // two curves; "/" stands for the backslash
    Labels groups;
  } cases[] = {
      {"", "/", {}},
      {"Assy/Sub/", "", {"Sub(a)", "Assy(Sub)"}},
      {"Assy/Sub", "", {"Assy(a)"}},
      {"Out/In///Other/", "Other/", {"In(a)", "Out(In)", "Other(a b)"}},
      {"Out/In/", "Out/In/", {"In(a b)", "Out(In In)"}},
      {"A/C/", "B/C/", {"C(a b)", "A(C)", "B(C)"}},
      // No rings.
      {"G/G/", "", {"G(a)"}},
      {"Out/G/G/", "", {"G(a)", "Out(G)"}},
      {"G/H/G/", "", {"G(a)", "H(G)"}},
      {"A/B/C/", "C/A/", {"C(a)", "B(C)", "A(B b)"}},
  };
  for (const auto& c : cases) {
    TestPart part;
    AddLine(*part, Member("a", c.ofA));
    AddLine(*part, Member("b", c.ofB));
    EXPECT_EQ(GroupsOf(part.Save()), c.groups) << c.ofA << ' ' << c.ofB;
  }
}

struct GroupsInFormat : testing::TestWithParam<int> {
  TestPart part{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Formats, GroupsInFormat, testing::Values(45, 60));

// The double separator starts a second chain, so each entity is a direct member of All and of its
// own group. Members come out as solid, mesh, line, jt, whatever the order of adding. The axis and
// the point join no group, and so W and P do not arise.
TEST_P(GroupsInFormat, KindsOfMembers) {
  AddJt(*part, Member("jt", "All//J/"));
  AddWorkAxis(*part, Member("axis", "All//W/"));
  AddPoint(*part, Member("point", "All//P/"));
  AddLine(*part, Member("line", "All//L/"));
  AddMesh(*part, Member("mesh", "All//M/"));
  AddSolid(*part, Member("solid", "All//S/"));
  EXPECT_THAT(GroupsOf(part.Save()),
              ElementsAre("All(solid mesh line jt)", "S(solid)", "M(mesh)", "L(line)", "J(jt)"));
}

// The second declaration of In replaces the first, hence layer 7 and red. Out has no attributes
// and gets layer 1 and no colour. Unused has no members and is not written, yet the chain in its
// attributes still creates Named and Top.
TEST_P(GroupsInFormat, ADeclarationGivesTheDisplay) {
  const Dtk_InfoPtr first = Dtk_Info::Create(), second = Dtk_Info::Create();
  first->SetLayer(3);
  second->SetLayer(7);
  second->SetColor({255, 0, 0});
  EXPECT_EQ(SetGroups(*part, "In", first), 0);
  EXPECT_EQ(SetGroups(*part, "In", second), 0);
  EXPECT_EQ(SetGroups(*part, "Out", nullptr), 0);
  EXPECT_EQ(SetGroups(*part, "Unused", Member("", "Top/Named/")), 0);
  AddLine(*part, Member("line", "Out/In/"));

  const SavedPart saved = part.Save();
  ASSERT_THAT(GroupsOf(saved), ElementsAre("In(line)", "Out(In)", "Named()", "Top(Named)"));
  // The assertion above has fixed the number and order of the groups, so the two indices are
  // valid.
  const auto groups = saved.Listed(PartList::kGroups);
  const auto &in = dynamic_cast<GROUP&>(*groups[0]), &out = dynamic_cast<GROUP&>(*groups[1]);
  EXPECT_EQ(in.layer, 7);
  EXPECT_EQ(in.color, kRed);
  EXPECT_EQ(out.layer, 1);
  EXPECT_EQ(out.color, kNoColor);
}

}  // namespace
}  // namespace Dtk_Ugw
