// A writer with a running Dtk_API, a log file and a folder.
#pragma once

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/topology/Dtk_Body.h"
#include "tests/TemporaryFolder.h"
#include "xt/writer/DtkParasolidWriter.h"

// Each test gets its own session. The constructor starts the API before it points the log into the
// temporary folder, and the destructor stops it. Members go only after that, in reverse order:
// first the writer, then the folder, so the folder outlasts all that may use it.
struct WriterSession : testing::Test {
  WriterSession() {
    EXPECT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
    EXPECT_EQ(Dtk_API::GetAPI()->SetLogFile(folder / "log"), 0);
  }
  ~WriterSession() override { Dtk_API::StopAPI(false); }

  std::vector<std::byte> Write(const std::vector<Dtk_BodyPtr>& bodies, int answer = 0) {
    std::vector<std::byte> data;
    EXPECT_EQ(writer.OpenBuffer(data), 0);
    for (const Dtk_BodyPtr& body : bodies) EXPECT_EQ(writer.WriteBody(body), 0);
    // Tests of a failing save pass its status as answer; the calls before must succeed even then.
    EXPECT_EQ(writer.EndWrite(XtEndMode::kWrite), answer);
    return data;
  }

  std::string Text(const std::string& name) const {
    return (std::stringstream() << std::ifstream(folder / name, std::ios::binary).rdbuf()).str();
  }

  const TemporaryFolder folder;
  DtkParasolidWriter writer;
};
