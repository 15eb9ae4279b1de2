/*
 * Follows a reading from opening a file to the end of a document, with a fake reader in place of a
 * real one. The session checks the file first, then looks up the reader registered for its format
 * and passes the call on. It also keeps track of the component being read, under which statuses
 * and messages are filed. Beginning a component must therefore come before reporting on it, and
 * ending the document frees the place for the next.
 */
#include "sources/util/BaseTypes/session/ReadingDispatch.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/SharedObjects.h"
#include "sources/util/BaseTypes/text/Messages.h"
#include "tests/TemporaryFolder.h"

namespace {

// The index of the format, which the session uses to find the reader and the name "STEP".
constexpr int kStep = 9;

// A document whose answers are constant except for its number. Its unit and its missing file turn
// up in the printed log below.
class StepDocument : public DocumentComponent {
 public:
  explicit StepDocument(int id) : m_id(id) {}
  int Id() const override { return m_id; }
  Dtk_string Path() const override { return "pin.stp"; }
  int Format() const override { return kStep; }
  double Unit() const override { return 25.4; }
  Handle MainPart() const override { return new StepDocument(m_id); }
  Dtk_tab<Dtk_string> MissingFiles() const override { return {"nut.stp"}; }

 private:
  const int m_id;
};

// A node refers to the document that it belongs to, which may be null, and carries entities of its
// own that a test can fill in.
struct Node : StepDocument {
  explicit Node(Handle owner) : StepDocument(0), document(std::move(owner)) {}
  Handle Document() const override { return document; }
  ReadingDispatch::Entities Entities() const override { return entities; }

  Handle document;
  ReadingDispatch::Entities entities;
};

// Its answers are easy to recognise in the results: TestFile returns its argument, Open yields
// document 5, and reading entities always fails with -33.
class StepReader : public Dtk_ReaderModule {
 public:
  int GetVersion() const override { return 242; }
  int TestFile(Form, const Dtk_string&, int argument) override { return argument; }
  Dtk_Result<Document> Open(Form, const Dtk_string&) override { return {0, new StepDocument(5)}; }
  Dtk_Result<Document> OpenDocument(const Dtk_string&, int) override { return {-33}; }
  Dtk_Result<Document> BeginComponent(Form, DocumentComponent& document) override {
    return {0, &document};
  }
  Dtk_Result<Entities> ReadNodeEntities(DocumentComponent*, DocumentComponent*) override {
    return {-33};
  }
  int EndDocument(DocumentComponent&) override { return 0; }
  void EndRead() override {}
};

// Each test runs in a session of its own, so m_reading is valid only between SetUp and TearDown.
// One input file has content and the other is empty.
class Reading : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(Dtk_API::StartAPI(m_folder.Path().string()), 0);
    m_reading = Dtk_API::GetAPI();
    std::ofstream(m_folder / "pin.stp") << "ISO-10303-21;";
    std::ofstream(m_folder / "empty.stp");
  }
  void TearDown() override { Dtk_API::StopAPI(false); }

  TemporaryFolder m_folder;
  Dtk_API* m_reading = nullptr;
};

TEST_F(Reading, TellsWhyNoReaderWasAsked) {
  // The file is examined before the reader is looked up: missing gives -28, empty -34, and only a
  // usable file gets as far as -29, no reader for this format.
  const std::pair<const char*, int> cases[] = {
      {"missing.stp", -28}, {"empty.stp", -34}, {"pin.stp", -29}};
  for (const auto& [name, status] : cases) {
    EXPECT_EQ(m_reading->TestFileA(m_folder / name, 0), status) << name;
    EXPECT_EQ(m_reading->OpenInputFile(m_folder / name).status, status) << name;
  }
  // A null document is refused with a code of its own before any reader is looked for.
  EXPECT_EQ(m_reading->BeginComponent(nullptr).status, -1003);
  EXPECT_EQ(m_reading->BeginComponent(new StepDocument(1)).status, -29);
}

TEST_F(Reading, AsksTheReaderOfTheFormat) {
  StepReader reader;
  // The entry makes the reader known to the session. The reader is declared first so that it
  // outlives the entry that refers to it.
  const Dtk_ReaderModuleEntry entry(kStep, reader);
  // The 17 can only come from the reader, which proves that the call got through.
  EXPECT_EQ(m_reading->TestFileB(m_folder / "pin.stp", 17), 17);
  const auto document = m_reading->OpenInputFile(m_folder / "pin.stp");
  ASSERT_TRUE(document);
  const Dtk_LogData& log = Dtk_API::GetAPI()->GetLog().Data();
  EXPECT_EQ(log.m_InputFormat, "STEP");

  EXPECT_TRUE(m_reading->BeginComponent(*document));
  EXPECT_EQ(m_reading->CurrentComponent(), 5);
  EXPECT_EQ(log.m_ComponentStatus.at(5), 0);
  // Only one component can be open at a time: document 6 is refused with -35 until document 5 has
  // ended.
  EXPECT_EQ(m_reading->BeginComponent(new StepDocument(6)).status, -35);
  // A null node is refused by the session; the reader would have answered -33.
  EXPECT_EQ(m_reading->ReadNodeEntities(*document, nullptr).status, -1012);
  EXPECT_EQ(m_reading->EndDocument(*document), 0);
  EXPECT_EQ(m_reading->CurrentComponent(), Dtk_Log::kNoComponent);

  // The opened file stays listed in the search engine after the document has ended, until EndRead.
  EXPECT_EQ(m_reading->GetSearchEngine().inputFiles.Count(), 1u);
  m_reading->EndRead();
  EXPECT_TRUE(m_reading->GetSearchEngine().inputFiles.IsEmpty());

  EXPECT_FALSE(Dtk_API::IsReadingStopped());
  Dtk_API::StopCurrentReading();
  // After a stop request, opening returns the positive status 1, unlike the negative codes for
  // errors.
  EXPECT_EQ(m_reading->OpenInputFile(m_folder / "pin.stp").status, 1);
}

TEST_F(Reading, PrintsWhatItOpens) {
  StepReader reader;
  const Dtk_ReaderModuleEntry entry(kStep, reader);
  // The log file must be set before opening, since what is printed on opening goes there.
  ASSERT_EQ(Dtk_API::GetAPI()->SetLogFile(m_folder / "log"), 0);
  ASSERT_TRUE(m_reading->OpenInputFile(m_folder / "pin.stp"));
  // The session still has the file open, so the text must already have been flushed.
  std::ifstream file(m_folder / "log");
  // The closing tags with a backslash belong to the expected format; only the last one has a
  // slash. The unit is printed in short form as 25.4.
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}),
            "<DtkApiVersion>242<\\DtkApiVersion>\n<FileName>" + m_folder / "pin.stp" +
                "<\\FileName>\n<UnitScale>25.4<\\UnitScale>\n\n<MissingFiles>\nnut.stp\n</"
                "MissingFiles>\n");
}

TEST_F(Reading, TakesTheEntitiesFromTheNodeWhenTheReaderHasNone) {
  StepReader reader;
  const Dtk_ReaderModuleEntry entry(kStep, reader);
  const ReadingDispatch::Document document = new StepDocument(5);
  const Dtk_SmartPtr<Node> node = new Node(document);
  // A node without a document can't be assigned to a component, which gives -1011.
  EXPECT_EQ(m_reading->ReadNodeEntities(document, new Node(nullptr)).status, -1011);
  // The reader fails and the node has no entities to offer, so the reader's status is passed on.
  EXPECT_EQ(m_reading->ReadNodeEntities(document, node).status, -33);
  // Reading a node makes its document the current component without a call to BeginComponent.
  EXPECT_EQ(m_reading->CurrentComponent(), 5);
  node->entities.PushBack(new Dtk_Stream);
  // The reader still fails, but now the node's own entities take its place and the result counts
  // as a success.
  EXPECT_EQ(*m_reading->ReadNodeEntities(document, node), node->entities);
}

TEST_F(Reading, FilesMessagesUnderTheComponent) {
  StepReader reader;
  const Dtk_ReaderModuleEntry entry(kStep, reader);
  ASSERT_TRUE(m_reading->BeginComponent(new StepDocument(5)));
  dtk_ReportMessage("error", "Reading");
  // For information, a last argument of 0 files the message under the current component and 1
  // under none. A warning goes to the component even with 1.
  dtk_ReportWarning("warning", "Reading", 1);
  dtk_ReportInfo("of the component", "Reading", 0);
  dtk_ReportInfo("of nobody", "Reading", 1);
  const Dtk_Log& log = Dtk_API::GetAPI()->GetLog();
  EXPECT_EQ(log.GetErrors(5).Count(), 1u);
  EXPECT_EQ(log.GetWarnings(5).Count(), 1u);
  EXPECT_EQ(log.GetInformation(5)[0].m_Text, "of the component");
  EXPECT_EQ(log.GetInformation(Dtk_Log::kNoComponent)[0].m_Text, "of nobody");
}

}  // namespace
