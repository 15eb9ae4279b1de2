// Reads any bytes as transmit data. What can be read is marked and analysed as a part does it,
// saved in each form and read again, and turned into the data of another release.
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

#include "ugw/writer/bodies/NxAttributes.h"
#include "ugw/writer/bodies/SAnalyse.h"
#include "xt/graph/XMT_Trancoder.h"

namespace {

void Require(bool holds) {
  if (!holds) std::abort();
}

void MarkAndAnalyse(XMT_Modifier& graph) {
  using namespace Dtk_Ugw::Parasolid;
  const auto topology = SAnalyse::FindTopology(graph);
  SAnalyse::Body body;
  if (!topology || !AddNxAttributes(graph, *topology, body)) return;
  AnalyseTransmitData(graph, *topology, body);
  Require(body.faces.size() == topology->faces.size());
  Require(body.edges.size() == topology->edges.size());
}

// With schema marks: data of an unknown release can't be read without.
void SaveAndReadAgain(const XMT_Resaver& graph) {
  graph.Save({.hasHeaderSection = true, .isText = true});
  const std::vector<std::byte> saved = graph.Save({.hasSchemaMarks = true});
  const XMT_Resaver again(saved);
  Require(again.Status() != 0 || again.Save() == graph.Save());
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto bytes = std::as_bytes(std::span(data, size));
  XMT_Modifier graph(bytes);
  if (graph.Status() != 0) return 0;
  MarkAndAnalyse(graph);
  SaveAndReadAgain(graph);
  XMT_Trancoder other(bytes);
  if (other.Transcode("31001") == 0) other.Save();
  return 0;
}
