#include "sources/util/entities/Dtk_MetaData.h"

#include "sources/util/entities/Dtk_Properties.h"

namespace {

// "formula@value@length of the value", so that the formula itself may contain "@".
Dtk_Estimate SplitFormula(const Dtk_string& text) {
  const int32_t lengthMark = text.find_last(u'@');
  const int32_t length = text.RightExclusive(lengthMark).ToDtkInt32().value;
  if (length < 0 || length >= lengthMark) return {text, u""};
  const int32_t valueMark = lengthMark - length - 1;
  if (text.CharAt(valueMark) != u'@') return {text, u""};
  const std::u16string_view units = text.Units();
  return {units.substr(0, static_cast<size_t>(valueMark)),
          units.substr(static_cast<size_t>(valueMark) + 1, static_cast<size_t>(length))};
}

}  // namespace

bool Dtk_TypedText::IsBoolean() const { return m_type == "BOOLEAN"; }
bool Dtk_TypedText::IsInteger() const { return m_type == "INTEGER"; }
bool Dtk_TypedText::IsReal() const { return m_type == "REAL"; }
bool Dtk_TypedText::IsDate() const { return m_type.Units().starts_with(u"DATE"); }
bool Dtk_TypedText::IsFormula() const { return m_type.Units().starts_with(u"FORMULA"); }
bool Dtk_TypedText::IsNull() const { return m_type.Units().starts_with(u"NULL"); }
bool Dtk_TypedText::IsReference() const { return m_type.Units().starts_with(u"REFERENCE"); }
bool Dtk_TypedText::IsString() const { return m_type.Units().starts_with(u"STRING"); }

void Dtk_TypedText::SetFormula(const Dtk_Formula& formula) {
  const Dtk_string& value = formula.estimatedValue;
  m_type = "FORMULA@" + formula.resultType;
  m_value = formula.formula + "@" + value + "@" + Dtk_string::FromInteger(value.Length());
  m_title = formula.title;
}

Dtk_Result<Dtk_Formula> Dtk_TypedText::GetFormula() const {
  if (!IsFormula()) return {dtkErrorCorruptedEntity};
  const auto [formula, estimatedValue] = SplitFormula(m_value);
  const int32_t mark = m_type.find_last(u'@');
  const Dtk_string resultType =
      mark < 0 ? Dtk_string("STRING") : m_type.Units().substr(static_cast<size_t>(mark) + 1);
  return {dtkNoError, {formula, estimatedValue, m_title, resultType}};
}

Dtk_Estimate Dtk_TypedText::GetValue(WithEstimate) const {
  return IsFormula() ? SplitFormula(m_value) : Dtk_Estimate{m_value, u""};
}

Dtk_MetaDataPtr Dtk_MetaData::CreateFromProperties(const Dtk_Properties& properties) {
  return CreateMetaData(MetaDataTypeEnum::TypeProperty, properties.GetTitle(),
                        properties.GetValue(), properties.GetType());
}

Dtk_PropertiesPtr Dtk_MetaData::ToProperties(MetaDataTypeEnum kind) const {
  return kind == m_kind ? Dtk_Properties::Create(*this) : nullptr;
}

Dtk_MetaDataPtr Dtk_MetaDataGroup::GetMetaDataByPos(size_t i) const {
  return i < m_items.Count() ? m_items[i] : nullptr;
}
