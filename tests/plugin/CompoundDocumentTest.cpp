// Part files of format 45 in the hands of somebody else's reader of compound documents.
#include <gmock/gmock.h>

#include <filesystem>

#include "sources/util/BaseTypes/files/CompoundFile.h"
#include "sources/util/BaseTypes/files/FilePaths.h"
#include "tests/RunCommand.h"
#include "tests/plugin/SavedModel.h"
#include "tests/ugw/file/RealPartFiles.h"

namespace {

using namespace ZEK;

// Adds a zigzag strip in which each vertex after the second closes one more triangle: 1 triangle
// needs 3 vertices, 350'000 need 350'002. The number of triangles thus sets the size of the file.
void AddStrip(SavedModel& saved, uint32_t triangles) {
  auto& mesh = saved.model.AddTo<MemoryPolygonMesh>(saved.part);
  for (uint32_t i = 0; i < triangles + 2; ++i) mesh.vertices.push_back({i * 0.5, i % 2 * 1.0, 0});
  std::vector<uint32_t>& corners = mesh.polygonSets.emplace_back().vertexIndices;
  for (uint32_t i = 0; i < triangles; ++i) corners.insert(corners.end(), {i, i + 1, i + 2});
}

TEST(CompoundDocument, GivesAnotherReaderTheSameStreams) {
  // Its 1024 entries stand for a sector of 4096 bytes each, so one full table sector covers
  // 4,194,304 bytes.
  constexpr size_t kBytesOfTableSector = 1024 * 4096;  // that one sector of the table leads to
  const struct {
    uint32_t triangles;
    size_t fullTableSectors;
  } cases[] = {{1, 0}, {350'000, 5}};
  for (const auto& [triangles, fullTableSectors] : cases) {
    SCOPED_TRACE(triangles);
    SavedModel saved;
    saved.options.SetNXVersion(NXConsumerOptions::NXVersionEnum::kFormat45);
    AddStrip(saved, triangles);
    ASSERT_TRUE(saved.Save());
    const std::string path = saved.folder / "Part.prt";
    // Makes sure that the larger case is large enough: five full table sectors need more than
    // 20,971,520 bytes. A more compact mesh would otherwise leave the long table untested without
    // notice.
    ASSERT_GT(std::filesystem::file_size(path), fullTableSectors * kBytesOfTableSector);

    // Debian's packages of Python modules are for this interpreter, not for any on the path.
    const TemporaryFolder theirs;
    // The script's path is relative, so the test has to run in the folder that holds `tests`. The
    // quotes keep paths with spaces in one piece.
    const CommandResult result = RunCommand("/usr/bin/python3 tests/plugin/extract-streams.py '" +
                                            path + "' '" + theirs / "'");
    ASSERT_EQ(result.status, 0) << result.output;

    const Dtk_OpenFile file(std::fopen(path.c_str(), "rb"));
    const Dtk_CompoundContent ours = dtk_ReadCompoundFile(file.get(), u"UG_PART").value();
    // Exactly two, so a stream that the other reader finds in addition fails the test as well as
    // one that it misses.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(theirs.Path()), {}), 2);
    EXPECT_TRUE(FileBytes(theirs / "UG_PART.UG_PART") == ours.at(u"UG_PART"));
    EXPECT_TRUE(FileBytes(theirs / "UG_PART.JT") == ours.at(u"JT"));
  }
}

}  // namespace
