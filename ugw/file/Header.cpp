/*
 * Runs the fixed head of a part through one function for both directions: writing sends the fields
 * out, reading replaces them with what the file holds. A beginning other than the expected one
 * ends in a FluxError before a field is changed.
 */
#include "ugw/file/Header.h"

#include <initializer_list>

#include "sources/util/BaseTypes/text/PlainText.h"
#include "ugw/serial/Constants.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw {
namespace {

constexpr size_t kIdentitySize = 100;

struct PlacedByte {
  size_t place;
  uint8_t value;
};

// Zeros but for these bytes.
template <size_t N>
FixedBytes<N> NearlyZero(std::initializer_list<PlacedByte> others) {
  FixedBytes<N> run{};
  for (const PlacedByte& other : others) run.bytes[other.place] = std::byte{other.value};
  return run;
}

FixedBytes<131> LastBytes(int format) {
  if (format == 45) return NearlyZero<131>({{1, 0x11}, {13, 0x69}, {14, 0x41}});
  return NearlyZero<131>({{1, 0x11},
                          {13, 0x69},
                          {14, 0x41},
                          {16, 0x20},
                          {17, 0x08},
                          {21, 0x12},
                          {35, 0x10},
                          {41, 0x02},
                          {43, 0x90},
                          {44, 0x1A},
                          {45, 0x78},
                          {46, 0x0F}});
}

}  // namespace

// There are 22 bytes before the first date, 274 between the dates and 236 behind the second, 532
// in all; that leaves 4 for each date.
void Header::Serialize(Flux& f) {
  const std::string kStart = "\x0D\x01UGII  ";
  BrutChain<8> start{kStart};
  auto version = static_cast<int16_t>(format);
  f(start, version);
  // When writing, this holds by itself, as start was filled from kStart.
  if (start.text != kStart) throw FluxError(FluxError::kDamaged, "not a part");
  format = version;
  f.SetFormat(format);
  f(constant<int32_t>(0), constant<int32_t>(1), constant<int16_t>(0), constant<int16_t>(14));

  const uint8_t letter = format == 45 ? 'O' : 'R';
  f(date, NearlyZero<274>({{2, letter}}), date);

  BrutChain<kIdentitySize> name{dtk_CutUtf8(identity, kIdentitySize)};
  int8_t units = isMetric ? 1 : 2;
  f(name, constant<int16_t>(13), constant<int16_t>(255), units, LastBytes(format));
  identity = name.text;
  // Any value but 2, even an unexpected 0, counts as metric.
  isMetric = units != 2;
}

}  // namespace Dtk_Ugw
