// Reference sets as a reader of the file finds them: those of the bodies, and those that entities
// name.
#include <gmock/gmock.h>

#include <map>
#include <sstream>

#include "tests/ugw/writer/AddSamples.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "tests/xt/graph/SampleBodies.h"
#include "ugw/om/geometry/Datums.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/ReferenceSets.h"
#include "ugw/writer/structure/ReferenceSet.h"

namespace Dtk_Ugw {
namespace {

using namespace Sample;
using namespace Stored;
using namespace UGS;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint32_t kMembers = 0x8011CE1, kSetsOfMember = 0x28011CE1;

// Format 45 has one list of members, format 60 three: "|" ends each of the first two.
Labels MembersOf(const RM_entity& record) {
  // The class of the record tells the formats apart: the cast gives null for a set of format 45,
  // whose members hang on plain links.
  const auto* const set = dynamic_cast<const Assy::ReferenceSet*>(&record);
  if (!set) return LabelsOf(LinksOf(record, kMembers));
  Labels labels;
  // The separator is added before the link is tested, so a set without any members still reads as
  // "|", "|" and the later lists keep their places.
  for (const auto* link : {&set->solidBodies, &set->facetBodies, &set->facetModels}) {
    if (link != &set->solidBodies) labels.push_back("|");
    if (!*link) continue;
    // A list without members must be missing altogether. One that is present but empty fails here.
    EXPECT_THAT(link->GetTarget()->members, testing::Not(IsEmpty()));
    for (const auto& member : link->GetTarget()->members) labels.push_back(Label(member.Target()));
  }
  return labels;
}

// The stored flag is kept apart from the members because the two can disagree: in format 60 a part
// with nothing but JT data lists j0 while the flag is off.
struct Set {
  std::string name;
  bool hasMembers;
  Labels members;

  bool operator==(const Set&) const = default;
  // GoogleTest finds this by its name and prints the fields of a set when a comparison fails.
  friend void PrintTo(const Set& set, std::ostream* out) {
    *out << set.name << ' ' << set.hasMembers << ' ' << testing::PrintToString(set.members);
  }
};

// Without "Empty", which comes first in every part.
std::vector<Set> SetsOf(const SavedPart& saved) {
  std::vector<Set> sets;
  for (const auto& record : saved.Listed(PartList::kReferenceSets)) {
    const auto& set = dynamic_cast<const ES_base_reference_set&>(*record);
    sets.push_back({Label(record), set.hasMembers != 0, MembersOf(set)});
  }
  // at() throws when there is no set, so the step past the first one below is valid.
  EXPECT_EQ(sets.at(0).name, "Empty");
  return {sets.begin() + 1, sets.end()};
}

// For each record that links sets, their names.
std::multimap<std::string, Labels> BackLinks(const SavedPart& saved) {
  // A multimap, because several records can share a label, as the models of two meshes do.
  std::multimap<std::string, Labels> links;
  for (const auto& record : saved.All<RM_entity>()) {
    const Labels sets = LabelsOf(LinksOf(*record, kSetsOfMember));
    if (!sets.empty()) links.emplace(Label(record), sets);
  }
  return links;
}

// One body for each letter: s for a solid, m for a mesh, j for JT data. A digit tells them apart.
SavedPart PartWith(TestPart& part, std::string_view bodies) {
  // The digit is the place in the string: "jmsms" gives j0, m1, s2, m3 and s4.
  for (size_t i = 0; i < bodies.size(); ++i) {
    const auto add = bodies[i] == 's' ? AddSolid : bodies[i] == 'm' ? AddMesh : AddJt;
    add(*part, Info((bodies[i] + std::to_string(i)).c_str()));
  }
  return part.Save();
}

// The bodies are added in mixed order to show that kind decides before order does. Format 60 has
// one set with solids, then meshes followed by JT data, then the models of the meshes. Format 45
// splits them into MODEL for solids and FACET for models, meshes and JT data. In each case JT data
// comes behind the meshes, even when added first, and brings no model.
TEST(ModelReferenceSets, EachKindOfBodyHasItsPlace) {
  const std::string model = "UGS::FACET_model";
  const struct {
    int format;
    const char* bodies;
    std::vector<Set> sets;
  } cases[] = {
      {60, "", {}},
      {60, "s", {{"MODEL", true, {"s0", "|", "|"}}}},
      {60, "m", {{"MODEL", true, {"|", "m0", "|", model}}}},
      {60, "j", {{"MODEL", false, {"|", "j0", "|"}}}},
      {60, "jmsms", {{"MODEL", true, {"s2", "s4", "|", "m1", "m3", "j0", "|", model, model}}}},
      {45, "", {}},
      {45, "s", {{"MODEL", true, {"s0"}}}},
      {45, "m", {{"FACET", true, {model, "m0"}}}},
      {45, "j", {{"FACET", true, {"j0"}}}},
      {45,
       "jmsms",
       {{"MODEL", true, {"s2", "s4"}}, {"FACET", true, {model, model, "m1", "m3", "j0"}}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.format) + ' ' + c.bodies);
    TestPart part(c.format);
    const SavedPart saved = PartWith(part, c.bodies);
    EXPECT_EQ(SetsOf(saved), c.sets);

    std::multimap<std::string, Labels> backLinks;
    // Members link back in format 45 alone, and there each body or model is in just one set. For
    // format 60 the loop runs over nothing, so the expected map stays empty.
    for (const Set& set : c.format == 45 ? c.sets : std::vector<Set>()) {
      for (const std::string& member : set.members) backLinks.emplace(member, Labels{set.name});
    }
    EXPECT_EQ(BackLinks(saved), backLinks);
  }
}

template <class T>
ShaPtr<T> TheOnly(const File& file) {
  const auto run = file.GetBloc<StandardBloc>(BlocType::kRM)->FindObjectsByClass(T::kClassName);
  const std::vector found(run.begin(), run.end());
  // A function that returns a value can't use ASSERT, so with several records the test fails but
  // goes on with the first. With none, at() below throws.
  EXPECT_EQ(found.size(), 1u) << T::kClassName;
  return DynamicCast<T>(found.at(0));
}

std::string RecordFields(const RM_entity& record) {
  return testing::PrintToString(
      std::tuple(record.indexInRMPartTab, record.rmeS1, record.rmeFlags, record.cptLect));
}

// All that a set of format 45 with one member holds, but for its colour.
std::string Describe(const ShaPtr<ASSY_reference_design>& design) {
  // The unary plus prints the flag as a number even if its type is as small as a character.
  std::ostringstream text;
  text << Label(design) << RecordFields(*design) << " layer " << design->layer << " flag "
       << +design->hasMembers;
  // Each area gives its class and code. Values follow for doubles and single links only, and a
  // link is described by the class of its target. Other areas are compared by class and code
  // alone.
  for (const auto& area : design->GetOptPointerValue().stack.items) {
    text << '\n' << area->GetClassName() << ' ' << dynamic_cast<RM_record_area&>(*area).code;
    if (const auto numbers = DynamicCast<RM_double_record_area>(area)) {
      for (const double number : numbers->value) text << ' ' << number;
    } else if (const auto link = DynamicCast<RM_one_link_record_area>(area)) {
      text << ' ' << link->value.Target()->GetClassName();
    }
  }
  return text.str();
}

// NX has its one link now in this place, now in that.
std::string Describe(const ShaPtr<MNT_navigation_data>& data) {
  // The number of places counts, and so do the labels of the links that are set, but not the place
  // where a link stands.
  std::string text = RecordFields(*data) + std::to_string(data->navLinks.size());
  for (const auto& link : data->navLinks) text += link ? Label(link.Target()) : "";
  return text;
}

// That part has one solid and its JT body.
TEST(ModelReferenceSets, SameAsInAPartOfNx) {
  if (!SavedBody::ArePresent()) GTEST_SKIP() << "no files of NX";
  File ofNx("part", "", {});
  ofNx.OpenFromFile(SavedBody::kFolder + kBlock.part);  // some settings in it aren't known here
  TestPart part(45);
  // One solid and one JT body, to match the contents of the NX part.
  const SavedPart saved = PartWith(part, "sj");

  const auto describeAll = [](const File& file) {
    return std::vector{Describe(TheOnly<ASSY_reference_design_model>(file)),
                       Describe(TheOnly<ASSY_reference_design_lw>(file)),
                       Describe(TheOnly<MNT_navigation_data>(file))};
  };
  EXPECT_EQ(describeAll(saved.GetFile()), describeAll(ofNx));
  // The description leaves out the place of the link, so the one this writer uses is checked here.
  EXPECT_TRUE(TheOnly<MNT_navigation_data>(saved.GetFile())->navLinks.at(7));
}

// A counted entry is a length, "@" and that many characters, and the name starts behind the first
// underscore: "5@a_B_C" gives B_C, while "4@ABCD" gives nothing. Characters count, not bytes:
// "é_Ü" is 3, though it takes 5 bytes in UTF-8. One more than the text has is accepted, two more
// are not. In the listed form a backslash ends each name, so "A\B" gives A, and an empty name is
// kept.
TEST(NamedReferenceSets, NamesInAttributes) {
  const struct {
    const char *counted, *listed;
    Labels names;  // in their order, one for each time that the record is noted
  } cases[] = {
      {"6@pre_AB", "", {"AB"}},
      {"4@ABCD5@a_B_C3@é_Ü", "", {"B_C", "Ü"}},
      {"7@pre_AB", "", {"AB"}},  // counts the end mark
      {"3@a_A8@pre_AB", "", {"A"}},
      {"18446744073709551619@a_A", "", {}},  // 3 more than 2 to the 64th
      {"x3@a_A12", "", {"A"}},
      {"", "B\\A\\", {"A", "B"}},
      {"", "A\\B", {"A"}},
      {"", "A\\\\B\\", {"", "A", "B"}},
      {"3@a_A", "A\\B\\", {"A", "A", "B"}},
  };
  TestPart part;
  for (const auto& c : cases) {
    AddToReferenceSets(*part,
                       Info("", {{"#DtkReferenceSet", c.counted}, {"NXREFERENCESET", c.listed}}),
                       MakeShared<RM_entity>());
    Labels names;
    // The exchange takes the sets out of the part and leaves it empty, so that the next case can
    // use the same part. The sets come sorted by name, so "B\A\" gives A before B.
    for (const auto& [name, members] : std::exchange(part->accum.referenceSets, {})) {
      names.insert(names.end(), members.size(), name.ToUtf8());
    }
    EXPECT_EQ(names, c.names) << c.counted << ' ' << c.listed;
  }

  // The attribute holds a number here instead of text and must not create a set.
  const Dtk_InfoPtr number = Dtk_Info::Create();
  number->AddAttribute("NXREFERENCESET", 5);
  AddToReferenceSets(*part, number, MakeShared<RM_entity>());
  EXPECT_THAT(part->accum.referenceSets, IsEmpty());
}

SavedPart PartWithNamedSets(TestPart& part) {
  AddWorkAxis(*part, Info("axis", {{"NXREFERENCESET", "B\\"}}));
  AddPoint(*part, Info("point", {{"NXREFERENCESET", "B\\"}}));
  AddLine(*part, Info("line", {{"NXREFERENCESET", "B\\"}}));
  AddSolid(*part, Info("solid", {{"NXREFERENCESET", "B\\A\\"}}));
  // A null record creates the set without giving it a member, so C appears with its flag off.
  AddToReferenceSet(*part, "C", nullptr);
  return part.Save();
}

// The members of B come as solid, point, line and axis, though they were added in another order.
// The solid is also in MODEL, which stands before the named sets, and its back links follow the
// order of the sets.
TEST(NamedReferenceSets, InFormat45TheMembersLinkBack) {
  TestPart part(45);
  const SavedPart saved = PartWithNamedSets(part);
  EXPECT_THAT(SetsOf(saved),
              ElementsAre(Set{"MODEL", true, {"solid"}}, Set{"A", true, {"solid"}},
                          Set{"B", true, {"solid", "point", "line", "axis"}}, Set{"C", false, {}}));
  const decltype(BackLinks(saved)) backLinks = {
      {"solid", {"MODEL", "A", "B"}}, {"line", {"B"}}, {"point", {"B"}}, {"axis", {"B"}}};
  EXPECT_EQ(BackLinks(saved), backLinks);
  for (const auto& set : saved.Listed(PartList::kReferenceSets)) {
    // Every listed set has an orientation, the memberless "Empty" and C included. The six numbers
    // are the x and y axes of the identity.
    const auto matrix = OrientationOf(*set);
    ASSERT_TRUE(matrix) << Label(set);
    EXPECT_THAT(matrix->axes, ElementsAre(1, 0, 0, 0, 1, 0));
  }
}

// All named members stand in the first list, even the point, the line and the axis, which are no
// solid bodies. Unlike in format 45, no record links back to a set.
TEST(NamedReferenceSets, InFormat60TheMembersAreTheFirstContents) {
  TestPart part(60);
  const SavedPart saved = PartWithNamedSets(part);
  EXPECT_THAT(
      SetsOf(saved),
      ElementsAre(Set{"MODEL", true, {"solid", "|", "|"}}, Set{"A", true, {"solid", "|", "|"}},
                  Set{"B", true, {"solid", "point", "line", "axis", "|", "|"}},
                  Set{"C", false, {"|", "|"}}));
  EXPECT_THAT(BackLinks(saved), IsEmpty());
}

}  // namespace
}  // namespace Dtk_Ugw
