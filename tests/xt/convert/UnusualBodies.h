// Sound bodies with one unusual trait each, whose size is known from geometry. They come out whole,
// by themselves and in parts: each table of them is an instance of these tests.
#pragma once

#include <functional>

#include "tests/xt/convert/Conversion.h"

struct Unusual {
  const char* name;
  std::function<Dtk_BodyPtr()> make;
  std::function<double(const BodyReport&)> figure;  // of which the bodies' sum is known
  double expected;
  Conversion::Setup setup{};
};
void PrintTo(const Unusual& body, std::ostream* stream);

inline constexpr auto kArea = &BodyReport::area, kVolume = &BodyReport::volume;
inline double FacesOf(const BodyReport& body) { return static_cast<double>(body.counts.faces); }
inline double EdgesOf(const BodyReport& body) { return static_cast<double>(body.counts.edges); }
inline double VerticesOf(const BodyReport& body) {
  return static_cast<double>(body.counts.vertices);
}

inline constexpr BodyStyle kInSpaceOnly{.hasUVCurves = false};
inline constexpr BodyStyle kWithoutSeams{.hasUVCurves = false, .hasSeams = false};

struct UnusualBodies : Conversion, testing::WithParamInterface<Unusual> {
  void ExpectWhole(const std::vector<Dtk_BodyPtr>& bodies);
  std::vector<Dtk_BodyPtr> Prepare(const Dtk_BodyPtr& body);  // as for a part
};
