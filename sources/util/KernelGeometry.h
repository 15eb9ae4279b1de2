// What a modelling kernel knows of its intersection curves and blends. Only such a kernel can
// evaluate them: the model carries the numbers.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

class Dtk_transfo;

// Where the curve or the blend ends. A terminator, 'T', has two points, all others one.
struct Dtk_Limit {
  char type = 'L';
  std::vector<Dtk_pnt> points{};
};
using Dtk_Limits = std::array<std::optional<Dtk_Limit>, 2>;  // at the start and the end

// Transform is for what keeps angles.
struct Dtk_IntersectionData {
  void Transform(const Dtk_transfo& transform);

  double baseParameter = 0, baseScale = 0, chordalError = 0, angularError = 0;
  std::vector<Dtk_pnt> chart{};  // points on the curve
  Dtk_Limits limits{};
};

struct Dtk_BlendData {
  void Transform(const Dtk_transfo& transform);

  char type = 'R';                // a rolling ball
  std::array<double, 2> radii{};  // its signed distances from the two surfaces
  Dtk_Limits limits{};
};
