// Where closed parts wait for a thread that writes them, and what became of them.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "sources/util/BaseTypes/text/Dtk_string.h"

namespace Dtk_Ugw {

struct SaveFailure {
  int code = 0;  // 0: nothing failed
  Dtk_string path;
};

// One thread adds saves. Only twice as many wait as there are workers, so a model of any size needs
// the memory of a few parts. A failure doesn't stop the saves behind it.
//
// A save may name the worker that has its part in the cache: any other takes half as long again.
// A worker passes over the saves of other workers, unless they are all that wait.
class SaveQueue {
 public:
  // Answers 0 or a status code; an exception counts as dtkErrorUnspecified. What it holds is let go
  // by the thread that ran it.
  using Save = std::function<int()>;

  // Without workers, every save runs on the caller's thread. Workers start one by one, and the last
  // of several only when the caller has no more use for its core: it waits long, or has finished.
  // Among short saves it would stand in line for a core, and all workers would run dry meanwhile.
  explicit SaveQueue(size_t workerCount);
  ~SaveQueue();  // finishes all that was added

  // Waits while the queue is full.
  void Add(const Dtk_string& path, Save save, std::thread::id bestWorker = {});
  // On the caller's thread and at once, whatever waits. False for a failure.
  bool Run(const Dtk_string& path, const Save& save);
  void Finish();  // waits until all saves are done and the workers are gone

  SaveFailure GetFirstFailure() const;

 private:
  struct Job {
    Dtk_string path;
    Save save;
    std::thread::id bestWorker;
  };
  struct IdleWorker {
    std::thread::id id = std::this_thread::get_id();
    std::condition_variable wakeUp;
  };

  void StartWorker();  // unless all are there
  void Work();
  std::optional<Job> WaitForJob();
  void WakeUp(std::thread::id bestWorker);

  const size_t m_workerCount;
  std::vector<std::thread> m_workers;  // the caller's thread alone gets here

  mutable std::mutex m_mutex;  // for all below
  std::condition_variable m_hasRoom;
  std::vector<IdleWorker*> m_idle;
  std::deque<Job> m_waiting;
  bool m_isFinishing = false;
  SaveFailure m_firstFailure;
};

}  // namespace Dtk_Ugw
