#include "xt/graph/TransmitReader.h"

#include <algorithm>
#include <bitset>
#include <utility>

#include "xt/graph/NodeTypes.h"
#include "xt/graph/SchemaStore.h"
#include "xt/graph/TransmitInput.h"

namespace {

constexpr std::string_view kLineBreaks = "\r\n";

void SkipLineBreaks(std::string_view& data) {
  data.remove_prefix(std::min(data.find_first_not_of(kLineBreaks), data.size()));
}

// "key=value;" or "key=value".
void AddHeaderField(std::string_view line, XMT_Graph& graph) {
  if (line.size() < 2) throw ReadFault();
  const size_t equals = line.rfind('=');
  if (equals == line.npos) return;
  const std::string_view value = line.substr(equals + 1);
  graph.headerFields.emplace_back(line.substr(0, equals), value.substr(0, value.rfind(';')));
}

// Takes the lines of text before the data, when there are any.
void ReadHeaderSection(std::string_view& data, XMT_Graph& graph) {
  constexpr size_t kLineLength = 80;
  if (!data.starts_with('*')) return;
  std::string field;
  while (true) {
    const size_t end = data.find_first_of(kLineBreaks);
    if (end == data.npos) throw ReadFault();
    const std::string_view line = data.substr(0, end);
    data.remove_prefix(end);
    SkipLineBreaks(data);
    if (line.starts_with("**END_OF_HEADER")) return;
    if (field.empty() && line.starts_with('*')) continue;
    field += line;
    const bool goesOn = field.size() % kLineLength == 0 && !field.ends_with(';');
    if (!goesOn) AddHeaderField(std::exchange(field, {}), graph);
  }
}

// The text without line breaks and the blanks before them, with one blank at its end.
std::string Joined(std::string_view text) {
  std::string joined;
  joined.reserve(text.size() + 1);
  const auto dropBlanks = [&] { joined.resize(joined.find_last_not_of(' ') + 1); };
  for (const char character : text) {
    if (kLineBreaks.find(character) == kLineBreaks.npos) {
      joined += character;
    } else {
      dropBlanks();
    }
  }
  dropBlanks();
  return joined + ' ';
}

// The release that wrote the data, "28.01.194" from "...modeller version 2801194".
std::string VersionOf(std::string_view text) {
  constexpr size_t kDigits = 7;
  text = text.substr(0, text.find(" minimum version"));
  if (text.size() < kDigits) return "xx.xx.xxx";
  const std::string digits(text.substr(text.size() - kDigits));
  return digits.substr(0, 2) + '.' + digits.substr(2, 2) + '.' + digits.substr(4);
}

template <class Input>
class GraphReader {
 public:
  GraphReader(std::string_view data, XMT_Graph& graph)
      : m_size(data.size()), m_input(data), m_graph(graph) {}

  void Read() {
    m_graph.version = VersionOf(LongText());
    ReadSchemaKey();
    LoadSchema();
    const int32_t userFields = m_input.Int32();
    if (userFields < 0 || static_cast<size_t>(userFields) > m_input.Left()) throw ReadFault();
    Reserve();
    while (ReadNode()) {
      for (int i = 0; i < userFields; ++i) m_input.Int32();
    }
    if (m_input.Left() > 0) throw ReadFault{kXmtDataBehindEnd};
    ReserveNamedIndices();
  }

 private:
  std::string LongText() {
    const int32_t length = m_input.Int32();
    if (length < 0) throw ReadFault();
    return m_input.Characters(static_cast<size_t>(length));
  }
  std::string ShortText() { return m_input.Characters(m_input.Byte()); }

  // Enough for most data, and for the nodes that are added to them. What isn't used costs nothing.
  void Reserve() {
    constexpr size_t kSmallNode = 24;  // bytes of data
    m_graph.records.Reserve(2 * m_size);
    m_graph.nodes.reserve(m_size / kSmallNode);
  }

  // "SCH_", the version and the number of the schema. Data with differences also name the schema
  // that these change.
  void ReadSchemaKey() {
    m_graph.schemaKey = LongText();
    std::string_view key = m_graph.schemaKey;
    const auto underscores = std::ranges::count(key, '_');
    if (underscores < 2 || underscores > 3) throw ReadFault{kXmtBadSchemaKey};
    TakeUntil(key, "_");
    TakeUntil(key, "_");
    m_graph.schemaNumber = TakeUntil(key, "_");
    m_baseNumber = key;
  }

  // Data with differences define what they hold themselves; the other node types, which we may add,
  // are those of the last release before theirs that we know.
  void LoadSchema() {
    const std::string& number = m_graph.schemaNumber;
    const XMT_Schema* schema = nullptr;
    if (TakeDifferencesMark()) {
      m_base = FindBuiltinSchema(m_baseNumber);
      if (m_base) schema = FindBuiltinSchemaUpTo(number);
    } else {
      schema = FindBuiltinSchema(number);
    }
    if (!schema) throw ReadFault{kXmtUnknownSchema};
    m_graph.schema = *schema;
  }

  // The mark is the number of node types of the release. Else the user-field size stands here.
  bool TakeDifferencesMark() {
    constexpr int kFewestTypes = 100;
    const Input before = m_input;
    if (m_input.Int16() > kFewestTypes) return true;
    m_input = before;
    return false;
  }

  // Fields may name nodes that the modeller didn't transmit. A node that is added later must not
  // get such an index.
  void ReserveNamedIndices() {
    const auto highest = static_cast<size_t>(m_input.HighestReference());
    if (highest >= m_graph.nodes.size() && highest <= m_size) m_graph.nodes.resize(highest + 1);
  }

  // False at the terminator.
  bool ReadNode() {
    const int type = m_input.Int16();
    if (type < 0 || type >= XMT_Schema::kNodeTypes) throw ReadFault();
    if (m_base && type != kXmtTerminator && !m_seen[static_cast<size_t>(type)]) {
      m_seen.set(static_cast<size_t>(type));
      ReadDifferences(type);
    }
    const XMT_SchemaNodeType* definition = m_graph.schema[type].get();
    if (!definition) throw ReadFault();
    const XMT_SchemaField* variable = definition->VariableField();
    const uint32_t count = variable ? static_cast<uint32_t>(m_input.Int32()) : 0;
    AddNode(type, m_input.Reference());
    ReadFields(type, *definition, variable, count);
    return type != kXmtTerminator;
  }

  void AddNode(int type, int node) {
    auto& nodes = m_graph.nodes;
    const auto index = static_cast<size_t>(node);  // -1 becomes too large as well
    if (index > m_size || (index == 0) != (type == kXmtTerminator)) throw ReadFault();
    while (index >= nodes.size()) nodes.emplace_back();
    if (nodes[index].type != kXmtTerminator) throw ReadFault();
    nodes[index] = {type, m_graph.records.size()};
  }

  void ReadFields(int type, const XMT_SchemaNodeType& definition, const XMT_SchemaField* variable,
                  uint32_t count) {
    const size_t size = definition.RecordSize(count);
    if (size > sizeof(count) + Input::kMostGrowth * m_input.Left()) throw ReadFault();
    std::byte* to = m_input.FixedFields(type, definition, m_graph.records.Extend(size));
    if (!variable || !variable->isStored) return;
    m_input.Elements(type, *variable, count, StoreNumber(to, count));
  }

  // The layout of a node type, at its first node: changes to the base schema, or all of it.
  void ReadDifferences(int type) {
    const size_t fieldCount = m_input.Byte();
    std::shared_ptr<const XMT_SchemaNodeType> base = (*m_base)[type];
    if (fieldCount == XMT_Schema::kNoDifferences)
      return m_graph.schema.Define(type, std::move(base));
    const std::string name = base ? base->Name() : ShortText();
    if (!base) ShortText();  // the description
    std::vector<XMT_SchemaField> fields = base ? ReadChanges(*base) : ReadNewFields(fieldCount);
    const auto variable = std::ranges::find_if(fields, &XMT_SchemaField::IsVariable);
    if (fields.size() != fieldCount || std::ranges::distance(variable, fields.end()) > 1) {
      throw ReadFault();
    }
    m_graph.schema.Define(type,
                          std::make_shared<const XMT_SchemaNodeType>(name, std::move(fields)));
  }

  // Copy or Drop the next field of the base; Insert or Append a new one; Z ends.
  std::vector<XMT_SchemaField> ReadChanges(const XMT_SchemaNodeType& base) {
    std::vector<XMT_SchemaField> fields;
    auto next = base.Fields().begin();
    while (true) {
      const char command = m_input.Character();
      if (command == 'Z') return fields;
      if (command == 'I' || command == 'A') {
        fields.push_back(ReadField());
      } else if (command != 'C' && command != 'D') {
        throw ReadFault{kXmtBadDifferences};
      } else if (next == base.Fields().end()) {
        throw ReadFault();
      } else {
        if (command == 'C') fields.push_back(*next);
        ++next;
      }
    }
  }

  std::vector<XMT_SchemaField> ReadNewFields(size_t count) {
    std::vector<XMT_SchemaField> fields;
    while (fields.size() < count) fields.push_back(ReadField());
    return fields;
  }

  XMT_SchemaField ReadField() {
    std::string name = ShortText();
    const int nodeClass = m_input.Int16();
    const int count = m_input.Reference();  // written like one
    const std::string code = nodeClass != 0 ? "p" : ShortText();
    if (name.empty() || count < 0 || code.size() != 1 ||
        XMT_ElementType::FromCode(code[0]).numbers == 0) {
      throw ReadFault();
    }
    const bool isStored = count != 1 || m_input.Logical();
    XMT_SchemaField field(std::move(name), code[0], static_cast<uint32_t>(count), isStored);
    field.nodeClass = nodeClass;
    return field;
  }

  const size_t m_size;
  Input m_input;
  XMT_Graph& m_graph;
  std::string m_baseNumber;
  const XMT_Schema* m_base = nullptr;          // null for data without differences
  std::bitset<XMT_Schema::kNodeTypes> m_seen;  // node types whose differences were read
};

void ReadData(std::string_view data, XMT_Graph& graph) {
  ReadHeaderSection(data, graph);
  if (data.empty()) throw ReadFault();
  if (data.starts_with('T')) {
    const std::string text = Joined(data.substr(1));
    GraphReader<TextInput>(text, graph).Read();
  } else if (data.starts_with('B')) {
    GraphReader<BinaryInput<std::endian::little>>(data.substr(1), graph).Read();
  } else if (data.starts_with("PS")) {
    GraphReader<BinaryInput<std::endian::big>>(data.substr(2), graph).Read();
  } else {
    throw ReadFault{kXmtUnknownForm};
  }
}

}  // namespace

int ReadTransmitData(std::span<const std::byte> data, XMT_Graph& graph) {
  if (data.empty()) return kXmtNoData;
  try {
    ReadData({reinterpret_cast<const char*>(data.data()), data.size()}, graph);
    return kXmtRead;
  } catch (const ReadFault& fault) {
    graph = {};
    return fault.status;
  }
}
