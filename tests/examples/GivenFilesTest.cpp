#include "examples/save_model/GivenFiles.h"

#include <gtest/gtest.h>

#include <fstream>
#include <stdexcept>

#include "tests/TemporaryFolder.h"

namespace ZEK {
namespace {

TEST(GivenFiles, BecomePartsWithTheVersionOfTheirSchema) {
  const TemporaryFolder folder;
  const struct {
    const char* file;
    std::string content;
    int version;
  } cases[] = {
      {"歯車.x_t",
       "**ABC\nT51 : TRANSMIT FILE created by modeller version 330000017 SCH_3300000_32001", 33},
      {"block.x_b", "PS" + std::string(3, '\0') + "\x11SCH_1800000_18007", 18},
      {"old.x_t", "T SCH_701115_7007", 7},
      {"FLANSCH_2.x_t", "**PART1;FILE=FLANSCH_2.x_t;\n**END_OF_HEADER**\nT SCH_1800000_18007", 18},
  };
  std::vector<std::string> paths;
  for (const auto& c : cases) {
    paths.push_back(folder / c.file);
    std::ofstream(paths.back(), std::ios::binary) << c.content;
  }
  const MemoryModel model = ModelOfBodies(paths);
  size_t next = 0;
  for (const auto& entity : model.Entities()) {
    const auto* body = dynamic_cast<const MemoryBrep*>(entity.get());
    if (!body) continue;
    const TransmitData& data = body->ParasolidBodies()[0]->at(0);
    EXPECT_EQ(data.version, cases[next].version);
    EXPECT_EQ(data.bytes.size(), cases[next].content.size());
    ++next;
  }
  EXPECT_EQ(next, std::size(cases));
}

TEST(GivenFiles, AreRefusedWithTheirName) {
  const TemporaryFolder folder;
  std::ofstream(folder / "picture.x_t") << "no transmit data";
  for (const char* name : {"missing.x_t", "picture.x_t", ""}) {
    try {
      ModelOfBodies({folder / name});
      ADD_FAILURE() << name;
    } catch (const std::runtime_error& refused) {
      EXPECT_TRUE(std::string(refused.what()).ends_with(folder / name)) << refused.what();
    }
  }
}

}  // namespace
}  // namespace ZEK
