// Seeds and whole part files that are changed or cut short. Under the sanitizers this shows more;
// the fuzzer goes further.
#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <random>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "tests/MemoryRequests.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/file/RealPartFiles.h"
#include "ugw/file/File.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/writer/seed/SeedPart.h"

namespace Dtk_Ugw {
namespace {

using Bytes = std::vector<std::byte>;
using Open = std::function<int(const Bytes&)>;

// Counts and places, which do the harm, stand at the beginning of a part.
std::vector<size_t> SomePlaces(size_t size) {
  constexpr size_t kCount = 60, kBeginning = 16'000;
  std::mt19937 random(1);
  std::vector<size_t> places = {0, size - 1};
  while (places.size() < kCount) {
    places.insert(places.end(), {random() % size, random() % std::min(size, kBeginning)});
  }
  return places;
}

void ExpectHarmless(const Bytes& sound, const Open& open) {
  ASSERT_EQ(open(sound), 0);
  largestMemoryRequest = 0;
  int reported = 0;
  for (const size_t place : SomePlaces(sound.size())) {
    SCOPED_TRACE(place);
    const auto end = sound.begin() + static_cast<ptrdiff_t>(place);
    EXPECT_EQ(open(Bytes(sound.begin(), end)), dtkErrorCorruptedFile);

    Bytes changed = sound;
    changed[place] ^= place % 2 ? std::byte{0x7F} : std::byte{0x04};
    const int status = open(changed);
    EXPECT_TRUE(status == 0 || status == dtkErrorCorruptedFile ||
                status == dtkErrorVersionNotSupported);
    reported += status != 0;
  }
  EXPECT_GT(reported, 0);
  EXPECT_LE(largestMemoryRequest, 4 * sound.size());
}

class DamagedParts : public testing::TestWithParam<int> {
 protected:
  Header NewHeader() const { return {GetParam(), "identity", true, {}}; }

  const Bytes m_seed = MakeSeedPart(GetParam(), true);
  const TemporaryFolder m_folder;
};
INSTANTIATE_TEST_SUITE_P(Formats, DamagedParts, testing::Values(45, 60));

TEST_P(DamagedParts, Seeds) {
  ExpectHarmless(m_seed, [this](const Bytes& seed) {
    return File("part", "", NewHeader()).OpenFromSeed(seed);
  });
}

TEST_P(DamagedParts, Files) {
  const std::string path = m_folder / "part.prt";
  File file("part", path, NewHeader());
  ASSERT_EQ(file.OpenFromSeed(m_seed), 0);
  auto body = std::make_unique<ParasolidBloc>(file, file.NextBlocID(), BlocType::kParasolid);
  body->transmitData.resize(500);
  file.AddBloc(std::move(body));
  file.jtData.AddChunk(file.GetBloc<StandardBloc>(BlocType::kRM)->GetObjects()[0], Bytes(300));
  ASSERT_EQ(file.Save(), 0);

  ExpectHarmless(FileBytes(path), [&path](const Bytes& bytes) {
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    return File("part", "", {}).OpenFromFile(path);
  });
}

}  // namespace
}  // namespace Dtk_Ugw
