#include "ugw/file/StreamContainer.h"

#include <gtest/gtest.h>

#include "sources/util/BaseTypes/files/FilePaths.h"
#include "tests/ugw/file/ContainerReader.h"
#include "tests/ugw/file/RealPartFiles.h"

namespace Dtk_Ugw {
namespace {

using Bytes = std::vector<std::byte>;

ByteSpan AsBytes(std::string_view text) { return std::as_bytes(std::span(text)); }

// With a header of zeros and the part "PART".
Bytes Written(std::string_view jtData) {
  const Bytes header(540);
  std::vector<ContainerStream> streams = {
      {"/Root/", {}},
      {"/Root/FastLoad/", {}},
      {"/Root/UG_PART/", {}},
      {"/Root/UG_PART/UG_PART", {AsBytes("PA"), AsBytes("RT")}},
      {"/Root/UG_PART/ExternalReferences", {AsBytes("EXT")}},
  };
  if (!jtData.empty()) streams.push_back({"/Root/FastLoad/JT", {AsBytes(jtData)}});
  Bytes file(1000);
  const Dtk_OpenFile stream(fmemopen(file.data(), file.size(), "wb"));
  EXPECT_TRUE(WriteStreamContainer(stream.get(), header, streams));
  file.resize(static_cast<size_t>(std::ftell(stream.get())));
  return file;
}

std::optional<StreamContainer> Read(Bytes file) {
  return ReadStreamContainer(Dtk_OpenFile(fmemopen(file.data(), file.size(), "rb")).get());
}

TEST(StreamContainer, Layout) {
  const struct {
    std::string_view jtData;
    size_t size, partPlace;
    uint32_t checkValue;
  } cases[] = {{"", 776, 769, 0x164D34DE}, {"JT", 815, 806, 0x52CCF96D}};
  for (const auto& c : cases) {
    const Bytes file = Written(c.jtData);
    ASSERT_EQ(file.size(), c.size);
    EXPECT_EQ(ByteCursor(file, 9).Get<uint64_t>(), c.partPlace);
    EXPECT_EQ(ByteCursor(file, c.partPlace - 4).Get<uint32_t>(), c.checkValue);
    const PartStreams streams = ReadPartStreams(file);
    EXPECT_EQ(ByteCursor(streams.part, 540).Text(4), "PART");

    const auto container = Read(file);
    ASSERT_TRUE(container);
    EXPECT_EQ(container->header, Bytes(540));
    EXPECT_EQ(container->streams.size(), c.jtData.empty() ? 2u : 3u);
    EXPECT_EQ(container->streams.at("/Root/UG_PART/ExternalReferences"),
              streams.externalReferences);
  }
}

TEST(StreamContainer, ReportsDamage) {
  const Bytes sound = Written("JT");
  for (size_t i = 0; i < sound.size(); ++i) {
    EXPECT_FALSE(Read(Bytes(sound.begin(), sound.begin() + static_cast<ptrdiff_t>(i)))) << i;
    Bytes file = sound;
    file[i] ^= std::byte{0x80};
    const bool isChecked = i < 17 || (i >= 25 && i < 806);
    EXPECT_EQ(!Read(file), isChecked) << i;
  }
}

TEST(StreamContainer, ReadsWhatNxSaved) {
  // Reading has computed each of these, or it would fail.
  const std::map<std::string, uint32_t> checkValues = {{"assembly-60-slider.prt", 0x4A3E8209},
                                                       {"part-60-bracket.prt", 0xB6010C28},
                                                       {"part-60-pattern.prt", 0xB34E552F}};
  int read = 0;
  for (const auto& path : RealPartFiles()) {
    const Bytes file = FileBytes(path);
    const PartStreams streams = ReadPartStreams(file);
    if (streams.isCompound) continue;
    const auto container = Read(file);
    ASSERT_TRUE(container) << path;
    Bytes part = container->header;
    const Bytes& blocks = container->streams.at("/Root/UG_PART/UG_PART");
    part.insert(part.end(), blocks.begin(), blocks.end());
    EXPECT_TRUE(part == streams.part) << path;
    if (const auto measured = checkValues.find(path.filename()); measured != checkValues.end()) {
      const auto header = std::ranges::search(file, container->header);
      EXPECT_EQ(ByteCursor(file, header.end() - file.begin()).Get<uint32_t>(), measured->second);
    }
    ++read;
  }
  if (read == 0) GTEST_SKIP() << "no files of NX";
}

}  // namespace
}  // namespace Dtk_Ugw
