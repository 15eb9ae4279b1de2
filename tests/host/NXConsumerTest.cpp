#include "host/NXConsumer.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "framework/Exceptions.h"
#include "framework/MemoryModel.h"
#include "framework/OtherEntities.h"
#include "framework/Translation.h"
#include "host/common/PartFileSettings.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/SessionServices.h"
#include "tests/TemporaryFolder.h"
#include "tests/host/RecordingWriter.h"

namespace ZEK {
namespace {

MemoryModel Tip() {
  MemoryModel model;
  auto& part = model.Add<MemoryPart>(u"Tip");
  model.AddTo<MemoryPoint>(part);
  model.SetRoot(part);
  return model;
}

bool Translate(const NXConsumerOptions& options = {}) {
  return Translation::Run(Tip(), std::make_unique<NXConsumer>(u"tip.prt", &options));
}

// The folder for temporary files is one of the test's own while this lives.
class TemporaryFiles {
 public:
  TemporaryFiles() { setenv("TMPDIR", folder_.Path().c_str(), true); }
  ~TemporaryFiles() { old_.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", old_.c_str(), true); }

  bool AreGone() const { return std::filesystem::is_empty(folder_.Path()); }

 private:
  const std::string old_ = getenv("TMPDIR") ? getenv("TMPDIR") : "";
  const ::TemporaryFolder folder_;
};

TEST(NXConsumer, LeavesNothingBehindHoweverATranslationEnds) {
  const TemporaryFiles temporaryFiles;
  RecordingWriter writer;
  for (int i = 0; i < 100; ++i) {
    switch (i % 6) {
      case 0: {  // somebody else uses Parasolid
        ParasolidBridgeSession::Start();
        EXPECT_THROW(Translate(), GeneralException);
        ParasolidBridgeSession::Stop();
        break;
      }
      case 3: {  // the session refuses to start
        const Dtk_SessionServiceEntry ofAnotherVersion({.version = 1});
        EXPECT_THROW(Translate(), const char*);
        break;
      }
      case 4: {
        writer.answers = {{"StartWriter", dtkErrorOutputFile}};
        EXPECT_THROW(Translate(), FileException);
        writer.answers.clear();
        break;
      }
      default:
        EXPECT_TRUE(Translate());
    }
    EXPECT_FALSE(Dtk_API::IsStarted());
    EXPECT_TRUE(ParasolidBridgeSession::Start()) << "one still runs";
    ParasolidBridgeSession::Stop();
    EXPECT_TRUE(temporaryFiles.AreGone());
  }
}

TEST(NXConsumer, SaysWhatItTook) {
  RecordingWriter writer;
  const NXConsumerOptions options;
  NXConsumer consumer(u"out.prt", &options);
  consumer.BeginProcess(nullptr, nullptr, nullptr);
  const MemoryLayer layer;
  const MemoryEntityOf<ICamera> camera;
  EXPECT_EQ(consumer.Consume(&layer), kNotConsumed);
  EXPECT_EQ(consumer.Consume(&camera), kConsumed);
  EXPECT_EQ(consumer.Consume(static_cast<const IFile*>(nullptr)), kConsumed);
  MemoryFile unwanted;
  unwanted.isWriteWanted = false;
  EXPECT_EQ(consumer.Consume(&unwanted), kConsumed);
  EXPECT_TRUE(writer.calls.empty());
}

TEST(NXConsumer, AsksForTheUnitThatTheFilesGet) {
  const struct {
    NXConsumerOptions::NXUnitsEnum units;
    int metric;
    LengthUnit asked;
  } cases[] = {{NXConsumerOptions::NXUnitsEnum::kMillimetres, 1, LengthUnit::kMillimetre},
               {NXConsumerOptions::NXUnitsEnum::kInches, 0, LengthUnit::kInch}};
  for (const auto& expected : cases) {
    RecordingWriter writer;
    NXConsumerOptions options;
    options.SetNXUnits(expected.units);
    EXPECT_EQ(NXConsumer(u"out.prt", &options).CustomizedServices()->unitScale->constantTargetUnit,
              expected.asked);
    EXPECT_TRUE(Translate(options));
    EXPECT_EQ(writer.calls.at(0).metric, expected.metric);
  }
}

// The legacy back end doesn't answer that it took a curve.
TEST(NXConsumer, KeepsTheBackEndThatWasChosenWhenItWasMade) {
  const NXConsumerOptions options;
  NXConsumer usual(u"out.prt", &options);
  NXConsumerOptions::SetUseLegacyToolkit(true);
  NXConsumer legacy(u"out.prt", &options);
  NXConsumerOptions::SetUseLegacyToolkit(false);

  MemoryModel model;
  auto& curve = model.Add<MemoryCurve>();
  curve.segments = {IStraightData{{0, 0, 0}, {1, 0, 0}}};
  usual.BeginProcess(nullptr, nullptr, nullptr);
  EXPECT_EQ(usual.Consume(&curve), kConsumed);
  EXPECT_EQ(legacy.Consume(&curve), kNotConsumed);
}

// From then on another thread may save, though the consumer is still there.
TEST(NXConsumer, StopsTheSessionAtTheEndOfTheProcess) {
  for (const bool isLegacy : {false, true}) {
    NXConsumerOptions::SetUseLegacyToolkit(isLegacy);
    const NXConsumerOptions options;
    NXConsumer consumer(u"out.prt", &options);
    NXConsumerOptions::SetUseLegacyToolkit(false);
    consumer.BeginProcess(nullptr, nullptr, nullptr);
    EXPECT_TRUE(Dtk_API::IsStarted());
    consumer.EndProcess();
    EXPECT_FALSE(Dtk_API::IsStarted()) << isLegacy;
  }
}

TEST(PartFileSettings, FollowTheVersionOfNX) {
  const struct {
    int version, format, transmitVersion;
    bool jtMeshes;
  } cases[] = {{0, 60, 33, false}, {3, 45, 18, false}, {4, 60, 33, true}, {9, 60, 33, true}};
  for (const auto& expected : cases) {
    NXConsumerOptions options;
    options.SetNXVersion(static_cast<NXConsumerOptions::NXVersionEnum>(expected.version));
    const PartFileSettings settings(options);
    EXPECT_EQ(settings.format, expected.format);
    EXPECT_EQ(settings.transmitVersion, expected.transmitVersion);
    EXPECT_EQ(settings.wantsJtMeshes, expected.jtMeshes) << expected.version;
    options.SetMeshType(NXConsumerOptions::IndependentMeshTypesEnum::kFacetBodies);
    EXPECT_FALSE(PartFileSettings(options).wantsJtMeshes);
  }
}

}  // namespace
}  // namespace ZEK
