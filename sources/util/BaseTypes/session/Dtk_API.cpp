#include "sources/util/BaseTypes/session/Dtk_API.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/ConfigurationFile.h"
#include "sources/util/BaseTypes/session/Dtk_SearchFileEngine.h"
#include "sources/util/BaseTypes/session/FontEngine.h"
#include "sources/util/BaseTypes/session/LogFile.h"
#include "sources/util/BaseTypes/session/ReadingDispatch.h"
#include "sources/util/BaseTypes/session/SessionServices.h"
#include "sources/util/BaseTypes/session/SharedObjects.h"
#include "sources/util/BaseTypes/session/TimingReport.h"
#include "sources/util/BaseTypes/text/Progress.h"
#include "sources/util/BaseTypes/values/Dtk_ColorTable.h"
#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"

namespace {

constexpr int kLibraryVersion = 242;

Dtk_API* g_session = nullptr;

// Entry 0 is there from the start and stays null.
template <class T>
class IndexedTable {
 public:
  size_t Add(const Dtk_SmartPtr<T>& object) {
    m_objects.PushBack(object);
    return Count();
  }
  Dtk_SmartPtr<T> Get(size_t index) const {
    return index <= Count() ? m_objects[index] : Dtk_SmartPtr<T>();
  }
  size_t Count() const { return m_objects.Count() - 1; }

 private:
  Dtk_tab<Dtk_SmartPtr<T>> m_objects{nullptr};
};

bool TakesFiles(const Dtk_string& folder) {
  std::string probe = dtk_SystemPath(folder) + "XXXXXX";
  const int descriptor = mkstemp(probe.data());
  if (descriptor < 0) return false;
  close(descriptor);
  return unlink(probe.c_str()) == 0;
}

bool HoldsSchemas(const Dtk_string& folder) {
  const char* const names[] = {"/sch_0_15.s_t", "/SCH_0_15.SCH_TXT", "/CADDS/DVFONT1"};
  return std::any_of(std::begin(names), std::end(names),
                     [&](const char* name) { return (folder + name).FileExists(); });
}

// Callbacks belong to one session.
void ResetProgress() {
  dtk_GetProgress() = {};
  dtk_InstallDefaultProgress();
}

}  // namespace

// The services go last: what the tables hold may need them.
struct Dtk_API::State {
  explicit State(Dtk_API& session) : reading(session) {}

  Dtk_RunningServices services;
  FontEngine fonts;
  TimingReport times;
  Dtk_Configuration configuration;
  Dtk_SmartPtr<Dtk_Log> log = Dtk_Log::Create();
  LogFile logFile;
  Dtk_string temporaryDirectory, schemaDirectory;
  int readingMode = 2;
  ReadingDispatch reading;
  Dtk_SearchFileEngine searchEngine;
  Dtk_tab<Dtk_string> folders;
  Dtk_ColorTable colors;
  IndexedTable<Dtk_LineTypeDefinition> lineTypes;
  IndexedTable<Dtk_RenderInfos> renderInfos;
  IndexedTable<Dtk_PhysicalMaterialInfos> physicalMaterials;
  IndexedTable<Dtk_Stream> streams;
};

int dtk_GetLibraryVersion() { return kLibraryVersion; }

Dtk_API::Dtk_API() : m_state(std::make_unique<State>(*this)) {}
Dtk_API::~Dtk_API() = default;

Dtk_API* Dtk_API::GetAPI() { return g_session; }

Dtk_string Dtk_API::GetVersionText() { return Dtk_string::FromInteger(kLibraryVersion); }

int Dtk_API::StartAPI(const Dtk_string& temporaryFolder) {
  if (g_session) return dtkNoError;
  g_session = new Dtk_API();
  const int status = g_session->Start(temporaryFolder);
  if (status != dtkNoError) delete std::exchange(g_session, nullptr);
  return status;
}

int Dtk_API::Start(const Dtk_string& temporaryFolder) {
  if (const int status = SetTemporaryDirectory(temporaryFolder)) return status;
  ResetProgress();
  return m_state->services.Start();
}

void Dtk_API::StopAPI(bool report) {
  if (!g_session) return;
  State& state = *g_session->m_state;
  if (report) state.times.Write(*state.log, state.logFile);
  ResetProgress();
  delete std::exchange(g_session, nullptr);
}

const Dtk_Configuration& Dtk_API::GetConfiguration() {
  static const Dtk_Configuration defaults;
  return g_session ? g_session->m_state->configuration : defaults;
}
Dtk_Configuration& Dtk_API::EditConfiguration() { return m_state->configuration; }

Dtk_Log& Dtk_API::GetLog() { return *m_state->log; }
Dtk_ColorTable& Dtk_API::GetColorTable() { return m_state->colors; }
ReadingDispatch& Dtk_API::GetReadingDispatch() { return m_state->reading; }

int Dtk_API::SetLogFile(const Dtk_string& name) { return m_state->logFile.Open(name); }
int Dtk_API::PrintToLogFile(const Dtk_string& line) { return m_state->logFile.Print(line); }
const Dtk_string& Dtk_API::GetLogFileName() const {
  const Dtk_string& name = m_state->logFile.Name();
  return name.IsEmpty() ? m_state->log->Data().m_FilePath : name;
}

const Dtk_string& Dtk_API::GetTemporaryDirectory() const { return m_state->temporaryDirectory; }

int Dtk_API::SetTemporaryDirectory(const Dtk_string& folder) {
  Dtk_string directory = folder.IsEmpty() ? Dtk_string(".") : folder;
  directory.NormalizeSeparators();
  if (directory.CharAt(directory.Length() - 1) != '/') directory += "/";
  if (!TakesFiles(directory)) return dtkErrorOpenFiles;
  m_state->temporaryDirectory = directory;
  return dtkNoError;
}

const Dtk_string& Dtk_API::GetSchemaDirectory() const { return m_state->schemaDirectory; }

int Dtk_API::SetSchemaDirectory(const Dtk_string& folder) {
  const Dtk_string usual = "Schema";
  const bool isFound = HoldsSchemas(folder);
  const bool isUsual = !isFound && HoldsSchemas(usual);
  m_state->schemaDirectory = isUsual ? usual : folder;
  return isFound || isUsual ? dtkNoError : dtkErrorSchemaNotFound;
}

size_t Dtk_API::AddLineTypeDefinition(const Dtk_SmartPtr<Dtk_LineTypeDefinition>& definition) {
  return m_state->lineTypes.Add(definition);
}
Dtk_SmartPtr<Dtk_LineTypeDefinition> Dtk_API::GetLineTypeDefinition(size_t index) const {
  return m_state->lineTypes.Get(index);
}
size_t Dtk_API::GetNumLineTypeDefinitions() const { return m_state->lineTypes.Count(); }

size_t Dtk_API::AddRenderInfos(const Dtk_SmartPtr<Dtk_RenderInfos>& infos) {
  return m_state->renderInfos.Add(infos);
}
Dtk_SmartPtr<Dtk_RenderInfos> Dtk_API::GetRenderInfos(size_t index) const {
  return m_state->renderInfos.Get(index);
}
size_t Dtk_API::GetNumRenderInfos() const { return m_state->renderInfos.Count(); }

size_t Dtk_API::AddPhysicalMaterialInfos(const Dtk_SmartPtr<Dtk_PhysicalMaterialInfos>& infos) {
  return m_state->physicalMaterials.Add(infos);
}
Dtk_SmartPtr<Dtk_PhysicalMaterialInfos> Dtk_API::GetPhysicalMaterialInfos(size_t index) const {
  return m_state->physicalMaterials.Get(index);
}
size_t Dtk_API::GetNumPhysicalMaterialInfos() const { return m_state->physicalMaterials.Count(); }

size_t Dtk_API::AddToThirdTable(const Dtk_SmartPtr<Dtk_Stream>& stream) {
  return m_state->streams.Add(stream);
}
Dtk_SmartPtr<Dtk_Stream> Dtk_API::GetFromThirdTable(size_t index) const {
  return m_state->streams.Get(index);
}
size_t Dtk_API::GetNumInThirdTable() const { return m_state->streams.Count(); }

int Dtk_API::GetReadingMode() const { return m_state->readingMode; }

void Dtk_API::SetReadingMode(int mode) {
  m_state->readingMode = mode;
  if (mode < 0 || mode > 3) return;
  EditConfiguration().COURBE_LIM_3D = mode;
  EditConfiguration().READ_TOPO = mode == 1 ? -1 : mode == 2 ? 1 : 3;
}

void Dtk_API::ApplyReadingMode() {
  int& split = EditConfiguration().SPLIT_PERIODIC_FACES;
  if (split == 0) split = m_state->readingMode == 1 ? 2 : 1;
}

Dtk_SearchFileEngine& Dtk_API::GetSearchEngine() { return m_state->searchEngine; }

void Dtk_API::AddSearchDirectory(const Dtk_string& folder, std::optional<uint8_t> flag) {
  m_state->searchEngine.AddDirectory({folder, flag});
  EditConfiguration().searchFolders.PushBack(folder);
}

void Dtk_API::ClearSearchDirectories() {
  m_state->searchEngine.ClearDirectories();
  EditConfiguration().searchFolders.Clear();
  EditConfiguration().fontFolders.Clear();
}

const Dtk_tab<Dtk_string>& Dtk_API::GetFolders() const { return m_state->folders; }

void Dtk_API::AddFolder(const Dtk_string& folder) {
  Dtk_tab<Dtk_string>& folders = m_state->folders;
  if (std::find(folders.begin(), folders.end(), folder) == folders.end()) folders.PushBack(folder);
}

void Dtk_API::ClearFolders() { m_state->folders.Clear(); }

int Dtk_API::AddFoldersFromConfigurationFile(const Dtk_string& file) {
  if (const int status = dtk_ReadConfigurationFile(file, EditConfiguration())) return status;
  for (const Dtk_string& folder : GetConfiguration().fontFolders) AddFolder(folder);
  return dtkNoError;
}
