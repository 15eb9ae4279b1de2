/*
 * Turns files that the caller names into content of a model. For bodies, each file is read whole,
 * the schema version is taken from its data, and a part with one solid body goes under a common
 * root assembly. For a mesh, the bytes go into an encoder that is installed in the JT session and
 * gives them out by mesh name. An unreadable or empty file ends in an exception.
 */
#include "examples/save_model/GivenFiles.h"

#include <charconv>
#include <filesystem>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <string_view>
#include <utility>

#include "framework/JtLibrary.h"

using namespace ZEK;

namespace {

std::vector<std::byte> ReadFile(const std::string& path) {
  std::error_code failure;
  // With an error code the size query doesn't throw, so a missing file leaves an empty buffer and
  // ends in the same exception as an empty one.
  const auto size = std::filesystem::file_size(path, failure);
  std::vector<std::byte> bytes(failure ? 0 : size);
  std::ifstream file(path, std::ios::binary);
  file.read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes));
  if (!file || bytes.empty()) throw std::runtime_error("cannot read " + path);
  return bytes;
}

// Both forms, text and binary, name their schema: "SCH_3300000_32001" is version 33. 0 for none.
// The header before the data may hold anything, such as the name of the file FLANSCH_2.x_t.
int TransmitVersionOf(const std::vector<std::byte>& data) {
  constexpr std::string_view kKey = "SCH_", kEndOfHeader = "**END_OF_HEADER";
  constexpr int kReleasesOfVersion = 100'000;
  std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
  if (const size_t end = text.find(kEndOfHeader); end != text.npos) text.remove_prefix(end);
  int release = 0;
  if (const size_t key = text.find(kKey); key != text.npos) {
    // Parsing stops at the first character that is no digit: "SCH_3300000_32001" gives 3300000,
    // and 3300000 / 100000 is 33. Without digits the release stays 0, which ModelOfBodies rejects.
    std::from_chars(text.data() + key + kKey.size(), text.data() + text.size(), release);
  }
  return release / kReleasesOfVersion;
}

class JtFile : public JtEncoder {
 public:
  JtFile(std::vector<std::byte> bytes, const UTF16String& meshName)
      : bytes_(std::move(bytes)), meshName_(meshName) {}

  std::vector<std::byte> Encode(const IPolygonMesh& mesh, const ParasolidBridgeRenderStyleCache&,
                                int) override {
    // The name is the only link between file and mesh; a mesh of another name gets no bytes.
    return mesh.Name() == meshName_ ? bytes_ : std::vector<std::byte>();
  }

 private:
  std::vector<std::byte> bytes_;
  UTF16String meshName_;
};

}  // namespace

MemoryModel ModelOfBodies(const std::vector<std::string>& transmitFiles) {
  MemoryModel model;
  auto& root = model.Add<MemoryAssembly>(u"Bodies");
  model.SetRoot(root);
  for (const std::string& path : transmitFiles) {
    TransmitData data;
    data.bytes = ReadFile(path);
    data.version = TransmitVersionOf(data.bytes);
    if (data.version == 0) throw std::runtime_error("no Parasolid transmit data in " + path);

    const UTF8String name = std::filesystem::path(path).stem().string();
    auto& part = model.Add<MemoryPart>(name);
    auto& body = model.AddTo<MemoryBrep>(part, name);
    body.kind = BodyKind::kSolid;
    body.parasolidBodies = {std::make_shared<ParasolidBody>(ParasolidBody{std::move(data)})};
    model.Place(part, root);
  }
  return model;
}

void UseJtFile(const std::string& file, const UTF16String& meshName) {
  JTUtilSession::InstallEncoder(std::make_shared<JtFile>(ReadFile(file), meshName));
}
