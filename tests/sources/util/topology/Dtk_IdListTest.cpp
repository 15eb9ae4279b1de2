#include "sources/util/topology/Dtk_IdList.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

std::vector<Dtk_ID> All(const Dtk_IdList& ids) { return {ids.begin(), ids.end()}; }

TEST(IdList, DoesAsAVectorDoesAtEachLength) {
  constexpr Dtk_ID kMost = 12;
  Dtk_IdList ids;
  std::vector<Dtk_ID> expected;
  for (Dtk_ID id = 1; id <= kMost; ++id) {
    ids.PushBack(id);
    expected.push_back(id);
    ASSERT_EQ(All(ids), expected);

    Dtk_IdList copy = ids;
    copy.Append(copy);
    copy.RemoveAt(id / 2);
    std::vector<Dtk_ID> twice = expected;
    twice.insert(twice.end(), expected.begin(), expected.end());
    twice.erase(twice.begin() + id / 2);
    ASSERT_EQ(All(copy), twice);
    ASSERT_EQ(All(ids), expected) << "the copy had none of its own";
  }
  for (; !ids.IsEmpty(); expected.pop_back(), ids.PopBack()) ASSERT_EQ(All(ids), expected);
}

TEST(IdList, GetsFreshOnesWhereOthersWere) {
  Dtk_IdList ids;
  for (const Dtk_ID id : {7u, 8u, 9u}) ids.PushBack(id);
  ids.Resize(1);
  ids.Resize(3);
  EXPECT_THAT(All(ids), ElementsAre(7, kNoEntity, kNoEntity));
  EXPECT_THROW(ids[3], Dtk_Exception);
  ids.Clear();
  EXPECT_THROW(ids.PopBack(), Dtk_Exception);
}

}  // namespace
