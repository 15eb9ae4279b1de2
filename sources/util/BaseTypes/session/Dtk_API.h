// The session in which the model lives: configuration, log, shared tables, temporary folder.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/session/Dtk_Configuration.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

class Dtk_ColorTable;
class Dtk_LineTypeDefinition;
class Dtk_Log;
class Dtk_PhysicalMaterialInfos;
class Dtk_RenderInfos;
class Dtk_SearchFileEngine;
class Dtk_Stream;
class ReadingDispatch;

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
  static Dtk_string GetVersionText();  // of the library: "242"

  static const Dtk_Configuration& GetConfiguration();  // the session's, or the defaults
  Dtk_Configuration& EditConfiguration();
  static bool IsConfigSwitchAClear() { return !GetConfiguration().switchA; }

  Dtk_Log& GetLog();
  Dtk_ColorTable& GetColorTable();
  ReadingDispatch& GetReadingDispatch();

  // The file to which messages are printed as they come, "stdout" or "stderr". Without one, and
  // when a line can't be written, printing answers dtkErrorOpenFiles.
  int SetLogFile(const Dtk_string& name);
  int PrintToLogFile(const Dtk_string& line);
  const Dtk_string& GetLogFileName() const;  // the report's file when there is no log file

  const Dtk_string& GetTemporaryDirectory() const;      // ends in "/"
  int SetTemporaryDirectory(const Dtk_string& folder);  // dtkErrorOpenFiles when it takes no files

  // Where no schema lies in the folder, "Schema" in the working folder takes its place; without
  // schemas there either the answer is dtkErrorSchemaNotFound.
  const Dtk_string& GetSchemaDirectory() const;
  int SetSchemaDirectory(const Dtk_string& folder);

  // Tables that attributes refer to by index. Entry 0 means none, and so does an unknown index.
  size_t AddLineTypeDefinition(const Dtk_SmartPtr<Dtk_LineTypeDefinition>& definition);
  Dtk_SmartPtr<Dtk_LineTypeDefinition> GetLineTypeDefinition(size_t index) const;
  size_t GetNumLineTypeDefinitions() const;
  size_t AddRenderInfos(const Dtk_SmartPtr<Dtk_RenderInfos>& infos);
  Dtk_SmartPtr<Dtk_RenderInfos> GetRenderInfos(size_t index) const;
  size_t GetNumRenderInfos() const;
  size_t AddPhysicalMaterialInfos(const Dtk_SmartPtr<Dtk_PhysicalMaterialInfos>& infos);
  Dtk_SmartPtr<Dtk_PhysicalMaterialInfos> GetPhysicalMaterialInfos(size_t index) const;
  size_t GetNumPhysicalMaterialInfos() const;
  size_t AddToThirdTable(const Dtk_SmartPtr<Dtk_Stream>& stream);
  Dtk_SmartPtr<Dtk_Stream> GetFromThirdTable(size_t index) const;
  size_t GetNumInThirdTable() const;

  // How much topology readers make: 0 to 3, set in the configuration too.
  int GetReadingMode() const;
  void SetReadingMode(int mode);
  void ApplyReadingMode();  // to periodic faces, unless the configuration has decided

  // Where readers look for the files that a document refers to. The configuration lists them too.
  Dtk_SearchFileEngine& GetSearchEngine();
  void AddSearchDirectory(const Dtk_string& folder, std::optional<uint8_t> flag = std::nullopt);
  void ClearSearchDirectories();

  // Where fonts are looked for: each folder once.
  const Dtk_tab<Dtk_string>& GetFolders() const;
  void AddFolder(const Dtk_string& folder);
  void ClearFolders();
  int AddFoldersFromConfigurationFile(const Dtk_string& file);  // sets all that the file names

 private:
  Dtk_API();
  ~Dtk_API();
  int Start(const Dtk_string& temporaryFolder);

  struct State;
  std::unique_ptr<State> m_state;
};

int dtk_GetLibraryVersion();  // 242
