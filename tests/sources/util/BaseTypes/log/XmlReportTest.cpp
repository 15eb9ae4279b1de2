/*
 * Writes logs as XML and checks the resulting text, mostly byte for byte. Most tests fill a log's
 * data, let the shared helper write it to a temporary folder and compare what comes back. One test
 * hands the report to a real XML parser instead, to prove that difficult texts survive. Settings
 * that change the form of the report live in the session's configuration, so the tests that need
 * them start a session and stop it again before the next test.
 */
#include "sources/util/BaseTypes/log/XmlReport.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "sources/util/BaseTypes/log/Dtk_InternalLog.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/RunCommand.h"
#include "tests/TemporaryFolder.h"

namespace {

using testing::HasSubstr;

// Reads the whole file; one that can't be opened gives an empty string, which then fails the
// comparison in the caller.
std::string ReadFile(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Replaces the log's file path with one in a folder of its own, so a path set earlier by the
// caller has no effect. The text is read before the folder goes out of scope, and a log can be
// reported several times.
std::string Report(Dtk_Log& log) {
  const TemporaryFolder folder;
  log.Data().m_FilePath = folder / "report.xml";
  EXPECT_EQ(log.Write(), 0);
  return ReadFile(folder / "report.xml");
}

// Values that were not set produce no element at all, not an empty one.
TEST(XmlReport, OfAFreshLogHasThreeLines) {
  EXPECT_EQ(Report(*Dtk_Log::Create()), "<Log>\n<DtkApiVersion>242</DtkApiVersion>\n</Log>\n");
}

// How many elements of the report hold the text of a file, as an XML parser reads them.
std::string CountElements(const std::string& report, const std::string& textFile) {
  // Python adds up the comparisons, each True counting as 1. The script stands in double quotes
  // for the shell, so it may use single quotes only.
  const std::string script =
      "import sys, xml.etree.ElementTree as tree;"
      "text = open(sys.argv[2], encoding='utf-8').read();"
      "print(sum(e.text == text for e in tree.parse(sys.argv[1]).iter()))";
  // The output includes the line break from print, hence "32\n" in the caller.
  return RunCommand("python3 -c \"" + script + "\" '" + report + "' '" + textFile + "'").output;
}

TEST(XmlReport, GivesEveryTextBackThroughAParser) {
  const TemporaryFolder folder;
  // The sequence "]]>" would end a CDATA section early, and "]]]]>>" tests that splitting it
  // doesn't create a new one. The quotes and characters of two and four bytes must survive as
  // well. Doubling the 34 bytes until they reach 5000 gives 8704 bytes.
  std::string text = "a & b < c > d ]]> \"é😀\" ]]]]>> ";
  while (text.size() < 5000) text += text;
  // The temporary stream closes at the end of the statement, so the file is complete when Python
  // opens it.
  std::ofstream(folder / "text") << text;

  ASSERT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
  Dtk_API::GetAPI()->EditConfiguration().WRITE_METADATA_IN_LOG_FILE = 1;
  const auto log = Dtk_InternalLog::Create();
  Dtk_LogData& data = log->Data();
  // From here on the same text goes into every kind of field that can carry one. A field that is
  // escaped wrongly either breaks the parsing or lowers the count.
  log->AddError(text, text);
  log->AddOutputFile(text);
  log->AddFileInventory(text, {{text, 5}});
  data.m_WriteValidation[text] = {{text, text, text, text}};
  data.m_Components[1] = {.m_Name = text, .m_Path = text, .m_Version = text};
  data.m_ReadValidation[1] = {{text, text, text, text, text, text, text}};
  log->Internals().m_TextsByKey[1] = {{text, text, text}};
  data.m_ConfigFile = data.m_FileVersion = data.m_StartText = data.m_EndText = text;
  data.m_EndTime = 1;
  data.m_UseStyleSheetFile = false;
  // The quote would end the attribute and "?>" the whole processing instruction if they were
  // written as they are. This name isn't the counted text, so only the success of the parser
  // checks it.
  data.m_StyleSheetName = "\"why?>.xsl";
  // XML 1.0 forbids this control character even as a character reference. A parser would reject
  // the entire report if it were written.
  log->AddWarning("\x01 can't be written, not even escaped", "Writing");
  data.m_ConfigSections = {{text, {{text, text}}}};
  data.m_FilePath = folder / "report.xml";
  EXPECT_EQ(log->Write(), 0);
  // One missing or altered copy changes this number, so it has to be adapted when the report gains
  // or loses an element that holds such a text.
  EXPECT_EQ(CountElements(folder / "report.xml", folder / "text"), "32\n");
  Dtk_API::StopAPI(false);
}

TEST(XmlReport, TellsASaveFromStartToEnd) {
  const TemporaryFolder folder;
  const std::string part = folder / "pin.prt";
  // Five bytes, which come back below as the size in both places that name the file.
  std::ofstream(part) << "12345";
  const auto log = Dtk_Log::Create();
  log->SetTargetFormat("UNIGRAPHICS");
  log->SetOutputFile(part);
  log->AddOutputFile(part);
  log->AddFileInventory("body.x_b", {{"Face", 6}, {"Edge", 12}});
  // The alias makes the inventory of the body file appear under the path of the part.
  log->AddFileAlias("body.x_b", part);
  // The information is added before the error, but the report has a fixed order of sections with
  // errors first.
  log->AddInfo("done", "Writing");
  log->AddError("lost", "Writing");
  Dtk_LogData& data = log->Data();
  // Zero is still written, so a flag of 0 differs from one that was never set.
  data.m_HealingFlag = 0;
  // The scale of the whole conversion is printed as a number with six decimals, whereas the unit
  // of a component is printed by name.
  data.m_UnitScale = 25.4;
  data.m_ConfigSections = {{"XMT CONF", {{"SEW_FACES", "1"}}}};
  data.m_CpuTime = 0.25;
  // The working set is given in bytes and reported in units of 1024: 4096 becomes 4.
  data.m_WorkingSet = 4096;

  const std::string path = "<![CDATA[" + part + "]]>";
  // The order of the lines and the breaks inside them are part of the expectation. Paths and
  // messages stand in CDATA sections, while entity types and parameters are written plainly here.
  // TOTAL is 6 + 12 = 18.
  const std::string lines[] = {
      "<Log>",
      "<DtkApiVersion>242</DtkApiVersion>",
      "<OutputFormat>UNIGRAPHICS</OutputFormat>",
      "<HealingFlag>0</HealingFlag>",
      "<OutPutFileName>" + path + "</OutPutFileName>",
      "<OutPutFileSize>5</OutPutFileSize>",
      "<UnitScale>25.400000</UnitScale>",
      "<output_files_written>",
      "<file><path>" + path + "</path><size>5</size></file>",
      "</output_files_written>",
      "<inventory_writer>\n<output_file>",
      "<path>" + path + "</path>",
      "<inventory>",
      "<entity><count>6</count><type>Face</type></entity>",
      "<entity><count>12</count><type>Edge</type></entity>",
      "<entity><count>18</count><type>TOTAL</type></entity>",
      "</inventory>",
      "</output_file>\n</inventory_writer>",
      "<errors>",
      "<error><message><![CDATA[lost]]></message><type><![CDATA[Writing]]></type></error>",
      "</errors>",
      "<information>",
      "<info><message><![CDATA[done]]></message><type><![CDATA[Writing]]></type></info>",
      "</information>",
      "<configuration>\n<section>",
      "<name><![CDATA[XMT CONF]]></name>",
      "<config><parameter>SEW_FACES</parameter><value>1</value></config>",
      "</section>\n</configuration>",
      "<Conversion>",
      "<CPU_time>0.25</CPU_time>",
      "<WorkingSetSize>4</WorkingSetSize>",
      "</Conversion>",
      "</Log>",
  };
  std::string expected;
  for (const std::string& line : lines) expected += line + "\n";
  EXPECT_EQ(Report(*log), expected);
}

TEST(XmlReport, CanBeKeptToTheTimes) {
  ASSERT_EQ(Dtk_API::StartAPI(testing::TempDir()), 0);
  // The value 2 cuts the report down to the XML declaration and the Conversion block: neither the
  // error nor the version of a normal report appears.
  Dtk_API::GetAPI()->EditConfiguration().WRITE_MEMORY_IN_LOG_FILE = 2;
  const auto log = Dtk_Log::Create();
  log->AddError("lost", "Writing");
  log->Data().m_WallTime = 1.5;
  EXPECT_EQ(Report(*log),
            "<?xml version=\"1.0\"?>\n<Conversion>\n<Wall_time>1.5</Wall_time>\n</Conversion>\n");
  Dtk_API::StopAPI(false);
}

TEST(XmlReport, PrintsDurations) {
  // Below a minute only the seconds are written. From then on the parts are padded to two places
  // and followed by the total: 3661 = 3600 + 60 + 1.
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
  // Without a name, the path serves as the name too.
  data.m_Components[1] = {.m_IsAssembly = true, .m_Path = "root.asm", .m_UnitValue = 25.4};
  // This size doesn't fit into 32 bits, whose largest unsigned value is 4,294,967,295.
  data.m_Components[2] = {.m_Name = "pin", .m_Quantity = 3, .m_FileSize = 5'000'000'000};
  data.m_Components[3] = {.m_IsInternal = true, .m_Name = "inner", .m_Quantity = 1};
  data.m_Components[4] = {.m_Name = "lost", .m_Path = "lost.prt"};
  // Component 4 gets no status, which differs from a status of 0: it is reported as missing and
  // listed again by its path. The -33 of component 3 is written as the name of the error.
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
  // The sheet opens an element that it doesn't close. The report goes inside it and the writer has
  // to add the closing tag at the end.
  std::ofstream(folder / "sheet.xsl") << "<?xml version=\"1.0\"?>\n<doc>\n";
  const auto log = Dtk_Log::Create();
  log->Data().m_StyleSheetFolder = folder / "";
  log->Data().m_StyleSheetName = "sheet.xsl";
  const std::string embedded = Report(*log);
  // The XML declaration comes from the sheet, so the writer may not put a second one in front.
  EXPECT_TRUE(embedded.starts_with("<?xml version=\"1.0\"?>\n<doc>\n<Log>\n")) << embedded;
  EXPECT_TRUE(embedded.ends_with("</Log>\n</doc>\n")) << embedded;

  // Now the sheet is only referred to by its name, and the report needs a declaration of its own.
  log->Data().m_StyleSheetFolder = "";
  log->Data().m_UseStyleSheetFile = false;
  EXPECT_TRUE(
      Report(*log).starts_with("<?xml version=\"1.0\"?>\n"
                               "<?xml-stylesheet type=\"text/xsl\" href=\"sheet.xsl\"?>\n"
                               "<Log>\n"));
}

TEST(XmlReport, LeavesTheStandardOutputOpen) {
  const auto log = Dtk_Log::Create();
  // This name selects the standard output instead of a file. Closing it after the report would
  // lose everything that the process prints later.
  log->Data().m_FilePath = "stdout";
  testing::internal::CaptureStdout();
  EXPECT_EQ(log->Write(), 0);
  std::printf("still there");
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("</Log>\nstill there"));
}

TEST(XmlReport, TellsWhenItCannotBeWritten) {
  const auto log = Dtk_Log::Create();
  // An empty path and a folder that doesn't exist fail at the start. The device /dev/full can be
  // opened but refuses the data, which may show only when buffers are flushed, so the result of
  // that step counts too.
  for (const char* const path : {"", "/no such folder/report.xml", "/dev/full"}) {
    log->Data().m_FilePath = path;
    EXPECT_EQ(log->Write(), -2) << path;
  }
}

}  // namespace
