// The plug-in in this process, with its save threads at work.
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <map>
#include <thread>

#include "framework/Exceptions.h"
#include "framework/Translation.h"
#include "host/NXConsumer.h"
#include "tests/TemporaryFolder.h"
#include "tests/framework/TransmitVolume.h"
#include "tests/plugin/ManyParts.h"
#include "tests/ugw/writer/SavedPart.h"
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/solid/SolidRecords.h"

namespace {

using namespace Dtk_Ugw;

// While it lives, no file of this process grows beyond a size: writes fail as on a full disk.
class FullDisk {
 public:
  explicit FullDisk(rlim_t bytes) {
    getrlimit(RLIMIT_FSIZE, &m_oldLimit);
    const rlimit limit{bytes, m_oldLimit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &m_oldLimit);
    std::signal(SIGXFSZ, m_oldHandler);
  }

 private:
  rlimit m_oldLimit{};
  void (*m_oldHandler)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

class SaveThreads : public testing::Test {
 protected:
  bool Save(ZEK::MemoryModel model) const {
    return ZEK::Translation::Run(
        std::move(model),
        std::make_unique<ZEK::NXConsumer>(ZEK::UTF8String(folder / "root.prt"), &m_options));
  }

  std::map<std::filesystem::path, std::vector<std::byte>> Files() const {
    std::map<std::filesystem::path, std::vector<std::byte>> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder.Path())) {
      files[entry.path()] = FileBytes(entry.path());
    }
    return files;
  }

  const TemporaryFolder folder;

 private:
  const ZEK::NXConsumerOptions m_options;
};

TEST_F(SaveThreads, GiveEachOfManyPartsItsOwnContent) {
  constexpr int kParts = 200;
  ASSERT_TRUE(Save(ManyParts(kParts, /*haveLines=*/true)));
  EXPECT_EQ(Files().size(), kParts + 1);
  for (int n = 1; n <= kParts; ++n) {
    const SavedPart part(folder / ("part " + std::to_string(n) + ".prt"));
    const auto line = part.All<UGS::WireFrame::Line>().at(0);
    EXPECT_EQ(line->ends[5], n);
    EXPECT_EQ(line->layer, 3);
    EXPECT_EQ(part.All<UGS::Solid::Body>().at(0)->layer, 2);
    const TransmitNodes solid(part.GetFile().GetParasolidBlocs().at(0)->transmitData);
    EXPECT_NEAR(TransmitVolume::Of(solid), n, 1e-6);
  }
}

TEST_F(SaveThreads, LeaveTheOldFilesOnAFullDisk) {
  ASSERT_TRUE(Save(ManyParts(20, /*haveLines=*/false)));
  const auto before = Files();
  try {
    const FullDisk disk(10'000);
    Save(ManyParts(20, /*haveLines=*/true));
    ADD_FAILURE() << "no exception";
  } catch (const ZEK::FileException& exception) {
    EXPECT_EQ(exception.GetErrorCode(), ZEK::FileException::ErrorCode::kCannotWrite);
    EXPECT_TRUE(before.contains(exception.FileName().Value())) << exception.what();
  }
  EXPECT_TRUE(Files() == before);
}

// Each begins the moment that the other has ended.
TEST_F(SaveThreads, BelongToOneOfTwoCallersAtATime) {
  const auto saveOften = [&] {
    for (int saved = 0; saved < 20;) {
      try {
        EXPECT_TRUE(Save(ManyParts(2, /*haveLines=*/true)));
        ++saved;
      } catch (const ZEK::GeneralException&) {  // it is the other's turn
      }
    }
  };
  for (const bool isLegacy : {false, true}) {
    ZEK::NXConsumerOptions::SetUseLegacyToolkit(isLegacy);
    {
      const std::jthread other(saveOften);
      saveOften();
    }
    EXPECT_EQ(SavedPart(folder / "part 2.prt").All<UGS::WireFrame::Line>().size(), 1u);
  }
  ZEK::NXConsumerOptions::SetUseLegacyToolkit(false);
}

}  // namespace
