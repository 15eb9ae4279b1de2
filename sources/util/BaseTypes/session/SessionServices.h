// Who starts and stops with the session. The session knows neither the geometry kernel nor the
// transmit writer, which lean on these base types: they enter themselves here.
#pragma once

#include <vector>

// A service enters itself for as long as its entry lives, usually the whole program:
//   const Dtk_SessionServiceEntry kEntry({.version = 242, .start = &Start, .stop = &Stop});
struct Dtk_SessionService {
  int version = 0;                // must be that of the library, or no session starts
  int (*start)() = nullptr;       // 0 or a status code; called in the order of entry
  void (*stop)() = nullptr;       // called backwards, for what was started
  void (*beginRead)() = nullptr;  // an input file is opened
  void (*endRead)() = nullptr;    // at most once for each beginRead
};

class Dtk_SessionServiceEntry {
 public:
  explicit Dtk_SessionServiceEntry(const Dtk_SessionService& service);
  ~Dtk_SessionServiceEntry();  // takes it out again
  Dtk_SessionServiceEntry(const Dtk_SessionServiceEntry&) = delete;
  Dtk_SessionServiceEntry& operator=(const Dtk_SessionServiceEntry&) = delete;

 private:
  const Dtk_SessionService m_service;
};

// The services that a session started; they stop when it goes.
class Dtk_RunningServices {
 public:
  Dtk_RunningServices() = default;
  ~Dtk_RunningServices();
  Dtk_RunningServices(const Dtk_RunningServices&) = delete;
  Dtk_RunningServices& operator=(const Dtk_RunningServices&) = delete;

  int Start();  // 0, or why not all of them run; one of another version lets none start

 private:
  std::vector<Dtk_SessionService> m_started;
};

// Tells the services of the reads of a session. The end of a read that never began isn't passed on:
// it would stop a service under the session.
class Dtk_ServiceReads {
 public:
  void Begin();
  void End();

 private:
  int m_open = 0;
};
