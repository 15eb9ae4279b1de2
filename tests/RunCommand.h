// Running a checker that is a program of its own.
#pragma once

#include <array>
#include <cstdio>
#include <string>

struct CommandResult {
  int status = -1;     // 0 for success
  std::string output;  // with what it printed as errors
};

inline CommandResult RunCommand(const std::string& command) {
  CommandResult result;
  FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  if (!pipe) return result;
  for (std::array<char, 4096> part; fgets(part.data(), part.size(), pipe);) {
    result.output += part.data();
  }
  result.status = pclose(pipe);
  return result;
}
