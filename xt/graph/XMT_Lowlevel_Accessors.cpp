/*
 * Turns field names into typed numbers within the raw record bytes of a graph, and back. A getter
 * asks FindField for the position, type and count of a field, and FirstOf or AllOf then decode its
 * numbers by their coding; the setters all go through SetNumbers, which encodes by the same types.
 * New nodes go to the end of both the records and the node table, and a deletion only clears the
 * table entry, so the indices of other nodes keep their meaning. Node 0 stands for no node, which
 * is why searches start at 1.
 */
#include "xt/graph/XMT_Lowlevel_Accessors.h"

#include <algorithm>
#include <cmath>
#include <concepts>

#include "xt/graph/NodeTypes.h"
#include "xt/graph/RecordBytes.h"

namespace {

// How many numbers of this kind, integers or reals, a field holds.
template <class Number>
size_t CountOf(const std::optional<XMT_Field>& field) {
  // The coding must agree with Number before anything is read: integers asked of a real field, or
  // reals of an integer one, count 0, so the callers never decode bytes as the wrong kind.
  const bool isOfKind =
      field && (field->type.coding == XMT_Coding::kReal) == std::floating_point<Number>;
  return isOfKind ? field->NumberCount() : 0;
}

// Nothing is checked here: the coding must be of the kind of Number and place below NumberCount(),
// which callers settle with CountOf. The place counts single numbers, not elements.
template <class Number>
Number NumberOf(const XMT_Graph& graph, const XMT_Field& field, size_t place = 0) {
  const std::byte* from =
      &graph.records[field.position + place * XMT_CodingSize(field.type.coding)];
  if constexpr (std::floating_point<Number>) {
    return LoadNumber<double>(from);
  } else {
    // Narrow integers are read as signed ones: a single byte 0xFF gives -1. Every other coding,
    // references among them, is read as four bytes.
    switch (field.type.coding) {
      case XMT_Coding::kByte:
        return LoadNumber<int8_t>(from);
      case XMT_Coding::kInt16:
        return LoadNumber<int16_t>(from);
      default:
        return LoadNumber<int32_t>(from);
    }
  }
}

// Here place counts whole vectors: place 2 reads the numbers 6, 7 and 8, so the field must hold at
// least nine.
Dtk_pnt VectorOf(const XMT_Graph& graph, const XMT_Field& field, size_t place) {
  const auto coordinate = [&](size_t i) { return NumberOf<double>(graph, field, 3 * place + i); };
  return {coordinate(0), coordinate(1), coordinate(2)};
}

template <class Number>
Number FirstOf(const XMT_Graph& graph, const std::optional<XMT_Field>& field) {
  return CountOf<Number>(field) > 0 ? NumberOf<Number>(graph, *field) : Number{};
}

// A missing field gives the size 0, so the loop never gets to dereference it.
template <class Number>
std::vector<Number> AllOf(const XMT_Graph& graph, const std::optional<XMT_Field>& field) {
  std::vector<Number> numbers(CountOf<Number>(field));
  for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = NumberOf<Number>(graph, *field, i);
  return numbers;
}

// A real that no integer comes near is 0.
template <class Number>
int64_t Truncated(Number number) {
  if constexpr (std::floating_point<Number>) {
    // Casting a real outside the range of int64_t is undefined, so those are kept out. The
    // comparison is negated to catch NaN too, for which it is false. What passes loses its
    // fraction towards zero: -2.9 becomes -2.
    if (!(std::abs(number) < 0x1p63)) return 0;
  }
  return static_cast<int64_t>(number);
}

template <class Number>
void StoreAs(XMT_Coding coding, Number number, std::byte* to) {
  if (coding == XMT_Coding::kReal) {
    StoreNumber(to, static_cast<double>(number));
    return;
  }
  // The unsigned casts below keep the low bytes: 300 stored in one byte becomes 44, and -1 becomes
  // 0xFF, which NumberOf reads as -1 again.
  const int64_t integer = Truncated(number);
  switch (coding) {
    case XMT_Coding::kByte:
      StoreNumber(to, static_cast<uint8_t>(integer));
      break;
    case XMT_Coding::kInt16:
      StoreNumber(to, static_cast<uint16_t>(integer));
      break;
    default:
      StoreNumber(to, static_cast<uint32_t>(integer));
  }
}

}  // namespace

int32_t XMT_Lowlevel_Accessors::GetIntField(int node, XMT_FieldName field) const {
  return FirstOf<int32_t>(m_graph, FindField(node, field));
}

// A missing field stays distinct from a false one. A real field isn't missing but reads as the
// integer 0, and so gives false.
std::optional<bool> XMT_Lowlevel_Accessors::GetLogicalField(int node, XMT_FieldName field) const {
  if (IsFieldMissing(node, field)) return std::nullopt;
  return GetIntField(node, field) != 0;
}

double XMT_Lowlevel_Accessors::GetRealField(int node, XMT_FieldName field) const {
  return FirstOf<double>(m_graph, FindField(node, field));
}

std::optional<Dtk_pnt> XMT_Lowlevel_Accessors::GetVectorField(int node, XMT_FieldName field) const {
  const std::optional<XMT_Field> found = FindField(node, field);
  // A field of one real makes no vector; one of several vectors gives its first.
  if (CountOf<double>(found) < 3) return std::nullopt;
  return VectorOf(m_graph, *found, 0);
}

Dtk_transfo XMT_Lowlevel_Accessors::GetTransformField(int node, double lengthFactor) const {
  if (node == 0) return {};
  std::vector<double> m = GetRealArrayField(node, "rotation_matrix");  // row by row
  // A missing or short matrix counts as no rotation, which also keeps the indices up to m[8]
  // within the vector.
  if (m.size() < 9) m = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  const double scale = GetRealField(node, "scale");
  const Dtk_pnt shift = GetVectorField(node, "translation_vector").value_or(Dtk_pnt());
  const double factor = lengthFactor * scale;
  // The matrix is handed over by columns, so row r and column c come from m[3 * r + c]. The shift
  // takes both factors: with a lengthFactor of 1000 and a scale of 2, a stored 0.5 becomes 1000.
  return {{m[0], m[3], m[6]},
          {m[1], m[4], m[7]},
          {m[2], m[5], m[8]},
          {factor * shift.x, factor * shift.y, factor * shift.z},
          scale};
}

std::vector<int32_t> XMT_Lowlevel_Accessors::GetIntArrayField(int node, XMT_FieldName field) const {
  return AllOf<int32_t>(m_graph, FindField(node, field));
}

std::vector<double> XMT_Lowlevel_Accessors::GetRealArrayField(int node, XMT_FieldName field) const {
  return AllOf<double>(m_graph, FindField(node, field));
}

std::vector<Dtk_pnt> XMT_Lowlevel_Accessors::GetVectorArrayField(int node,
                                                                 XMT_FieldName field) const {
  const std::optional<XMT_Field> found = FindField(node, field);
  // One or two numbers left over are dropped: seven reals give two vectors.
  std::vector<Dtk_pnt> vectors(CountOf<double>(found) / 3);
  for (size_t i = 0; i < vectors.size(); ++i) vectors[i] = VectorOf(m_graph, *found, i);
  return vectors;
}

std::string XMT_Lowlevel_Accessors::GetCharArrayField(int node, XMT_FieldName field) const {
  const std::optional<XMT_Field> found = FindField(node, field);
  // An empty field has to leave here, since its position can be the very end of the records, where
  // there is no byte to point at. NULs within the characters are kept.
  if (!found || found->type.coding != XMT_Coding::kByte || found->count == 0) return {};
  return {reinterpret_cast<const char*>(&m_graph.records[found->position]), found->count};
}

std::string XMT_Lowlevel_Accessors::GetStringField(int node, XMT_FieldName field) const {
  const std::string characters = GetCharArrayField(node, field);
  // Without a NUL, find gives npos and substr takes the whole text, so a field needs no
  // terminator.
  return characters.substr(0, characters.find('\0'));
}

size_t XMT_Lowlevel_Accessors::GetFieldWidth(int node, XMT_FieldName field) const {
  const std::optional<XMT_Field> found = FindField(node, field);
  return found ? found->type.Size() : 0;
}

bool XMT_Lowlevel_Accessors::IsSensePositive(int node) const {
  // Any other value than '+' counts as negative, also the 0 that the field holds in a node just
  // appended.
  return IsFieldMissing(node, "sense") || GetIntField(node, "sense") == '+';
}

int XMT_Lowlevel_Accessors::GetNodeId(int node) const {
  // CollectAllNodes and XMT_Modifier::FindNodeByNodeId read ids through this method, so both pass
  // over attributes without asking for the type.
  return GetNodeType(node) == kXmtAttribute ? 0 : GetIntField(node, "node_id");
}

// Each value is converted to the coding of the field, so integers may go into a real field and the
// other way round. Places count single numbers: three values from place 3 on fill the second
// vector of an array. Values past the end are dropped: of five values put into a field of three
// from place 1 on, two are stored.
template <class Number>
void XMT_Lowlevel_Accessors::SetNumbers(int node, XMT_FieldName field,
                                        std::span<const Number> values, size_t place) {
  const std::optional<XMT_Field> found = FindField(node, field);
  if (!found) return;
  const size_t size = XMT_CodingSize(found->type.coding);
  for (const Number value : values) {
    if (place >= found->NumberCount()) return;
    StoreAs(found->type.coding, value, &m_graph.records[found->position + size * place++]);
  }
}

// The header only declares SetNumbers but calls it from the inline CreateNodeWithArray, so these
// kinds must be instantiated here for other sources to link. A further kind of Number there needs
// its own line; the int64_t form is instantiated by its use in SetField.
template void XMT_Lowlevel_Accessors::SetNumbers(int, XMT_FieldName, std::span<const char>, size_t);
template void XMT_Lowlevel_Accessors::SetNumbers(int, XMT_FieldName, std::span<const int32_t>,
                                                 size_t);
template void XMT_Lowlevel_Accessors::SetNumbers(int, XMT_FieldName, std::span<const double>,
                                                 size_t);

void XMT_Lowlevel_Accessors::SetField(int node, XMT_FieldName field, int64_t value, size_t place) {
  SetNumbers<int64_t>(node, field, {&value, 1}, place);
}

void XMT_Lowlevel_Accessors::SetRealField(int node, XMT_FieldName field, double value,
                                          size_t place) {
  SetNumbers<double>(node, field, {&value, 1}, place);
}

void XMT_Lowlevel_Accessors::SetArrayField(int node, XMT_FieldName field,
                                           std::span<const int32_t> values) {
  SetNumbers(node, field, values, 0);
}

void XMT_Lowlevel_Accessors::SetRealArrayField(int node, XMT_FieldName field,
                                               std::span<const double> values) {
  SetNumbers(node, field, values, 0);
}

void XMT_Lowlevel_Accessors::MapNodeRefs(int node, const std::function<int(int)>& newIndexOf) {
  const auto& type = m_graph.schema[GetNodeType(node)];
  if (!type) return;
  for (const XMT_SchemaField& field : type->Fields()) {
    // The schema alone tells what a reference is; plain integers stay unchanged even if they hold
    // the number of a node.
    if (field.type.coding != XMT_Coding::kReference) continue;
    std::vector<int> references = GetNodeRefArrayField(node, field.key);
    for (int& reference : references) {
      // An empty reference must stay 0: shifted by 100, it would otherwise name node 100.
      if (reference != 0) reference = newIndexOf(reference);
    }
    SetArrayField(node, field.key, references);
  }
}

// An unknown type answers 0 before anything has grown. Otherwise the index is the old node count
// and the position the old size of the records, so both must be taken before the additions.
int XMT_Lowlevel_Accessors::AppendNode(int nodeType, size_t variableCount) {
  const auto& type = m_graph.schema[nodeType];
  if (!type) return 0;
  const int node = GetNodeCount();
  const size_t position = m_graph.records.size();
  std::byte* record = m_graph.records.Extend(type->RecordSize(variableCount));
  const XMT_SchemaField* variable = type->VariableField();
  // A record that stores the length of its variable field needs it written at once, as callers
  // look the field up right after this to fill it.
  if (variable && variable->isStored) {
    StoreNumber(record + variable->offset, static_cast<uint32_t>(variableCount));
  }
  m_graph.nodes.emplace_back(nodeType, position);
  return node;
}

int XMT_Lowlevel_Accessors::CreateIntArrayValuesNode(std::span<const int32_t> values) {
  return CreateNodeWithArray(kXmtIntValues, "values", values);
}

int XMT_Lowlevel_Accessors::CreateRealValueNode(double value) {
  return CreateNodeWithArray<double>(kXmtRealValues, "values", {&value, 1});
}

// No NUL is added: the field is as long as the text, and its count alone tells the end.
int XMT_Lowlevel_Accessors::CreateCharValuesNode(std::string_view text) {
  return CreateNodeWithArray<char>(kXmtCharValues, "values", text);
}

int XMT_Lowlevel_Accessors::CreateStringNode(std::string_view text) {
  return CreateNodeWithArray<char>(kXmtAttributeName, "string", text);
}

int XMT_Lowlevel_Accessors::AppendCopy(const XMT_Lowlevel_Accessors& other, int node) {
  const int nodeType = other.GetNodeType(node);
  const auto& type = m_graph.schema[nodeType];
  if (!type) return 0;
  const XMT_SchemaField* variable = type->VariableField();
  // The variable field gets as many elements as the source has under that name, even if its length
  // is fixed there. When the source has no such field, there is room for one element.
  const auto elements = variable ? other.FindField(node, variable->key) : std::nullopt;
  const int copy = AppendNode(nodeType, elements ? elements->count : 1);
  // The fields are those of this graph's schema: one that only the source has is left out, and one
  // that only this schema has stays 0.
  for (const XMT_SchemaField& field : type->Fields()) CopyField(other, node, field.key, copy);
  return copy;
}

void XMT_Lowlevel_Accessors::CopyField(const XMT_Lowlevel_Accessors& other, int node,
                                       XMT_FieldName field, int copy) {
  const auto from = other.FindField(node, field), to = FindField(copy, field);
  if (!from || !to) return;
  const size_t width = from->type.Size(), newWidth = to->type.Size();
  // Elements of equal width are copied byte for byte, up to the shorter count, so reals stay
  // exact.
  if (width == newWidth) {
    const std::byte* values = other.m_graph.records.data() + from->position;
    std::copy_n(values, width * std::min(from->count, to->count),
                m_graph.records.data() + to->position);
  } else if (std::max(width, newWidth) <= sizeof(int32_t)) {
    // GetIntArrayField extends the sign, and the mask takes that back: a byte 0xFF arrives as -1
    // and goes into a wider field as 255. Into a narrower one only the low bytes fit: 0x1234
    // becomes 0x34. Elements of different widths, one of them over four bytes, are not converted
    // and stay 0.
    const int64_t allBits = (int64_t{1} << 8 * width) - 1;
    size_t place = 0;
    for (const int32_t value : other.GetIntArrayField(node, field)) {
      SetField(copy, field, value & allBits, place++);
    }
  }
}

void XMT_Lowlevel_Accessors::DeleteNode(int node) {
  if (GetNodeType(node) == 0) return;
  // The entry is emptied rather than erased, since erasing would shift the index of every later
  // node. The bytes of the record remain where they are.
  m_graph.nodes[static_cast<size_t>(node)] = {};
}

void XMT_Lowlevel_Accessors::DeleteNodesOfType(int nodeType) {
  for (const int node : CollectNodes(nodeType)) DeleteNode(node);
}

std::vector<int> XMT_Lowlevel_Accessors::CollectChain(int node, XMT_FieldName field) const {
  static constexpr XMT_FieldName kOnwards[] = {"next", "forward", "next_in_part"};
  const auto nextOf = [this](int link) {
    // The first name that leads to a node wins, so "forward" counts only where "next" is missing
    // or 0.
    for (const XMT_FieldName name : kOnwards) {
      if (const int next = GetNodeRefField(link, name); next != 0) return next;
    }
    return 0;
  };
  std::vector<int> chain;
  for (int link = GetNodeRefField(node, field); HasNode(link); link = nextOf(link)) {
    // A ring ends when its first node comes up again. A chain such as 3, 5, 7, 5, 7 never gets
    // back to 3; the node count stops that one, and its result holds repeated nodes.
    const bool isRound = !chain.empty() && link == chain.front();
    if (isRound || std::ssize(chain) == GetNodeCount()) break;
    chain.push_back(link);
  }
  return chain;
}

std::vector<int> XMT_Lowlevel_Accessors::CollectNodes(int nodeType) const {
  std::vector<int> nodes;
  for (int node = 1; node < GetNodeCount(); ++node) {
    if (GetNodeType(node) == nodeType) nodes.push_back(node);
  }
  return nodes;
}

std::vector<XMT_Lowlevel_Accessors::NodeWithId> XMT_Lowlevel_Accessors::CollectAllNodes() const {
  // The entry for the body is put in without a look at the graph, so the list is never empty.
  std::vector<NodeWithId> nodes = {{0, kXmtBody}};
  for (int node = 1; node < GetNodeCount(); ++node) {
    if (const int id = GetNodeId(node)) nodes.push_back({id, GetNodeType(node)});
  }
  return nodes;
}

// An owner comes before a shell's body, and that before its region: the shells of a general body
// and the outer ones of a solid name no body.
int XMT_Lowlevel_Accessors::FindPart(int node) const {
  static constexpr XMT_FieldName kUpwards[] = {"owner", "body", "region", "shell"};
  // A way up without a repeat can't take more steps than there are nodes, so owners that go round
  // in a circle end with 0.
  for (int steps = GetNodeCount(); node != 0 && steps > 0; --steps) {
    // A part is known by having this field, not by its type. The start node is tested too, so a
    // part answers itself; XMT_Modifier::CreateFeature relies on that.
    if (!IsFieldMissing(node, "attribute_chains")) return node;
    int owner = 0;
    for (const XMT_FieldName field : kUpwards) {
      if (owner == 0) owner = GetNodeRefField(node, field);
    }
    node = owner;
  }
  return 0;
}
