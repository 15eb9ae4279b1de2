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
    EXPECT_EQ(GetBuiltinSchemaText(name), proven.substr(proven.find("1 NULLP"))) << name;
  }
}

TEST(SchemaStore, AnUnknownReleaseTakesTheSchemaBeforeIt) {
  const XMT_Schema* schema = FindBuiltinSchema("33103");
  ASSERT_NE(schema, nullptr);
  EXPECT_EQ(FindBuiltinSchemaUpTo("33103"), schema);
  EXPECT_EQ(FindBuiltinSchemaUpTo("34000"), schema);
  EXPECT_EQ(FindBuiltinSchema("34000"), nullptr);
  EXPECT_EQ(FindBuiltinSchemaUpTo("12000"), nullptr);
  EXPECT_EQ(FindBuiltinSchemaUpTo("x"), nullptr);
}

}  // namespace
