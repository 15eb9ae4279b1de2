// Hears what the kernel reports, dumps and draws, for as long as it lives.
#pragma once

#include <string>
#include <vector>

#include "sources/tslib/base/DebugHooks.h"

struct Listening {
  using Report = std::pair<int, int>;  // code and line
  static inline std::vector<Report> reports;
  static inline std::string dump;
  static inline std::vector<std::vector<IwVector3d>> drawings;

  Listening() {
    reports.clear();
    dump.clear();
    drawings.clear();
    IwSetStatusHandler([](int code, const char*, int line, const char*) {
      reports.push_back({code, line});
    });
    IwSetDumpReceiver([](std::string_view text) { dump += text; });
    IwSetDebugReceiver([](std::span<const IwVector3d> points, const IwVector3d&) {
      drawings.emplace_back(points.begin(), points.end());
    });
  }
  ~Listening() {
    IwSetStatusHandler(nullptr);
    IwSetDumpReceiver(nullptr);
    IwSetDebugReceiver(nullptr);
  }
};
