// How long a session ran, for its log.
#pragma once

#include <ctime>
#include <string>

class Dtk_Log;
class LogFile;

double dtk_GetCpuTime();               // seconds that the process spent in user mode
double dtk_GetWallTime();              // seconds since some moment in the past
std::string dtk_GetCurrentTimeText();  // "12:34:56", local time

// The time runs from its construction.
class TimingReport {
 public:
  // Ends now. The log's record takes the times, the log file lines about them.
  void Write(Dtk_Log& log, LogFile& file) const;

  static std::string DurationLine(double seconds);

 private:
  struct Moment {
    std::time_t calendar = std::time(nullptr);
    double cpu = dtk_GetCpuTime();
    double wall = dtk_GetWallTime();
  };

  Moment m_start;
};
