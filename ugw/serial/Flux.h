// The stream that everything in a part file goes through, in both directions.
#pragma once

#include <algorithm>
#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "sources/util/BaseTypes/GrowingBytes.h"
#include "ugw/serial/BlockContext.h"

namespace Dtk_Ugw {

// Thrown by a reading stream over damaged data, and by a writing one for what the format can't
// hold.
class FluxError : public std::runtime_error {
 public:
  enum Reason {
    kDamaged,       // too short, or a count or index that can't be
    kUnknownClass,  // of a sub-object, named by what(): what follows it can't be read either
    kTooLarge,      // a text, table or place beyond the width of its field
  };
  FluxError(Reason reason, const std::string& text) : std::runtime_error(text), reason(reason) {}

  Reason reason;
};

template <class T>
concept StoredNumber = (std::is_arithmetic_v<T> || std::is_enum_v<T> ||
                        std::same_as<T, std::byte>)&&!std::same_as<T, bool>;

// A serialiser lists its members: `f(size, definition, constant<int8_t>(0));`. Numbers are stored
// in their width, least significant byte first, without tags or padding; everything else has a
// Serialize(Flux&) of its own. A third direction releases: it passes all members like writing, puts
// no bytes anywhere and empties the links.
class Flux {
 public:
  bool IsReading() const { return m_direction == kRead; }
  bool IsWriting() const { return m_direction == kWrite; }
  bool IsReleasing() const { return m_direction == kRelease; }

  // 45, 60, or the format being read.
  int format() const { return m_format; }
  void SetFormat(int format) { m_format = format; }

  // The block being read or written. There is none outside of blocks and while links are released.
  BlockContext& block() { return *m_block; }

  template <class... T>
  void operator()(T&&... members) {
    (Transfer(std::forward<T>(members)), ...);
  }

  // Items one behind the other, without a count. A run of numbers is one copy.
  template <class T>
  void Items(std::span<T> items) {
    if constexpr (StoredNumber<T>) {
      Bytes(std::as_writable_bytes(items));
    } else {
      for (T& item : items) Transfer(item);
    }
  }

  // One copy for the whole run.
  void Bytes(std::span<std::byte> run) {
    if (run.empty()) return;
    if (m_direction == kWrite) {
      std::memcpy(m_written.Extend(run.size()), run.data(), run.size());
    } else if (m_direction == kRead) {
      if (run.size() > Left()) ThrowTooShort();
      std::memcpy(run.data(), std::exchange(m_next, m_next + run.size()), run.size());
    }
  }

  // The count in front of a table or text, stored as a T: takes the count to write and gives the
  // one that holds. Reading checks that as many items of this size fit into the bytes left, so a
  // table may be sized by it.
  template <class T = int32_t>
  size_t Count(size_t count, size_t smallestItem) {
    if (!std::in_range<T>(count)) ThrowTooLarge();
    T stored = static_cast<T>(count);
    Transfer(stored);
    if (stored < 0 || (IsReading() && static_cast<size_t>(stored) > Left() / smallestItem)) {
      ThrowTooShort();
    }
    return static_cast<size_t>(stored);
  }

  // Bytes that a reader still has; 0 in the other directions.
  size_t Left() const { return static_cast<size_t>(m_end - m_next); }

  // The last bytes hold a constant or a date: written again, they may differ.
  void NoteReplaced(size_t bytes) {
    if (m_direction == kRead) NoteReplacedBytes(bytes);
  }

  // An object inside another one. Damaged data can't nest them until the stack is full.
  void Embedded(Serializable& object);

  // Takes the target of a link that is being released.
  void Release(ShaPtr<Serializable> target) {
    if (IsNewlyReleased(target)) m_released.push_back(std::move(target));
  }

 protected:
  enum Direction { kRead, kWrite, kRelease };
  struct Range {
    size_t begin, end;
  };

  Flux(Direction direction, int format, BlockContext* block)
      : m_direction(direction), m_format(format), m_block(block) {}
  ~Flux() = default;

  template <class T>
  void Transfer(T&& member) {
    using Member = std::remove_cvref_t<T>;
    static_assert(!std::same_as<Member, bool>, "a stored byte may be neither 0 nor 1");
    if constexpr (StoredNumber<Member>) {
      static_assert(std::is_lvalue_reference_v<T>,
                    "a fixed value is written as constant<T>(value)");
      Bytes(std::as_writable_bytes(std::span(&member, 1)));
    } else {
      member.Serialize(*this);
    }
  }

  // True once for each object.
  static bool IsNewlyReleased(const ShaPtr<Serializable>& object) {
    return object &&
           std::exchange(object->index, Serializable::kReleased) != Serializable::kReleased;
  }

  [[noreturn]] static void ThrowTooShort();
  [[noreturn]] static void ThrowTooLarge();
  void NoteReplacedBytes(size_t bytes);

  Direction m_direction;
  int m_format;
  int m_depth = 0;  // of embedded objects
  BlockContext* m_block;

  const std::byte* m_begin = nullptr;  // reading
  const std::byte* m_next = nullptr;
  const std::byte* m_end = nullptr;
  std::vector<Range> m_replaced;

  Dtk_GrowingBytes m_written;                        // writing
  Dtk_LargeVector<ShaPtr<Serializable>> m_released;  // releasing
};
static_assert(std::endian::native == std::endian::little);

// Reads bytes where they lie; their owner keeps them.
class RFlux : public Flux {
 public:
  RFlux(std::span<const std::byte> bytes, int format, BlockContext* block = nullptr)
      : Flux(kRead, format, block) {
    m_begin = m_next = bytes.data();
    m_end = m_begin + bytes.size();
  }

  size_t Position() const { return static_cast<size_t>(m_next - m_begin); }

  // The next bytes. This stream moves behind them, whether or not they are read.
  std::span<const std::byte> Take(size_t count) {
    if (count > Left()) ThrowTooShort();
    return {std::exchange(m_next, m_next + count), count};
  }
  // The same as a stream of its own, in the same format and block.
  RFlux Slice(size_t count) { return RFlux(Take(count), m_format, m_block); }

  // The places of constants and dates, in rising order.
  using Flux::Range;
  std::span<const Range> Replaced() const { return m_replaced; }
};

// Collects what is written.
class WFlux : public Flux {
 public:
  explicit WFlux(int format, BlockContext* block = nullptr) : Flux(kWrite, format, block) {}

  size_t Size() const { return m_written.size(); }
  void Reserve(size_t bytes) { m_written.Reserve(bytes); }
  void Append(std::span<const std::byte> bytes) {
    std::ranges::copy(bytes, m_written.Extend(bytes.size()));
  }

  // May be changed in place: a field whose value is known only later is written twice.
  std::span<std::byte> Written() { return {m_written.data(), m_written.size()}; }
  std::vector<std::byte> TakeBytes() { return m_written.Take(); }
};

// A number that is stored most significant byte first.
template <std::integral T>
struct BigEndian {
  T& value;

  void Serialize(Flux& f) const {
    auto bytes = std::as_writable_bytes(std::span(&value, 1));
    std::reverse(bytes.begin(), bytes.end());
    f.Bytes(bytes);
    std::reverse(bytes.begin(), bytes.end());
  }
};

}  // namespace Dtk_Ugw
