// A block for tests of records: it holds what the test puts into it.
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "ugw/serial/Flux.h"
#include "ugw/serial/NameIndexTable.h"

namespace Dtk_Ugw {

// Positions and tags lie in two containers that know nothing of each other, so an object found by
// one isn't found by the other unless the test puts it into both. The two name tables fill while a
// test writes, and reading resolves indices only with the block that was written with.
class TestBlock : public BlockContext {
 public:
  Dtk_LargeVector<ShaPtr<Serializable>> objects;
  std::map<int32_t, ShaPtr<Serializable>> tagged;
  std::vector<std::string> chainStrings;
  NameIndexTable classes, attributes;
  // A plain function pointer, so a lambda given here can't capture. While it is null, NewSubObject
  // gives null for every class.
  ShaPtr<Serializable> (*newSubObject)(std::string_view className) = nullptr;

  ShaPtr<Serializable> Object(int32_t index) override {
    // A negative index turns into a huge size_t, so the one comparison below rejects it too.
    const auto i = static_cast<size_t>(index);
    return i < objects.size() ? objects[i] : nullptr;
  }
  ShaPtr<Serializable> ObjectByTag(int32_t tag) override {
    const auto found = tagged.find(tag);
    return found == tagged.end() ? nullptr : found->second;
  }
  int32_t IndexOf(const Serializable& object) override {
    const auto found = std::ranges::find(objects, &object, &ShaPtr<Serializable>::get);
    return found == objects.end() ? -1 : static_cast<int32_t>(found - objects.begin());
  }
  int32_t TagOf(const Serializable& object) override {
    // Compares addresses, not contents. Of several tags for one object the lowest wins, since the
    // map is sorted by tag.
    for (const auto& [tag, candidate] : tagged) {
      if (candidate.get() == &object) return tag;
    }
    return -1;
  }

  int16_t ClassIndex(std::string_view name) override {
    // "NULL" never enters the table: it is -1 here, and ClassName turns -1 back into it.
    return name == "NULL" ? int16_t{-1} : static_cast<int16_t>(classes.FindOrAdd(name));
  }
  std::string_view ClassName(int16_t index) override {
    return index == -1 ? "NULL" : NameIn(classes, index);
  }
  int32_t AttributeIndex(std::string_view name) override { return attributes.FindOrAdd(name); }
  std::string_view AttributeName(int32_t index) override { return NameIn(attributes, index); }
  std::string_view ChainString(int32_t index) override {
    const auto i = static_cast<size_t>(index);
    if (i >= chainStrings.size()) throw FluxError(FluxError::kDamaged, "no such string");
    return chainStrings[i];
  }

  ShaPtr<Serializable> NewSubObject(std::string_view className) override {
    return newSubObject ? newSubObject(className) : nullptr;
  }
  bool HasBlock(uint32_t) override { return true; }

 private:
  static std::string_view NameIn(const NameIndexTable& names, int32_t index) {
    if (!names.Has(index)) throw FluxError(FluxError::kDamaged, "no such name");
    return names[index];
  }
};

// The forwarding reference writes the caller's own object and not a copy, so what writing changes
// in it stays visible afterwards.
template <class T>
std::vector<std::byte> Written(T&& value, int format, BlockContext& block) {
  WFlux f(format, &block);
  f(value);
  return f.TakeBytes();
}

// "04 FF": two digits for each byte.
inline std::string Hex(std::span<const std::byte> bytes) {
  std::string text;
  for (std::byte byte : bytes) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    if (!text.empty()) text += ' ';
    // The high four bits come first: 0x4F gives "4", then "F".
    text += kDigits[std::to_integer<int>(byte >> 4)];
    text += kDigits[std::to_integer<int>(byte & std::byte{15})];
  }
  return text;
}

template <class T>
std::string WrittenHex(T&& value, int format, BlockContext& block) {
  return Hex(Written(value, format, block));
}

}  // namespace Dtk_Ugw
