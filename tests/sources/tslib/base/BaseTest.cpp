/*
 * Checks the kernel's groundwork: allocation and leak tracking, object caches, arrays, pointer
 * lists and maps, and the attributes attached to objects. Ownership is judged from outside, by
 * counters and logs that live in the test and outlast the objects writing to them. The tracker's
 * start and stop calls bracket the allocations in question, and the end of a context also ends
 * what its cache still holds. Interrupt handlers and the receivers behind Listening are global, so
 * a test that sets them must take them back.
 */
#include <gmock/gmock.h>

#include <map>
#include <random>

#include "sources/tslib/base/IwAObject.h"
#include "sources/tslib/base/IwCacheMgr.h"
#include "sources/tslib/base/IwMemory.h"
#include "sources/tslib/base/IwSArray.h"
#include "sources/tslib/base/IwTList.h"
#include "tests/sources/tslib/Listening.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

// Counts living instances in an int of the caller's, which tells an object really deleted from one
// merely dropped from the cache. The int is held by reference, so it must be declared ahead of the
// context whose cache owns the instances.
struct Counted : IwCacheObj {
  Counted(IwContext* context, int& alive) : IwCacheObj(context), alive(alive) { ++alive; }
  ~Counted() override { --alive; }
  int& alive;
};

TEST(IwMemory, TheTrackerNamesWhatIsLeftOfAPool) {
  IwContext context(IwMemPoolCreate(), {});
  IwMemPool* pool = context.GetMemPool();
  IwMemTrackStart(pool);
  IwNew<IwTA<double>>(&context)->ReSize(1000);
  auto* bytes = static_cast<char*>(IwAlloc(3, 1, pool));
  bytes[2] = 'x';
  bytes = static_cast<char*>(IwRealloc(bytes, 5000, pool));
  EXPECT_EQ(bytes[2], 'x');
  EXPECT_EQ(bytes[4999], 0);
  const std::vector<IwLiveBlock> left = IwMemTrackStop(pool);
  ASSERT_EQ(left.size(), 1u);
  EXPECT_EQ(left[0].block, bytes);
  // The product of the two sizes doesn't fit in a size_t, so this must throw rather than allocate
  // a wrapped amount.
  EXPECT_THROW(IwAlloc(SIZE_MAX / 2, 4, pool), std::bad_alloc);
}

TEST(IwMemory, AnInterruptAtAnyAllocationLeavesNoBlock) {
  IwSetInterruptHandler([](uintptr_t, uintptr_t, uintptr_t) { return 1; });
  const auto allocate = [](int count) {
    while (count-- > 0) IwFree(IwAlloc(1, 1, nullptr), nullptr);
  };
  EXPECT_THROW(allocate(10000), std::bad_alloc);
  int alive = 0;
  for (int at = 1; at < 40; ++at) {
    // Uses up all but a few of the 10000 allocations that pass before the interrupt, so with each
    // round it strikes one allocation later in the endless loop below and another half-built state
    // has to be unwound.
    allocate(10000 - at);
    IwMemTrackStart(nullptr);
    EXPECT_THROW(
        for (;;) {
          IwContext context;
          const IwObject key(&context);
          IwCacheAdd(IwCacheType::kCurve, key, IwNew<Counted>(&context, alive));
        },
        std::bad_alloc);
    EXPECT_TRUE(IwMemTrackStop(nullptr).empty()) << at;
  }
  IwSetInterruptHandler(nullptr);
  EXPECT_EQ(alive, 0);
}

TEST(IwCache, EvictsTheOldestAndALockedOneAtItsLastUnlock) {
  constexpr IwCacheType kType = IwCacheType::kSurface;
  int alive = 0;
  {
    IwContext context({5, 5, 5, 5});
    std::vector<std::unique_ptr<IwObject>> keys;
    const auto add = [&](int count) {
      while (count-- > 0)
        IwCacheAdd(kType, *keys.emplace_back(IwNew<IwObject>(&context)),
                   IwNew<Counted>(&context, alive));
    };
    add(20);
    const IwCache& cache = *context.GetGlobalCache()->GetCache(kType);
    // The newest object is at index 0, so keys[4] of 20 sits at 19 - 4 = 15, and the lookup leaves
    // it there. keys[3], one place deeper at 16, is moved to the front by its lookup.
    IwCacheGet(kType, *keys[4]);
    EXPECT_EQ(cache.IndexOf(*keys[4]), 15u);
    IwCacheGet(kType, *keys[3]);
    EXPECT_EQ(cache.IndexOf(*keys[3]), 0u);
    {
      // Finding must not move keys[0] to the front as getting moved keys[3], or it would outlast
      // the two additions. Both keys[0] and keys[1] lose their entries, but the lock keeps the
      // first object alive: 20 cached plus 1 locked makes 21, until the lock ends.
      const IwCacheLock lock(IwCacheFind(kType, *keys[0]));
      add(2);
      EXPECT_FALSE(IwCacheGet(kType, *keys[0]));
      EXPECT_FALSE(IwCacheFind(kType, *keys[1]));
      EXPECT_EQ(alive, 21);
    }
    EXPECT_EQ(alive, 20);
    {
      const IwCacheMgr larger(&context, {50, 50, 50, 50});
      add(40);
      EXPECT_EQ(alive, 50);
    }
    EXPECT_EQ(alive, 20);
    EXPECT_TRUE(IwCacheTake(kType, *keys.back()));
    EXPECT_EQ(cache.GetSize(), 19u);
  }
  EXPECT_EQ(alive, 0);
}

TEST(IwTA, Operations) {
  using Array = IwTA<int>;
  // Each change starts from a fresh {1, 2, 3, 4, 5}. Removing past the end takes what is there,
  // inserting at 7 fills 5 and 6 with zeros, and a[0] is passed by reference into the array that
  // has to grow around it. The oversized ReSize leaves the three elements as they were.
  const std::pair<void (*)(Array&), std::vector<int>> rows[] = {
      {[](Array& a) { a.RemoveAt(1, 2); }, {1, 4, 5}},
      {[](Array& a) { a.RemoveAt(4, 3); }, {1, 2, 3, 4}},
      {[](Array& a) { a.InsertAt(7, a[0]); }, {1, 2, 3, 4, 5, 0, 0, 1}},
      {[](Array& a) {
         a.InsertAt(1, Array{8, 9});
       },
       {1, 8, 9, 2, 3, 4, 5}},
      {[](Array& a) { a.SetAtGrow(6, a[1]); }, {1, 2, 3, 4, 5, 0, 2}},
      {[](Array& a) { a.ReSize(2), a.ReSize(3), a.ReSize(100'000'000); }, {1, 2, 0}},
      {[](Array& a) { a.SetAllocSize(2); }, {1, 2}},
      {[](Array& a) { a.AddUnique(2), a.AddUnique(*a.Pop() + 1); }, {1, 2, 3, 4, 6}},
      {[](Array& a) { a.Rotate(2); }, {3, 4, 5, 1, 2}},
      {[](Array& a) { a.Reverse(1, 4); }, {1, 4, 3, 2, 5}},
      {[](Array& a) { a.Add(6), a.Add(7), a.Transpose(3); }, {1, 4, 2, 5, 3, 6, 7}},
      {[](Array& a) {
         // Order and duplicates come from the argument; 7 is dropped because the array lacks it.
         a = a.Intersect(Array{3, 1, 3, 7});
       },
       {3, 1, 3}},
  };
  for (const auto& [change, expected] : rows) {
    Array array{1, 2, 3, 4, 5};
    change(array);
    EXPECT_THAT(array, ElementsAreArray(expected));
  }
  EXPECT_THROW(Array().SetAtGrow(99'999'999, 1), std::bad_alloc);
  const IwTA<IwVector3d> points{{1, 2, 3}};
  EXPECT_TRUE(points.FindElement({1 + 1e-13, 2, 3}));
  EXPECT_FALSE(points.FindElement({1 + 1e-11, 2, 3}));
  // From the same 5 elements plus 3, this array returns the new size, 8, and IwTA the index of the
  // first added element, 5.
  EXPECT_EQ(IwSArray<int>(8, nullptr, 5).Append(Array{1, 2, 3}), 8u);
  EXPECT_EQ(Array(8, nullptr, 5).Append(Array{1, 2, 3}), 5u);
}

TEST(IwTList, KeepsItsRing) {
  struct Node {
    Node* next = nullptr;
    Node* previous = nullptr;
  } a, b, c, d;
  IwTList<Node> list;
  list.Append(a);
  list.Append(b);
  list.AddFirst(c);
  list.InsertAfter(d, b);
  EXPECT_THAT(list.GetArray(), ElementsAre(&c, &a, &b, &d));
  list.Remove(c);
  list.RemoveLast();
  // Only a and b are left, so going back from the first wraps round to the last.
  EXPECT_EQ(list.GetPrevious(&a), &b);
  list.Remove(a);
  list.RemoveLast();
  EXPECT_TRUE(list.GetArray().empty());
}

TEST(IwMapPtrToPtr, AgreesWithAMap) {
  std::mt19937 random(1);
  IwMapPtrToPtr map;
  std::map<const void*, void*> expected;
  for (int i = 0; i < 3000; ++i) {
    // At most 300 * 3 = 900 different keys, null among them, serve 3000 rounds, so overwriting and
    // removing present keys are both common.
    void* key = reinterpret_cast<void*>(random() % 300 * 4 + random() % 3 * 65536);
    if (random() % 3 == 0) {
      ASSERT_EQ(map.Remove(key), expected.erase(key) == 1);
    } else {
      map.Slot(key) = expected[key] = reinterpret_cast<void*>(random());
    }
  }
  ASSERT_EQ(map.CollectKeys().size(), expected.size());
  for (const auto& [key, value] : map.CollectPairs()) EXPECT_EQ(expected.at(key), value);
}

TEST(IwObject, TypeChainsAndDumps) {
  const Listening listening;
  const IwVector3dAttribute attribute(nullptr, 1, {});
  EXPECT_TRUE(attribute.IsKindOf(IwType::kAttribute) && attribute.IsKindOf(IwType::kObject));
  EXPECT_FALSE(attribute.IsKindOf(IwType::kAObject));
  IwTA<double>{0.5}.Dump();
  EXPECT_EQ(
      Listening::dump,
      "IwTArray size=1, alloc size=1    Type = 12040, Context = 0 \n\t[0] = 0.5000000000000000\n");
  EXPECT_TRUE(IwNew<IwObject>(nullptr));
  EXPECT_THAT(Listening::reports, ElementsAre(Listening::Report{1001, 0}));
}

struct Follower : IwAttribute {
  using IwAttribute::IwAttribute;
  void HandleEvent0(const IwAObject&, IwObject* copy) override {
    static_cast<IwAObject*>(copy)->AddAttribute(*this);
  }
  // Removes itself while the owner is still going through its attributes, so that walk has to
  // survive a shrinking list.
  void HandleEvent3(IwAObject& owner) override {
    heard += "3";
    owner.RemoveAttribute(*this);
  }
  IwStatus Attach(IwAObject&) override { return heard += "+", IwStatus::kSuccess; }
  IwStatus Detach(IwAObject&, int) override { return heard += "-", IwStatus::kSuccess; }
  std::string heard;
};

TEST(IwAObject, AttributesFollowCopiesChangesAndTheEnd) {
  IwContext context;
  Follower first(&context, 7), second(&context, 7);
  IwAObject owner;
  for (Follower* attribute : {&first, &second, &second}) owner.AddAttribute(*attribute);
  EXPECT_EQ(IwAObject(nullptr, owner).FindAttribute(7), &first);
  context.SetStopsNotifications(true);
  EXPECT_FALSE(IwAObject(nullptr, owner).FindAttribute(7));
  context.SetStopsNotifications(false);
  owner.NotifyAttributes(IwEvent::kBeforeChange);
  // One plus for joining the owner, although second was added twice; plus and minus for the
  // short-lived copy; then the event and the removal it causes. The copy made while notifications
  // were stopped adds nothing.
  EXPECT_EQ(first.heard, "++-3-");
  EXPECT_EQ(second.heard, "++-3-");
  EXPECT_EQ(owner.RemoveAttribute(first), IwStatus::kError);
}

TEST(IwAObject, EachEventReachesItsHandlerWithItsCompanions) {
  struct Witness : IwAttribute {
    using IwAttribute::IwAttribute;
    void HandleEvent0(const IwAObject&, IwObject* a) override { Hear(0, a, nullptr); }
    void HandleEvent1(IwAObject&, IwObject* a, IwObject* b) override { Hear(1, a, b); }
    void HandleEvent2(IwAObject&, IwObject* a, IwObject* b) override { Hear(2, a, b); }
    void HandleEvent3(IwAObject&) override { Hear(3, nullptr, nullptr); }
    void HandleEvent6(IwAObject&) override { Hear(6, nullptr, nullptr); }
    void Hear(int event, IwObject* a, IwObject* b) { heard.emplace_back(event, a, b); }
    std::vector<std::tuple<int, IwObject*, IwObject*>> heard;
  } witness(nullptr, 1);
  IwAObject owner, a, b;
  owner.AddAttribute(witness);
  // Events 4 and 5 leave no entry, and event 0 passes on just the first companion.
  for (int event = 0; event <= 6; ++event) owner.NotifyAttributes(IwEvent{event}, &a, &b);
  using Heard = std::tuple<int, IwObject*, IwObject*>;
  EXPECT_THAT(witness.heard, ElementsAre(Heard{0, &a, nullptr}, Heard{1, &a, &b}, Heard{2, &a, &b},
                                         Heard{3, nullptr, nullptr}, Heard{6, nullptr, nullptr}));
}

TEST(KernelBase, TheOtherDumps) {
  const Listening listening;
  const auto dumped = [](const auto& print) {
    Listening::dump.clear();
    print();
    return Listening::dump;
  };
  IwContext context;
  EXPECT_TRUE(dumped([&] { context.Dump(); }).ends_with(", MemPool = 0 \n"));
  IwMapPtrToPtr map;
  map.Slot(reinterpret_cast<void*>(0x1f0)) = reinterpret_cast<void*>(0xab);
  EXPECT_THAT(map.CollectValues(), ElementsAre(reinterpret_cast<void*>(0xab)));
  const std::string ofMap = dumped([&] { map.Dump(); });
  EXPECT_TRUE(ofMap.starts_with("IwMapPtrToPtr with 1 elements  "));
  EXPECT_TRUE(ofMap.ends_with("\t[0x1f0] = 0xab\n"));
  EXPECT_EQ(dumped([] { IwPrintDouble(0.5); }), "0.5000000000000000");
  EXPECT_EQ(dumped([] { IwPrintLong(-3); }), " -3\n");
  // (2000 - 250) / 1000 = 1.75.
  EXPECT_EQ(dumped([] { IwPrintTiming("Trim", 250, 2000); }), "Trim - 1.750000\n");
}

}  // namespace
