/*
 * Builds binary transmit data in memory for tests that need exact control over each number. The
 * constructor writes the header, chained calls append numbers, texts and node references in the
 * order in which a reader meets them, and End closes the data and returns the bytes. Nothing
 * checks the order or the values, so the caller has to follow the format.
 */
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

// Transmit data put together number by number, in the binary form "PS".
class HandmadeData {
 public:
  explicit HandmadeData(const std::string& schemaKey) {
    Text("PS").LongText(": TRANSMIT FILE created by modeller version 3301176").LongText(schemaKey);
  }

  HandmadeData& Byte(int number) { return Number(number, 1); }
  HandmadeData& Short(int number) { return Number(number, 2); }
  HandmadeData& Int(int number) { return Number(number, 4); }
  // References are stored one higher than the node number, so "no node", 0, is written as 1.
  HandmadeData& Ref(int node) { return Short(node + 1); }
  HandmadeData& Text(const std::string& text) {
    m_text += text;
    return *this;
  }
  // The length takes one byte here and four in LongText, so a text of more than 255 characters
  // needs LongText.
  HandmadeData& ShortText(const std::string& text) { return Byte(std::ssize(text)).Text(text); }
  HandmadeData& LongText(const std::string& text) { return Int(std::ssize(text)).Text(text); }

  // An INT_VALUES node.
  HandmadeData& Integer(int node, int value) { return Short(82).Int(1).Ref(node).Int(value); }
  // The closing mark is a 1 in the place of a node type, followed by a reference to no node. The
  // return converts the builder into a copy of its bytes.
  std::vector<std::byte> End() { return Short(1).Ref(0); }

  operator std::vector<std::byte>() const {
    const auto bytes = std::as_bytes(std::span(m_text));
    return {bytes.begin(), bytes.end()};
  }

 private:
  // Writes the highest byte first: 300 in two bytes becomes 1 and 44. The shift counts down with
  // bytes, and the cast keeps the low eight bits, so -6 in two bytes becomes 0xFF 0xFA.
  HandmadeData& Number(long number, int bytes) {
    while (bytes-- > 0) m_text += static_cast<char>(number >> 8 * bytes);
    return *this;
  }

  std::string m_text;
};

// Data of a release that nobody knows yet: a REGION that has lost "previous" and gained "owner",
// and a node type of its own.
inline std::vector<std::byte> DataOfLaterRelease() {
  constexpr int kMark = 239, kRegion = 19, kNewType = 250;
  return HandmadeData("SCH_9900123_99001_13006")
      .Short(kMark)
      .Int(0)
      .Short(kRegion)
      .Byte(7)
      .Text("CCCCDCCI")
      .ShortText("owner")
      .Short(12)
      .Ref(0)
      .Text("Z")
      .Ref(1)
      .Int(77)
      .Ref(0)
      .Ref(0)
      .Ref(2)
      .Ref(0)
      .Text("S")
      .Ref(0)
      .Short(kRegion)
      .Ref(2)
      .Int(78)
      .Ref(0)
      .Ref(0)
      .Ref(0)
      .Ref(0)
      .Text("V")
      .Ref(4)
      .Short(kNewType)
      .Byte(2)
      .ShortText("NEW")
      .ShortText("New type")
      .ShortText("size")
      .Short(0)
      .Ref(0)
      .ShortText("d")
      .ShortText("values")
      .Short(0)
      .Ref(1)
      .ShortText("n")
      .Byte(1)
      .Int(2)
      .Ref(4)
      .Int(5)
      .Short(-6)
      .Short(7)
      .End();
}
