/*
 * Runs small saves through a SaveQueue and checks how many run at once, when Add blocks, what
 * becomes of failures and which thread does the work. Latches hold saves in place, so that the
 * tests control what is running and what waits. With no workers the work falls to the calling
 * thread.
 */
#include "ugw/writer/session/SaveQueue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <future>
#include <latch>
#include <memory>
#include <new>
#include <string>

#include "sources/util/BaseTypes/Dtk_Status.h"

namespace Dtk_Ugw {
namespace {

using namespace std::chrono_literals;

TEST(SaveQueueThreads, AllWorkersRunAtOnceAndTwiceAsManySavesWait) {
  constexpr int kWorkers = 3, kTaken = 3 * kWorkers;
  std::latch allRun(kWorkers), mayEnd(1);
  std::atomic<int> begun = 0, done = 0;
  const auto save = [&] {
    // More saves than workers pass here, and a latch must not be counted below zero.
    if (++begun <= kWorkers) allRun.count_down();
    mayEnd.wait();
    return ++done, 0;
  };
  {
    SaveQueue queue(kWorkers);
    for (int i = 0; i < kTaken; ++i) queue.Add("part", save);
    allRun.wait();
    // Three saves run and six wait, so the tenth Add blocks. Its future is destroyed before the
    // queue and waits for that Add; the destructor of the queue then sees all ten done.
    auto oneMore = std::async(std::launch::async, [&] { queue.Add("part", save); });
    EXPECT_EQ(oneMore.wait_for(100ms), std::future_status::timeout);
    EXPECT_EQ(begun, kWorkers);
    mayEnd.count_down();
  }
  EXPECT_EQ(done, kTaken + 1);
}

TEST(SaveQueueThreads, KeepsTheFirstFailureAndGoesOn) {
  const struct {
    SaveQueue::Save failing;
    int code;
  } cases[] = {{[] { return -6; }, -6},
               {[]() -> int { throw std::bad_alloc(); }, dtkErrorUnspecified}};
  // The later -7 must not replace the first failure, and an exception counts as a failure of its
  // save.
  for (const size_t workers : {0, 1}) {
    for (const auto& [failing, code] : cases) {
      SaveQueue queue(workers);
      bool hasSavedLast = false;
      queue.Add("good", [] { return 0; });
      queue.Add("first", failing);
      queue.Add("second", [] { return -7; });
      queue.Add("last", [&] { return hasSavedLast = true, 0; });
      queue.Finish();
      EXPECT_TRUE(hasSavedLast);
      EXPECT_EQ(queue.GetFirstFailure().code, code);
      EXPECT_EQ(queue.GetFirstFailure().path, "first");
    }
  }
}

// Few long saves never fill the queue.
TEST(SaveQueueThreads, TheLastWorkerJoinsInAtTheEnd) {
  constexpr int kWorkers = 3;
  std::latch allRun(kWorkers);
  SaveQueue queue(kWorkers);
  // Each save waits for the other two, so Finish can return only if three threads run at once.
  for (int i = 0; i < kWorkers; ++i) queue.Add("part", [&] { return allRun.arrive_and_wait(), 0; });
  queue.Finish();
  EXPECT_TRUE(allRun.try_wait());
}

TEST(SaveQueueThreads, AWorkerPassesOverOnlyTheSavesOfOtherWorkers) {
  // Stays unjoined, so that the worker cannot be given the same id.
  const std::jthread otherWorker([] {});
  const std::pair<std::thread::id, const char*> cases[] = {
      {otherWorker.get_id(), " own older"},
      {std::this_thread::get_id(), " older own"},
      {{}, " older own"}};
  for (const auto& [bestForOlder, expected] : cases) {
    std::promise<std::thread::id> worker;
    std::latch mayEnd(1);
    std::string order;
    const SaveQueue::Save block = [&] {
      return worker.set_value(std::this_thread::get_id()), mayEnd.wait(), 0;
    };
    const SaveQueue::Save older = [&] { return order += " older", 0; };
    const SaveQueue::Save own = [&] { return order += " own", 0; };
    SaveQueue queue(1);
    queue.Add("part", block);
    // The worker is now held in block and will find both saves waiting when it has to choose.
    const std::thread::id id = worker.get_future().get();
    queue.Add("part", older, bestForOlder);
    queue.Add("part", own, id);
    mayEnd.count_down();
    queue.Finish();
    EXPECT_EQ(order, expected);
  }
}

// Taking a part apart is a good share of saving it.
TEST(SaveQueueThreads, TheThreadThatSavesLetsGoOfThePart) {
  for (const size_t workers : {0, 2}) {
    std::thread::id lettingGo;
    SaveQueue queue(workers);
    // A shared_ptr made from null still calls its deleter, here when the queue drops the save that
    // holds it.
    std::shared_ptr<void> part(nullptr, [&](void*) { lettingGo = std::this_thread::get_id(); });
    queue.Add("part", [part = std::move(part)] { return 0; });
    queue.Finish();
    ASSERT_NE(lettingGo, std::thread::id());
    EXPECT_EQ(lettingGo == std::this_thread::get_id(), workers == 0);
  }
}

}  // namespace
}  // namespace Dtk_Ugw
