// The session in which the model lives: configuration, log, shared tables, temporary folder.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/session/Dtk_Configuration.h"
#include "sources/util/BaseTypes/session/Dtk_SearchFileEngine.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

class DocumentComponent;
class Dtk_ColorTable;
class Dtk_LineTypeDefinition;
class Dtk_Log;
class Dtk_PhysicalMaterialInfos;
class Dtk_RenderInfos;
class Dtk_Stream;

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
  // The steps of the start once more, on the session that runs. A failure undoes nothing.
  int Init(const Dtk_string& temporaryFolder);
  void WriteTimingReport();  // from the start until now

  static const Dtk_Configuration& GetConfiguration();  // the session's, or the defaults
  Dtk_Configuration& EditConfiguration();
  static bool IsConfigSwitchAClear() { return !GetConfiguration().switchA; }
  void SetFeatureData(int value);  // FORCE_FEATURE_DATA; FEATURES goes off
  // Sets what the file names. 0 or dtkErrorOpenConfigFile.
  int ReadConfigurationFile(const Dtk_string& file);

  // For readers to use as they like. The first is off at the start, the other on.
  bool GetSwitch1() const;
  void SetSwitch1();
  bool GetSwitch3() const;
  void SetSwitch3(bool value);

  Dtk_Log& GetLog();
  void CreateLog();  // an empty one takes the place of the log
  Dtk_ColorTable& GetColorTable();

  // Reading: each call goes to the reader of the file's format (ReadingDispatch.h), one document at
  // a time. It answers as the reader does, or 1 once reading was stopped, or the status that says
  // why no reader was asked. Readers know what their forms A and B mean.
  using Document = Dtk_SmartPtr<DocumentComponent>;
  static int GetFormatIndex(const Dtk_string& file);  // 50 when there can't be any reader
  int TestFileA(const Dtk_string& file, int argument) const;
  int TestFileB(const Dtk_string& file, int argument) const;
  Dtk_Result<Document> OpenInputFile(const Dtk_string& file, bool inFormB = false);
  Dtk_Result<Document> OpenDocument(const Dtk_string& file, int options) const;
  Dtk_Result<Document> BeginComponent(const Document& document);
  Dtk_Result<Document> BeginComponentB(const Document& document);
  Dtk_Result<Dtk_tab<Dtk_SmartPtr<Dtk_Object>>> ReadNodeEntities(const Document& component,
                                                                 const Document& node);
  int EndDocument(const Document& document);
  void EndRead();
  int CurrentComponent() const;  // that messages belong to; Dtk_Log::kNoComponent for none
  void StopReading();            // for the rest of the session
  static void StopCurrentReading();
  static bool IsReadingStopped();  // also without a session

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
  const Dtk_tab<Dtk_SearchFileEngine::Directory>& GetSearchDirectories() const;
  void ClearSearchDirectories();
  void SetSearchOrder(size_t position, int32_t value);  // the list grows to hold it
  void ResetSearchEngine();
  static void SetSearchSwitch(bool value);  // the engine's becomes the opposite

  // Where fonts are looked for: each folder once.
  const Dtk_tab<Dtk_string>& GetFolders() const;
  void AddFolder(const Dtk_string& folder);
  void ClearFolders();
  void AddFoldersFromConfiguration();
  int AddFoldersFromConfigurationFile(const Dtk_string& file);  // sets all that the file names

 private:
  Dtk_API();
  ~Dtk_API();

  struct State;
  std::unique_ptr<State> m_state;
};

int dtk_GetLibraryVersion();  // 242
