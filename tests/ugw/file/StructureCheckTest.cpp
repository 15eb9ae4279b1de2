#include "tests/ugw/file/StructureCheck.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <map>

#include "sources/util/BaseTypes/files/CompoundFile.h"
#include "tests/ugw/file/ContainerReader.h"
#include "tests/ugw/file/RealPartFiles.h"

namespace {

using Findings = std::vector<std::string>;

// Only where NX uses what this system doesn't write.
TEST(StructureCheck, FindsLittleInFilesOfNx) {
  const std::map<std::string, Findings> expected = {
      {"part-45-block.prt", {}},
      {"part-45-centre.prt", {"block 8: type 16", "block 11: type 19"}},
      {"part-45-standoff.prt", {"block 8: type 16", "block 10: type 19"}},
      {"assembly-60-slider.prt",
       {"contents: next id", "block 1: records in the compact form",
        "block 3: records in the compact form", "block 4: records in the compact form",
        "block 6: records in the compact form", "block 5: last number of the entry is 12",
        "external references: version"}},
      {"part-60-bracket.prt",
       {"block 1: records in the compact form", "block 3: records in the compact form",
        "block 4: records in the compact form", "block 6: records in the compact form",
        "block 8: flags of the header's length", "block 8: no transmit data",
        "block 8: 13 bytes behind the data", "block 5: last number of the entry is 12",
        "block 7: records in the compact form", "external references: version"}}};
  const std::vector<std::filesystem::path> files = RealPartFiles();
  if (files.empty()) GTEST_SKIP() << "no files of NX";
  for (const std::filesystem::path& path : files) {
    const auto known = expected.find(path.filename());
    if (known == expected.end()) continue;
    EXPECT_EQ(StructureFindings(FileBytes(path)), known->second) << path;
  }
}

Findings FindingsInParts(ByteSpan part, ByteSpan jt) {
  char* bytes = nullptr;
  size_t size = 0;
  std::FILE* file = open_memstream(&bytes, &size);
  const std::array<Dtk_CompoundStream, 2> streams = {{{u"JT", {jt}}, {u"UG_PART", {part}}}};
  EXPECT_TRUE(dtk_WriteCompoundFile(file, u"UG_PART", streams));
  std::fclose(file);
  Findings findings = StructureFindings(std::as_bytes(std::span(bytes, size)));
  std::free(bytes);
  return findings;
}

TEST(StructureCheck, FindsDamage) {
  const std::vector<std::filesystem::path> files = RealPartFiles("part-45-block");
  if (files.empty()) GTEST_SKIP() << "no files of NX";
  const PartStreams sound = ReadPartStreams(FileBytes(files[0]));
  ASSERT_THAT(FindingsInParts(sound.part, sound.jt), testing::IsEmpty());

  const struct {
    size_t place;
    int32_t value;
    const char* finding;
  } damages[] = {
      {408, 3, "header: units"},
      {548, 20, "contents: next id"},
      {129235, 0, "contents: end mark"},
      {110011, 0, "block 3: delimiter"},
      {114489, 0, "block 4: length"},
      {110118, 0, "block 3: bases of UGS::OM::RootObject"},
      {111408, 2, "block 3: objects per class"},
      {111524, 0, "block 3: places of the objects"},
      {111720, 1, "block 3: tag 1"},
      {110114, 0, "block 3: place of the extern links"},
      {114009, 99999, "links between blocks: nothing at tag 99999 in block 3"},
      {118029, 100, "block 8: 4708 bytes behind the data"},
  };
  for (const auto& damage : damages) {
    PartStreams streams = sound;
    std::memcpy(streams.part.data() + damage.place, &damage.value, sizeof(damage.value));
    EXPECT_THAT(FindingsInParts(streams.part, streams.jt), testing::Contains(damage.finding));
  }
  std::vector<std::byte> jt = sound.jt;
  jt[9] ^= std::byte{0xFF};
  EXPECT_THAT(FindingsInParts(sound.part, jt), testing::Contains(testing::StartsWith("JT: tag")));
}

}  // namespace
