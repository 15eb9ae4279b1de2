// The most memory that the process has held since this was made, above what it held then.
#pragma once

#include <malloc.h>

#include <fstream>
#include <string>

class PeakMemory {
 public:
  PeakMemory() {
    malloc_trim(0);                                 // or memory that was freed would serve unseen
    std::ofstream("/proc/self/clear_refs") << "5";  // sets the peak back
    m_start = Peak();
  }
  double Bytes() const { return Peak() - m_start; }

 private:
  static double Peak() {
    std::ifstream status("/proc/self/status");
    std::string word;
    while (status >> word && word != "VmHWM:") continue;
    double kibibytes = 0;
    status >> kibibytes;
    return 1024 * kibibytes;
  }

  double m_start = 0;
};
