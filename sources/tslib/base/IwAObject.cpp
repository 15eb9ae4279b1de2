/*
 * Keeps the list of attributes of an object and passes the object's events on to them as virtual
 * calls. Adding and removing change the list first and call Attach or Detach afterwards, so a
 * handler sees the list as it will stay. Copying and ending have paths of their own, outside
 * NotifyAttributes.
 */
#include "sources/tslib/base/IwAObject.h"

#include "include/tslib/IwContext.h"

namespace {

bool StopsNotifications(const IwAttribute& attribute) {
  return attribute.GetContext() && attribute.GetContext()->StopsNotifications();
}

void Tell(IwAttribute& attribute, IwAObject& owner, IwEvent event, IwObject* a, IwObject* b) {
  switch (event) {
    case IwEvent::kCopied:
      return attribute.HandleEvent0(owner, a);
    case IwEvent::kFirstOfPair:
      return attribute.HandleEvent1(owner, a, b);
    case IwEvent::kSecondOfPair:
      return attribute.HandleEvent2(owner, a, b);
    case IwEvent::kBeforeChange:
      return attribute.HandleEvent3(owner);
    case IwEvent::kBeforeDelete:
      return attribute.HandleEvent6(owner);
    case IwEvent::kAfterChange:
    case IwEvent::kCreated:
      return;
  }
}

}  // namespace

IwAObject::IwAObject(IwContext* context, const IwAObject& source) : IwAObject(context) {
  // The owner passed is the source; the new object goes in as the copy. Its derived parts aren't
  // constructed yet, so handlers reach only its IwAObject side.
  for (IwAttribute* attribute : source.GetAttributes()) {
    if (StopsNotifications(*attribute)) return;
    attribute->HandleEvent0(source, this);
  }
}

IwAObject::~IwAObject() {
  // The loop runs over a list of its own, so a Detach that changes m_attributes can't disturb it.
  const IwTA<IwAttribute*> attributes = std::move(m_attributes);
  for (IwAttribute* attribute : attributes) attribute->Detach(*this, 0);
}

IwAttribute* IwAObject::FindAttribute(std::uint32_t id) const {
  const auto found = std::ranges::find(m_attributes, id, &IwAttribute::GetId);
  return found == m_attributes.end() ? nullptr : *found;
}

IwStatus IwAObject::AddAttribute(IwAttribute& attribute) {
  // An attribute that is already listed counts as success and isn't attached again.
  return m_attributes.AddUnique(&attribute) ? attribute.Attach(*this) : IwStatus::kSuccess;
}

IwStatus IwAObject::RemoveAttribute(IwAttribute& attribute, std::int32_t argument) {
  const std::optional<size_t> index = m_attributes.FindElement(&attribute);
  if (!index) return IwReportStatus(IwStatus::kError);
  m_attributes.RemoveAt(*index);
  return attribute.Detach(*this, argument);
}

void IwAObject::NotifyAttributes(IwEvent event, IwObject* a, IwObject* b) {
  // Destructors send events, so this copy must not poll for an interrupt.
  const std::vector<IwAttribute*> attributes(m_attributes.begin(), m_attributes.end());
  // An attribute that a handler removes is still told of this event, so it must outlive the loop;
  // one added meanwhile hears from the next event on.
  for (IwAttribute* attribute : attributes) {
    if (StopsNotifications(*attribute)) return;
    Tell(*attribute, *this, event, a, b);
  }
}

void IwAObject::Dump() const {
  IwDumpLine("IwAObject - attributes =\n");
  for (const IwAttribute* attribute : m_attributes) attribute->Dump();
}
