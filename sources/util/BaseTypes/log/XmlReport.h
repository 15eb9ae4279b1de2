// The report of a log as an XML document.
#pragma once

class Dtk_Log;
struct Dtk_InternalLogData;

// Writes the report to the file that the log names, see Dtk_Log::Write. The internals come from a
// Dtk_InternalLog.
int dtk_WriteXmlReport(const Dtk_Log& log, const Dtk_InternalLogData* internals = nullptr);

// A length of time in whole units, as reports print it.
struct Dtk_Duration {
  int hours, minutes, seconds;
  int total;  // seconds

  explicit Dtk_Duration(double inSeconds)
      : hours(static_cast<int>(inSeconds / 3600)),
        minutes(static_cast<int>(inSeconds / 60) % 60),
        seconds(static_cast<int>(inSeconds) % 60),
        total(static_cast<int>(inSeconds)) {}
};
