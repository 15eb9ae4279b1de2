// Parts that are read from the seed and have no name yet.
#pragma once

#include <cstddef>
#include <memory>
#include <mutex>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Reading the seed costs more than filling a small part, and the host would wait for it. So a
// thread that has saved a part reads the seed for a later one. Any thread may call.
class BlankParts {
 public:
  struct Blank {
    std::unique_ptr<PartEntry> entry;  // empty; the part refers to it
    std::unique_ptr<NewPart> part;
  };

  BlankParts(int format, bool isMetric);

  Dtk_Result<Blank> Take();  // one that is ready, or else one that is read now
  void ReadAhead();          // in place of one that was taken; one more when they have run out
  void Close();              // no more will be taken

 private:
  Dtk_Result<Blank> Read() const;
  size_t CountWanted();

  const int m_format;
  const bool m_isMetric;
  const std::vector<std::byte> m_seed;

  std::mutex m_mutex;
  std::vector<Blank> m_ready;
  bool m_isClosed = false;
};

}  // namespace Dtk_Ugw
