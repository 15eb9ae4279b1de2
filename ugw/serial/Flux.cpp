#include "ugw/serial/Flux.h"

#include <memory_resource>
#include <unordered_set>

namespace Dtk_Ugw {
namespace {

constexpr int kDeepestObject = 64;  // NX stays below 10

class ReleasingFlux : public Flux {
 public:
  explicit ReleasingFlux(std::vector<ShaPtr<Serializable>> objects) : Flux(kRelease, 0, nullptr) {
    m_released = std::move(objects);
  }

  ShaPtr<Serializable> Next() {
    while (!m_released.empty()) {
      auto object = std::move(m_released.back());
      m_released.pop_back();
      if (object) return object;
    }
    return nullptr;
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
  if (!m_replaced.empty() && m_replaced.back().end == begin) {
    m_replaced.back().end = end;
  } else {
    m_replaced.push_back({begin, end});
  }
}

void Serializable::ReleaseLinks(Flux& f) {
  for (int format : {45, 60}) {
    f.SetFormat(format);
    Serialize(f);
  }
}

void ReleaseGraph(std::vector<ShaPtr<Serializable>> objects) {
  std::pmr::monotonic_buffer_resource memory;
  std::pmr::unordered_set<const Serializable*> visited(objects.size(), &memory);
  ReleasingFlux f(std::move(objects));
  while (auto object = f.Next()) {
    if (visited.insert(object.get()).second) object->ReleaseLinks(f);
  }
}

}  // namespace Dtk_Ugw
