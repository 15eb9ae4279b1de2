/*
 * Checks the search for builtin schemas by release number and for fields by name within a node
 * type. The exact search answers null for a release it lacks, where the search up to a release
 * falls back on an earlier one.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "xt/graph/SchemaStore.h"

namespace {

TEST(SchemaStore, TextsAreThoseProvenWithRealParts) {
  const std::string folder = "../shared/formats/xt-schema/";
  if (!std::filesystem::exists(folder)) GTEST_SKIP();
  EXPECT_EQ(ListBuiltinSchemaNames().size(), 18);
  for (const std::string& name : ListBuiltinSchemaNames()) {
    std::ifstream file(folder + name);
    const std::string proven{std::istreambuf_iterator<char>(file), {}};
    // What stands before this first entry is left out of the comparison. A file without the entry
    // makes substr throw, which fails the test too.
    EXPECT_EQ(GetBuiltinSchemaText(name), proven.substr(proven.find("1 NULLP"))) << name;
  }
}

TEST(SchemaStore, AnUnknownReleaseTakesTheSchemaBeforeIt) {
  const XMT_Schema* schema = FindBuiltinSchema("33103");
  ASSERT_NE(schema, nullptr);
  EXPECT_EQ(FindBuiltinSchemaUpTo("33103"), schema);
  // No schema has the number 34000, so the nearest one below it, 33103, answers. Nothing lies at
  // or below 12000, which gives null.
  EXPECT_EQ(FindBuiltinSchemaUpTo("34000"), schema);
  EXPECT_EQ(FindBuiltinSchema("34000"), nullptr);
  EXPECT_EQ(FindBuiltinSchemaUpTo("12000"), nullptr);
  EXPECT_EQ(FindBuiltinSchemaUpTo("x"), nullptr);
}

// With the most fields that data can describe, nearly every name meets others in its place.
TEST(SchemaNodeType, EachNameLeadsToItsOwnField) {
  std::vector<XMT_SchemaField> fields;
  for (int i = 0; i < 254; ++i) fields.emplace_back("field" + std::to_string(i), 'd', 0, true);
  const XMT_SchemaNodeType type("FULL", fields);
  for (size_t i = 0; i < fields.size(); ++i) {
    EXPECT_EQ(type.FindField(fields[i].name), &type.Fields()[i]);
    EXPECT_EQ(type.FindField("other" + std::to_string(i)), nullptr);
  }
  EXPECT_EQ(type.FindField("field7"), &type.Fields()[7]);
}

}  // namespace
