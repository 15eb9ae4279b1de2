// For tests that compare the fields of a record with bytes written out by hand.
#pragma once

#include <gtest/gtest.h>

#include <sstream>

#include "tests/ugw/om/RecordBlock.h"

namespace Dtk_Ugw {

struct RecordFields : testing::Test {
  RecordBlock block;

  // An object of the block. Its number is that of the objects before it.
  template <class T = UGS::OM::TaggedObject>
  ShaPtr<T> Add(ShaPtr<T> object = MakeShared<T>()) {
    block.objects.push_back(object);
    return object;
  }

  // What a class writes behind the fields of its base.
  template <class T>
  std::string OwnFields(T& record, int format) {
    const auto all = Written(record, format, block);
    WFlux base(format, &block);
    record.T::Base::Serialize(base);
    return Hex(std::span(all).subspan(base.Size()));
  }

  // "FF*3" stands for "FF FF FF".
  template <class T>
  void ExpectFields(T& record, const std::string& format45, const std::string& format60) {
    EXPECT_EQ(OwnFields(record, 45), Bytes(format45)) << T::kClassName;
    EXPECT_EQ(OwnFields(record, 60), Bytes(format60)) << T::kClassName;
  }

  static std::string Bytes(const std::string& text) {
    std::string bytes;
    std::istringstream tokens(text);
    for (std::string token; tokens >> token;) {
      const int count = token.size() > 2 ? std::stoi(token.substr(3)) : 1;
      for (int i = 0; i < count; ++i) bytes += (bytes.empty() ? "" : " ") + token.substr(0, 2);
    }
    return bytes;
  }

  // Pieces of such a text: numbers as they lie in memory, and a text of kind 3 or 4.
  static std::string Ints(std::initializer_list<int32_t> numbers) { return InMemory(numbers); }
  static std::string Doubles(std::initializer_list<double> numbers) { return InMemory(numbers); }
  static std::string Text(int kind, std::string_view text) {
    return "0" + std::to_string(kind) + " " + Ints({static_cast<int32_t>(text.size() + 1)}) +
           InMemory(text) + "00 ";
  }
  static std::string InMemory(const auto& items) {
    return Hex(std::as_bytes(std::span(items.begin(), items.size()))) + " ";
  }

  // The numbers of the objects that get into the file through this one.
  std::vector<int32_t> Referenced(const UGS::OM::MethodicObject& record) {
    ReferencedObjects objects;
    record.CollectReferencedObjects(objects);
    std::vector<int32_t> numbers;
    for (const auto& object : objects.Get()) numbers.push_back(block.IndexOf(*object));
    return numbers;
  }

  ~RecordFields() override { ReleaseGraph(std::move(block.objects)); }
};

}  // namespace Dtk_Ugw
