// Lists that an attribute set carries as one text: fields, each with its length and "@" before it.
#include <algorithm>
#include <array>
#include <optional>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_MetaData.h"
#include "sources/util/entities/Dtk_Properties.h"

namespace {

const Dtk_string kMetaData = "#DtkMetadata";
const Dtk_string kReferenceSet = "#DtkReferenceSet";

void AppendField(std::u16string& text, const Dtk_string& field) {
  text += Dtk_string::FromInteger(field.Length()).Units();
  text += u'@';
  text += field.Units();
}

class FieldReader {
 public:
  FieldReader(const Dtk_Info& info, const Dtk_string& key)
      : m_text(info.FindAttribute(key)->GetString().value_or(u"")), m_rest(m_text.Units()) {}
  FieldReader(const FieldReader&) = delete;

  // Nothing at the end, and where a field is cut short.
  std::optional<Dtk_string> Next() {
    const size_t mark = m_rest.find(u'@');
    if (mark == m_rest.npos) return std::nullopt;
    const auto [status, number] = Dtk_string(m_rest.substr(0, mark)).ToDtkInt32();
    m_rest.remove_prefix(mark + 1);
    const auto length = static_cast<size_t>(number);
    if (status != dtkNoError || number < 0 || length > m_rest.size()) return std::nullopt;
    const Dtk_string field = m_rest.substr(0, length);
    m_rest.remove_prefix(length);
    return field;
  }

 private:
  Dtk_string m_text;
  std::u16string_view m_rest;
};

Dtk_MetaDataPtr ReadItem(FieldReader& fields) {
  std::array<Dtk_string, 5> field;
  for (Dtk_string& text : field) {
    const std::optional<Dtk_string> next = fields.Next();
    if (!next) return nullptr;
    text = *next;
  }
  const auto& [title, value, type, units, category] = field;
  constexpr auto kKind = MetaDataTypeEnum::Unknown;  // the text doesn't hold it
  Dtk_MetaDataPtr item = units.IsEmpty() ? Dtk_MetaData::CreateMetaData(kKind, title, value, type)
                                         : Dtk_MetaDataWithUnit::CreateMetaDataWithUnits(
                                               kKind, title, value, units, type);
  item->SetCategory(category);
  return item;
}

// Behind the first "_", unless the name begins with it.
Dtk_string WithoutPrefix(const Dtk_string& name) {
  const int32_t mark = name.find_first(u'_');
  return mark > 0 ? Dtk_string(name.Units().substr(static_cast<size_t>(mark) + 1)) : name;
}

}  // namespace

void Dtk_Info::SetMetaData(const Dtk_tab<Dtk_MetaDataPtr>& items) {
  std::u16string text;
  for (const Dtk_MetaDataPtr& item : items) {
    if (!item) continue;
    const Dtk_string units = item->GetUnits().value;
    AppendField(text, item->GetTitle());
    AppendField(text, item->GetValue());
    AppendField(text, item->GetType());
    AppendField(text, units == "None" ? u"" : units);
    AppendField(text, item->GetCategory());
  }
  if (!text.empty()) AddAttribute(kMetaData, Dtk_string(std::u16string_view(text)));
}

Dtk_tab<Dtk_MetaDataPtr> Dtk_Info::GetMetaData() const {
  Dtk_tab<Dtk_MetaDataPtr> items;
  FieldReader fields(*this, kMetaData);
  while (const Dtk_MetaDataPtr item = ReadItem(fields)) items.PushBack(item);
  return items;
}

Dtk_tab<Dtk_PropertiesPtr> Dtk_Info::GetProperties() const {
  Dtk_tab<Dtk_PropertiesPtr> list;
  for (const Dtk_MetaDataPtr& item : GetMetaData()) list.PushBack(Dtk_Properties::Create(*item));
  return list;
}

Dtk_tab<Dtk_string> Dtk_Info::GetReferenceSet(int mode) const {
  Dtk_tab<Dtk_string> names;
  FieldReader fields(*this, kReferenceSet);
  while (const std::optional<Dtk_string> field = fields.Next()) {
    const Dtk_string name = mode == 1 ? WithoutPrefix(*field) : *field;
    const auto isSame = [&](const Dtk_string& known) { return known.icmp(name) == 0; };
    if (std::none_of(names.begin(), names.end(), isSame)) names.PushBack(name);
  }
  return names;
}
