/*
 * Writes chunks as a table of numbers followed by their bytes, checks the table in both formats
 * and reads it back. Damaged tables must make the reader throw, and the streams of real parts must
 * come out unchanged.
 */
#include "ugw/file/JtFileBloc.h"

#include <gtest/gtest.h>

#include "tests/ugw/file/ContainerReader.h"
#include "tests/ugw/file/RealPartFiles.h"

namespace Dtk_Ugw {
namespace {

using Bytes = std::vector<std::byte>;

// Write gives the table and GetBulk the chunk bytes. The places in the table count from its
// beginning, so the runs have to follow it directly.
Bytes Written(const JtFileBloc& jt, int format) {
  WFlux f(format);
  jt.Write(f);
  for (const auto& run : jt.GetBulk()) f.Append(run);
  return f.TakeBytes();
}

// The flux gets format 0 for either layout, so the reader has to tell them apart by the bytes.
JtFileBloc Read(const Bytes& bytes) {
  JtFileBloc jt;
  jt.Read(RFlux(bytes, 0));
  return jt;
}

ShaPtr<UGS::OM::StorableObject> RecordWithTag(int32_t tag) {
  const auto record = MakeShared<UGS::OM::VersionedObject>();
  record->tag = tag;
  return record;
}

TEST(JtFileBloc, Layout) {
  EXPECT_TRUE(Written({}, 60).empty());
  JtFileBloc jt;
  jt.AddChunk(RecordWithTag(70), Bytes(10, std::byte{'a'}));
  jt.AddChunk(RecordWithTag(90), Bytes(20, std::byte{'b'}));

  const Bytes old = Written(jt, 45);
  ASSERT_EQ(old.size(), 54u);
  ByteCursor at(old);
  // Six numbers of 4 bytes make 24, where the first chunk begins; the second follows its 10 bytes
  // at 34. In format 60 the table takes 4 + 5 * 8 = 44 bytes.
  for (const int32_t number : {7, 2, 70, 24, 90, 34}) EXPECT_EQ(at.Get<int32_t>(), number);
  const Bytes bytes = Written(jt, 60);
  ASSERT_EQ(bytes.size(), 74u);
  at = ByteCursor(bytes);
  EXPECT_EQ(at.Get<int32_t>(), 9);
  for (const int64_t number : {2, 70, 44, 90, 54}) EXPECT_EQ(at.Get<int64_t>(), number);

  for (const int format : {45, 60}) {
    const JtFileBloc read = Read(Written(jt, format));
    ASSERT_EQ(read.chunks.size(), 2u);
    EXPECT_EQ(read.chunks[0].bytes, jt.chunks[0].bytes);
    EXPECT_EQ(read.chunks[1].bytes, jt.chunks[1].bytes);
    EXPECT_EQ(Written(read, format), Written(jt, format));
  }
}

TEST(JtFileBloc, ReportsDamage) {
  JtFileBloc jt;
  jt.AddChunk(RecordWithTag(70), Bytes(10));
  jt.AddChunk(RecordWithTag(90), Bytes(20));
  const Bytes sound = Written(jt, 45);
  // Byte 4 holds the count, 12 the first place and 20 the second. Places 4 and 20 lie inside the
  // table of 24 bytes, and 60 lies behind the end at 54.
  const struct {
    size_t place;
    int32_t value;
  } damages[] = {{4, 0x7FFFFFFF}, {12, 4}, {12, 60}, {20, 20}, {20, -1}};
  for (const auto& damage : damages) {
    Bytes bytes = sound;
    std::memcpy(bytes.data() + damage.place, &damage.value, 4);
    EXPECT_THROW(Read(bytes), FluxError) << damage.place << ' ' << damage.value;
  }
}

TEST(JtFileBloc, ReadsWhatNxSaved) {
  const auto files = RealPartFiles();
  if (files.empty()) GTEST_SKIP() << "no files of NX";
  for (const auto& path : files) {
    const PartStreams streams = ReadPartStreams(FileBytes(path));
    if (streams.jt.empty()) continue;
    // EXPECT_TRUE keeps a failure from printing both byte vectors.
    EXPECT_TRUE(Written(Read(streams.jt), streams.isCompound ? 45 : 60) == streams.jt) << path;
  }
}

}  // namespace
}  // namespace Dtk_Ugw
