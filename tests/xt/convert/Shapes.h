// Solids whose volume and area are known from geometry, on every kind of surface.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/xt/BodyBuilder.h"
#include "tests/xt/BodyRules.h"

struct KnownShape {
  std::string name;
  std::function<Dtk_BodyPtr(BodyBuilder&)> make;
  double volume, area;
  BodyCounts counts;            // on its own surfaces, with collapsed coedges at its poles
  bool isApproximated = false;  // its NURBS form is no exact one
};

const std::vector<KnownShape>& KnownShapes();
