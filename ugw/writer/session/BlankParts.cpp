/*
 * Keeps a small stock of parts read from one seed, which is made once and only read afterwards, so
 * that reading needs no lock. The mutex guards the stock and the closed flag alone.
 */
#include "ugw/writer/session/BlankParts.h"

#include <utility>

#include "ugw/writer/seed/SeedPart.h"

namespace Dtk_Ugw {

BlankParts::BlankParts(int format, bool isMetric)
    : m_format(format), m_isMetric(isMetric), m_seed(MakeSeedPart(format, isMetric)) {}

Dtk_Result<BlankParts::Blank> BlankParts::Take() {
  // The lock ends with the if statement, so the slow Read below holds up no other thread.
  if (const std::lock_guard lock(m_mutex); !m_ready.empty()) {
    Blank blank = std::move(m_ready.back());
    m_ready.pop_back();
    return {dtkNoError, std::move(blank)};
  }
  return Read();
}

void BlankParts::ReadAhead() {
  for (size_t left = CountWanted(); left > 0; --left) {
    Dtk_Result<Blank> read = Read();
    if (!read) return;  // whoever takes the next one learns of it
    const std::lock_guard lock(m_mutex);
    m_ready.push_back(std::move(read.value));
  }
}

size_t BlankParts::CountWanted() {
  const std::lock_guard lock(m_mutex);
  if (m_isClosed) return 0;
  // With one take for each save the stock settles at 2: empty, it gets 2; after a take leaves 1,
  // it gets 1.
  return m_ready.empty() ? 2 : 1;
}

void BlankParts::Close() {
  std::vector<Blank> unused;  // they go when the mutex is free again
  const std::lock_guard lock(m_mutex);
  m_isClosed = true;
  unused.swap(m_ready);
}

Dtk_Result<BlankParts::Blank> BlankParts::Read() const {
  auto entry = std::make_unique<PartEntry>();
  auto part = std::make_unique<NewPart>(*entry, "", m_format, m_isMetric);
  if (const int status = part->OpenFromSeed(m_seed)) return {status};
  return {dtkNoError, {std::move(entry), std::move(part)}};
}

}  // namespace Dtk_Ugw
