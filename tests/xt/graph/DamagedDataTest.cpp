#include <gtest/gtest.h>

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "tests/MemoryRequests.h"
#include "tests/xt/graph/HandmadeData.h"
#include "tests/xt/graph/SampleBodies.h"
#include "xt/graph/XMT_Modifier.h"

namespace {

using Bytes = std::vector<std::byte>;

std::vector<Bytes> Samples() {
  std::vector<Bytes> samples = {SketchedBox(), DataOfLaterRelease(),
                                XMT_Resaver(SketchedBox()).Save({.isText = true})};
  samples.back().pop_back();  // a blank that may be missing
  return samples;
}

TEST(DamagedTransmitData, CutAnywhereTheyAreRefused) {
  for (const Bytes& data : Samples()) {
    ASSERT_EQ(XMT_Lowlevel(data).Status(), 0);
    for (size_t length = 0; length < data.size(); ++length) {
      ASSERT_NE(XMT_Lowlevel(std::span(data).first(length)).Status(), 0) << length;
    }
  }
}

// Whatever can still be read can also be changed and saved. The sanitizers watch this test.
TEST(DamagedTransmitData, WrongBytesDoNoHarm) {
  for (const Bytes& data : Samples()) {
    // The first reading parses the schemas that the data name, once for the process. That memory is
    // none that wrong bytes ask for.
    ASSERT_EQ(XMT_Lowlevel(data).Status(), 0);
    largestMemoryRequest = 0;
    for (size_t place = 0; place + 4 <= data.size(); ++place) {
      for (const std::byte first : {std::byte{0x7F}, std::byte{0xFF}}) {
        Bytes damaged = data;
        std::fill_n(damaged.begin() + static_cast<std::ptrdiff_t>(place), 4, std::byte{0xFF});
        damaged[place] = first;
        XMT_Modifier graph(damaged);
        if (graph.Status() != 0) continue;
        const int group = graph.CreateFeature(1);
        graph.AddFeatureMember(graph.GetNodeCount() / 2, group);
        graph.AddIntAttribute(group, {"group", "00003500"}, {1, 2});
        graph.RemoveFeatures("group");
        graph.Save();
      }
    }
    EXPECT_LT(largestMemoryRequest, 10 * data.size() + 10000);
  }
}

}  // namespace
