/*
 * Keeps the current writer of the process and makes the names of files that writers and their
 * callers use. Temporary names lie in the folder of the session, or else in a private one made on
 * first need.
 */
#include "xt/writer/Dtk_InternalXmtWriter.h"

#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/entities/Dtk_Entity.h"

namespace {

// Not owned: whoever sets it must clear it before the writer is destroyed.
Dtk_InternalXmtWriter* g_currentWriter = nullptr;

// For a process without a session. It goes with the process if nothing was left in it.
struct PrivateFolder {
  PrivateFolder() {
    std::error_code error;
    std::string name = std::filesystem::temp_directory_path(error) / "xt-XXXXXX";
    // mkdtemp replaces the six X in the string itself, so the path is taken from it afterwards. On
    // failure the path stays empty.
    if (!error && mkdtemp(name.data())) path = name + '/';
  }
  ~PrivateFolder() {
    if (!path.IsEmpty()) path.RemoveDir();
  }

  Dtk_string path;
};

// Ends in "/"; empty when there is none.
Dtk_string TemporaryFolder() {
  if (const Dtk_API* api = Dtk_API::GetAPI()) return api->GetTemporaryDirectory();
  static const PrivateFolder folder;
  return folder.path;
}

}  // namespace

Dtk_InternalXmtWriter* Dtk_InternalXmtWriter::GetCurrentWriter() { return g_currentWriter; }

void Dtk_InternalXmtWriter::SetCurrentWriter(Dtk_InternalXmtWriter* writer) {
  g_currentWriter = writer;
}

int Dtk_InternalXmtWriter::TransformEntity(Dtk_Entity& entity, const Dtk_transfo& transform) {
  return entity.Transform(transform);
}

Dtk_string Dtk_InternalXmtWriter::ResolveXmtBinPath(const Dtk_string& path) {
  const Dtk_PathParts parts = path.SplitPath();
  // For "part.x_t" this tries "part.xmt_bin" in the same folder.
  const Dtk_string candidate = parts.drive + parts.directory + parts.name + ".xmt_bin";
  return dtk_CanReadFile(candidate) ? candidate : path;
}

Dtk_string Dtk_InternalXmtWriter::MakeTemporaryXbName(const Dtk_string& suffix) {
  Dtk_string name = TemporaryFolder();
  if (name.IsEmpty()) return name;
  name.AppendInteger(getpid());
  // Counted up before use, so the first name of a writer gets 1; without a current writer it is 0.
  name.AppendInteger(g_currentWriter ? ++g_currentWriter->m_sequenceNumber : 0);
  return name + suffix + ".x_b";
}
