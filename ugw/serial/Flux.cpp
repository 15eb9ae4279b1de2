/*
 * Holds the less frequent work of the stream and the release of whole object graphs. ReleaseGraph
 * works through a list of pending objects: releasing one passes its members through the stream,
 * whose links add their targets to the same list.
 */
#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {
namespace {

constexpr int kDeepestObject = 64;  // NX stays below 10

class ReleasingFlux : public Flux {
 public:
  ReleasingFlux() : Flux(kRelease, 0, nullptr) {}

  void ReleaseAll(Dtk_LargeVector<ShaPtr<Serializable>> objects) {
    // Drops nulls and repeated objects, and marks the rest, so that a ring can't list them again.
    std::erase_if(objects, [](const auto& object) { return !IsNewlyReleased(object); });
    m_released = std::move(objects);
    while (!m_released.empty()) {
      // Taken off the list first, since ReleaseLinks may add to it. This pointer keeps the object
      // alive meanwhile.
      const ShaPtr<Serializable> object = std::move(m_released.back());
      m_released.pop_back();
      object->ReleaseLinks(*this);
    }
  }
};

}  // namespace

void Flux::Embedded(Serializable& object) {
  // Only reading refuses: what it leaves behind is one deeper, and must still be released.
  if (IsReading() && m_depth == kDeepestObject) {
    throw FluxError(FluxError::kDamaged, "objects nested too deep");
  }
  ++m_depth;
  object.Serialize(*this);
  --m_depth;
}

void Flux::ThrowTooShort() { throw FluxError(FluxError::kDamaged, "more than the data holds"); }

void Flux::ThrowTooLarge() { throw FluxError(FluxError::kTooLarge, "count too large"); }

void Flux::NoteReplacedBytes(size_t bytes) {
  const size_t end = static_cast<size_t>(m_next - m_begin);
  const size_t begin = end - bytes;
  // Joins touching ranges: one byte at 10 and then two at 11 give 10 to 13, not two entries.
  if (!m_replaced.empty() && m_replaced.back().end == begin) {
    m_replaced.back().end = end;
  } else {
    m_replaced.push_back({begin, end});
  }
}

void Serializable::ReleaseLinks(Flux& f) {
  // A link may be passed in one format only, so both are run through; links already emptied add
  // nothing.
  for (int format : {45, 60}) {
    f.SetFormat(format);
    Serialize(f);
  }
}

void ReleaseGraph(Dtk_LargeVector<ShaPtr<Serializable>> objects) {
  ReleasingFlux().ReleaseAll(std::move(objects));
}

}  // namespace Dtk_Ugw
