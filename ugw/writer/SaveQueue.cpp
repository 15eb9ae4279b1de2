/*
 * Passes saves from the adding thread to worker threads through a bounded queue guarded by one
 * mutex. Workers are started one by one as saves come in, and the adding thread runs a save itself
 * if there are none. Finish lets the workers empty the queue before it joins them.
 */
#include "ugw/writer/SaveQueue.h"

#include <system_error>
#include <utility>

#include "sources/util/BaseTypes/Dtk_Status.h"

namespace Dtk_Ugw {
namespace {

constexpr size_t kWaitingPerWorker = 2;

int CodeOf(const SaveQueue::Save& save) {
  try {
    return save();
  } catch (const std::exception&) {
    return dtkErrorUnspecified;
  }
}

}  // namespace

SaveQueue::~SaveQueue() { Finish(); }

void SaveQueue::Add(const Dtk_string& path, Save save) {
  // One start at most per call, so a start that failed is tried again with the next save.
  if (m_workers.size() < m_workerCount) StartWorker();
  if (m_workers.empty()) {
    Run(path, save);
    return;
  }
  {
    std::unique_lock lock(m_mutex);
    m_hasRoom.wait(lock, [this] { return m_waiting.size() < kWaitingPerWorker * m_workerCount; });
    m_waiting.push_back({path, std::move(save)});
  }
  m_hasJob.notify_one();
}

bool SaveQueue::Run(const Dtk_string& path, const Save& save) {
  const int code = CodeOf(save);
  if (code == dtkNoError) return true;
  const std::lock_guard lock(m_mutex);
  // The first failure to occur, which with several workers needn't be the save added first.
  if (m_firstFailure.code == dtkNoError) m_firstFailure = {code, path};
  return false;
}

void SaveQueue::Finish() {
  {
    const std::lock_guard lock(m_mutex);
    m_isFinishing = true;
  }
  m_hasJob.notify_all();
  for (std::thread& worker : m_workers) worker.join();
  m_workers.clear();
  m_isFinishing = false;
}

SaveFailure SaveQueue::GetFirstFailure() const {
  const std::lock_guard lock(m_mutex);
  return m_firstFailure;
}

void SaveQueue::StartWorker() {
  try {
    m_workers.emplace_back(&SaveQueue::Work, this);
  } catch (const std::system_error&) {
    // The system has no thread to spare. Those that run do the work, or else the caller's.
  }
}

void SaveQueue::Work() {
  while (true) {
    std::unique_lock lock(m_mutex);
    m_hasJob.wait(lock, [this] { return !m_waiting.empty() || m_isFinishing; });
    // Checked after the wait: a worker leaves only once nothing waits, even when finishing.
    if (m_waiting.empty()) return;
    const Job job = std::move(m_waiting.front());
    m_waiting.pop_front();
    // Run locks the same mutex to note a failure, so holding it here would deadlock.
    lock.unlock();
    m_hasRoom.notify_one();
    Run(job.path, job.save);
  }
}

}  // namespace Dtk_Ugw
