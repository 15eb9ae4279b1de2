/*
 * Checks the attribute set of an entity, Dtk_Info, first through its setters and raw keys and then
 * through a file. Typed setters write named attributes and drop them again for default values.
 * Colours, line types and render data are looked up in tables of the running session, so the
 * fixture starts one before each test and some tests stop it on purpose. StoredEntity writes one
 * entity to a temporary file and keeps the bytes, which its tests read back whole, cut or altered.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/SharedObjects.h"
#include "sources/util/BaseTypes/values/Dtk_ColorTable.h"
#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_Material.h"
#include "sources/util/entities/PackedColor.h"
#include "tests/TemporaryFolder.h"

namespace {

using testing::ElementsAre;

class AttributeSet : public testing::Test {
 protected:
  void SetUp() override { StartSession(); }
  void TearDown() override { Dtk_API::StopAPI(false); }
  void StartSession() { ASSERT_EQ(Dtk_API::StartAPI(m_folder.Path().string()), 0); }

  TemporaryFolder m_folder;
  // Made when the fixture is constructed, before SetUp starts the session, so creating an
  // attribute set must work without one.
  Dtk_InfoPtr m_info = Dtk_Info::Create();
};

TEST_F(AttributeSet, KeepsTheFirstLayerBesideTheList) {
  m_info->SetLayer(5);
  EXPECT_THAT(m_info->GetLayerList(), ElementsAre(5));
  m_info->AddLayer(7);
  // A layer that is already listed is not added twice, and -1 is not added at all.
  m_info->AddLayer(5);
  m_info->AddLayer(-1);
  EXPECT_THAT(m_info->GetLayerList(), ElementsAre(5, 7));
  EXPECT_EQ(m_info->GetLayer(), 5);
  // Setting -1 clears the whole list, not just the first layer, and leaves no attribute behind.
  m_info->SetLayer(-1);
  EXPECT_EQ(m_info->GetLayer(), -1);
  EXPECT_THAT(m_info->GetAllAttributeKeys(), ElementsAre());
}

TEST_F(AttributeSet, HoldsNoDefaults) {
  m_info->SetBlankedStatus(1);
  m_info->SetFontId(4);
  m_info->SetName("Lid");
  m_info->SetActivated(0);
  m_info->SetActiveChildren({3, 10});
  m_info->SetCurveThicknessInMM(0.75);
  EXPECT_EQ(*m_info->FindAttribute("Dtk_BlankedStatus")->GetInt(), 1);
  // Each number is followed by a comma, the last one too.
  EXPECT_EQ(*m_info->FindAttribute("Dtk_ActiveChildren")->GetString(), "3,10,");
  EXPECT_THAT(m_info->GetActiveChildren(), ElementsAre(3, 10));

  // Each of these is a default, so its key is removed and the getter supplies the value. Only the
  // thickness is left.
  m_info->SetBlankedStatus(0);
  m_info->SetFontId(1);
  m_info->SetName({});
  m_info->SetActivated(1);
  m_info->SetActiveChildren({});
  EXPECT_THAT(m_info->GetAllAttributeKeys(), ElementsAre("Dtk_CurveThickNessInMM"));
  EXPECT_EQ(m_info->GetFontId(), 1);
  EXPECT_EQ(m_info->GetName(), "");
  EXPECT_EQ(m_info->GetActivated(), 1);
  EXPECT_EQ(m_info->GetCurveThicknessInMM(), 0.75);
}

TEST_F(AttributeSet, ReadsAnyOfTheActivationKeys) {
  // The latest write is the one that is read, whichever key it went to: 2, then 3, then 4.
  m_info->AddAttribute("IsActivated", 2);
  EXPECT_EQ(m_info->GetActivated(), 2);
  m_info->SetActivated(3);
  EXPECT_EQ(m_info->GetActivated(), 3);
  m_info->AddAttribute("Activation", 4);
  EXPECT_EQ(m_info->GetActivated(), 4);
}

TEST_F(AttributeSet, ReadsValuesOfAnotherKindAsNothing) {
  m_info->AddAttribute("Dtk_FontId", Dtk_string("seven"));
  m_info->AddAttribute("Dtk_Name", 7);
  // A value of the wrong kind gives 0, whereas a missing font attribute gives the default 1.
  EXPECT_EQ(m_info->GetFontId(), 0);
  EXPECT_EQ(m_info->GetName(), "");
  EXPECT_EQ(m_info->FindAttribute("dtk_Name").status, dtkErrorAttributeNotFound);
}

TEST_F(AttributeSet, ListsKeysInOrder) {
  for (const char* key : {"b", "#ab", "ab", "a"}) m_info->AddAttribute(key, 1);
  // Keys that begin with # are left out here but not from GetAllAttributeKeys. A prefix is
  // compared from the first character, so "a" does not match "#ab".
  EXPECT_THAT(m_info->GetAttributeKeys(), ElementsAre("a", "ab", "b"));
  EXPECT_THAT(m_info->GetAllAttributeKeys(), ElementsAre("#ab", "a", "ab", "b"));
  EXPECT_THAT(m_info->GetAttributeKeysWithPrefix("a"), ElementsAre("a", "ab"));
  m_info->RemoveAttributesWithPrefix("a");
  EXPECT_THAT(m_info->GetAllAttributeKeys(), ElementsAre("#ab", "b"));
}

TEST_F(AttributeSet, FindsLineTypesOfTheSessionAgain) {
  EXPECT_EQ(m_info->GetCurveLineType(), DTK_SOLIDLINE);
  const Dtk_LineTypeDefinitionPtr dashes = Dtk_LineTypeDefinition::Create(DTK_DASHED);
  dashes->AddDash(2);
  // Later rounds must find the entries of the first one. The table ends with two definitions, the
  // pattern and the plain dashed style, not six.
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(m_info->SetCurveLineTypeDefinition(dashes), 0);
    EXPECT_EQ(m_info->GetCurveLineTypeDefinition(), dashes);
    m_info->SetCurveLineType(DTK_DASHED);  // the plain style, not the pattern that comes close
    EXPECT_EQ(m_info->GetCurveLineTypeDefinitionIndex(), 2);
    EXPECT_EQ(m_info->GetCurveLineType(), DTK_DASHED);
  }
  EXPECT_EQ(Dtk_API::GetAPI()->GetNumLineTypeDefinitions(), 2u);
  EXPECT_EQ(m_info->SetCurveLineTypeDefinition(nullptr), dtkErrorNullPointer);
  m_info->SetCurveLineType(DTK_SOLIDLINE);
  EXPECT_THAT(m_info->GetAllAttributeKeys(), ElementsAre());
}

TEST_F(AttributeSet, RefusesIndexesThatTheSessionDoesNotKnow) {
  EXPECT_EQ(m_info->SetRenderInfos(new Dtk_RenderInfos), 0);
  EXPECT_EQ(m_info->GetRender(), 1);
  for (const int32_t index : {0, 2, -1}) {
    // A valid index is set first each time, to show that a refused one also clears what was there.
    EXPECT_EQ(m_info->SetRender(1), 0);
    EXPECT_EQ(m_info->SetRender(index), dtkErrorOutOfRange);
    EXPECT_EQ(m_info->GetRender(), 0);
    EXPECT_FALSE(m_info->GetRenderInfos());
  }
  const Dtk_MaterialPtr steel = new Dtk_Material;
  // The material brings its render index along, so Dtk_Render is the one key that appears. The
  // material itself is no attribute, and the clone shares the same object.
  steel->renderIndex = 1;
  EXPECT_EQ(m_info->SetMaterial(steel), 0);
  EXPECT_EQ(m_info->Clone()->GetMaterial(), steel);
  EXPECT_THAT(m_info->GetAllAttributeKeys(), ElementsAre("Dtk_Render"));
}

TEST_F(AttributeSet, PacksItsColorWithRedLowest) {
  EXPECT_EQ(Dtk_GetPackedColor(m_info), 0u);
  m_info->SetColor({.red = 0x10, .green = 0x20, .blue = 0x30});
  // Red 0x10 fills the lowest byte, green 0x20 the next and blue 0x30 the third, which gives
  // 0x302010.
  EXPECT_EQ(Dtk_GetPackedColor(m_info), 0x302010u);
}

TEST_F(AttributeSet, WorksWithoutSession) {
  m_info->SetColor({.red = 1, .green = 2, .blue = 3});
  Dtk_API::StopAPI(false);
  // The colour is found through the session, so it is undefined once that has stopped. TearDown
  // stops the session a second time, which has to be harmless.
  EXPECT_TRUE(m_info->GetColor().IsUndefined());
  m_info->SetCurveLineType(DTK_DASHED);
  EXPECT_EQ(m_info->GetCurveLineType(), DTK_SOLIDLINE);
  EXPECT_EQ(m_info->SetRenderInfos(new Dtk_RenderInfos), dtkErrorOutOfRange);
}

TEST_F(AttributeSet, NamesReferenceSetsOnce) {
  // Each field is a length, an @ and that many characters: MODEL, my_ref, model. The last differs
  // from the first only in case and is not listed again.
  m_info->AddAttribute("#DtkReferenceSet", Dtk_string("5@MODEL6@my_ref5@model"));
  EXPECT_THAT(m_info->GetReferenceSet(0), ElementsAre("MODEL", "my_ref"));
  EXPECT_THAT(m_info->GetReferenceSet(1), ElementsAre("MODEL", "ref"));
  // The second field has a negative length, a length beyond the text, no @, or a length too big
  // for 32 bits. Reading stops there and keeps the field before it.
  for (const char* broken : {"5@MODEL-1@x", "5@MODEL9@short", "5@MODEL3", "5@MODEL99999999999@x"}) {
    m_info->AddAttribute("#DtkReferenceSet", Dtk_string(broken));
    EXPECT_THAT(m_info->GetReferenceSet(0), ElementsAre("MODEL")) << broken;
  }
}

// --- Files ---

class StoredEntity : public AttributeSet {
 protected:
  static constexpr Dtk_RGB kColor{.red = 200, .green = 10, .blue = 20, .alpha = 255};

  void SetUp() override {
    // The session has to run before SetColor below, which needs its colour table.
    AttributeSet::SetUp();
    const auto written = Dtk_AxisSystem::Create();
    written->SetId(77);
    Dtk_Info& info = written->EditInfo();
    info.SetId(9);
    info.SetName("Lid");
    info.SetColor(kColor);
    info.AddLayer(3);
    info.SetUuid({1, 2, 3, 4});
    Dtk_SerialFile file(m_stream, Dtk_SerialFile::kWrite);
    ASSERT_EQ(written->Serialize(file), 0);
    // The write position at the end is the number of bytes written. The rewind is also required by
    // C between writing to a stream and reading from it.
    m_bytes.resize(static_cast<size_t>(std::ftell(m_stream)));
    std::rewind(m_stream);
    ASSERT_EQ(std::fread(m_bytes.data(), 1, m_bytes.size(), m_stream), m_bytes.size());
  }
  void TearDown() override {
    std::fclose(m_stream);
    AttributeSet::TearDown();
  }

  static int Read(std::string bytes, Dtk_Entity& entity) {
    std::FILE* const stream = fmemopen(bytes.data(), bytes.size(), "r");
    Dtk_SerialFile file(stream, Dtk_SerialFile::kRead);
    const int status = entity.Serialize(file);
    std::fclose(stream);
    return status;
  }

  std::FILE* m_stream = std::tmpfile();
  std::string m_bytes;
};

TEST_F(StoredEntity, KeepsItsColorUnderAnotherTable) {
  Dtk_API::StopAPI(false);
  StartSession();
  // Other colours now take the first places in the new table, so an index from the old session
  // would give the wrong one. The file has to carry the colour itself.
  for (int32_t i = 0; i < 5; ++i) dtk_GetColorIndexInTable({.red = i, .green = 0, .blue = 0});

  const auto read = Dtk_AxisSystem::Create();
  EXPECT_EQ(Read(m_bytes, *read), 0);
  EXPECT_EQ(read->GetId(), 77u);
  EXPECT_EQ(read->GetName(), "Lid");
  const Dtk_Info& info = *read->GetInfo();
  EXPECT_EQ(info.GetColor(), kColor);
  EXPECT_EQ(info.GetId(), 9);
  EXPECT_THAT(info.GetLayerList(), ElementsAre(3));
  EXPECT_EQ(info.GetUuid(), Dtk_uuid(1, 2, 3, 4));
  EXPECT_EQ(info.GetAllAttributeKeys().Count(), 5u);
}

long PeakMemory() {  // kilobytes
  // The value is the highest use so far and does not fall, so a large buffer shows in it even
  // after it was freed.
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

TEST_F(StoredEntity, FailsWhenTheFileIsCutOrItsCountsAreWrong) {
  const auto read = Dtk_AxisSystem::Create();
  const long before = PeakMemory();
  for (size_t length = 0; length < m_bytes.size(); ++length)
    EXPECT_EQ(Read(m_bytes.substr(0, length), *read), dtkErrorCorruptedEntity) << length;
  constexpr size_t kCountOfAttributes = 13;
  // The four bytes make the count 2147483647. The reader has to notice that the file is too short
  // before it reserves memory for so many attributes. This changes m_bytes itself, so it comes
  // after the loop over the cut files.
  EXPECT_EQ(Read(m_bytes.replace(kCountOfAttributes, 4, "\xFF\xFF\xFF\x7F"), *read),
            dtkErrorCorruptedEntity);
  EXPECT_LT(PeakMemory() - before, 10'000);
  EXPECT_EQ(dtk_GetColorTable()->Count(), 1u) << "half a colour came into the table";
}

}  // namespace
