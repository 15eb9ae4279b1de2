/*
 * Covers the life of the session: starting and stopping it, the services that follow it, its log
 * file and the settings that it holds. There is one session per process, reached through static
 * functions, so each test has to stop what it starts. The fixture does this for the tests that
 * need a running session, while the tests of starting itself do it by hand. Stopping returns the
 * configuration to its defaults, which keeps the tests independent of each other.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/Dtk_SearchFileEngine.h"
#include "sources/util/BaseTypes/session/SessionServices.h"
#include "sources/util/BaseTypes/session/SharedObjects.h"
#include "sources/util/BaseTypes/session/TimingReport.h"
#include "tests/TemporaryFolder.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

class Session : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(Start(), 0); }
  // Some tests have already stopped the session themselves, so stopping twice must do no harm.
  void TearDown() override { Dtk_API::StopAPI(false); }

  // Kept apart from SetUp so that a test can start again in the same folder after a stop.
  int Start() { return Dtk_API::StartAPI(m_folder.Path().string()); }
  static Dtk_API& API() { return *Dtk_API::GetAPI(); }

  TemporaryFolder m_folder;
};

std::string ReadFile(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

TEST(SessionStart, LeavesNothingBehind) {
  const TemporaryFolder folder;
  const std::string oldProbe = folder / std::to_string(getpid()) + ".dtk";
  std::ofstream(folder / "precious") << "precious";
  // A link under a name made from the process number leads to a file with content. If starting
  // tried out the folder by writing to that name, it would overwrite the target.
  fs::create_symlink(folder / "precious", oldProbe);
  for (int i = 0; i < 100; ++i) {
    ASSERT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
    Dtk_API::StopAPI(true);
  }
  EXPECT_EQ(ReadFile(oldProbe), "precious");
  // Just the file and the link remain: 100 starts and stops leave no file of their own.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.Path()), {}), 2);
}

TEST(SessionStart, FailsWithItsCodeAndWorksAfterwards) {
  const TemporaryFolder folder;
  EXPECT_EQ(Dtk_API::StartAPI(folder / "missing"), -2);
  EXPECT_FALSE(Dtk_API::IsStarted());
  {
    // A service whose version differs from the session's 242 prevents the start with -24. The
    // block ends its registration, so that the next start succeeds.
    const Dtk_SessionServiceEntry oldService({.version = 241});
    EXPECT_EQ(Dtk_API::StartAPI(folder.Path().string()), -24);
    EXPECT_FALSE(Dtk_API::IsStarted());
  }
  EXPECT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
  EXPECT_EQ(Dtk_API::GetAPI()->GetTemporaryDirectory(), folder / "");
  Dtk_API::StopAPI(false);
}

// Records the calls in order, with a capital letter for a start and a small one for a stop. It is
// global because the lambdas capture nothing.
std::string g_calls;

TEST(SessionStart, StopsTheServicesThatItStarted) {
  const TemporaryFolder folder;
  const Dtk_SessionServiceEntry kernel(
      {242, [] { return (g_calls += "K"), 0; }, [] { g_calls += "k"; }});
  const Dtk_SessionServiceEntry writer(
      {242, [] { return (g_calls += "W"), 0; }, [] { g_calls += "w"; }});
  g_calls.clear();
  EXPECT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
  Dtk_API::StopAPI(false);
  // Services stop in the reverse order of their start, so a later one can still rely on an earlier
  // one.
  EXPECT_EQ(g_calls, "KWwk");

  const Dtk_SessionServiceEntry broken({242, [] { return -33; }, [] { g_calls += "b"; }});
  g_calls.clear();
  EXPECT_EQ(Dtk_API::StartAPI(folder.Path().string()), -33);
  // The broken service never started and so isn't stopped: there is no "b". The two before it are
  // stopped in reverse order, and its -33 becomes the result of the start.
  EXPECT_EQ(g_calls, "KWwk");
}

TEST_F(Session, StartsOnce) {
  Dtk_API* const first = Dtk_API::GetAPI();
  // A second start succeeds without looking at its folder and keeps the running session.
  EXPECT_EQ(Dtk_API::StartAPI("/missing"), 0);
  EXPECT_EQ(Dtk_API::GetAPI(), first);
}

TEST_F(Session, PrintsToItsLogFile) {
  // Printing needs a log file to have been set; until then it gives -2.
  EXPECT_EQ(API().PrintToLogFile("nowhere"), -2);
  EXPECT_EQ(API().SetLogFile(m_folder / "missing/log"), -2);
  // This device can be opened but not written to. The failure shows at once because setting the
  // file already writes the version line.
  EXPECT_EQ(API().SetLogFile("/dev/full"), -2);
  ASSERT_EQ(API().SetLogFile(m_folder / "log"), 0);
  // The text is written as it stands; used as a format string, "%s" would read an argument that
  // isn't there.
  EXPECT_EQ(API().PrintToLogFile("100%s é"), 0);
  EXPECT_EQ(ReadFile(m_folder / "log"), "<DtkApiVersion>242<\\DtkApiVersion>\n100%s é\n");
}

TEST_F(Session, ReportsItsTimes) {
  ASSERT_EQ(API().SetLogFile(m_folder / "log"), 0);
  API().EditConfiguration().WRITE_MEMORY_IN_LOG_FILE = 1;
  // This handle keeps the log alive beyond the end of the session, so its times can be read
  // afterwards.
  const Dtk_SmartPtr<Dtk_Log> log = &API().GetLog();
  // Passing true writes the times to the log file before the session ends.
  Dtk_API::StopAPI(true);
  EXPECT_NE(log->Data().m_EndTime, 0);
  EXPECT_GT(log->Data().m_WallTime, 0);
  EXPECT_THAT(dtk_GetCurrentTimeText(), testing::MatchesRegex("[0-2][0-9](:[0-6][0-9]){2}"));
  EXPECT_THAT(ReadFile(m_folder / "log"),
              HasSubstr("\n\nStart API     :   " + log->Data().m_StartText.ToUtf8() +
                        " \nEnd API       :   " + log->Data().m_EndText.ToUtf8() + " \n"));
}

TEST(TimingReport, ChoosesItsUnits) {
  // Minutes appear from 60 seconds on and hours from 3600, each time with the total in brackets.
  // The spacing before the colon differs between the forms and is part of the text.
  EXPECT_EQ(TimingReport::DurationLine(59), "API started during         : 59sec \n");
  EXPECT_EQ(TimingReport::DurationLine(60), "API started during         :  1mn  0sec (60 sec)\n");
  EXPECT_EQ(TimingReport::DurationLine(3600),
            "API started during     :    1h  0mn  0sec (3600 sec)\n");
}

TEST_F(Session, KeepsObjectsByIndex) {
  const Dtk_SmartPtr<Dtk_RenderInfos> infos = new Dtk_RenderInfos();
  EXPECT_EQ(API().GetNumRenderInfos(), 0u);
  EXPECT_EQ(API().AddRenderInfos(infos), 1u);
  // Indices start at 1, so 0 is free to mean none; it and an index past the end give null.
  EXPECT_EQ(API().GetNumRenderInfos(), 1u);
  EXPECT_EQ(API().GetRenderInfos(1), infos);
  EXPECT_EQ(API().GetRenderInfos(0), nullptr);
  EXPECT_EQ(API().GetRenderInfos(2), nullptr);
}

TEST_F(Session, ReadingModeSetsTheConfiguration) {
  // The columns are the mode, then the expected COURBE_LIM_3D and READ_TOPO. Mode 4 sets the same
  // values as mode 3 but is still returned as 4.
  const int cases[][3] = {{0, 0, 3}, {1, 1, -1}, {2, 2, 1}, {3, 3, 3}, {4, 3, 3}};
  for (const auto& [mode, limit, topology] : cases) {
    API().SetReadingMode(mode);
    EXPECT_EQ(API().GetReadingMode(), mode);
    EXPECT_EQ(Dtk_API::GetConfiguration().COURBE_LIM_3D, limit) << mode;
    EXPECT_EQ(Dtk_API::GetConfiguration().READ_TOPO, topology) << mode;
  }
}

TEST_F(Session, ReadingModeSplitsPeriodicFacesUnlessThatIsDecided) {
  // A 0 means undecided and is filled in by the mode: 2 for mode 1 and 1 for mode 2. Any decision
  // already made, such as 5, stays.
  const int cases[][3] = {{1, 0, 2}, {2, 0, 1}, {1, 5, 5}};
  for (const auto& [mode, before, after] : cases) {
    API().SetReadingMode(mode);
    // The value is set after the mode, so that the result comes from ApplyReadingMode alone.
    API().EditConfiguration().SPLIT_PERIODIC_FACES = before;
    API().ApplyReadingMode();
    EXPECT_EQ(Dtk_API::GetConfiguration().SPLIT_PERIODIC_FACES, after) << mode;
  }
}

TEST_F(Session, TakesItsSettingsWithIt) {
  std::ofstream(m_folder / "conf") << "[FILE CONF]\nFONT_SEARCH_FOLDER=/fonts\nMESH=1\n";
  EXPECT_EQ(API().AddFoldersFromConfigurationFile(m_folder / "missing"), -13);
  EXPECT_EQ(API().AddFoldersFromConfigurationFile(m_folder / "conf"), 0);
  EXPECT_THAT(API().GetFolders(), ElementsAre("/fonts"));
  EXPECT_EQ(Dtk_API::GetConfiguration().MESH, 1);
  Dtk_API::StopAPI(false);
  // The configuration can be read without a session and is back at its defaults; the start below
  // must not bring the old settings back.
  EXPECT_TRUE(Dtk_API::GetConfiguration() == Dtk_Configuration());
  ASSERT_EQ(Start(), 0);
  EXPECT_TRUE(Dtk_API::GetConfiguration() == Dtk_Configuration());
}

TEST_F(Session, FindsSchemas) {
  EXPECT_EQ(API().SetSchemaDirectory(m_folder / ""), -15);
  // An empty file is enough: the folder is accepted because a file of this name exists.
  std::ofstream(m_folder / "SCH_0_15.SCH_TXT");
  EXPECT_EQ(API().SetSchemaDirectory(m_folder / ""), 0);
}

TEST_F(Session, KeepsFolders) {
  API().AddFolder("fonts");
  API().AddFolder("fonts");
  // Adding the same folder again has no effect.
  EXPECT_THAT(API().GetFolders(), ElementsAre("fonts"));

  API().AddSearchDirectory("parts");
  API().AddSearchDirectory("more", 1);
  EXPECT_THAT(API().GetSearchDirectories(),
              ElementsAre(Dtk_SearchFileEngine::Directory{"parts", {}},
                          Dtk_SearchFileEngine::Directory{"more", 1}));
  // Search directories are also entered in the configuration, without their second value.
  EXPECT_THAT(Dtk_API::GetConfiguration().searchFolders, ElementsAre("parts", "more"));
  API().SetSearchOrder(7, 9);
  // Setting position 7 lengthens the list to eight: positions 0 to 5 keep their own numbers, the
  // gap at 6 is filled with 0, and 9 comes last.
  EXPECT_THAT(API().GetSearchEngine().order, ElementsAre(0, 1, 2, 3, 4, 5, 0, 9));
}

}  // namespace
