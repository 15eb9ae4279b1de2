/*
 * Turns a graph in memory back into transmit data, as text or as binary. GraphWriter walks head,
 * nodes and terminator and hands each value to an output object, so that one walk serves both
 * codings. Save chooses the output and the extent, WriteNode appends a single node to data that
 * exist already, and SaveToFile stores what Save returns. Head has to run before Nodes when
 * differences are wanted, since it sets the base schema that Node compares with.
 */
#include "xt/graph/XMT_Resaver.h"

#include <algorithm>
#include <bitset>
#include <cstdio>
#include <iterator>
#include <optional>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "xt/graph/DifferencesWriter.h"
#include "xt/graph/SchemaStore.h"
#include "xt/graph/TransmitOutput.h"

namespace {

constexpr char kBaseSchema[] = "13006";  // of schema differences

// What the data say about themselves.
std::string HeaderSection(const XMT_Graph& graph) {
  std::string lines;
  for (const auto& [key, value] : graph.headerFields) {
    const std::string line = key + '=' + value;
    // A full line without the mark would go on in the next.
    lines += line + (line.size() % kHeaderLineLength == 0 ? ";\n" : "\n");
  }
  return FramedHeader(lines);
}

// Without the base schema of the differences that the data may have brought.
std::string OwnSchemaKey(const std::string& key) {
  constexpr size_t kLongestKey = 17;
  // Finds the start of the third part of the key, then cuts before the next underscore.
  // "SCH_1801221_18106_13006" has its third part at 12 and the next underscore at 17, which leaves
  // "SCH_1801221_18106". Without a further underscore, the limit of 17 characters applies.
  const size_t schema = key.find('_', key.find('_') + 1) + 1;
  return key.substr(0, std::min(key.find('_', schema), kLongestKey));
}

// The release that the key names: "1801221" for "SCH_1801221_18106".
std::string ModellerVersion(const std::string& key) {
  constexpr size_t kDigits = 7;
  const size_t start = key.find('_') + 1;
  // Holds only for exactly seven digits with another character behind them. In "SCH_1801221_18106"
  // the digits start at 4 and the first other character is at 11. A key that ends with its digits
  // gets the fallback too.
  const bool hasDigits = key.find_first_not_of("0123456789", start) == start + kDigits;
  return hasDigits ? key.substr(start, kDigits) : "2801194";
}

// The mark of data with differences: at least one more than the highest node type.
int CountNodeTypes(const XMT_Schema& schema) {
  constexpr int kOfBaseSchema = 185;
  // Goes down past undefined types but not below 185: if 204 is the highest type defined, the
  // result is 205, and if it is 150, the result is 185.
  int count = XMT_Schema::kNodeTypes;
  while (count > kOfBaseSchema && !schema[count - 1]) --count;
  return count;
}

// In binary data few nodes take more than six bytes more than their record: for type and index.
size_t RoomFor(const XMT_Graph& graph) {
  constexpr size_t kHead = 256, kBesideRecord = 6;
  return kHead + graph.records.size() + kBesideRecord * graph.nodes.size();
}

template <class Output>
class GraphWriter {
 public:
  GraphWriter(const XMT_Graph& graph, Output& output) : m_graph(graph), m_output(output) {}

  void Head(const std::string& kind, bool hasSchemaMarks) {
    m_output.FormatLetter();
    LongText(": " + kind + " FILE created by modeller version " +
             ModellerVersion(m_graph.schemaKey));
    if (hasSchemaMarks) {
      // The key of such data names both schemas, as in "SCH_1801221_18106_13006".
      LongText(OwnSchemaKey(m_graph.schemaKey) + '_' + kBaseSchema);
      m_output.Int16(CountNodeTypes(m_graph.schema));
      // From here on Node writes the differences of a type ahead of its first node.
      m_base = FindBuiltinSchema(kBaseSchema);
    } else {
      LongText(OwnSchemaKey(m_graph.schemaKey));
    }
    m_output.Int32(0);  // no user fields
  }

  [[gnu::flatten]] void Nodes() {
    // Node 0 is the terminator, which Save writes last. The same type at a higher index marks a
    // deleted node; skipping it leaves a gap in the indices, so that references between the others
    // still hold.
    for (size_t node = 1; node < m_graph.nodes.size(); ++node) {
      if (m_graph.nodes[node].type != kXmtTerminator) Node(static_cast<int>(node));
    }
  }

  void Node(int node) {
    const XMT_Node& entry = m_graph.nodes[static_cast<size_t>(node)];
    const std::byte* from = m_graph.records.data() + entry.position;
    const int type = entry.type;
    const XMT_SchemaNodeType& definition = *m_graph.schema[type];
    const XMT_SchemaField* variable = definition.VariableField();
    const bool hasElements = variable && variable->isStored;
    // The record keeps the number of elements in the first four bytes of the variable field. If
    // the field isn't stored, the record has no such number, and 0 goes into the data instead.
    const auto count = hasElements ? LoadNumber<uint32_t>(from + variable->offset) : 0;
    m_output.Int16(type);
    // The bit in m_seen lets the differences through once for each type. The terminator has none.
    if (m_base && type != kXmtTerminator && !m_seen[static_cast<size_t>(type)]) {
      m_seen.set(static_cast<size_t>(type));
      DifferencesWriter(m_output).Write(definition, (*m_base)[type].get());
    }
    if (variable) m_output.Int32(static_cast<int>(count));
    m_output.Reference(node);
    // Returns the place behind the fixed fields. That is where the count of a variable field lies,
    // so its elements begin four bytes further on.
    from = m_output.FixedFields(type, definition, from);
    if (hasElements) m_output.Elements(type, *variable, count, from + sizeof count);
  }

 private:
  void LongText(const std::string& text) {
    m_output.Int32(static_cast<int>(text.size()));
    m_output.Characters(text);
  }

  const XMT_Graph& m_graph;
  Output& m_output;
  const XMT_Schema* m_base = nullptr;          // null for data without differences
  std::bitset<XMT_Schema::kNodeTypes> m_seen;  // node types whose differences were written
};

}  // namespace

std::vector<std::byte> XMT_Resaver::Save(const XMT_SaveForm& form) const {
  if (m_graph.nodes.empty()) return {};  // nothing could be read
  const bool hasHead = form.extent != XMT_SaveForm::kNodesOnly;
  const std::string header = hasHead && form.hasHeaderSection ? HeaderSection(m_graph) : "";
  // Compiled once for each kind of output. The writer only refers to the output, so Take must wait
  // until the last node is written.
  const auto write = [&](auto output) {
    GraphWriter writer(m_graph, output);
    if (hasHead) writer.Head(m_kind, form.hasSchemaMarks);
    writer.Nodes();
    // Both kNodesOnly and kOpenEnd leave the terminator out, so that WriteNode can add more nodes
    // and WriteTerminator can close the data.
    if (form.extent == XMT_SaveForm::kWhole) writer.Node(0);
    return output.Take();
  };
  return form.isText ? write(TextOutput(header)) : write(BinaryOutput(header, RoomFor(m_graph)));
}

void XMT_Resaver::WriteNode(int node, std::vector<std::byte>& data, bool isText) const {
  const auto& type = m_graph.schema[GetNodeType(node)];
  // Node dereferences the definition, so a type that the schema lacks must end here, with the data
  // untouched. Node 0 passes without HasNode because it is the terminator.
  if (!type || (node != 0 && !HasNode(node))) return;
  const auto append = [&](auto output) {
    GraphWriter(m_graph, output).Node(node);
    std::ranges::copy(output.Take(), std::back_inserter(data));
  };
  if (isText) {
    // Counts the characters behind the last line break, so that the new text starts in the column
    // where the old one stopped: data ending in "\nabc" give 3. Without a line break it is the
    // whole length.
    const auto column = std::find(data.rbegin(), data.rend(), std::byte{'\n'}) - data.rbegin();
    append(TextOutput("", static_cast<size_t>(column)));
  } else {
    append(BinaryOutput("", 0));
  }
}

int XMT_Resaver::SaveToFile(const Dtk_string& path, const XMT_SaveForm& form) const {
  std::optional<Dtk_OutputFile> file = Dtk_OutputFile::Create(path);
  if (!file) return dtkErrorFileNotExist;
  const std::vector<std::byte> data = Save(form);
  std::fwrite(data.data(), 1, data.size(), file->Stream());
  // Whatever code Commit fails with, the caller sees the same one as when the file couldn't be
  // begun.
  return file->Commit() == dtkNoError ? dtkNoError : dtkErrorFileNotExist;
}
