/*
 * Takes the calls of a host to one global session, and starts and ends sessions, both that one and
 * those that a caller owns. Calls about parts go through WithSession, which answers for a missing
 * writer or session; those that fill the current part go through FillCurrentPart, which also picks
 * up the words of a refusal. The globals have no lock, which is why all calls must come from one
 * thread.
 */
#include "ugw/writer/WriterInterface.h"

#include <algorithm>
#include <optional>
#include <thread>
#include <utility>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/entities/Dtk_Info.h"
#include "ugw/writer/annotations/AnnotationWriting.h"
#include "ugw/writer/meshes/FacetBodies.h"
#include "ugw/writer/part/ColourDefinitionFile.h"
#include "ugw/writer/part/ModelingPreferences.h"
#include "ugw/writer/session/Assembly.h"
#include "ugw/writer/session/PartWriting.h"
#include "ugw/writer/structure/GroupData.h"
#include "ugw/writer/structure/LayerData.h"
#include "xt/writer/DtkParasolidWriter.h"

using namespace Dtk_Ugw;

namespace {

// Nothing without a writer; null for a writer whose start made no session.
std::optional<DtkUgw_Session> g_writer;
// Kept apart from the session, which is gone by the time a host asks after the end.
Dtk_string g_failedPart;  // of the writer that ended last
std::string g_refusal;    // of the last call

// Both starts check this before they touch anything, so a failure here leaves a running session as
// it was.
int CheckLibrary() {
  if (!Dtk_API::IsStarted()) return dtkErrorAPINotStarted;
  const bool isOfOneVersion =
      dtk_GetLibraryVersion() == Dtk_InternalXmtWriter::GetComponentVersion();
  return isOfOneVersion ? dtkNoError : dtkErrorLibraryVersion;
}

// Nobody asks for the result of a session that a start replaces, so it goes into the log.
void EndReplaced(DtkUgw_Session& session) {
  // The move leaves the caller's handle null, and it stays so if the start that follows fails.
  const DtkUgw_Session replaced = std::move(session);
  if (!replaced || replaced->End() == dtkNoError) return;
  const SaveFailure failure = replaced->GetFirstFailure();
  Dtk_API::GetAPI()->GetLog().AddError(
      "Cannot save " + failure.path + ": " + dtk_StatusName(failure.code), "Writing");
}

// `end` is Assembly::End or Assembly::Abandon. The writer is taken out of the global first, so
// whatever status comes back, there is no writer afterwards and a second end answers
// dtkErrorAPINotStarted.
int EndCurrentWriter(int (Assembly::*end)()) {
  if (!g_writer) return dtkErrorAPINotStarted;
  const DtkUgw_Session session = *std::exchange(g_writer, std::nullopt);
  DtkParasolidWriter::Unregister();
  // A start that made no session leaves nothing to save, so its end is no error.
  if (!session) return dtkNoError;
  const int status = (*session.*end)();
  // Read after `end` has run, so that a failure during it is known too.
  g_failedPart = session->GetFirstFailure().path;
  return status;
}

// Tells two cases apart: no writer at all, and a writer whose start made no session. Only
// otherwise does `call` run, with the session by reference.
template <class Call>
int WithSession(Call call) {
  // Done before the checks, so a call that ends early doesn't show the words of the one before.
  g_refusal.clear();
  if (!g_writer) return dtkErrorAPINotStarted;
  return *g_writer ? call(**g_writer) : dtkErrorUnavailableWriter;
}

// Calls `fill(part, arguments...)` for the current part.
template <class Fill, class... Arguments>
int FillCurrentPart(Fill fill, const Arguments&... arguments) {
  return WithSession([&](const Assembly& session) -> int {
    NewPart* const part = session.GetCurrentPart();
    if (!part) return dtkErrorNullPointer;
    const int status = fill(*part, arguments...);
    // Taking the words out of the part keeps them from turning up again with a later call that has
    // none.
    g_refusal = std::exchange(part->refusal, {});
    return status;
  });
}

// An entry that isn't taken as a preference, a null one included, goes on to AddMetaData, which
// decides on the answer.
int SetPreferenceOrAttribute(NewPart& part, const Dtk_MetaDataPtr& entry) {
  if (entry && DtkUgw_ReadModelingPreferences(part.file.preferences, *entry)) return dtkNoError;
  return AddMetaData(part, entry);
}

}  // namespace

// --- The session ---

int DtkUgw_StartWriter(DtkUgw_Session& session, const Dtk_string& path, int format, int metric,
                       int threaded) {
  if (const int status = CheckLibrary()) return status;
  // Comes before the format is checked: a start with format 50 still ends the old session, and
  // then leaves the handle null.
  EndReplaced(session);
  if (format != 45 && format != 60) return dtkErrorVersionNotSupported;

  // hardware_concurrency may answer 0 when the number isn't known; one worker is asked for then.
  const size_t workerCount = threaded ? std::max(1u, std::thread::hardware_concurrency()) : 0;
  auto started =
      std::make_unique<Assembly>(Assembly::Settings{path, format, metric != 0, workerCount});
  // On failure the new session is destroyed here, before it is registered or handed over.
  if (const int status = started->OpenRoot()) return status;
  DtkParasolidWriter::Register();
  // Handed over before the output file is tried, so the caller has a session to end even when that
  // fails.
  session = std::move(started);
  return Dtk_OutputFile::Create(path) ? dtkNoError : dtkErrorOutputFile;
}

int DtkUgw_EndWriter(DtkUgw_Session& session) {
  // The caller's handle is null from here on, whatever End answers; the session itself lives until
  // the return.
  const DtkUgw_Session ending = std::move(session);
  DtkParasolidWriter::Unregister();
  return ending ? ending->End() : dtkErrorAPINotStarted;
}

int DtkUgw_StartWriter(const Dtk_string& path, int format, int metric, int threaded) {
  if (const int status = CheckLibrary()) return status;
  // Stays in place even if the start fails below. Later calls then answer
  // dtkErrorUnavailableWriter instead of dtkErrorAPINotStarted.
  if (!g_writer) g_writer.emplace();
  g_failedPart.Reset();
  return DtkUgw_StartWriter(*g_writer, path, format, metric, threaded);
}

int DtkUgw_EndWriter() { return EndCurrentWriter(&Assembly::End); }

int DtkUgw_AbandonWriter() { return EndCurrentWriter(&Assembly::Abandon); }

Dtk_string DtkUgw_FailedPart() {
  // A running session is asked directly; otherwise the path noted at the last end counts.
  return g_writer && *g_writer ? (*g_writer)->GetFirstFailure().path : g_failedPart;
}

Dtk_string DtkUgw_Refusal() { return g_refusal; }

// --- Parts ---

int DtkUgw_OpenPart(const Dtk_string& name, const Dtk_transfo& placement,
                    const Dtk_InfoPtr& attributes) {
  return WithSession(
      [&](Assembly& session) { return session.OpenPart(name, placement, attributes); });
}

Dtk_Result<bool> DtkUgw_OpenPart(const Dtk_string& name, const Dtk_transfo& placement,
                                 const Dtk_string& instanceName, const Dtk_RGB& color) {
  // This set carries the name and colour in and the answer out: opening marks it when the part is
  // already there.
  const Dtk_InfoPtr attributes = Dtk_Info::Create();
  attributes->SetName(instanceName);
  attributes->SetColor(color);
  const int status = DtkUgw_OpenPart(name, placement, attributes);
  return {status, attributes->GetAttributePtr(kWasAlreadyInstancied) != nullptr};
}

int DtkUgw_ClosePart() {
  return WithSession([](Assembly& session) { return session.ClosePart(); });
}

// --- What the current part holds ---

int DtkUgw_WriteParasolidBody(std::span<const std::byte> transmit, const Dtk_InfoPtr& attributes) {
  return FillCurrentPart(AddParasolidBuffer, transmit, attributes);
}

int DtkUgw_WriteDtkBody(const Dtk_BodyPtr& body) { return FillCurrentPart(WriteDtkBody, body); }

int DtkUgw_WriteDtkMesh(const Dtk_meshPtr& mesh) { return FillCurrentPart(AddFacetBodies, mesh); }

int DtkUgw_WriteJtMesh(std::span<const std::byte> jtData, const Dtk_InfoPtr& attributes) {
  return FillCurrentPart(AddJtBody, jtData, attributes);
}

int DtkUgw_WriteWorkGeometry(const Dtk_BodyPtr& body) {
  return FillCurrentPart(AddWorkGeometry, body);
}

int DtkUgw_WriteAxisSystem(const Dtk_SmartPtr<Dtk_AxisSystem>& axisSystem) {
  return FillCurrentPart(AddAxisSystem, axisSystem);
}

int DtkUgw_WriteAnnotations(const Dtk_FdtPtr& annotation) {
  return FillCurrentPart(WriteAnnotation, annotation);
}

// --- What is said about it ---

int DtkUgw_SetModelingPreferences(const Dtk_MetaDataPtr& entry) {
  // Preferences need a current part that takes content too, since they are stored in its file.
  return FillCurrentPart(SetPreferenceOrAttribute, entry);
}

int DtkUgw_SetColorDefinitionFile(const Dtk_string& path) {
  return FillCurrentPart(ReadColorDefinitionFile, path);
}

int DtkUgw_SetGroups(const Dtk_string& name, const Dtk_InfoPtr& attributes) {
  return FillCurrentPart(SetGroups, name, attributes);
}

int DtkUgw_SetLayers(const Dtk_LayerInfosSetPtr& layers, const Dtk_tab<int32_t>& visible,
                     const Dtk_tab<int32_t>& selectable) {
  return FillCurrentPart(SetLayers, layers, visible, selectable);
}
