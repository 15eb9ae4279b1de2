// Where closed parts wait for a thread that writes them, and what became of them.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "sources/util/BaseTypes/text/Dtk_string.h"

namespace Dtk_Ugw {

struct SaveFailure {
  int code = 0;  // 0: nothing failed
  Dtk_string path;
};

// One thread adds saves; they begin in that order. Only twice as many wait as there are workers, so
// a model of any size needs the memory of a few parts. A failure doesn't stop the saves behind it.
class SaveQueue {
 public:
  // Answers 0 or a status code; an exception counts as dtkErrorUnspecified. What it holds is let go
  // by the thread that ran it.
  using Save = std::function<int()>;

  // Workers start when they are needed. With none, every save runs on the caller's thread.
  explicit SaveQueue(size_t workerCount) : m_workerCount(workerCount) {}
  ~SaveQueue();  // finishes all that was added

  void Add(const Dtk_string& path, Save save);  // waits while the queue is full
  // On the caller's thread and at once, whatever waits. False for a failure.
  bool Run(const Dtk_string& path, const Save& save);
  void Finish();  // waits until all saves are done and the workers are gone

  SaveFailure GetFirstFailure() const;

 private:
  struct Job {
    Dtk_string path;
    Save save;
  };

  void StartWorker();
  void Work();

  const size_t m_workerCount;
  std::vector<std::thread> m_workers;  // the caller's thread alone gets here

  mutable std::mutex m_mutex;  // for all below
  std::condition_variable m_hasJob, m_hasRoom;
  std::deque<Job> m_waiting;
  bool m_isFinishing = false;
  SaveFailure m_firstFailure;
};

}  // namespace Dtk_Ugw
