// Solids whose volume and area are known from geometry, on every kind of surface.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/xt/BodyBuilder.h"
#include "tests/xt/BodyRules.h"

// Whether its surfaces are written exactly. The repair smooths NURBS surfaces and makes some of
// others.
enum class SurfaceForm { kExact, kExactAsItIs, kApproximated };

struct KnownShape {
  std::string name;
  std::function<Dtk_BodyPtr(BodyBuilder&)> make;
  double volume, area;
  BodyCounts counts;  // on its own surfaces, with collapsed coedges at its poles
  SurfaceForm surfaces = SurfaceForm::kExact;
};

const std::vector<KnownShape>& KnownShapes();
