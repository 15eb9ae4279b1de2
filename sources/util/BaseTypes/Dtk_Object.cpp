/*
 * Holds the root's answers: a chain of IsOfType calls that reaches the base ends here.
 */
#include "sources/util/BaseTypes/Dtk_Object.h"

bool Dtk_Object::IsOfType(Dtk_TypeId id) const { return id == DTK_TYPE_OBJECT; }

size_t Dtk_Object::GetSize() const { return sizeof(Dtk_Object); }

void Dtk_Object::DumpXml(std::FILE* stream) const {
  std::fprintf(stream, "<Object>\n<count>%i</count>\n</Object>\n", ReferenceCount());
}
