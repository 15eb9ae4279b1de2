// The session in which the model lives: configuration, log, shared tables, temporary folder.
#pragma once

#include <memory>

#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/session/Dtk_Configuration.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

class Dtk_ColorTable;
class Dtk_LineTypeDefinition;
class Dtk_Log;

// At most one session runs. It belongs to the thread that started it: threads that save parts touch
// nothing of it.
class Dtk_API {
 public:
  // 0 when a session runs afterwards, also when one ran before; else a status code, and nothing is
  // left behind.
  static int StartAPI(const Dtk_string& temporaryFolder);
  static void StopAPI(bool report);  // with the report of its times in the log
  static Dtk_API* GetAPI();          // null without a session
  static bool IsStarted() { return GetAPI() != nullptr; }

  static const Dtk_Configuration& GetConfiguration();  // the session's, or the defaults
  Dtk_Configuration& EditConfiguration();
  Dtk_Log& GetLog();
  Dtk_ColorTable& GetColorTable();
  const Dtk_string& GetTemporaryDirectory() const;  // ends in "/"

  // Tables that attributes refer to by index. Entry 0 means none, and so does an unknown index.
  size_t AddLineTypeDefinition(const Dtk_SmartPtr<Dtk_LineTypeDefinition>& definition);
  Dtk_SmartPtr<Dtk_LineTypeDefinition> GetLineTypeDefinition(size_t index) const;
  size_t GetNumLineTypeDefinitions() const;

  ~Dtk_API();

 private:
  Dtk_API();

  struct State;
  std::unique_ptr<State> m_state;
};

int dtk_GetLibraryVersion();  // 242
