#include "xt/graph/XMT_Resaver.h"

#include <cstdio>
#include <optional>

#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "xt/graph/TransmitOutput.h"

namespace {

constexpr size_t kHeaderLineLength = 80;

std::string HeaderMark(std::string text) {
  text.resize(kHeaderLineLength, '*');
  return text + '\n';
}

// The characters in use, so that a reader can tell a file whose characters were translated; then
// what the data say about themselves.
std::string HeaderSection(const XMT_Graph& graph) {
  std::string section = HeaderMark("**ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz") +
                        HeaderMark("**PARASOLID !\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~0123456789");
  for (const auto& [key, value] : graph.headerFields) {
    const std::string line = key + '=' + value;
    // A full line without the mark would go on in the next.
    section += line + (line.size() % kHeaderLineLength == 0 ? ";\n" : "\n");
  }
  return section + HeaderMark("**END_OF_HEADER");
}

template <class Output>
class GraphWriter {
 public:
  GraphWriter(const XMT_Graph& graph, Output& output) : m_graph(graph), m_output(output) {}

  void Head(const std::string& kind) {
    constexpr size_t kLongestKey = 17;
    const std::string& key = m_graph.schemaKey;
    const char* version = key == "SCH_3101042_31001" ? "3101042" : "2801194";
    m_output.FormatLetter();
    LongText(": " + kind + " FILE created by modeller version " + version);
    // Without the base schema of the differences: they aren't written.
    const size_t schema = key.find('_', key.find('_') + 1) + 1;
    LongText(key.substr(0, std::min(key.find('_', schema), kLongestKey)));
    m_output.Int32(0);  // no user fields
  }

  void Nodes() {
    for (size_t node = 1; node < m_graph.positions.size(); ++node) {
      if (m_graph.positions[node] != m_graph.positions[0]) Node(static_cast<int>(node));
    }
  }

  void Node(int node) {
    const std::byte* from = &m_graph.records[m_graph.positions[static_cast<size_t>(node)]];
    const int type = LoadNumber<uint8_t>(from++);
    const XMT_SchemaNodeType& definition = *m_graph.schema[type];
    const XMT_SchemaField* variable = definition.VariableField();
    const bool hasElements = variable && variable->isStored;
    const auto count = hasElements ? LoadNumber<uint32_t>(from + variable->offset) : 0;
    m_output.Int16(type);
    if (variable) m_output.Int32(static_cast<int>(count));
    m_output.Reference(node);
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
};

}  // namespace

std::vector<std::byte> XMT_Resaver::Save(const XMT_SaveForm& form) const {
  if (m_graph.positions.empty()) return {};  // nothing could be read
  const bool hasHead = form.extent != XMT_SaveForm::kNodesOnly;
  const std::string header = hasHead && form.hasHeaderSection ? HeaderSection(m_graph) : "";
  const auto write = [&](auto output) {
    GraphWriter writer(m_graph, output);
    if (hasHead) writer.Head(m_kind);
    writer.Nodes();
    if (form.extent == XMT_SaveForm::kWhole) writer.Node(0);
    return output.Take();
  };
  if (form.isText) return write(TextOutput(header));
  // A node takes at most nine bytes more than its record: one more for its type, four for its
  // index, four for the count of a field that isn't stored.
  constexpr size_t kHead = 256, kMostBesideRecord = 9;
  const size_t beside = kMostBesideRecord * m_graph.positions.size();
  return write(BinaryOutput(header, kHead + m_graph.records.size() + beside));
}

int XMT_Resaver::SaveToFile(const Dtk_string& path, const XMT_SaveForm& form) const {
  std::optional<Dtk_OutputFile> file = Dtk_OutputFile::Create(path);
  if (!file) return dtkErrorFileNotExist;
  const std::vector<std::byte> data = Save(form);
  std::fwrite(data.data(), 1, data.size(), file->Stream());
  return file->Commit();
}
