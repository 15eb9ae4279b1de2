/*
 * Tests the nodes that hold meshes: pools that split their numbers into blocks, and faces whose
 * surfaces give way to meshes. Graphs are built by hand, changed, saved and then read back with
 * TransmitNodes, which finds nodes by the numbers they had in the graph. For the faces, two graphs
 * are made apart: a body whose spheres carry mesh numbers, and the meshes themselves. The surfaces
 * have to be replaced before the meshes are appended, since appending is what links the two.
 */
#include "xt/graph/MeshNodes.h"

#include <gtest/gtest.h>

#include <vector>

#include "tests/framework/TransmitChecker.h"
#include "tests/framework/TransmitNodes.h"
#include "tests/xt/graph/HandmadeData.h"
#include "xt/graph/XMT_Resaver.h"

namespace {

constexpr int kBody = 12, kShell = 13, kFace = 14, kRegion = 19, kSphere = 53, kMeshList = 74;

XMT_Resaver EmptyGraph() { return XMT_Resaver(HandmadeData("SCH_3101042_31001").Int(0).End()); }

TEST(MeshNodes, PoolsHaveBlocksOfOneSize) {
  XMT_Resaver graph = EmptyGraph();
  std::vector<int> integers(2500);
  for (int i = 0; i < 2500; ++i) integers[static_cast<size_t>(i)] = i;
  // The last argument is the block size as a power of two: 10 means blocks of 1024. The 2500
  // integers need three blocks, which have room for 3072.
  const int pool = CreateIntegerPool(graph, integers, 10);
  const std::vector<Dtk_pnt> vectors = {{1, 2, 9}, {3, 4, 9}, {5, 6, 9}};
  // Two dimensions drop the z of 9. Blocks hold 2 vectors, so the three vectors fill one block and
  // half of another, whose rest is 0.
  const int flat = CreateVectorPool(graph, vectors, 1, {.encoding = 2, .dimension = 2});

  const TransmitNodes nodes(graph.Save());
  EXPECT_EQ(nodes[pool]["n_integers"], 2500);
  EXPECT_EQ(nodes[pool]["n_max_integers"], 3072);
  const auto blocks = nodes[pool].fields.at("teeth");
  ASSERT_EQ(blocks.size(), 3);
  const auto lastBlock = nodes[static_cast<int>(blocks[2])].fields.at("values");
  ASSERT_EQ(lastBlock.size(), 1024);
  // The third block starts at integer 2048, so the last one, 2499, lies at index 451 and the
  // padding begins behind it.
  EXPECT_EQ(lastBlock[2499 - 2048], 2499);
  EXPECT_EQ(lastBlock[2500 - 2048], 0);

  EXPECT_EQ(nodes[flat]["encoding"], 2);
  EXPECT_EQ(nodes[flat]["n_vectors"], 3);
  EXPECT_EQ(nodes[flat]["n_max_vectors"], 4);
  const auto flatBlocks = nodes[flat].fields.at("teeth");
  ASSERT_EQ(flatBlocks.size(), 2);
  using Values = TransmitNodes::Values;
  EXPECT_EQ(nodes[static_cast<int>(flatBlocks[0])].fields.at("values"), (Values{1, 2, 3, 4}));
  EXPECT_EQ(nodes[static_cast<int>(flatBlocks[1])].fields.at("values"), (Values{5, 6, 0, 0}));
}

// A body of faces on spheres, whose centres have the numbers of their meshes as their x.
XMT_Resaver BodyWithMeshNumbers(const std::vector<int>& numbers) {
  XMT_Resaver graph = EmptyGraph();
  // The body is appended first and so becomes node 1, where the test below looks for it.
  const int body = graph.AppendNode(kBody), region = graph.AppendNode(kRegion);
  const int shell = graph.AppendNode(kShell);
  graph.SetField(body, "region", region);
  graph.SetField(region, "body", body);
  graph.SetField(region, "shell", shell);
  graph.SetField(region, "type", 'S');
  graph.SetField(shell, "region", region);
  int previousFace = 0, previousSphere = 0;
  for (const int number : numbers) {
    const int face = graph.AppendNode(kFace), sphere = graph.AppendNode(kSphere);
    graph.SetField(face, "shell", shell);
    graph.SetField(face, "front_shell", shell);
    graph.SetField(face, "surface", sphere);
    graph.SetField(face, "previous", previousFace);
    // For the first face previousFace is 0. Writing to node 0 has no effect, so the loop needs no
    // special case here.
    graph.SetField(previousFace, "next", face);
    graph.SetField(previousFace, "next_front", face);
    graph.SetField(sphere, "owner", face);
    graph.SetField(sphere, "previous", previousSphere);
    graph.SetField(previousSphere, "next", sphere);
    // A single number written to "centre" sets its first coordinate, the x.
    graph.SetRealField(sphere, "centre", number);
    // Shell and body name only the first face and the first sphere; the others are reached through
    // the "next" fields.
    if (previousFace == 0) {
      graph.SetField(shell, "face", face);
      graph.SetField(shell, "front_face", face);
      graph.SetField(body, "boundary_surface", sphere);
    }
    previousFace = face;
    previousSphere = sphere;
  }
  return graph;
}

// Each mesh is a point whose x is its number. Their list and a deleted node lie among them.
XMT_Resaver MeshesUpTo(int count) {
  XMT_Resaver graph = EmptyGraph();
  for (int number = 1; number <= count; ++number) {
    graph.AppendNode(kMeshList, 1);
    // The deleted node leaves a gap, so the number of a mesh can't be worked out from its node
    // number. It follows from the order of the meshes alone.
    graph.DeleteNode(graph.CreateIntValuesNode(5));
    // A power of 0 gives blocks of one vector, so each pool has a single block that starts with
    // the mesh number.
    const int point = CreateVectorPool(graph, std::vector<Dtk_pnt>{{double(number), 0, 0}}, 0);
    CreateMesh(graph, {.positions = point}, 1);
  }
  return graph;
}

TEST(MeshNodes, EachFaceGetsTheMeshOfItsNumber) {
  // Any number above the three meshes appended below will do.
  constexpr int kNoMesh = 7;
  // The numbers are out of order, so handing out meshes in the order of the faces would fail: the
  // first face must get the second mesh.
  const std::vector<int> numbers = {2, 1, kNoMesh, 3};
  XMT_Resaver graph = BodyWithMeshNumbers(numbers);
  for (const int face : graph.CollectNodes(kFace)) {
    EXPECT_NE(ReplaceFaceSurfaceByMesh(graph, face), 0);
    EXPECT_EQ(ReplaceFaceSurfaceByMesh(graph, face), 0);  // it has a mesh now
  }
  AppendGraph(graph, MeshesUpTo(3));
  AppendGraph(graph, MeshesUpTo(1));  // changes nothing for those that have theirs

  const TransmitNodes nodes(graph.Save());
  EXPECT_EQ(nodes.OfType(kSphere), std::vector<int>());
  // The new surfaces hang on the body in the order of the faces, so surfaces[i] belongs to
  // numbers[i].
  const std::vector<int> surfaces = nodes.Chain(nodes[1].Ref("boundary_mesh"), "next");
  ASSERT_EQ(surfaces.size(), numbers.size());
  for (size_t i = 0; i < numbers.size(); ++i) {
    const TransmitNodes::Node& surface = nodes[surfaces[i]];
    // Owner and surface must name each other, or the face would still lead to the sphere that is
    // gone.
    EXPECT_EQ(nodes[surface.Ref("owner")].Ref("surface"), surfaces[i]);
    const int mesh = surface.Ref("psm_imesh");
    if (numbers[i] == kNoMesh) {
      EXPECT_EQ(mesh, 0);
      continue;
    }
    // Follows mesh, pool and block to the x of the only point. For the first face that has to be
    // 2.
    const int block = nodes[nodes[mesh].Ref("position_pool")].Ref("teeth");
    EXPECT_EQ(nodes[block]["values"], numbers[i]);
  }
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf({graph.Save()}), "");
  }
}

}  // namespace
