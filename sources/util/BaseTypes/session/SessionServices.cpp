#include "sources/util/BaseTypes/session/SessionServices.h"

#include <algorithm>

#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace {

std::vector<const Dtk_SessionService*>& Services() {
  static std::vector<const Dtk_SessionService*> services;
  return services;
}

}  // namespace

Dtk_SessionServiceEntry::Dtk_SessionServiceEntry(const Dtk_SessionService& service)
    : m_service(service) {
  Services().push_back(&m_service);
}

Dtk_SessionServiceEntry::~Dtk_SessionServiceEntry() { std::erase(Services(), &m_service); }

int Dtk_RunningServices::Start() {
  for (const Dtk_SessionService* service : Services()) {
    if (service->version != dtk_GetLibraryVersion()) return dtkErrorLibraryVersion;
  }
  for (const Dtk_SessionService* service : Services()) {
    const int status = service->start ? service->start() : dtkNoError;
    if (status != dtkNoError) return status;
    m_started.push_back(*service);
  }
  return dtkNoError;
}

Dtk_RunningServices::~Dtk_RunningServices() {
  for (auto service = m_started.rbegin(); service != m_started.rend(); ++service) {
    if (service->stop) service->stop();
  }
}

void Dtk_ServiceReads::Begin() {
  ++m_open;
  for (const Dtk_SessionService* service : Services()) {
    if (service->beginRead) service->beginRead();
  }
}

void Dtk_ServiceReads::End() {
  if (m_open == 0) return;
  --m_open;
  for (const Dtk_SessionService* service : Services()) {
    if (service->endRead) service->endRead();
  }
}
