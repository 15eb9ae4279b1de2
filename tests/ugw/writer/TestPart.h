// The one way for tests of the writer to make a part, save it and read it back.
//
//   TestPart part(60);
//   ASSERT_EQ(AddParasolidBuffer(*part, Sample::Cube(10), nullptr), 0);
//   const SavedPart saved = part.Save();
//   EXPECT_EQ(saved.All<UGS::Solid::Face>().size(), 6);
//
// What goes in is made by SampleContent.h, or made and added by AddSamples.h. What comes out is a
// SavedPart; StoredValues.h looks into its records, TransmitMarks.h into its transmit data.
//
// A test of the host's calls takes a ModelSession, starts the writer on a path in its folder, and
// opens a SavedPart for each file.
#pragma once

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/writer/SavedPart.h"
#include "ugw/writer/session/Assembly.h"

namespace Dtk_Ugw {

// A private folder, and a running Dtk_API: colours and the writer need one. The outermost of
// several ends it.
class ModelSession {
 public:
  ModelSession() {
    if (Dtk_API::StartAPI(m_temporaryFiles.Path().string()) != 0) {
      throw std::runtime_error("no session of the model");
    }
  }
  ~ModelSession() {
    if (m_isOutermost) Dtk_API::StopAPI(false);
  }

  const TemporaryFolder folder;  // empty at first

 private:
  const TemporaryFolder m_temporaryFiles;
  const bool m_isOutermost = !Dtk_API::IsStarted();
};

// The root "part.prt" of a writer session of its own, opened from the seed.
class TestPart {
 public:
  explicit TestPart(int format = 60, bool isMetric = true)
      : m_writer({Folder() / "part.prt", format, isMetric, /*workerCount=*/0}) {
    if (m_writer.OpenRoot() != 0) throw std::runtime_error("no part from the seed");
  }

  // The part that is being filled, until it is saved.
  NewPart& operator*() const { return *m_writer.GetCurrentPart(); }
  NewPart* operator->() const { return m_writer.GetCurrentPart(); }

  Assembly& Writer() { return m_writer; }  // opens and closes components
  const TemporaryFolder& Folder() const { return m_session.folder; }

  // Makes the records of all that the part has taken in, and ends the writer session.
  SavedPart Save() {
    EXPECT_EQ(m_writer.End(), 0);
    return SavedPart(Folder() / "part.prt");
  }

 private:
  const ModelSession m_session;
  Assembly m_writer;
};

}  // namespace Dtk_Ugw
