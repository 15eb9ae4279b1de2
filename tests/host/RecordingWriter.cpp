#include "tests/host/RecordingWriter.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "sources/util/DrawingPmi/Dtk_Fdt.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/topology/Dtk_Body.h"
#include "ugw/writer/WriterInterface.h"

namespace {

using Call = RecordingWriter::Call;

RecordingWriter* g_writer = nullptr;

Dtk_InfoPtr CopyOf(const Dtk_InfoPtr& attributes) {
  return attributes ? attributes->Clone() : nullptr;
}

int Record(Call call) {
  if (!g_writer || !g_writer->IsRunning()) return dtkErrorAPINotStarted;
  call.part = g_writer->openParts.back();
  const auto answer = g_writer->answers.find(call.function);
  g_writer->calls.push_back(std::move(call));
  return answer == g_writer->answers.end() ? dtkNoError : answer->second;
}

int RecordEntity(const char* function, const Dtk_EntityPtr& entity) {
  if (!entity) return dtkErrorNullPointer;
  return Record({.function = function, .attributes = CopyOf(entity->GetInfo()), .entity = entity});
}

int RecordBytes(const char* function, std::span<const std::byte> bytes,
                const Dtk_InfoPtr& attributes) {
  return Record({.function = function,
                 .attributes = CopyOf(attributes),
                 .bytes = {bytes.begin(), bytes.end()}});
}

int RecordEnd(const char* function) {
  const int answer = Record({.function = function});
  if (g_writer) g_writer->openParts.clear();
  return answer;
}

}  // namespace

RecordingWriter::RecordingWriter() {
  if (std::exchange(g_writer, this)) throw std::logic_error("one RecordingWriter at a time");
}

RecordingWriter::~RecordingWriter() { g_writer = nullptr; }

std::vector<Call> RecordingWriter::CallsOf(std::string_view function) const {
  std::vector<Call> found;
  std::ranges::copy_if(calls, std::back_inserter(found),
                       [&](const Call& call) { return call.function == function; });
  return found;
}

int DtkUgw_StartWriter(const Dtk_string& path, int format, int metric, int) {
  if (!g_writer) return dtkErrorAPINotStarted;
  g_writer->openParts = {path.ToUtf8()};
  return Record(
      {.function = "StartWriter", .text = path.ToUtf8(), .format = format, .metric = metric});
}
int DtkUgw_EndWriter() { return RecordEnd("EndWriter"); }
int DtkUgw_AbandonWriter() { return RecordEnd("AbandonWriter"); }
Dtk_string DtkUgw_Refusal() { return {}; }
Dtk_string DtkUgw_FailedPart() { return g_writer ? g_writer->failedPart : Dtk_string(); }

int DtkUgw_OpenPart(const Dtk_string& name, const Dtk_transfo& placement,
                    const Dtk_InfoPtr& attributes) {
  const int answer = Record({.function = "OpenPart",
                             .text = name.ToUtf8(),
                             .placement = placement,
                             .attributes = CopyOf(attributes)});
  if (answer == dtkNoError) g_writer->openParts.push_back(name.ToUtf8());
  return answer;
}

int DtkUgw_ClosePart() {
  const int answer = Record({.function = "ClosePart"});
  if (g_writer && g_writer->openParts.size() > 1) g_writer->openParts.pop_back();
  return answer;
}

int DtkUgw_WriteParasolidBody(std::span<const std::byte> transmit, const Dtk_InfoPtr& attributes) {
  return RecordBytes("WriteParasolidBody", transmit, attributes);
}
int DtkUgw_WriteJtMesh(std::span<const std::byte> jtData, const Dtk_InfoPtr& attributes) {
  return RecordBytes("WriteJtMesh", jtData, attributes);
}
int DtkUgw_WriteDtkBody(const Dtk_BodyPtr& body) { return RecordEntity("WriteDtkBody", body); }
int DtkUgw_WriteDtkMesh(const Dtk_meshPtr& mesh) { return RecordEntity("WriteDtkMesh", mesh); }
int DtkUgw_WriteWorkGeometry(const Dtk_BodyPtr& body) {
  return RecordEntity("WriteWorkGeometry", body);
}
int DtkUgw_WriteAxisSystem(const Dtk_SmartPtr<Dtk_AxisSystem>& axisSystem) {
  return RecordEntity("WriteAxisSystem", axisSystem);
}
int DtkUgw_WriteAnnotations(const Dtk_FdtPtr& annotation) {
  return RecordEntity("WriteAnnotations", annotation);
}

int DtkUgw_SetModelingPreferences(const Dtk_MetaDataPtr& entry) {
  if (!entry) return dtkErrorNullPointer;
  return Record(
      {.function = "SetModelingPreferences", .text = entry->GetTitle().ToUtf8(), .entry = entry});
}
int DtkUgw_SetColorDefinitionFile(const Dtk_string& path) {
  return Record({.function = "SetColorDefinitionFile", .text = path.ToUtf8()});
}
int DtkUgw_SetGroups(const Dtk_string& name, const Dtk_InfoPtr& attributes) {
  return Record({.function = "SetGroups", .text = name.ToUtf8(), .attributes = CopyOf(attributes)});
}
int DtkUgw_SetLayers(const Dtk_LayerInfosSetPtr& layers, const Dtk_tab<int32_t>& visible,
                     const Dtk_tab<int32_t>& selectable) {
  return Record(
      {.function = "SetLayers", .layers = layers, .visible = visible, .selectable = selectable});
}
