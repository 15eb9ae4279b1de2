// The triangles of a mesh as an STL file.
#include <array>
#include <bit>
#include <cstdio>
#include <optional>
#include <string>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "sources/util/BaseTypes/text/NumberText.h"
#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/mesh/Dtk_mesh_face.h"

static_assert(std::endian::native == std::endian::little, "numbers go to the file as they lie");

namespace {

struct Facet {
  Dtk_dir normal;
  std::array<Dtk_pnt, 3> corners;
};

template <class Write>
void ForEachFacet(const Dtk_mesh& mesh, const Write& write) {
  for (const auto& face : mesh.GetMeshFaces())
    for (size_t i = 0; i < face->GetNumTriangles(); ++i) {
      const auto [a, b, c] = face->GetTriangleIndices(i);
      write(Facet{face->GetTriangleNormal(i),
                  {mesh.GetVertex(a), mesh.GetVertex(b), mesh.GetVertex(c)}});
    }
}

void Write(std::FILE* stream, const std::string& bytes) {
  std::fwrite(bytes.data(), 1, bytes.size(), stream);  // the file's error mark is asked at the end
}

// --- Text ---

std::string Line(const char* words, const Dtk_pnt& p) {
  return words + dtk_FixedText(p.x) + ' ' + dtk_FixedText(p.y) + ' ' + dtk_FixedText(p.z) + '\n';
}

void WriteText(const Dtk_mesh& mesh, std::FILE* stream) {
  Write(stream, "SOLID SOL1\n");
  ForEachFacet(mesh, [&](const Facet& facet) {
    std::string text = Line("FACET NORMAL ", facet.normal) + "   OUTER LOOP\n";
    for (const Dtk_pnt& corner : facet.corners) text += Line("      VERTEX ", corner);
    Write(stream, text + "   ENDLOOP\nENDFACET\n");
  });
  Write(stream, "END SOLID SOL1\n");
}

// --- Binary ---

void Append(std::string& bytes, const Dtk_pnt& p) {
  const std::array numbers{static_cast<float>(p.x), static_cast<float>(p.y),
                           static_cast<float>(p.z)};
  bytes.append(reinterpret_cast<const char*>(numbers.data()), sizeof numbers);
}

void WriteBinary(const Dtk_mesh& mesh, std::FILE* stream) {
  constexpr size_t kHeaderSize = 80, kAttributeSize = 2;
  uint32_t count = 0;
  for (const auto& face : mesh.GetMeshFaces())
    count += static_cast<uint32_t>(face->GetNumTriangles());
  Write(stream, std::string(kHeaderSize, ' '));
  std::fwrite(&count, sizeof count, 1, stream);
  ForEachFacet(mesh, [&](const Facet& facet) {
    std::string bytes;
    Append(bytes, facet.normal);
    for (const Dtk_pnt& corner : facet.corners) Append(bytes, corner);
    Write(stream, bytes + std::string(kAttributeSize, '\0'));
  });
}

}  // namespace

uint32_t Dtk_mesh::WriteStl(const Dtk_string& path, bool asText) const {
  std::optional<Dtk_OutputFile> file = Dtk_OutputFile::Create(path);
  if (!file) return 1;
  if (asText)
    WriteText(*this, file->Stream());
  else
    WriteBinary(*this, file->Stream());
  if (file->Commit() != dtkNoError) return 1;
  size_t leftOut = GetNumPrimitives();
  for (const auto& face : m_faces) leftOut -= face->GetNumTriangles();
  return static_cast<uint32_t>(leftOut);
}
