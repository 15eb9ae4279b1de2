/*
 * Collects bodies as nodes of one open output and has them written when that output ends. Opening
 * reads the options from the configuration and makes a fresh context; each body is then converted
 * into nodes of its model, and the nodes are noted as parts of the output. Bytes are produced only
 * by EndWrite, which hands everything to WriteFile and closes the output. One instance serves the
 * process and is reached through the current writer of the base class.
 */
#include "xt/writer/DtkParasolidWriter.h"

#include <algorithm>
#include <utility>

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/SessionServices.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Body.h"
#include "xt/convert/BodyConversion.h"
#include "xt/convert/BodyPreparation.h"
#include "xt/convert/EntityAttributes.h"
#include "xt/writer/BodySeparation.h"
#include "xt/writer/WriteDriver.h"

namespace {

// Owns the writer that the base class may point to with a plain pointer, so Unregister clears that
// pointer before it destroys the instance.
std::unique_ptr<DtkParasolidWriter> g_instance;

// What the writer holds of the model goes with the session.
const Dtk_SessionServiceEntry kService({.version = Dtk_InternalXmtWriter::GetComponentVersion(),
                                        .stop = &DtkParasolidWriter::Unregister});

// Formats that hold transmit data stay the target of the conversion.
void NoteTarget(Dtk_Log& log, const Dtk_string& path, bool isFile) {
  for (const char* holder : {"SOLIDWORKS", "SOLIDEDGE", "UNIGRAPHICS", "JT"}) {
    // Returning here also leaves the output files of the log untouched.
    if (log.GetTargetFormat() == holder) return;
  }
  log.SetTargetFormat("PARASOLID");
  if (!isFile) return;
  log.SetOutputFile(path);
  log.AddOutputFile(path);
}

// Its nodes become parts of the output. False when there are none.
bool AddBody(XtOpenOutput& output, Dtk_BodyPtr body, const XtBodyFlags& flags) {
  DtkParasolidWriteContext& context = output.context;
  XtOptions& options = context.options;
  if (!body || (!options.writesFacelessBodies && body->GetNumEntities(DTK_TYPE_FACE) == 0))
    return false;

  // A model with one node holds just its root, so nothing has been added to it yet.
  const bool isFirst = context.model.NodeCount() == 1;
  const bool wroteFacesAsBodies = options.writesFacesAsBodies;
  // The flags can switch an option on but not off, and are ignored for kept data. With both
  // options off and both flags set, the next body finds writesFacesAsBodies off again and
  // mergesOpenShells still on.
  if (!context.body.hasKeptData) {
    options.writesFacesAsBodies |= flags.writesFacesAsBodies;
    options.mergesOpenShells |= flags.mergesOpenShells;
  }
  context.body.nodes.clear();
  ConvertBodyToNodes(context, body, true);
  options.writesFacesAsBodies = wroteFacesAsBodies;

  if (context.body.nodes.empty()) {
    // Cuts the model back to its root, so that nodes left by a conversion without result don't
    // stay in it.
    if (isFirst) context.model.Truncate(1);
    return false;
  }
  // The id of the body goes to its first node alone, whereas its attributes go to each node made
  // from it.
  context.model.SetNodeId(*context.body.nodes.front(), body->GetId(), XtIdMap::kOfOutput);
  for (DtkXtNode* node : context.body.nodes) {
    CopyEntityAttributes(context, *node, body->GetInfo());
    output.parts.push_back(node);
  }
  return true;
}

}  // namespace

DtkParasolidWriter::DtkParasolidWriter() = default;
DtkParasolidWriter::~DtkParasolidWriter() = default;

// --- The writer of the process ---

DtkParasolidWriter& DtkParasolidWriter::GetInstance() {
  if (!g_instance) g_instance = std::make_unique<DtkParasolidWriter>();
  return *g_instance;
}

void DtkParasolidWriter::Register() {
  // A writer that is already registered stays, and is the one started and configured below.
  if (!GetCurrentWriter()) SetCurrentWriter(&GetInstance());
  GetCurrentWriter()->StartComponent();
  GetCurrentWriter()->Configure({});
}

void DtkParasolidWriter::Unregister() {
  // Stops whichever writer is current, which need not be the instance released at the end.
  if (Dtk_InternalXmtWriter* const writer = GetCurrentWriter()) {
    writer->StopComponent();
    writer->Shutdown();
    ClearCurrentWriter();
  }
  g_instance.reset();
}

// --- An output ---

int DtkParasolidWriter::OpenBuffer(std::vector<std::byte>& target) {
  // No file of this name is made. Its extension selects binary data, and the name also serves the
  // report.
  return Open("stream.x_b", &target);
}

int DtkParasolidWriter::OpenFile(const Dtk_string& path) { return Open(path, nullptr); }

int DtkParasolidWriter::Open(const Dtk_string& path, std::vector<std::byte>* target) {
  if (!Dtk_API::IsStarted()) return dtkErrorAPINotStarted;
  NoteTarget(Dtk_API::GetAPI()->GetLog(), path, target == nullptr);
  // This check comes before the reset, so a version mismatch leaves an earlier output open. A file
  // that can't be created has already cost the earlier one.
  if (GetComponentVersion() != dtk_GetLibraryVersion()) return dtkErrorLibraryVersion;

  m_open.reset();
  auto output = std::make_unique<XtOpenOutput>();
  output->context.options = XtOptions::From(Dtk_API::GetConfiguration());
  output->path = path;
  const Dtk_string extension = path.GetExtension();
  // Anything but the two binary extensions means text: "part.x_t" does, and so does a name without
  // an extension.
  output->isText = extension.icmp(".x_b") != 0 && extension.icmp(".xmt_bin") != 0;
  output->buffer = target;
  if (target) {
    // Emptied on opening, so that old content can't pass for a result if the output is abandoned
    // or fails.
    target->clear();
  } else if (output->file = Dtk_OutputFile::Create(path); !output->file) {
    return dtkErrorOpenOutputFile;
  }
  m_open = std::move(output);
  return dtkNoError;
}

DtkParasolidWriteContext* DtkParasolidWriter::GetContext() {
  return m_open ? &m_open->context : nullptr;
}

void DtkParasolidWriter::SetOption(int attributeLevel) {
  // Holds for the open output only, since Open reads the options anew from the configuration.
  if (m_open) m_open->context.options.attributeLevel = attributeLevel;
}

void DtkParasolidWriter::LeaveOutFacelessBodies() {
  if (m_open) m_open->context.options.writesFacelessBodies = false;
}

int DtkParasolidWriter::WriteBody(const Dtk_EntityPtr& body) {
  const auto asBody = Dtk_BodyPtr::DynamicCastFrom(body);
  SetLastBody(asBody);
  // An entity that is not a body arrives as null, which gives dtkWarningNoEntitiesWritten if an
  // output is open.
  return DtkXt_ConvertBody(asBody, {});
}

int DtkParasolidWriter::DtkXt_ConvertBody(const Dtk_BodyPtr& body, const XtBodyFlags& flags) {
  if (!m_open) return dtkErrorInputFile;
  return AddBody(*m_open, body, flags) ? dtkNoError : dtkWarningNoEntitiesWritten;
}

Dtk_tab<Dtk_BodyPtr> DtkParasolidWriter::WriteBodyWithIds(Dtk_EntityPtr& body,
                                                          bool keepsOpenShellsTogether) {
  Dtk_BodyPtr prepared = Dtk_BodyPtr::DynamicCastFrom(body);
  if (!prepared) return {};
  const bool hasKeptData =
      prepared->GetInfo() && prepared->GetInfo()->GetAttributePtr("_dtk_read_xtgeom");
  // PrepareBody may replace the body or leave null, which is why the pointer is tested again
  // below. Bodies with kept data skip this step.
  if (m_open && !hasKeptData) PrepareBody(m_open->context, prepared);
  Dtk_tab<Dtk_BodyPtr> pieces = SeparateBodyByShells(prepared, keepsOpenShellsTogether);
  // If there are pieces, the caller's body is neither replaced nor marked as prepared.
  if (pieces.IsEmpty()) {
    if (prepared) prepared->EditInfo().AddAttribute(kXtPreparedMark, 1);
    body = prepared;
  }
  return pieces;
}

int DtkParasolidWriter::EndWrite(XtEndMode mode) {
  // Taking the output out of the member closes it on every path, whatever the status. A second
  // call finds nothing and answers dtkNoError.
  const std::unique_ptr<XtOpenOutput> output = std::move(m_open);
  if (!output) return dtkNoError;
  SetLastBody(nullptr);
  const int status = WriteFile(*output, mode);
  // Read after WriteFile, because finishing the data can still raise the version.
  m_writtenVersion = output->context.version;
  return status;
}
