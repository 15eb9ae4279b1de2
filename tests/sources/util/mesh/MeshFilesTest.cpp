/*
 * Checks what a mesh writes to disk and reads back, in its binary form and as STL. The binary
 * tests write a small mesh to a path in the fixture's temporary folder, then read the file as a
 * mesh or as raw bytes, which can be cut or altered and fed back through an in-memory stream. The
 * STL tests only write, and compare the output with expected bytes or text.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <iterator>
#include <string>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/entities/Dtk_Info.h"
#include "tests/TemporaryFolder.h"
#include "tests/sources/util/mesh/MeshShapes.h"

namespace {

// An absent file gives an empty string, as the iterator of a stream that failed to open equals the
// end at once.
std::string ReadAll(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Taken by value because fmemopen wants a writable pointer; the copy must outlive the stream,
// which reads straight from it. The bytes should not be empty, as some C libraries refuse a buffer
// of size zero.
int ReadMesh(Dtk_mesh& mesh, std::string bytes) {
  std::FILE* const stream = fmemopen(bytes.data(), bytes.size(), "r");
  Dtk_SerialFile file(stream, Dtk_SerialFile::kRead);
  const int status = mesh.TransferBinary(file);
  std::fclose(stream);
  return status;
}

class MeshFiles : public testing::Test {
 protected:
  const TemporaryFolder m_folder;
  const std::string m_path = m_folder / "mesh";
};

Dtk_meshPtr MakeTriangle() {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(1);
  mesh->AddMeshFace()->AddTrianglesWithVertices({0, 1, 2},
                                                {.positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}});
  return mesh;
}

// Feeds both the round trip and the cut test, so content added to the format is covered there only
// once it is set here too. The cube brings a first face with triangles, the second face takes the
// other primitives.
Dtk_meshPtr MakeMeshOfEverything() {
  const Dtk_meshPtr mesh = MakeCube(63);
  mesh->SetName("Cube");
  mesh->SetMeshId(12);
  mesh->SetTextureCoordinates(3, 0.5f, 0);
  const Dtk_mesh_facePtr face = mesh->AddMeshFace();
  face->SetName("Side");
  face->AddPolygon({0, 1, 2, 3});
  face->AddTriangleStrip({4, 5, 6});
  face->AddTriangleFan({7, 8, 9});
  face->AddPolygonWithHoles({{0, 1, 2, 3}, {4, 5, 6}});
  face->AddPolyline({1, 2});
  face->AddPoints({3});
  face->AddPolylineInfo(Dtk_Info::Create());
  face->GetPolylineInfos()[0]->AddAttribute("TOPO_ID_EDGE", 5);
  return mesh;
}

TEST_F(MeshFiles, ReadBackWhatWasWritten) {
  const Dtk_meshPtr mesh = MakeMeshOfEverything();
  ASSERT_EQ(mesh->TransferBinaryFile(m_path, 1), 0);
  const Dtk_meshPtr read = MakeCube(3);  // what it holds goes
  // Read after the cube exists, so that only ids used up by the reading itself would show.
  const uint32_t lastId = Dtk_Entity::LastId();
  ASSERT_EQ(read->TransferBinaryFile(m_path, 0), 0);
  EXPECT_EQ(Dtk_Entity::LastId(), lastId);

  EXPECT_EQ(read->GetName(), "Cube");
  EXPECT_EQ(read->GetMeshId(), 12u);
  EXPECT_TRUE(read->UsesTextureCoordinates());
  EXPECT_EQ(read->GetLayout(), mesh->GetLayout());
  EXPECT_TRUE(std::ranges::equal(read->GetVertexBuffer(), mesh->GetVertexBuffer()));
  ASSERT_EQ(read->GetNumMeshFaces(), 2u);
  EXPECT_EQ(read->GetMeshFace(0)->GetTriangles(), mesh->GetMeshFace(0)->GetTriangles());
  const Dtk_mesh_facePtr face = read->GetMeshFace(1), original = mesh->GetMeshFace(1);
  EXPECT_EQ(face->GetMesh(), read.get());
  EXPECT_EQ(face->GetName(), "Side");
  EXPECT_EQ(face->GetPolygons(), original->GetPolygons());
  EXPECT_EQ(face->GetTriangleStrips(), original->GetTriangleStrips());
  EXPECT_EQ(face->GetTriangleFans(), original->GetTriangleFans());
  EXPECT_EQ(face->GetPolygonsWithHoles(), original->GetPolygonsWithHoles());
  EXPECT_EQ(face->GetPolylines(), original->GetPolylines());
  EXPECT_EQ(face->GetPoints(), original->GetPoints());
  EXPECT_EQ(face->GetPolylineInfos()[0]->FindAttribute("TOPO_ID_EDGE")->GetInt(), 5);
}

// Fixed bytes catch a change made alike to writing and reading, which the round trip cannot
// notice. The face starts at byte 154 and takes the last 81.
TEST_F(MeshFiles, HaveTheirFieldsInPlace) {
  ASSERT_EQ(MakeTriangle()->TransferBinaryFile(m_path, 1), 0);
  const std::string bytes = ReadAll(m_path);
  EXPECT_EQ(bytes.size(), 154u + 81);
  EXPECT_EQ(bytes.substr(0, 5), std::string("\x05\x10\0D\0", 5));
  EXPECT_EQ(bytes.substr(35, 5), std::string("\xF5\x03\0\0\0", 5));  // 1013, no attributes
  EXPECT_EQ(bytes.substr(154, 4), std::string("\xCD\x0F\0\0", 4));   // 4045
}

TEST_F(MeshFiles, FailWhenCutAnywhere) {
  ASSERT_EQ(MakeMeshOfEverything()->TransferBinaryFile(m_path, 1), 0);
  const std::string bytes = ReadAll(m_path);
  const Dtk_meshPtr mesh = Dtk_mesh::Create(1);
  // Tries each proper prefix on the same mesh, so a failed read must leave it fit for the next
  // one. The whole file is left out because it would succeed.
  for (size_t size = 1; size < bytes.size(); ++size) {
    ASSERT_EQ(ReadMesh(*mesh, bytes.substr(0, size)), dtkErrorCorruptedEntity) << size;
    EXPECT_EQ(mesh->GetVertexBuffer().size(), mesh->GetNumVertices() * mesh->GetLayout().stride);
  }
}

TEST_F(MeshFiles, FailWhenTheyContradictThemselves) {
  ASSERT_EQ(MakeTriangle()->TransferBinaryFile(m_path, 1), 0);
  const std::string bytes = ReadAll(m_path);
  // Each case overwrites one byte. 0x0C turns the face's type CD 0F, 4045, into 0C 0F, 3852; 35
  // vertex bytes cannot be shared evenly by three vertices, and two corners make no triangle.
  const struct {
    const char* what;
    size_t offset;
    char value;
  } cases[] = {{"type of the mesh", 35, 0},
               {"format", 50, 3},
               {"stride", 54, 0},
               {"offset", 70, 13},
               {"vertex bytes", 102, 35},
               {"number of faces", 153, 1},
               {"type of the face", 154, 0x0C},
               {"number of triangle corners", 159, 2},
               {"number of polygons", 186, 0x7F}};
  for (const auto& c : cases) {
    std::string changed = bytes;
    ASSERT_NE(changed[c.offset], c.value) << c.what;
    changed[c.offset] = c.value;
    EXPECT_EQ(ReadMesh(*Dtk_mesh::Create(1), changed), dtkErrorCorruptedEntity) << c.what;
  }
}

TEST_F(MeshFiles, SayWhatWentWrongOutside) {
  const Dtk_meshPtr mesh = MakeTriangle();
  EXPECT_EQ(mesh->TransferBinaryFile(m_path, 2), dtkTypeNotSupported);
  // Has to stay ahead of any successful write to m_path, since it relies on the file not being
  // there.
  EXPECT_EQ(mesh->TransferBinaryFile(m_path, 0), dtkErrorOpenFiles);
  EXPECT_EQ(mesh->TransferBinaryFile(m_folder / "none/mesh", 1), dtkErrorOpenFiles);
  // On Linux this device opens but refuses all writes for lack of space, which buffered output may
  // notice only when it is flushed.
  EXPECT_EQ(mesh->TransferBinaryFile("/dev/full", 1), dtkErrorOutputFile);
  EXPECT_EQ(mesh->GetNumMeshFaces(), 1u);
  for (const bool asText : {false, true}) {
    EXPECT_EQ(mesh->WriteStl("/dev/full", asText), 1u);
    EXPECT_EQ(mesh->WriteStl(m_folder / "none/mesh", asText), 1u);
  }
}

TEST_F(MeshFiles, HoldTheTrianglesAsBinaryStl) {
  const Dtk_meshPtr cube = MakeCube();
  EXPECT_EQ(cube->WriteStl(m_path, false), 0u);
  const std::string bytes = ReadAll(m_path);
  // A header of 80 bytes and a count of 4, then 50 for each triangle: twelve floats and two more
  // bytes. The cube takes 684.
  ASSERT_EQ(bytes.size(), 84u + 12 * 50);
  EXPECT_EQ(bytes.substr(0, 84), std::string(80, ' ') + std::string("\x0C\0\0\0", 4));
  double volume = 0;
  for (size_t i = 0; i < 12; ++i) {
    float numbers[4][3];  // the normal and three corners
    // Copied because a record need not be aligned for floats: the second starts at byte 134. Its
    // last two bytes are not read.
    std::memcpy(numbers, bytes.data() + 84 + 50 * i, sizeof numbers);
    const auto row = [&](int k) { return Dtk_dir(numbers[k][0], numbers[k][1], numbers[k][2]); };
    volume += Dtk_dir::TripleProduct(row(1), row(2), row(3)) / 6;
    EXPECT_EQ((row(2) - row(1)).CrossProduct(row(3) - row(1)), row(0));
  }
  EXPECT_DOUBLE_EQ(volume, 1);
}

TEST_F(MeshFiles, HoldTheTrianglesAsTextStl) {
  const Dtk_meshPtr mesh = MakeTriangle();
  mesh->GetMeshFace(0)->AddPolygon({0, 1, 2});
  mesh->GetMeshFace(0)->AddTriangleFan({0, 1, 2});
  EXPECT_EQ(mesh->WriteStl(m_path, true), 2u);  // stayed out
  EXPECT_EQ(ReadAll(m_path),
            "SOLID SOL1\n"
            "FACET NORMAL 0.000000 0.000000 1.000000\n"
            "   OUTER LOOP\n"
            "      VERTEX 0.000000 0.000000 0.000000\n"
            "      VERTEX 1.000000 0.000000 0.000000\n"
            "      VERTEX 0.000000 1.000000 0.000000\n"
            "   ENDLOOP\n"
            "ENDFACET\n"
            "END SOLID SOL1\n");
}

}  // namespace
