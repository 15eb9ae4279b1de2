// The system's own writer of Parasolid transmit data: release 18, or 31 for data with meshes or
// polylines. It needs a running Dtk_API, whose configuration it reads and whose log it fills.
#pragma once

#include <memory>

#include "xt/writer/Dtk_InternalXmtWriter.h"

struct DtkParasolidWriteContext;
struct XtOpenOutput;

// How DtkXt_ConvertBody differs from the configuration.
struct XtBodyFlags {
  bool writesFacesAsBodies = false;  // for this body
  bool mergesOpenShells = false;     // from this body on
};

class DtkParasolidWriter : public Dtk_InternalXmtWriter {
 public:
  DtkParasolidWriter();
  ~DtkParasolidWriter() override;

  static DtkParasolidWriter& GetInstance();  // that of the process, made on first need
  static void Register();                    // makes it the current writer, unless there is one
  static void Unregister();                  // ends it

  Dtk_string GetWriterName() const override { return "DTK"; }
  int Configure(const Dtk_string&) override { return dtkNoError; }
  int Shutdown() override { return dtkNoError; }

  // dtkErrorAPINotStarted, dtkErrorLibraryVersion; dtkErrorOpenOutputFile when no file can be made.
  int OpenBuffer(std::vector<std::byte>& target) override;
  int OpenFile(const Dtk_string& path) override;
  void SetOption(int attributeLevel) override;
  void LeaveOutFacelessBodies() override;

  // dtkErrorInputFile while no output is open.
  int WriteBody(const Dtk_EntityPtr& body) override;
  int DtkXt_ConvertBody(const Dtk_BodyPtr& body, const XtBodyFlags& flags);
  Dtk_tab<Dtk_BodyPtr> WriteBodyWithIds(Dtk_EntityPtr& body, bool keepsOpenShellsTogether) override;

  int EndWrite(XtEndMode mode) override;
  int GetWrittenVersion() const override { return m_writtenVersion; }

  DtkParasolidWriteContext* GetContext();  // of the open output, else null

 private:
  int Open(const Dtk_string& path, std::vector<std::byte>* target);

  std::unique_ptr<XtOpenOutput> m_open;
  int m_writtenVersion = 0;
};
