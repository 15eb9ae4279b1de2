// A writer of transmit data, as the writer of parts drives it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Handles.h"

class Dtk_transfo;

enum class XtEndMode {
  kWrite,
  kWriteQuietly,  // the report goes into the lists of the log, not into its file
  kReportOnly,    // nothing is written; what went wrong so far is printed and answered
};

// One output at a time: open it, write bodies, end it. All calls come from one thread, and answer 0
// or a status code.
class Dtk_InternalXmtWriter {
 public:
  Dtk_InternalXmtWriter() = default;
  Dtk_InternalXmtWriter(const Dtk_InternalXmtWriter&) = delete;
  Dtk_InternalXmtWriter& operator=(const Dtk_InternalXmtWriter&) = delete;
  virtual ~Dtk_InternalXmtWriter() = default;

  // --- The writer of the process ---
  static constexpr int GetComponentVersion() { return 242; }
  static Dtk_InternalXmtWriter* GetCurrentWriter();  // null when none is registered
  static void ClearCurrentWriter() { SetCurrentWriter(nullptr); }

  virtual Dtk_string GetWriterName() const = 0;
  virtual int StartComponent() { return dtkNoError; }
  virtual int Configure(const Dtk_string& settings) = 0;
  virtual int StopComponent() { return dtkNoError; }
  virtual int Shutdown() = 0;

  // --- An output. Opening one abandons the one that is open ---
  // The target must live until the end, which fills it. A writer that can't write into memory
  // answers dtkErrorNotYetImplemented.
  virtual int OpenBuffer(std::vector<std::byte>& target) = 0;
  virtual int OpenFile(const Dtk_string& path) = 0;  // binary for ".x_b" and ".xmt_bin", else text
  virtual void SetOption(int /*attributeLevel*/) {}
  virtual void LeaveOutFacelessBodies() {}  // wires and points, also those beside faces

  virtual int BeginEntities() { return dtkNoError; }
  // May change the body. dtkWarningNoEntitiesWritten when nothing could be made of it.
  virtual int WriteBody(const Dtk_EntityPtr& body) = 0;
  virtual int EndEntities() { return dtkNoError; }
  // Writes nothing. Prepares the body, and answers its pieces if it has to be written as several.
  // Else the prepared body takes the place of the given one; null when nothing is left of it.
  virtual Dtk_tab<Dtk_BodyPtr> WriteBodyWithIds(Dtk_EntityPtr& body,
                                                bool keepsOpenShellsTogether) = 0;

  // dtkErrorEmptyFile for data without a body. dtkErrorCannotCompute when something of a body is
  // missing in them, and when they came out unsound: then there are none. dtkErrorOutputFile when
  // the file can't be stored.
  virtual int EndWrite(XtEndMode mode) = 0;
  virtual int GetWrittenVersion() const = 0;  // of the output that ended last: 180 for release 18
  virtual Dtk_Result<Dtk_tab<Dtk_string>> ListWrittenFiles() const {
    return {dtkErrorNotYetImplemented};
  }

  virtual int TransformEntity(Dtk_Entity& entity, const Dtk_transfo& transform);

  // --- Names of files ---
  // The file of the same name with ".xmt_bin" if there is one, else the path.
  static Dtk_string ResolveXmtBinPath(const Dtk_string& path);
  // In the temporary folder: the process, a number that the current writer counts up, the suffix,
  // ".x_b". Empty when there is no such folder.
  static Dtk_string MakeTemporaryXbName(const Dtk_string& suffix);

 protected:
  static void SetCurrentWriter(Dtk_InternalXmtWriter* writer);
  void SetLastBody(const Dtk_BodyPtr& body) { m_lastBody = body; }

 private:
  Dtk_BodyPtr m_lastBody;
  uint32_t m_sequenceNumber = 0;
};
