#include "sources/util/BaseTypes/session/Dtk_API.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/log/FileReport.h"
#include "sources/util/BaseTypes/session/ConfigurationFile.h"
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

using Form = ReadingDispatch::Form;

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
  bool switch1 = false, switch3 = true;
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
  const int status = g_session->Init(temporaryFolder);
  if (status != dtkNoError) delete std::exchange(g_session, nullptr);
  return status;
}

int Dtk_API::Init(const Dtk_string& temporaryFolder) {
  if (const int status = SetTemporaryDirectory(temporaryFolder)) return status;
  ResetProgress();
  if (const int status = m_state->services.Start()) return status;
  m_state->times = {};
  CreateLog();
  return dtkNoError;
}

void Dtk_API::StopAPI(bool report) {
  if (!g_session) return;
  if (report) g_session->WriteTimingReport();
  ResetProgress();
  dtk_InputFilePath().Reset();
  delete std::exchange(g_session, nullptr);
}

void Dtk_API::WriteTimingReport() { m_state->times.Write(*m_state->log, m_state->logFile); }

const Dtk_Configuration& Dtk_API::GetConfiguration() {
  static const Dtk_Configuration defaults;
  return g_session ? g_session->m_state->configuration : defaults;
}
Dtk_Configuration& Dtk_API::EditConfiguration() { return m_state->configuration; }

void Dtk_API::SetFeatureData(int value) {
  EditConfiguration().FEATURES = 0;
  EditConfiguration().FORCE_FEATURE_DATA = value;
}

int Dtk_API::ReadConfigurationFile(const Dtk_string& file) {
  return ApplyConfigurationFile(file, EditConfiguration());
}

bool Dtk_API::GetSwitch1() const { return m_state->switch1; }
void Dtk_API::SetSwitch1() { m_state->switch1 = true; }
bool Dtk_API::GetSwitch3() const { return m_state->switch3; }
void Dtk_API::SetSwitch3(bool value) { m_state->switch3 = value; }

Dtk_Log& Dtk_API::GetLog() { return *m_state->log; }
void Dtk_API::CreateLog() { m_state->log = Dtk_Log::Create(); }
Dtk_ColorTable& Dtk_API::GetColorTable() { return m_state->colors; }

int Dtk_API::TestFileA(const Dtk_string& file, int argument) const {
  return m_state->reading.TestFile(Form::kA, file, argument);
}
int Dtk_API::TestFileB(const Dtk_string& file, int argument) const {
  return m_state->reading.TestFile(Form::kB, file, argument);
}
Dtk_Result<Dtk_API::Document> Dtk_API::OpenInputFile(const Dtk_string& file, bool inFormB) {
  return m_state->reading.OpenInputFile(inFormB ? Form::kB : Form::kA, file);
}
Dtk_Result<Dtk_API::Document> Dtk_API::OpenDocument(const Dtk_string& file, int options) const {
  return m_state->reading.OpenDocument(file, options);
}
Dtk_Result<Dtk_API::Document> Dtk_API::BeginComponent(const Document& document) {
  return m_state->reading.BeginComponent(Form::kA, document);
}
Dtk_Result<Dtk_API::Document> Dtk_API::BeginComponentB(const Document& document) {
  return m_state->reading.BeginComponent(Form::kB, document);
}
Dtk_Result<ReadingDispatch::Entities> Dtk_API::ReadNodeEntities(const Document& component,
                                                                const Document& node) {
  return m_state->reading.ReadNodeEntities(component, node);
}
int Dtk_API::EndDocument(const Document& document) {
  return m_state->reading.EndDocument(document);
}
void Dtk_API::EndRead() { m_state->reading.EndRead(); }
int Dtk_API::CurrentComponent() const { return m_state->reading.CurrentComponent(); }

void Dtk_API::StopReading() { m_state->reading.Stop(); }
void Dtk_API::StopCurrentReading() {
  if (g_session) g_session->StopReading();
}
bool Dtk_API::IsReadingStopped() { return !g_session || g_session->m_state->reading.IsStopped(); }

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
  m_state->searchEngine.directories.PushBack({folder, flag});
  EditConfiguration().searchFolders.PushBack(folder);
}

const Dtk_tab<Dtk_SearchFileEngine::Directory>& Dtk_API::GetSearchDirectories() const {
  return m_state->searchEngine.directories;
}

void Dtk_API::SetSearchOrder(size_t position, int32_t value) {
  Dtk_tab<int32_t>& order = m_state->searchEngine.order;
  if (position >= order.Count()) order.Resize(position + 1);
  order[position] = value;
}

void Dtk_API::ResetSearchEngine() { m_state->searchEngine.inputFiles.Clear(); }

void Dtk_API::SetSearchSwitch(bool value) {
  if (g_session) g_session->GetSearchEngine().searchSwitch = !value;
}

void Dtk_API::ClearSearchDirectories() {
  m_state->searchEngine.directories.Clear();
  ResetSearchEngine();
  EditConfiguration().searchFolders.Clear();
  EditConfiguration().fontFolders.Clear();
}

const Dtk_tab<Dtk_string>& Dtk_API::GetFolders() const { return m_state->folders; }

void Dtk_API::AddFolder(const Dtk_string& folder) {
  Dtk_tab<Dtk_string>& folders = m_state->folders;
  if (std::find(folders.begin(), folders.end(), folder) == folders.end()) folders.PushBack(folder);
}

void Dtk_API::ClearFolders() { m_state->folders.Clear(); }

void Dtk_API::AddFoldersFromConfiguration() {
  for (const Dtk_string& folder : GetConfiguration().fontFolders) AddFolder(folder);
}

int Dtk_API::AddFoldersFromConfigurationFile(const Dtk_string& file) {
  if (const int status = ReadConfigurationFile(file)) return status;
  AddFoldersFromConfiguration();
  return dtkNoError;
}
