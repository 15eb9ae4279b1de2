/*
 * Checks how the fields of single nodes are written and read by name: numbers, arrays, ids,
 * chains, references and transforms. Each test reads a graph without nodes from handmade data and
 * appends just the nodes it needs. Values that don't fit, unknown names and links to nothing have
 * fixed results here, which callers may rely on.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "sources/util/entities/Dtk_Info.h"
#include "tests/xt/graph/HandmadeData.h"
#include "xt/graph/XMT_Lowlevel_Accessors.h"

namespace {

constexpr int kBody = 12, kShell = 13, kHalfedge = 17, kIntValues = 82, kTransform = 100;

XMT_Lowlevel_Accessors EmptyGraph() {
  return XMT_Lowlevel_Accessors(HandmadeData("SCH_3200000_32001").Int(0).End());
}

TEST(NodeAccessors, NumbersTakeTheTypeOfTheirField) {
  XMT_Lowlevel_Accessors graph = EmptyGraph();
  const int body = graph.AppendNode(kBody);
  // The field keeps one signed byte, so 300 is stored as 300 - 256 = 44. Below, the byte of -2
  // reads as 256 - 2 = 254 through GetByteField.
  graph.SetField(body, "body_type", 300);
  EXPECT_EQ(graph.GetIntField(body, "body_type"), 44);
  graph.SetField(body, "body_type", -2);
  EXPECT_EQ(graph.GetIntField(body, "body_type"), -2);
  EXPECT_EQ(graph.GetByteField(body, "body_type"), 254);
  // The fraction is cut off towards zero; rounding down would give -8.
  graph.SetRealField(body, "highest_node_id", -7.9);
  EXPECT_EQ(graph.GetIntField(body, "highest_node_id"), -7);
  graph.SetField(body, "res_size", 1000);
  EXPECT_EQ(graph.GetRealField(body, "res_size"), 1000);
  // The integer getter doesn't convert a field of reals. It gives 0, as it does for a name that
  // the node type lacks.
  EXPECT_EQ(graph.GetIntField(body, "res_size"), 0);
  EXPECT_EQ(graph.GetIntField(body, "no_such_field"), 0);
}

TEST(NodeAccessors, AnIdGoesIntoAnAttributeSetThatNobodyElseHolds) {
  XMT_Lowlevel_Accessors graph = EmptyGraph();
  const int shell = graph.AppendNode(kShell);
  graph.SetField(shell, "node_id", 70'000);
  const Dtk_InfoPtr shared = Dtk_Info::Create();
  // With two pointers to one set, SetInfoId has to give info a set of its own, or the id would
  // show through shared as well.
  Dtk_InfoPtr info = shared;
  graph.SetInfoId(info, shell);
  EXPECT_EQ(info->GetId(), 70'000);
  EXPECT_NE(shared->GetId(), 70'000);
}

TEST(NodeAccessors, ArraysEndWhereTheyEnd) {
  XMT_Lowlevel_Accessors graph = EmptyGraph();
  const int values = graph.AppendNode(kIntValues, 2), behind = graph.CreateIntValuesNode(5);
  graph.SetArrayField(values, "values", std::vector{1, 2, 3});
  // The node has room for two values, so the 3 above and this write to index 2 are dropped. The 5
  // in the node created next must survive both.
  graph.SetField(values, "values", 4, 2);
  EXPECT_EQ(graph.GetIntArrayField(values, "values"), (std::vector{1, 2}));
  EXPECT_EQ(graph.GetIntField(behind, "values"), 5);
  EXPECT_EQ(graph.GetIntField(graph.AppendNode(kIntValues), "values"), 0);
}

TEST(NodeAccessors, ChainsEndAtNothingOrAtTheirStart) {
  XMT_Lowlevel_Accessors graph = EmptyGraph();
  const int shell = graph.AppendNode(kShell);
  const int a = graph.AppendNode(kHalfedge), b = graph.AppendNode(kHalfedge);
  graph.SetField(shell, "face", a);
  graph.SetField(a, "forward", b);
  EXPECT_EQ(graph.CollectChain(shell, "face"), (std::vector{a, b}));
  // Now the chain is a ring, and the walk has to stop when it comes back to a.
  graph.SetField(b, "forward", a);
  EXPECT_EQ(graph.CollectChain(shell, "face"), (std::vector{a, b}));
  EXPECT_EQ(graph.CollectChain(shell, "edge"), std::vector<int>());
  // The field "forward" of a still names b, but a deleted node ends the chain as 0 does.
  graph.DeleteNode(b);
  EXPECT_EQ(graph.CollectChain(shell, "face"), std::vector{a});
}

TEST(NodeAccessors, OnlyReferencesToNodesAreShifted) {
  XMT_Lowlevel_Accessors graph = EmptyGraph();
  const int shell = graph.AppendNode(kShell);
  graph.SetField(shell, "node_id", 4);
  graph.SetField(shell, "face", 7);
  // Only the 7 in "face" moves, to 107. The id is a plain number, and a reference of 0 must go on
  // meaning no node.
  graph.ShiftNodeRefs(shell, 100);
  EXPECT_EQ(graph.GetNodeId(shell), 4);
  EXPECT_EQ(graph.GetNodeRefField(shell, "face"), 107);
  EXPECT_EQ(graph.GetNodeRefField(shell, "edge"), 0);
}

TEST(NodeAccessors, ATransformHasItsAxesInColumns) {
  XMT_Lowlevel_Accessors graph = EmptyGraph();
  const int node = graph.AppendNode(kTransform);
  // A quarter turn about Z: x goes to y.
  graph.SetRealArrayField(node, "rotation_matrix", std::vector<double>{0, -1, 0, 1, 0, 0, 0, 0, 1});
  graph.SetRealArrayField(node, "translation_vector", std::vector<double>{0.001, 0.002, 0.003});
  graph.SetRealField(node, "scale", 1);
  const Dtk_transfo transform = graph.GetTransformField(node, 1000);
  // The matrix is given row by row. Its first column times 10 is (0, 10, 0), and the translation
  // times 1000 is (1, 2, 3), which add up to (1, 12, 3). Axes in rows would give (1, -8, 3).
  EXPECT_EQ(transform.TransformPoint({10, 0, 0}), (Dtk_pnt{1, 12, 3}));
  EXPECT_TRUE(graph.GetTransformField(0, 1000).IsIdentity());
}

}  // namespace
