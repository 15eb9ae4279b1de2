// Reads any bytes as transmit data. What can be read is changed as a part changes it, saved and
// read again.
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <span>

#include "xt/graph/XMT_Modifier.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  XMT_Modifier graph(std::as_bytes(std::span(data, size)));
  if (graph.Status() != 0) return 0;
  constexpr int kFace = 14;
  graph.RemoveFeatures("UG2/CMOD_FEAT_ATTRIBUTE");
  graph.RemoveAttributes("SDL/TYSA_COLOUR");
  const int group = graph.CreateFeature(1);
  for (const int face : graph.CollectNodes(kFace)) {
    graph.AddFeatureMember(face, group);
    graph.AddIntAttribute(face, {"UG2/CMOD_FACR_ATTRIBUTE", "00003600"}, {13, face});
  }
  graph.Save({.hasHeaderSection = true, .isText = true});
  const std::vector<std::byte> saved = graph.Save();
  const XMT_Resaver again(saved);
  // Data of an unknown release can be read only with the differences that they brought.
  if (again.Status() == 0 && again.Save() != saved) std::abort();
  return 0;
}
