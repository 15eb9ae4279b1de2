/*
 * Runs saves on a limited number of threads, or on the caller's when there are none, and remembers
 * the first failure. Add puts a job in the waiting list and wakes an idle worker; each worker
 * takes jobs until Finish is called and the list is empty. One mutex guards the lists, the flag
 * and the failure.
 */
#include "ugw/writer/session/SaveQueue.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <utility>

#include "sources/util/BaseTypes/Dtk_Status.h"

namespace Dtk_Ugw {
namespace {

constexpr size_t kWaitingPerWorker = 2;
constexpr std::chrono::milliseconds kLongWait(5);

int CodeOf(const SaveQueue::Save& save) {
  try {
    return save();
  } catch (const std::exception&) {
    return dtkErrorUnspecified;
  }
}

}  // namespace

SaveQueue::SaveQueue(size_t workerCount) : m_workerCount(workerCount) {
  m_idle.reserve(workerCount);  // nobody would catch what a worker throws between its saves
}

SaveQueue::~SaveQueue() { Finish(); }

void SaveQueue::Add(const Dtk_string& path, Save save, std::thread::id bestWorker) {
  // The last worker is held back: of 4, three start with the first jobs, the fourth when the list
  // stays full for 5 ms or at Finish.
  if (m_workers.empty() || m_workers.size() + 1 < m_workerCount) StartWorker();
  if (m_workers.empty()) {
    Run(path, save);
    return;
  }
  // The caller is no worker, so no worker would match this id; without one the job suits them all.
  if (bestWorker == std::this_thread::get_id()) bestWorker = {};
  std::unique_lock lock(m_mutex);
  const auto hasRoom = [this] { return m_waiting.size() < kWaitingPerWorker * m_workerCount; };
  if (!m_hasRoom.wait_for(lock, kLongWait, hasRoom)) {
    StartWorker();
    m_hasRoom.wait(lock, hasRoom);
  }
  m_waiting.push_back({path, std::move(save), bestWorker});
  if (!m_idle.empty()) WakeUp(bestWorker);
}

bool SaveQueue::Run(const Dtk_string& path, const Save& save) {
  const int code = CodeOf(save);
  if (code == dtkNoError) return true;
  const std::lock_guard lock(m_mutex);
  if (m_firstFailure.code == dtkNoError) m_firstFailure = {code, path};
  return false;
}

void SaveQueue::Finish() {
  {
    const std::lock_guard lock(m_mutex);
    m_isFinishing = true;
    while (!m_idle.empty()) WakeUp({});
    if (!m_waiting.empty()) StartWorker();
  }
  // Joined without the mutex, which the workers need to take their last jobs. Afterwards the queue
  // can be used again.
  for (std::thread& worker : m_workers) worker.join();
  m_workers.clear();
  m_isFinishing = false;
}

SaveFailure SaveQueue::GetFirstFailure() const {
  const std::lock_guard lock(m_mutex);
  return m_firstFailure;
}

void SaveQueue::StartWorker() {
  if (m_workers.size() == m_workerCount) return;
  try {
    m_workers.emplace_back(&SaveQueue::Work, this);
  } catch (const std::exception&) {
    // The system has no thread or memory to spare. Those that run do the work, or else the
    // caller's.
  }
}

void SaveQueue::Work() {
  while (const std::optional<Job> job = WaitForJob()) Run(job->path, job->save);
}

// Nothing when the queue is finished.
std::optional<SaveQueue::Job> SaveQueue::WaitForJob() {
  IdleWorker self;
  std::unique_lock lock(m_mutex);
  while (m_waiting.empty()) {
    if (m_isFinishing) return std::nullopt;
    m_idle.push_back(&self);
    // Waits until WakeUp has removed this worker from the list, so a chance wake-up does nothing.
    self.wakeUp.wait(lock, [&] { return std::ranges::count(m_idle, &self) == 0; });
  }
  auto job = std::ranges::find_if(m_waiting, [&](const Job& waiting) {
    return waiting.bestWorker == self.id || waiting.bestWorker == std::thread::id();
  });
  // Jobs meant for others are still taken when nothing else waits, the oldest first.
  if (job == m_waiting.end()) job = m_waiting.begin();
  Job taken = std::move(*job);
  m_waiting.erase(job);
  m_hasRoom.notify_one();
  return taken;
}

// That one if it is idle, else the one that has been idle for the shortest time.
void SaveQueue::WakeUp(std::thread::id bestWorker) {
  auto worker = std::ranges::find(m_idle, bestWorker, &IdleWorker::id);
  // The list must not be empty here, or there would be no last element to step back to.
  if (worker == m_idle.end()) --worker;
  (*worker)->wakeUp.notify_one();
  m_idle.erase(worker);
}

}  // namespace Dtk_Ugw
