/*
 * Exercises the log as a store that is filled by Add calls and queried afterwards, without writing
 * a report. Messages are grouped by severity and component, entity counts by file, and aliases
 * later merge the counts of several files into one. A small fake component tree feeds the assembly
 * test. The listing file is the exception: it depends on the configuration of a running session,
 * so that test starts and stops one.
 */
#include "sources/util/BaseTypes/log/Dtk_Log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/log/FileReport.h"
#include "sources/util/BaseTypes/session/DocumentComponent.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/TemporaryFolder.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Reduces messages to their texts, in the order in which the log returns them, so that one matcher
// checks content and order together.
std::vector<std::string> Texts(const Dtk_tab<Dtk_LogMessage>& messages) {
  std::vector<std::string> texts;
  for (const Dtk_LogMessage& message : messages) texts.push_back(message.m_Text.ToUtf8());
  return texts;
}

TEST(Log, FindsTheMessagesOfEachComponent) {
  const auto log = Dtk_Log::Create();
  log->AddError("first", "Writing");
  log->AddWarning("doubt", "Writing");
  // An empty message is dropped: the errors without component below are just "first" and "second".
  log->AddError("", "Writing");
  log->AddError("of seven", "Reading", 7);
  log->AddError("second", "Writing");
  // Messages added without a component number are filed under kNoComponent, and a query for one
  // component doesn't include those of another.
  EXPECT_THAT(Texts(log->GetErrors(Dtk_Log::kNoComponent)), ElementsAre("first", "second"));
  EXPECT_THAT(Texts(log->GetErrors(7)), ElementsAre("of seven"));
  EXPECT_THAT(Texts(log->GetWarnings(Dtk_Log::kNoComponent)), ElementsAre("doubt"));
  EXPECT_THAT(Texts(log->GetWarnings(7)), IsEmpty());
  EXPECT_THAT(Texts(log->GetInformation(Dtk_Log::kNoComponent)), IsEmpty());
}

TEST(Log, CountsEntitiesWithTheFileThatTheyWentInto) {
  const auto log = Dtk_Log::Create();
  // Repeated types within one inventory are added up, so Face counts 5 here, and a type with a
  // count of 0 leaves no entry.
  log->AddFileInventory("a", {{"Face", 3}, {"Edge", 0}, {"Face", 2}});
  log->AddFileInventory("b", {{"Body", 1}, {"Face", 4}});
  log->AddFileInventory("alone", {{"Curve", 8}});
  // An alias sends the counts of one file to another. Both "a" and "b" end in "m", so Face is 5 +
  // 4 = 9 and the total with one Body is 10; "alone" has no alias and keeps its own name.
  log->AddFileAlias("a", "m");
  log->AddFileAlias("b", "m");

  const Dtk_Log::Inventories inventories = log->GetOutputFileInventories();
  ASSERT_EQ(inventories.size(), 2u);
  const Dtk_LogInventory& sum = inventories.at("m");
  // The types keep the order in which they first appeared, not alphabetical order.
  EXPECT_THAT(sum.m_Types, ElementsAre("Face", "Body"));
  EXPECT_EQ(sum.m_Counts.at("Face"), 9);
  EXPECT_EQ(sum.m_Total, 10);
  EXPECT_EQ(inventories.at("alone").m_Counts.at("Curve"), 8);
}

TEST(Log, KeepsTheLastInventoryOfAFileAndEachOneWithoutPath) {
  const auto log = Dtk_Log::Create();
  // With a path, the second inventory replaces the first, so "a" totals 4 and not 7. Without a
  // path nothing tells whether two inventories belong together, so each gets a generated name: 1 +
  // 2 = 3 entries.
  for (const char* const path : {"a", ""}) {
    log->AddFileInventory(path, {{"Face", 3}});
    log->AddFileInventory(path, {{"Face", 4}});
  }
  const Dtk_Log::Inventories inventories = log->GetOutputFileInventories();
  EXPECT_EQ(inventories.size(), 3u);
  EXPECT_EQ(inventories.at("a").m_Total, 4);
  EXPECT_THAT(inventories.begin()->first.ToUtf8(), testing::StartsWith("Unknown file "));
}

TEST(Log, ClearKeepsWhatBelongsToTheRun) {
  const auto log = Dtk_Log::Create();
  log->AddError("error", "Writing");
  log->AddOutputFile("part.prt");
  log->Data().m_OutputFormat = "UNIGRAPHICS";
  log->Data().m_EndTime = 5;
  // The status is -2 in this set-up, yet the clearing has taken place, as the next lines show.
  // Messages and output files go, while the output format and the end time stay.
  EXPECT_EQ(log->Clear(), -2);
  EXPECT_TRUE(log->Data().m_OutputFiles.IsEmpty());
  EXPECT_THAT(Texts(log->GetErrors(Dtk_Log::kNoComponent)), IsEmpty());
  EXPECT_EQ(log->Data().m_OutputFormat, "UNIGRAPHICS");
  EXPECT_EQ(log->Data().m_EndTime, 5);
}

// The cast goes by the real type of the object behind the common base and gives an empty pointer
// when that type doesn't fit.
TEST(Log, IsNoTransform) {
  const Dtk_SmartPtr<Dtk_Object> log = Dtk_Log::Create();
  EXPECT_TRUE(Dtk_SmartPtr<Dtk_Log>::DynamicCastFrom(log));
  EXPECT_FALSE(Dtk_SmartPtr<Dtk_transfo>::DynamicCastFrom(log));
}

// A component with fixed answers that depend only on its number. The instances are public so that
// a test can fill them in after construction.
class Component : public DocumentComponent {
 public:
  explicit Component(int id) : m_id(id) {}
  int Id() const override { return m_id; }
  Dtk_string Path() const override { return "/parts/" + std::to_string(m_id); }
  Dtk_string Version() const override { return "V1"; }
  // Only component 1 has a service pack, so that both forms of the version text come up below.
  Dtk_string ServicePack() const override { return m_id == 1 ? "SP2" : Dtk_string(); }
  Dtk_tab<Instance> Instances() const override { return m_instances; }

  Dtk_tab<Instance> m_instances;

 private:
  const int m_id;
};

TEST(Log, AddsAnAssemblyWithItsVisibleComponents) {
  const Dtk_SmartPtr<Component> assembly = new Component(1);
  const DocumentComponent::Handle bolt = new Component(2), hidden = new Component(3),
                                  suppressed = new Component(4);
  // The first flag hides an instance, and a false second flag suppresses it. Neither component 3
  // nor component 4 may reach the log.
  assembly->m_instances = {{bolt}, {bolt}, {hidden, true}, {suppressed, false, false}, {bolt}};
  const auto log = Dtk_Log::Create();
  log->AddComponentTree(*assembly, dtkNoError);

  const auto& components = log->Data().m_Components;
  ASSERT_EQ(components.size(), 2u);
  EXPECT_EQ(components.at(1).m_Version, "V1, Service Pack = SP2");
  EXPECT_EQ(components.at(2).m_Version, "V1");
  EXPECT_EQ(components.at(2).m_Quantity, 2);
  // The status passed in is recorded for the assembly alone. The bolt is known but has no status,
  // which is what makes it count as missing.
  EXPECT_THAT(log->GetMissingComponentIds(), ElementsAre(2));
}

TEST(ListingFile, HoldsAsMuchAsTheConfigurationAsksFor) {
  const TemporaryFolder folder;
  ASSERT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
  const char* const expected[] = {"", "line\n", "line\ndetail\n"};
  for (int wanted = 0; wanted < 3; ++wanted) {
    Dtk_API::GetAPI()->EditConfiguration().WRITE_LST_FILE = wanted;
    // Opening must start the file afresh: the rounds share one path, and the text of round 1 may
    // not show up in front of that of round 2.
    EXPECT_EQ(dtk_OpenLstFile(folder / "listing"), 0);
    dtk_WriteLstLine("line", false);
    // The flag marks a line as detail, which is written only at level 2; at level 0 neither line
    // is, though opening and closing still succeed.
    dtk_WriteLstLine("detail", true);
    EXPECT_EQ(dtk_CloseLstFile(), 0);
    std::ifstream file(folder / "listing");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), expected[wanted]);
  }
  Dtk_API::StopAPI(false);
}

TEST(Log, NamesUnits) {
  EXPECT_EQ(dtk_UnitName(25.4), "Inches");
  // The comparison with 25.4 is narrow: a difference of 1e-7 already yields the number instead of
  // the name, even though its six decimals look the same.
  EXPECT_EQ(dtk_UnitName(25.4000001), "25.400000");
}

}  // namespace
