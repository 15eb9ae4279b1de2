/*
 * Copies attributes and writes them to a dump file, where the shared part with name and kind comes
 * first and the value follows through the overload for its type.
 */
#include "cdtk/topology/CDtkTopo_Attribut.h"

#include "cdtk/base/CDtkTools_BrepFile.h"

namespace {

void WriteValue(CDtkTools_BrepFile& file, int32_t value) { file.WriteInt(value); }
void WriteValue(CDtkTools_BrepFile& file, double value) { file.WriteDouble(value); }
void WriteValue(CDtkTools_BrepFile& file, const Dtk_string& value) { file.WriteString(value); }

}  // namespace

// The chain link is left out on purpose: taking over `next` would tear the target out of its
// shape's chain.
CDtkTopo_Attribut& CDtkTopo_Attribut::operator=(const CDtkTopo_Attribut& other) {
  m_name = other.m_name;
  m_kind = other.m_kind;
  return *this;
}

void CDtkTopo_Attribut::Write(CDtkTools_BrepFile& file) const {
  file.WriteString(m_name);
  file.WriteInt(static_cast<int32_t>(m_kind));
}

template <class Value, CDtkTopo_AttributKind kKind>
std::unique_ptr<CDtkTopo_Attribut> CDtkTopo_AttributOf<Value, kKind>::Clone() const {
  return std::make_unique<CDtkTopo_AttributOf>(*this);
}

template <class Value, CDtkTopo_AttributKind kKind>
void CDtkTopo_AttributOf<Value, kKind>::Write(CDtkTools_BrepFile& file) const {
  CDtkTopo_Attribut::Write(file);
  WriteValue(file, value);
}

// The template's members are defined in this file, so each value type needs its instantiation
// here; without it, users of the type fail to link.
template class CDtkTopo_AttributOf<int32_t, CDtkTopo_AttributKind::kInt>;
template class CDtkTopo_AttributOf<double, CDtkTopo_AttributKind::kReal>;
template class CDtkTopo_AttributOf<Dtk_string, CDtkTopo_AttributKind::kString>;

void CDtkTopo_WriteAttribute(CDtkTools_BrepFile& file, const CDtkTopo_Attribut* attribute) {
  // The kind appears twice for an attribute: an integer gives 1, name, 1, value.
  file.WriteInt(static_cast<int32_t>(attribute ? attribute->Kind() : CDtkTopo_AttributKind::kNone));
  if (attribute) attribute->Write(file);
}
