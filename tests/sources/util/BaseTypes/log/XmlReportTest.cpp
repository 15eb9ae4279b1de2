#include "sources/util/BaseTypes/log/XmlReport.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iterator>

#include "sources/util/BaseTypes/log/Dtk_InternalLog.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/TemporaryFolder.h"

namespace {

using testing::HasSubstr;

std::string ReadFile(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::string Report(Dtk_Log& log) {
  const TemporaryFolder folder;
  log.Data().m_FilePath = folder / "report.xml";
  EXPECT_EQ(log.Write(), 0);
  return ReadFile(folder / "report.xml");
}

TEST(XmlReport, OfAFreshLogHasThreeLines) {
  EXPECT_EQ(Report(*Dtk_Log::Create()), "<Log>\n<DtkApiVersion>242</DtkApiVersion>\n</Log>\n");
}

// How many elements of the report hold the text of a file, as an XML parser reads them.
int CountElements(const std::string& report, const std::string& textFile) {
  const std::string script =
      "import sys, xml.etree.ElementTree as tree;"
      "text = open(sys.argv[2], encoding='utf-8').read();"
      "sys.exit(sum(e.text == text for e in tree.parse(sys.argv[1]).iter()))";
  const std::string command = "python3 -c \"" + script + "\" " + report + " " + textFile;
  return WEXITSTATUS(std::system(command.c_str()));
}

TEST(XmlReport, GivesEveryTextBackThroughAParser) {
  if (std::system("python3 -c 'import xml.etree.ElementTree' 2>/dev/null") != 0) GTEST_SKIP();
  const TemporaryFolder folder;
  std::string text = "a & b < c > d ]]> \"é😀\" ]]]]>> ";
  while (text.size() < 5000) text += text;
  std::ofstream(folder / "text") << text;

  ASSERT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
  Dtk_API::GetAPI()->EditConfiguration().WRITE_METADATA_IN_LOG_FILE = 1;
  const auto log = Dtk_InternalLog::Create();
  Dtk_LogData& data = log->Data();
  log->AddError(text, text);
  log->AddOutputFile(text);
  log->AddFileInventory(text, {{text, 5}});
  data.m_WriteValidation[text] = {{text, text, text, text}};
  data.m_Components[1] = {.m_Name = text, .m_Path = text, .m_Version = text};
  data.m_ReadValidation[1] = {{text, text, text, text, text, text, text}};
  log->Internals().m_TextsByKey[1] = {{text, text, text}};
  data.m_ConfigFile = data.m_FileVersion = text;
  data.m_ConfigSections = {{text, {{text, text}}}};
  data.m_FilePath = folder / "report.xml";
  EXPECT_EQ(log->Write(), 0);
  EXPECT_EQ(CountElements(folder / "report.xml", folder / "text"), 30);
  Dtk_API::StopAPI(false);
}

TEST(XmlReport, PrintsDurations) {
  const std::pair<int, const char*> cases[] = {
      {59, "59 sec"}, {100, " 1mn 40sec (100 sec)"}, {3661, " 1h  1mn  1sec (3661 sec)"}};
  for (const auto& [seconds, text] : cases) {
    const auto log = Dtk_Log::Create();
    log->Data().m_StartTime = 1'000'000;
    log->Data().m_EndTime = 1'000'000 + seconds;
    EXPECT_THAT(Report(*log), HasSubstr("<Duration>" + std::string(text) + "</Duration>"));
  }
}

TEST(XmlReport, TellsComponentsApart) {
  const auto log = Dtk_Log::Create();
  Dtk_LogData& data = log->Data();
  data.m_Components[1] = {.m_IsAssembly = true, .m_Path = "root.asm", .m_UnitValue = 25.4};
  data.m_Components[2] = {.m_Name = "pin", .m_Quantity = 3, .m_FileSize = 5'000'000'000};
  data.m_Components[3] = {.m_IsInternal = true, .m_Name = "inner", .m_Quantity = 1};
  data.m_Components[4] = {.m_Name = "lost", .m_Path = "lost.prt"};
  data.m_ComponentStatus = {{1, 0}, {2, 0}, {3, -33}};
  const std::string report = Report(*log);
  EXPECT_THAT(report, HasSubstr("<component_root><path><![CDATA[root.asm]]></path>"
                                "<type>Assembly</type><name><![CDATA[root.asm]]></name>"
                                "<status>dtkNoError</status><size>0</size><unit>Inches</unit>"));
  EXPECT_THAT(report, HasSubstr("<quantity>3</quantity><name><![CDATA[pin]]></name>"
                                "<status>dtkNoError</status><size>5000000000</size>"));
  EXPECT_THAT(report, HasSubstr("<component_internal><type>Part</type><quantity>1</quantity>"
                                "<name><![CDATA[inner]]></name>"
                                "<status>dtkErrorCorruptedEntity</status>"));
  EXPECT_THAT(report, HasSubstr("<status>Missing Component</status>"));
  EXPECT_THAT(report, HasSubstr("<missingFile><name><![CDATA[lost.prt]]></name></missingFile>"));
}

TEST(XmlReport, BringsOrNamesItsStyleSheet) {
  const TemporaryFolder folder;
  std::ofstream(folder / "sheet.xsl") << "<?xml version=\"1.0\"?>\n<doc>\n";
  const auto log = Dtk_Log::Create();
  log->Data().m_StyleSheetFolder = folder / "";
  log->Data().m_StyleSheetName = "sheet.xsl";
  const std::string embedded = Report(*log);
  EXPECT_TRUE(embedded.starts_with("<?xml version=\"1.0\"?>\n<doc>\n<Log>\n")) << embedded;
  EXPECT_TRUE(embedded.ends_with("</Log>\n</doc>\n")) << embedded;

  log->Data().m_StyleSheetFolder = "";
  log->Data().m_UseStyleSheetFile = false;
  EXPECT_TRUE(
      Report(*log).starts_with("<?xml version=\"1.0\"?>\n"
                               "<?xml-stylesheet type=\"text/xsl\" href=\"sheet.xsl\"?>\n"
                               "<Log>\n"));
}

TEST(XmlReport, LeavesTheStandardOutputOpen) {
  const auto log = Dtk_Log::Create();
  log->Data().m_FilePath = "stdout";
  testing::internal::CaptureStdout();
  EXPECT_EQ(log->Write(), 0);
  std::printf("still there");
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("</Log>\nstill there"));
}

TEST(XmlReport, TellsWhenItCannotBeWritten) {
  const auto log = Dtk_Log::Create();
  for (const char* const path : {"", "/no such folder/report.xml", "/dev/full"}) {
    log->Data().m_FilePath = path;
    EXPECT_EQ(log->Write(), -2) << path;
  }
}

}  // namespace
