// Where the projection of a point on a surface begins its search.
#pragma once

#include <optional>

// A parameter that nobody gave counts as 0 for a search that needs both.
struct ProjectionStart {
  std::optional<double> u, v;

  void SetStartU(double start) { u = start; }
  void SetStartV(double start) { v = start; }
  void SetStartUV(double startU, double startV) {
    u = startU;
    v = startV;
  }
};
