#include "sources/util/BaseTypes/session/TimingReport.h"

#include <sys/resource.h>

#include <chrono>

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/log/XmlReport.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/LogFile.h"
#include "sources/util/BaseTypes/text/TextFormat.h"

namespace {

std::string ClockText(std::time_t calendar) {
  std::tm time{};
  localtime_r(&calendar, &time);
  return dtk_FormatText("%02d:%02d:%02d", time.tm_hour, time.tm_min, time.tm_sec);
}

}  // namespace

double dtk_GetCpuTime() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return static_cast<double>(usage.ru_utime.tv_sec) +
         static_cast<double>(usage.ru_utime.tv_usec) * 1e-6;
}

double dtk_GetWallTime() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

std::string dtk_GetCurrentTimeText() { return ClockText(std::time(nullptr)); }

std::string TimingReport::DurationLine(double seconds) {
  const Dtk_Duration time(seconds);
  if (time.hours >= 1) {
    return dtk_FormatText("API started during     : %4dh %2dmn %2dsec (%d sec)\n", time.hours,
                          time.minutes, time.seconds, time.total);
  }
  if (time.minutes >= 1) {
    return dtk_FormatText("API started during         : %2dmn %2dsec (%d sec)\n", time.minutes,
                          time.seconds, time.total);
  }
  return dtk_FormatText("API started during         : %2dsec \n", time.seconds);
}

void TimingReport::Write(Dtk_Log& log, LogFile& file) const {
  const Moment end;
  Dtk_LogData& data = log.Data();
  data.m_StartTime = m_start.calendar;
  data.m_EndTime = end.calendar;
  data.m_StartText = ClockText(m_start.calendar);
  data.m_EndText = ClockText(end.calendar);

  file.Print("");
  file.Print(dtk_FormatText("Start API     : %10s ", ClockText(m_start.calendar)));
  file.Print(dtk_FormatText("End API       : %10s ", ClockText(end.calendar)));
  file.Print(DurationLine(std::difftime(end.calendar, m_start.calendar)));

  if (Dtk_API::GetConfiguration().WRITE_MEMORY_IN_LOG_FILE == 0) return;
  data.m_CpuTime = end.cpu - m_start.cpu;
  data.m_WallTime = end.wall - m_start.wall;
  file.Print(dtk_FormatText("Wall time : %g\nCPU time  : %g\n", data.m_WallTime, data.m_CpuTime));
}
