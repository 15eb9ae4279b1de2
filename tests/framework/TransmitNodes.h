/*
 * Parses a whole block of transmit data in the constructor and then offers its nodes by index, by
 * type and along chains of references. The constructor reads the header, takes the schema number
 * from it and loads the field lists that hold for that schema, without which no node can be split
 * into fields. ReadNode then runs until the terminator, with at_ as the one read position that the
 * reading methods share. Values of all kinds end up as doubles, so tests can compare and change
 * them in one way.
 */
#pragma once

#include <algorithm>
#include <bit>
#include <cctype>
#include <cstddef>
#include <cstdint>
#include <fstream>
#include <map>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// A small reader of transmit data for tests, written apart from everything that the system itself
// reads and writes them with. It takes the form "PS" without embedded schema differences, and knows
// the node types from xt/schemas/node-types.txt, so tests run in the root of the checkout.
class TransmitNodes {
 public:
  using Values = std::vector<double>;  // characters, logicals and references too

  struct Node {
    int type = 0;
    std::map<std::string, Values> fields;

    double operator[](const std::string& field) const { return fields.at(field).at(0); }
    // A reference is the index of a node, and 0 means none; the reader's operator[] throws for an
    // index without a node.
    int Ref(const std::string& field) const { return static_cast<int>((*this)[field]); }
    std::string Text(const std::string& field) const {
      const Values& characters = fields.at(field);
      return {characters.begin(), characters.end()};
    }
  };

  // Throws when the data end early or go on behind the terminator.
  explicit TransmitNodes(std::span<const std::byte> data) : data_(data) {
    if (ReadText(2) != "PS") throw std::runtime_error("no transmit data in the form PS");
    ReadText(ReadInteger(4));
    const std::string key = ReadText(ReadInteger(4));
    // The schema is the number behind the last underscore: a key that ends in "_120" gives 120.
    LoadTypes(std::stoi(key.substr(key.rfind('_') + 1)));
    if (ReadInteger(4) != 0) throw std::runtime_error("user fields or embedded differences");
    while (ReadNode()) {
    }
    if (at_ != data_.size()) throw std::runtime_error("data behind the terminator");
    // The nodes hold copies of what they need. Callers pass temporary vectors, so the view would
    // otherwise dangle.
    data_ = {};
  }

  Node& operator[](int index) { return nodes_.at(index); }
  const Node& operator[](int index) const { return nodes_.at(index); }
  size_t size() const { return nodes_.size(); }

  std::vector<int> OfType(int type) const {
    std::vector<int> found;
    // The map is ordered, so the result is in ascending order of index, which tests rely on.
    for (const auto& [index, node] : nodes_) {
      if (node.type == type) found.push_back(index);
    }
    return found;
  }

  // The nodes from one on along a field, to the end or once round.
  std::vector<int> Chain(int first, const std::string& link) const {
    std::vector<int> chain;
    for (int i = first; i != 0 && (chain.empty() || i != first); i = nodes_.at(i).Ref(link)) {
      chain.push_back(i);
      // Catches a ring that doesn't lead back to the first node, such as 5, 7, 9, 7, which would
      // otherwise go on for ever. A chain from 0 is empty.
      if (chain.size() > nodes_.size()) throw std::runtime_error(link + " runs into itself");
    }
    return chain;
  }

 private:
  struct Field {
    std::string name;
    char type;
    int nodeClass;
    int count;  // 0 for a single value, 1 for as many as the node says
  };

  void LoadTypes(int schema) {
    std::ifstream file("xt/schemas/node-types.txt");
    std::vector<Field>* fields = nullptr;
    std::vector<Field> ignored;
    for (std::string line; std::getline(file, line);) {
      std::istringstream in(line);
      if (line.empty() || line[0] == '#' || line.starts_with("schemas ")) continue;
      if (std::isdigit(line[0])) {
        int type = 0, holds = 0;
        in >> type;
        std::istringstream numbers(line.substr(line.rfind(';') + 1));
        // The numbers behind the last semicolon are schemas at which the type alternately begins
        // and ceases to hold. With 10 and 20, schema 15 flips once and holds, schema 25 flips
        // twice and doesn't.
        for (int number; numbers >> number;) holds ^= number <= schema;
        // Fields of a type that doesn't hold still have to be read past, so they go to a list that
        // nobody uses.
        fields = holds ? &types_[type] : &ignored;
      } else {
        Field field;
        in >> field.name >> field.type >> field.nodeClass >> field.count;
        fields->push_back(field);
      }
    }
    if (types_.empty()) throw std::runtime_error("no node types: run in the root of the checkout");
  }

  bool ReadNode() {
    constexpr int kTerminator = 1;
    const int type = static_cast<int>(ReadInteger(2));
    const std::vector<Field>& fields = types_.at(type);
    // Just the last field can vary in length; the length then stands before the node's index.
    const bool isVariable = !fields.empty() && fields.back().count == 1;
    const size_t length = isVariable ? ReadInteger(4) : 1;
    const int index = ReadRef();
    // Comes after the index is read, because the terminator has one too and the constructor
    // expects no bytes to be left.
    if (type == kTerminator) return false;
    Node& node = nodes_[index];
    // A new entry in the map has type 0, so any other type means that the index was used before.
    if (node.type != 0) throw std::runtime_error("a node twice");
    node.type = type;
    for (const Field& field : fields) {
      // A count of 1 stands for the node's own length, 0 for one value, and a higher count for
      // itself.
      const size_t count = field.count == 1 ? length : std::max(field.count, 1);
      Values& values = node.fields[field.name];
      for (size_t i = 0; i < count; ++i) ReadValue(field.type, values);
    }
    return true;
  }

  void ReadValue(char type, Values& values) {
    constexpr std::string_view kReals = "fihvb";
    // Goes by position in kReals: 'v' is at 3 and takes 3 reals, 'b' is at 4 and takes 6.
    constexpr int kRealCounts[] = {1, 2, 3, 3, 6};
    if (const size_t kind = kReals.find(type); kind != kReals.npos) {
      for (int i = 0; i < kRealCounts[kind]; ++i) {
        values.push_back(std::bit_cast<double>(ReadInteger(8)));
      }
    } else if (type == 'p' || type == 't') {
      values.push_back(ReadRef());
    } else if (type == 'd') {
      values.push_back(static_cast<std::int32_t>(ReadInteger(4)));
    } else {
      values.push_back(static_cast<double>(ReadInteger(type == 'n' || type == 'w' ? 2 : 1)));
    }
  }

  int ReadRef() {
    const int low = static_cast<std::int16_t>(ReadInteger(2));
    // Stored values are one above the index, so 1 means no node. A negative first value announces
    // a second one that counts steps of 32767: -1236 and 1 give 1235 + 32767 = 34002.
    return low >= 0 ? low - 1 : -low - 1 + 32767 * static_cast<int>(ReadInteger(2));
  }

  std::string ReadText(size_t length) {
    std::string text;
    while (text.size() < length) text += static_cast<char>(ReadInteger(1));
    return text;
  }

  std::uint64_t ReadInteger(int bytes) {
    std::uint64_t value = 0;
    for (; bytes > 0; --bytes) {
      if (at_ == data_.size()) throw std::runtime_error("the data end early");
      // The most significant byte comes first: 1 and 2 give 258.
      value = value << 8 | std::to_integer<std::uint64_t>(data_[at_++]);
    }
    return value;
  }

  std::span<const std::byte> data_;
  size_t at_ = 0;
  std::map<int, std::vector<Field>> types_;
  std::map<int, Node> nodes_;
};
