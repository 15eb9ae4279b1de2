/*
 * Sizes the five tables of a record in its constructor and stores them in a fixed order; boxes and
 * mass properties add their defaults, the latter also a second layout.
 */
#include "ugw/om/base/ComplexRecords.h"

#include <cmath>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

RM_complex_record::RM_complex_record(size_t doubles, size_t strings3, size_t strings4, size_t links,
                                     size_t ints)
    : doubles(doubles), strings3(strings3), strings4(strings4), links(links), ints(ints) {}

void RM_complex_record::Serialize(Flux& f) { f(doubles, strings3, strings4, links, ints); }

BBOXVL::BBOXVL() {
  doubles = {0.01, 0.01, 0.01, 0.01, 0.01, 0.01, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0.01};
}

// Half extents of 3, 4 and 12 give 13 as half the diagonal. The axes come from the default
// constructor.
BBOXVL::BBOXVL(const Corner& lowest, const Corner& highest) : BBOXVL() {
  for (size_t i = 0; i < 3; ++i) {
    doubles[i] = (lowest[i] + highest[i]) / 2;
    doubles[3 + i] = highest[i] - doubles[i];
  }
  doubles[15] = std::hypot(doubles[3], doubles[4], doubles[5]);
}

MASSPR::MASSPR() {
  doubles[19] = doubles[20] = -1;
  strings3[1] = "MODEL";
}

// Format 60 has more numbers, and the name of the set in front of the other text.
void MASSPR::Serialize(Flux& f) {
  const bool isLong = f.format() == 60;
  doubles.resize(isLong ? 171 : 21);
  ints.resize(isLong ? 71 : 7);
  if (!isLong) return RM_complex_record::Serialize(f);

  ints[70] = 2;
  // Swapped for the call alone: a writer puts "MODEL" first, and after reading the second swap
  // restores the order used in memory.
  std::swap(strings3[0], strings3[1]);
  RM_complex_record::Serialize(f);
  std::swap(strings3[0], strings3[1]);
  f(constants<int8_t>(0, 27));
}

}  // namespace Dtk_Ugw::UGS
