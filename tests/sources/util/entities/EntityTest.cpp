/*
 * Checks what entities have in common, such as ids, attribute sets and copies, then a few single
 * classes and the polar angle functions. Ids come from one counter shared by the whole program, so
 * the first test compares with LastId instead of fixed numbers and relies on no other thread
 * creating entities meanwhile. An entity can exist without an attribute set, and the getters then
 * answer with defaults.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <set>
#include <thread>
#include <vector>

#include "sources/util/PolarAngle.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_ModelDisplay.h"
#include "sources/util/entities/Dtk_Preview.h"

namespace {

const Dtk_transfo kShift({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {10, 20, 30});

TEST(Entity, CopiesHaveIdsAndAttributesOfTheirOwn) {
  const auto original = Dtk_AxisSystem::Create();
  EXPECT_EQ(original->GetId(), Dtk_Entity::LastId());
  original->SetName("Base");
  const auto copy = Dtk_SmartPtr<Dtk_AxisSystem>::DynamicCastFrom(original->Clone());
  EXPECT_EQ(copy->GetId(), original->GetId() + 1);
  copy->SetName("Copy");
  EXPECT_EQ(original->GetName(), "Base");

  const uint32_t last = Dtk_Entity::LastId();
  // A lower number leaves the counter as it is, so ids already given out are not used again.
  Dtk_Entity::RaiseLastId(last - 1);
  EXPECT_EQ(Dtk_Entity::LastId(), last);
  Dtk_Entity::RaiseLastId(last + 100);
  EXPECT_EQ(Dtk_AxisSystem::Create()->GetId(), last + 101);
}

TEST(Entity, GetsAnIdOfItsOwnOnAnyThread) {
  constexpr size_t kEach = 50'000;
  std::vector<uint32_t> ids(2 * kEach);
  const auto create = [&ids](size_t first) {
    // The threads fill separate halves of the vector, so only the id counter is contested. One id
    // given out twice would make the set smaller than 100,000.
    for (size_t i = 0; i < kEach; ++i) ids[first + i] = Dtk_Camera::Create({})->GetId();
  };
  std::thread other(create, kEach);
  create(0);
  other.join();
  EXPECT_EQ(std::set(ids.begin(), ids.end()).size(), ids.size());
}

TEST(Entity, HasDefaultsWithoutAttributeSet) {
  const Dtk_CameraPtr camera = Dtk_Camera::Create({});
  EXPECT_EQ(camera->GetName(), "");
  EXPECT_TRUE(camera->IsVisible());
  EXPECT_FALSE(camera->GetInfo());

  const auto named = Dtk_AxisSystem::Create();
  named->SetName("Base");
  // The camera has no attribute set to copy, and the name that is already there stays.
  named->CopyInfo(*camera);
  EXPECT_EQ(named->GetName(), "Base");

  camera->Blank();
  EXPECT_TRUE(camera->IsBlanked());
  EXPECT_FALSE(camera->IsVisible());
  camera->Unblank();
  // Blank created the set; Unblank removes the attribute but keeps the empty set.
  EXPECT_EQ(camera->GetInfo()->GetAllAttributeKeys().Count(), 0u);
  camera->ResetTransformedFlag();
  // Unlike the defaults above, this zero is stored as an attribute.
  EXPECT_EQ(*camera->GetInfo()->FindAttribute("_dtk_transformed")->GetChar(), 0);
}

TEST(ModelDisplay, MovesWhatItShares) {
  const Dtk_CameraPtr camera = Dtk_Camera::Create({});
  const auto plane = Dtk_AxisSystem::Create();
  const auto display = Dtk_ModelDisplay::Create(camera, plane, true);
  EXPECT_EQ(display->GetSection().type, 0u);
  EXPECT_EQ(Dtk_ModelDisplay::Create(camera, nullptr, true)->GetSection().type, 5u);
  // The clone holds the same camera and plane, so moving it moves the originals as well.
  EXPECT_EQ(display->Clone()->Transform(kShift), 0);
  EXPECT_EQ(camera->GetTransfo(), kShift);
  EXPECT_EQ(plane->GetTransfo(), kShift);
}

TEST(Preview, AssignsTheImageWithoutItsType) {
  const std::byte image[] = {std::byte{1}, std::byte{0}, std::byte{2}};
  const auto source = Dtk_Preview::Create(image);
  const auto target = Dtk_Preview::Create();
  source->SetType(3);
  target->SetType(4);
  *target = *source;
  EXPECT_EQ(target->GetData(), source->GetData());
  EXPECT_EQ(target->GetSize(), 3u);
  // The type is reset to 0: it neither keeps the 4 of the target nor takes the 3 of the source.
  EXPECT_EQ(target->GetType(), 0u);
}

TEST(PolarAngle, RunsFromZeroUpToAFullTurn) {
  constexpr double kPi = std::numbers::pi;
  constexpr double kSmall = 1e-9;  // an angle that counts at a radius of 2,000
  const struct {
    Dtk_dir vector;
    double angle;
  } cases[] = {
      {{0, 0, 0}, 0},
      {{0, 1, 0}, kPi / 2},
      {{-1, 0, 0}, kPi},
      {{0, -1, 0}, 3 * kPi / 2},
      {{1, -1, 0}, 7 * kPi / 4},
      {{-2000 * std::sin(kSmall), 2000, 0}, kPi / 2 + kSmall},
  };
  for (const auto& [vector, angle] : cases) {
    EXPECT_NEAR(Dtk_PolarAngle2d(vector), angle, 1e-14);
    const Dtk_pnt centre{1, 1, 0};
    // The step of 5 along Z leaves the plane of the frame and must not change the angle.
    const Dtk_pnt point = centre + vector + Dtk_dir(0, 0, 5);
    EXPECT_NEAR(Dtk_PolarAngleInFrame({centre, {1, 0, 0}, {0, 1, 0}}, point), angle, 1e-12);
    // Here angles count from the Y axis, so the vector is turned by a quarter to keep the expected
    // value.
    EXPECT_NEAR(
        Dtk_PolarAngleAroundZ({centre, {0, 1, 0}}, centre + vector.Rotate({0, 0, 1}, kPi / 2)),
        angle, 1e-12);
  }
}

TEST(PolarAngle, HoldsForTinyVectorsAndJustBelowTheAxis) {
  constexpr double kPi = std::numbers::pi;
  const Dtk_PlaneFrame frame{{}, {1, 0, 0}, {0, 1, 0}};
  EXPECT_EQ(Dtk_PolarAngle2d({0, 1e-12, 1}), kPi / 2);
  // In a frame, a point 1e-9 from the centre still has an angle, but one at 1e-11 counts as the
  // centre and gives 0.
  EXPECT_EQ(Dtk_PolarAngleInFrame(frame, {-1e-9, 0, 1}), kPi);
  EXPECT_EQ(Dtk_PolarAngleInFrame(frame, {-1e-11, 0, 1}), 0);
  // A full turn less 1e-17 rounds to exactly a full turn in a double, which the result must not
  // reach.
  EXPECT_LT(Dtk_PolarAngle2d({1, -1e-17, 0}), 2 * kPi);
  EXPECT_EQ(Dtk_PolarAngleAroundZ({{0, 5, 0}, {0, 0, 1}}, {1, 2, 3}), 0) << "no plane";
}

}  // namespace
