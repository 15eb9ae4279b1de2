// The bytes of transmit data, as text or binary, gathered in memory.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <variant>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "xt/graph/TransmitOutput.h"
#include "xt/model/DtkXtNode.h"

// A reference to a record; 0 for none.
struct XtIndex {
  int value = 0;
};

// The first record of a node, or one of those behind it. None for a node that is
// null, removed or not written.
inline XtIndex RecordOf(const DtkXtNode* node, int offset = 0) {
  const bool isWritten = node && !node->IsRemoved() && node->ownRecordCount > 0;
  return {isWritten ? node->index + offset : 0};
}

// A real that has a short form in text.
struct XtSpeltReal {
  double value;
  std::string_view text;
};

class DtkXtOutput {
 public:
  struct Record {
    int type = 0, index = 0;
  };

  // Begins with the header. That of text names the file, and tells the time.
  DtkXtOutput(bool isText, const Dtk_string& path, size_t expectedSize);

  bool IsText() const { return std::holds_alternative<TextOutput>(m_form); }

  // Opens a record and counts it. Its length follows if it has one, then its index.
  void WriteNodeType(XMT_NodeType type, int index, std::optional<size_t> length = std::nullopt);
  void WriteUncountedNodeType(XMT_NodeType type, int index,
                              std::optional<size_t> length = std::nullopt);

  // Fields, each in the form of its type: integers by their width, characters, logicals, references
  // and reals. What is optional may be the null real or vector.
  template <class... Fields>
  void Write(const Fields&... fields) {
    (Field(fields), ...);
  }
  template <class Range>
  void WriteAll(const Range& fields) {
    for (const auto& field : fields) Field(field);
  }
  void WriteText(std::string_view text);  // without its length

  std::vector<std::byte> Finish();  // with the end mark

  // The first that got a real which isn't finite, or too large to count as one, or a direction
  // without length: such data are of no use.
  const std::optional<Record>& FirstUnsoundRecord() const { return m_unsound; }

  static constexpr int GetMaxNodeType() { return kXmtMeshSurface; }
  int GetTypeCount(int type) const;                   // type 0 stands for all beyond the highest
  static std::string_view GetNodeTypeName(int type);  // empty for a type without one

 private:
  template <class Call>
  void OnForm(Call call) {
    if (auto* binary = std::get_if<BinaryOutput>(&m_form)) return call(*binary);
    call(std::get<TextOutput>(m_form));
  }

  void Field(int32_t number);
  void Field(int16_t number);
  void Field(char16_t unit);
  void Field(uint8_t number);
  void Field(char letter);
  void Field(bool logical);
  void Field(XtIndex record);
  void Field(const DtkXtNode* node) { Field(RecordOf(node)); }
  void Field(std::nullptr_t) { Field(XtIndex()); }
  void Field(double real);
  void Field(const XtSpeltReal& real);
  void Field(const std::optional<double>& real);
  void Field(const Dtk_pnt& vector) { Write(vector.x, vector.y, vector.z); }
  void Field(const Dtk_dir& direction);
  void Field(const std::optional<Dtk_pnt>& vector);
  void WriteNull(int reals);

  std::variant<BinaryOutput, TextOutput> m_form;
  Record m_current;
  std::optional<Record> m_unsound;
  std::array<int, kXmtMeshSurface + 1> m_typeCounts{};
};

inline constexpr std::optional<double> kXtNullReal;
inline constexpr std::optional<Dtk_pnt> kXtNullVector;
