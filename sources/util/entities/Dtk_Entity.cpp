/*
 * Gives entities their ids from one atomic counter and manages their optional attribute set.
 * Copying and assigning take a new id and clone the set, so later edits don't reach the source.
 * Setters of attributes go through EditInfo, which makes the set on demand, while getters work
 * without one.
 */
#include "sources/util/entities/Dtk_Entity.h"

#include <atomic>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/entities/Dtk_Info.h"

namespace {

std::atomic<uint32_t> g_lastId{0};

constexpr uint32_t kRecordMark = 0xEEEEEEEE;

const Dtk_string kTransformed = "_dtk_transformed";

}  // namespace

uint32_t Dtk_Entity::LastId() { return g_lastId; }

void Dtk_Entity::RaiseLastId(uint32_t id) {
  uint32_t last = g_lastId;
  // A failed exchange reloads last, so the loop ends as soon as another thread has raised the
  // counter far enough.
  while (last < id && !g_lastId.compare_exchange_weak(last, id)) {
  }
}

Dtk_Entity::Dtk_Entity() : m_id(++g_lastId) {}

Dtk_Entity::Dtk_Entity(const Dtk_Entity& other) : Dtk_Object(other), m_id(++g_lastId) {
  CopyInfo(other);
}

Dtk_Entity& Dtk_Entity::operator=(const Dtk_Entity& other) {
  // Unlike CopyInfo, assignment from an entity without a set also clears the set here.
  m_info = other.m_info ? other.m_info->Clone() : nullptr;
  m_id = ++g_lastId;
  return *this;
}

Dtk_Entity::~Dtk_Entity() = default;

size_t Dtk_Entity::GetSize() const { return sizeof(Dtk_Entity) + (m_info ? m_info->GetSize() : 0); }

int Dtk_Entity::Serialize(Dtk_SerialFile& file) {
  uint32_t mark = kRecordMark;
  file.Transfer(mark);
  file.Transfer(m_id);
  uint8_t hasInfo = m_info ? 1 : 0;
  file.Transfer(hasInfo);
  if (!hasInfo) return file.Status();
  // Reading fills a fresh set, so objects that shared the old one don't change.
  if (!file.IsWriting()) m_info = Dtk_Info::Create();
  return m_info->Serialize(file);
}

int Dtk_Entity::ResetTransformedFlag() {
  EditInfo().AddAttribute(kTransformed, char{0});
  return dtkNoError;
}

void Dtk_Entity::SetTransformedFlag() {
  if (m_info && m_info->GetAttributePtr(kTransformed)) m_info->AddAttribute(kTransformed, char{1});
}

void Dtk_Entity::SetInfo(const Dtk_InfoPtr& info) { m_info = info; }

Dtk_Info& Dtk_Entity::EditInfo() {
  if (!m_info) m_info = Dtk_Info::Create();
  return *m_info;
}

void Dtk_Entity::CopyInfo(const Dtk_Entity& source) {
  if (source.m_info) m_info = source.m_info->Clone();
}

Dtk_string Dtk_Entity::GetName() const { return m_info ? m_info->GetName() : u""; }
void Dtk_Entity::SetName(const Dtk_string& name) { EditInfo().SetName(name); }

void Dtk_Entity::Blank() { EditInfo().SetBlankedStatus(1); }
void Dtk_Entity::Unblank() { EditInfo().SetBlankedStatus(0); }
// Not the opposite of IsVisible: a status of 2, for instance, is neither blanked nor visible.
bool Dtk_Entity::IsBlanked() const { return m_info && m_info->GetBlankedStatus() == 1; }
bool Dtk_Entity::IsVisible() const { return !m_info || m_info->GetBlankedStatus() == 0; }
