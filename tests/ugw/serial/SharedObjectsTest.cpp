// How long records live, and the memory that they lie in.
#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

#include "ugw/serial/ShaPtr.h"

namespace Dtk_Ugw {
namespace {

std::atomic<int> g_living = 0;

struct Record : SharedObject {
  explicit Record(size_t number) : number(number), table(number % 2000, Filling()) { ++g_living; }
  ~Record() override { --g_living; }

  char Filling() const { return static_cast<char>(number); }
  bool IsIntact() const { return std::ranges::count(table, Filling()) == std::ssize(table); }

  size_t number;
  RecordVector<char> table;  // of any size, in the arena or too large for it
  ShaPtr<Record> next;
};
struct Special : Record {
  using Record::Record;
};

std::vector<ShaPtr<Record>> MakeRecords(size_t count) {
  std::vector<ShaPtr<Record>> records;
  while (records.size() < count) records.push_back(MakeShared<Record>(records.size()));
  return records;
}

TEST(ShaPtr, AnObjectLivesUntilItsLastHolderLetsGo) {
  ShaPtr<Record> first = MakeShared<Special>(1);
  first->next = MakeShared<Record>(2);
  EXPECT_EQ(DynamicCast<Special>(first->next), nullptr);

  ShaPtr<Special> same = DynamicCast<Special>(first);
  EXPECT_EQ(same, first);
  first = nullptr;
  first = ShaPtr(same.get());
  same = nullptr;
  EXPECT_EQ(g_living, 2);

  first = first->next;  // which the object alone holds that goes now
  EXPECT_EQ(g_living, 1);
  EXPECT_EQ(first->number, 2u);
  first = nullptr;
  EXPECT_EQ(g_living, 0);
}

// The sanitizers find a chunk that goes too early, or never.
TEST(RecordArenaThreads, RecordsOutliveTheirArenaAndGoOnAnyThread) {
  std::vector<ShaPtr<Record>> ofInner, ofOuter;
  {
    const RecordArena outer;
    MakeRecords(100);  // gone while their chunk is still being filled
    {
      const RecordArena inner;
      ofInner = MakeRecords(20'000);  // up to chunks of large pages
    }
    ofOuter = MakeRecords(100);
  }
  std::vector<ShaPtr<Record>> ofHeap = MakeRecords(100);

  std::atomic<int> damaged = 0;
  const auto checkAndDrop = [&damaged](std::vector<ShaPtr<Record>> records) {
    for (ShaPtr<Record>& record : records) damaged += !std::exchange(record, nullptr)->IsIntact();
  };
  for (auto* records : {&ofInner, &ofOuter, &ofHeap}) {
    const std::jthread one(checkAndDrop, *records), other(checkAndDrop, std::move(*records));
  }
  EXPECT_EQ(damaged, 0);
  EXPECT_EQ(g_living, 0);
}

#ifdef __SANITIZE_ADDRESS__
TEST(RecordArenaDeathTest, HidesNothingFromTheAddressSanitizer) {
  const RecordArena arena;
  RecordVector<double> table(3), neighbour(3);
  volatile double* const items = table.data();
  EXPECT_DEATH(items[3] = 1, "use-after-poison");
  table = RecordVector<double>();
  EXPECT_DEATH(items[0] = 1, "use-after-poison");
}
#endif

TEST(RecordArena, GivesItsChunksBack) {
  const size_t before = mallinfo2().uordblks;
  for (int part = 0; part < 1000; ++part) {
    std::vector<ShaPtr<Record>> outliving;
    const RecordArena arena;
    MakeRecords(100);
    outliving = MakeRecords(100);
  }
  EXPECT_LT(mallinfo2().uordblks, before + 500'000);  // of 56 MB
}

}  // namespace
}  // namespace Dtk_Ugw
