// The layout of a node type as transmit data tell it themselves: by its differences to a base
// schema.
#pragma once

#include <algorithm>
#include <string>

#include "xt/graph/XMT_Schema.h"

// Output is one of the forms in TransmitOutput.h.
template <class Output>
class DifferencesWriter {
 public:
  explicit DifferencesWriter(Output& output) : m_output(output) {}

  // The base is null where the base schema lacks the node type.
  void Write(const XMT_SchemaNodeType& type, const XMT_SchemaNodeType* base) {
    if (base && std::ranges::equal(type.Fields(), base->Fields(), AreAlike)) {
      return m_output.Byte(XMT_Schema::kNoDifferences);
    }
    m_output.Byte(type.Fields().size());
    if (base) return Changes(type, *base);
    ShortText(type.Name());
    ShortText(type.Name());  // as its description
    for (const XMT_SchemaField& field : type.Fields()) Field(field);
  }

 private:
  static bool AreAlike(const XMT_SchemaField& a, const XMT_SchemaField& b) {
    return a.name == b.name && a.code == b.code && a.count == b.count && a.isStored == b.isStored &&
           a.nodeClass == b.nodeClass;
  }

  // Copy or Drop the next field of the base; Insert or Append a new one; Z ends.
  void Changes(const XMT_SchemaNodeType& type, const XMT_SchemaNodeType& base) {
    auto next = base.Fields().begin();
    const auto end = base.Fields().end();
    for (const XMT_SchemaField& field : type.Fields()) {
      const auto kept = std::find_if(next, end, [&](auto& old) { return AreAlike(old, field); });
      if (kept == end) {
        m_output.Characters(next == end ? "A" : "I");
        Field(field);
      } else {
        m_output.Characters(std::string(static_cast<size_t>(kept - next), 'D') + 'C');
        next = kept + 1;
      }
    }
    m_output.Characters("Z");
  }

  void Field(const XMT_SchemaField& field) {
    const int nodeClass = field.code == 'p' ? field.nodeClass : 0;
    ShortText(field.name);
    m_output.Int16(nodeClass);
    m_output.Reference(static_cast<int>(field.count));  // written like one
    if (nodeClass == 0) ShortText(std::string(1, field.code));
    if (field.IsVariable()) m_output.Logical(field.isStored);
  }

  void ShortText(const std::string& text) {
    m_output.Byte(text.size());
    m_output.Characters(text);
  }

  Output& m_output;
};
