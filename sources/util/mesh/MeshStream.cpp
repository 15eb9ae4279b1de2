// Meshes as binary files. One pass over the fields serves reading and writing. A failure lasts:
// what follows then reads as nothing, so the end is the only place that has to ask.
#include <cstdio>
#include <memory>
#include <optional>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/mesh/Dtk_mesh_face.h"

namespace {

const Dtk_string kVersion = "DTKWBIver_004.1;";
constexpr uint8_t kMeshMode = 4;  // a bit beside the channel's mode

// The fewest bytes that these take in a file.
constexpr size_t kSmallestList = sizeof(uint64_t);
constexpr size_t kSmallestInfo = 2 * sizeof(uint32_t);
// The type id takes 4 bytes, the flag for missing attributes 1 and the eight empty lists 8 each,
// 69 in all. A field added to the face's TransferBinary belongs in this sum too.
constexpr size_t kSmallestFace = sizeof(int32_t) + sizeof(uint8_t) + 8 * kSmallestList;

void TransferHeader(Dtk_SerialFile& file) {
  auto mode = static_cast<uint8_t>(file.GetMode() | kMeshMode);
  Dtk_string version = kVersion;
  file.Transfer(mode);
  file.Transfer(version);
}

void TransferTypeId(Dtk_SerialFile& file, int32_t expected) {
  int32_t id = expected;
  file.Transfer(id);
  if (id != expected) file.Fail();
}

void TransferInfo(Dtk_SerialFile& file, Dtk_InfoPtr& info) {
  bool hasInfo = info != nullptr;
  file.Transfer(hasInfo);
  // Reading puts a new set in place of the old one, so whoever else holds the old one doesn't see
  // it change.
  if (!file.IsWriting()) info = hasInfo ? Dtk_Info::Create() : nullptr;
  if (hasInfo) info->Serialize(file);
}

void TransferLastId(Dtk_SerialFile& file) {
  uint32_t lastId = Dtk_Entity::LastId();
  file.Transfer(lastId);
  if (!file.IsWriting()) Dtk_Entity::RaiseLastId(lastId);
}

// It follows from the format. A file that says otherwise is none of ours.
void TransferLayout(Dtk_SerialFile& file, Dtk_VertexLayout& layout) {
  Dtk_VertexLayout stored = layout;
  file.Transfer(stored.format);
  // The order of this list is the order in the file.
  for (uint64_t* field : {&stored.stride, &stored.position, &stored.normal, &stored.color,
                          &stored.texture, &stored.extraPair})
    file.Transfer(*field);
  // Only a layout that passes reaches the mesh. The stride must not be zero because
  // TransferVertices divides by it.
  if (stored.stride > 0 && stored == Dtk_VertexLayout::Of(stored.format))
    layout = stored;
  else
    file.Fail();
}

void TransferVertices(Dtk_SerialFile& file, std::vector<std::byte>& vertices, uint64_t stride) {
  size_t size = vertices.size();
  file.TransferLongCount(size, 1);
  // The size counts bytes and has to make whole vertices: with a stride of 24, a size of 100
  // leaves 4 over and fails before anything is resized.
  if (size % stride != 0) return file.Fail();
  vertices.resize(size);
  file.TransferBytes(vertices.data(), size);
}

void TransferList(Dtk_SerialFile& file, Dtk_IndexTab& indices) {
  size_t count = indices.Count();
  file.TransferLongCount(count, sizeof(uint32_t));
  indices.Resize(count);
  file.TransferBytes(indices.data(), count * sizeof(uint32_t));
}

// Nested lists come here, one level for each call. A plain index list takes the overload above,
// which ends the recursion.
template <class List>
void TransferList(Dtk_SerialFile& file, Dtk_tab<List>& lists) {
  size_t count = lists.Count();
  file.TransferLongCount(count, kSmallestList);
  lists.Resize(count);
  for (List& list : lists) TransferList(file, list);
}

void TransferInfos(Dtk_SerialFile& file, Dtk_tab<Dtk_InfoPtr>& infos) {
  size_t count = infos.Count();
  file.TransferLongCount(count, kSmallestInfo);
  infos.Resize(count);
  for (Dtk_InfoPtr& info : infos) {
    // There is no flag for a missing set as in TransferInfo, so an empty entry gets a fresh one,
    // in writing as well as in reading.
    if (!info) info = Dtk_Info::Create();
    info->Serialize(file);
  }
}

int WriteFile(Dtk_mesh& mesh, const Dtk_string& path) {
  std::optional<Dtk_OutputFile> output = Dtk_OutputFile::Create(path);
  if (!output) return dtkErrorOpenFiles;
  Dtk_SerialFile file(output->Stream(), Dtk_SerialFile::kWrite);
  const int status = mesh.TransferBinary(file);
  // The output is committed only once the whole mesh has gone through without a failure.
  return status == dtkNoError ? output->Commit() : status;
}

int ReadFile(Dtk_mesh& mesh, const Dtk_string& path) {
  // The pointer closes the file on every way out, and does nothing when the file didn't open.
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> input(path.FOpen("rb"), &std::fclose);
  if (!input) return dtkErrorOpenFiles;
  Dtk_SerialFile file(input.get(), Dtk_SerialFile::kRead);
  return mesh.TransferBinary(file);
}

}  // namespace

int Dtk_mesh::TransferBinaryFile(const Dtk_string& path, uint32_t mode) {
  if (mode == Dtk_SerialFile::kWrite) return WriteFile(*this, path);
  if (mode == Dtk_SerialFile::kRead) return ReadFile(*this, path);
  return dtkTypeNotSupported;
}

int Dtk_mesh::TransferBinary(Dtk_SerialFile& file) {
  // The old contents go before the first byte is read, so a failed read doesn't bring them back.
  if (!file.IsWriting()) {
    DropFaces();
    m_vertices.clear();
  }
  TransferHeader(file);
  TransferTypeId(file, kTypeId);
  TransferInfo(file, GetInfoRef());
  TransferLastId(file);
  file.Transfer(m_meshId);
  file.Transfer(m_creationFlag);
  file.Transfer(m_usesTexture);
  // The layout has to come before the vertices, whose size is checked against its stride.
  TransferLayout(file, m_layout);
  TransferVertices(file, m_vertices, m_layout.stride);
  size_t faceCount = m_faces.Count();
  file.TransferLongCount(faceCount, kSmallestFace);
  // The test for a failure keeps a bad file from adding empty faces up to its count. Faces read
  // before the failure stay in the mesh.
  for (size_t i = 0; i < faceCount && !file.HasFailed(); ++i)
    (file.IsWriting() ? m_faces[i] : AddMeshFace())->TransferBinary(file);
  return file.Status();
}

int Dtk_mesh_face::TransferBinary(Dtk_SerialFile& file) {
  TransferTypeId(file, kTypeId);
  TransferInfo(file, m_info);
  TransferList(file, m_triangles);
  // This holds for writing too: a face with 7 triangle indices fails, and WriteFile then commits
  // nothing.
  if (m_triangles.Count() % 3 != 0) file.Fail();
  TransferList(file, m_polygons);
  TransferList(file, m_strips);
  TransferList(file, m_fans);
  TransferList(file, m_polygonsWithHoles);
  TransferList(file, m_polylines);
  TransferList(file, m_points);
  TransferInfos(file, m_polylineInfos);
  return file.Status();
}
