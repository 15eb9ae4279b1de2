// Curves and points that go into a body come out of it again.
#include <gtest/gtest.h>

#include "tests/sources/util/topology/TestBodies.h"

namespace {

using Ends = std::pair<Dtk_pnt, Dtk_pnt>;

Ends EndsOf(const Dtk_CurvePtr& curve) { return {curve->StartPoint(), curve->EndPoint()}; }

std::vector<Ends> EndsOf(const Dtk_tab<Dtk_CurvePtr>& curves) {
  std::vector<Ends> ends;
  for (const Dtk_CurvePtr& curve : curves) ends.push_back(EndsOf(curve));
  return ends;
}

// The three lines form a chain, but the second runs against it: it ends at (1, 0, 0), where the
// first ends, and starts at (5, 5, 5), where the third starts. So a wire that turned its curves to
// follow the chain would not compare equal.
const std::vector<Ends> kSegments = {
    {{0, 0, 0}, {1, 0, 0}}, {{5, 5, 5}, {1, 0, 0}}, {{5, 5, 5}, {0, 0, 7}}};

Dtk_tab<Dtk_CurvePtr> Segments() {
  Dtk_tab<Dtk_CurvePtr> curves;
  for (const auto& [start, end] : kSegments) curves.PushBack(Dtk_Line::Create(start, end));
  return curves;
}

TEST(WireExtraction, WireGivesItsCurvesBack) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  shell->AddWire(Segments());
  body->AddWireShell(shell);
  EXPECT_TRUE(body->HasWires());
  EXPECT_FALSE(body->HasFaces());
  // A copied body has to give the same curves in the same order as the body itself.
  for (const Dtk_BodyPtr& each : {body, Dtk_Body::CreateCopy(*body)}) {
    EXPECT_EQ(EndsOf(each->GetWireCurves()), kSegments);
    EXPECT_EQ(EndsOf(each->GetWireCurvesAndPoints().curves), kSegments);
    EXPECT_TRUE(each->GetWireCurvesAndPoints().points.IsEmpty());
  }
  // The reversed curve belongs to the caller. If the body handed out its own curve, the next call
  // would return the first segment turned.
  body->GetWireCurves()[0]->Reverse();
  EXPECT_EQ(EndsOf(body->GetWireCurves()), kSegments) << "what came out is a copy";
}

TEST(WireExtraction, CurvesFollowTheSenseOfTheirWire) {
  const auto turned = [](const Ends& ends) { return Ends(ends.second, ends.first); };
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  shell->AddWire(Segments());
  body->AddWireShell(shell);
  const Dtk_LoopPtr loop = body->GetEntities<Dtk_Loop>()[0];
  // Reversing one coedge turns only its own curve; the order and the neighbours stay.
  loop->GetCoedge(1)->coedge->SetOrientation(Dtk_Orientation::kReversed);
  EXPECT_EQ(EndsOf(body->GetWireCurves()),
            (std::vector{kSegments[0], turned(kSegments[1]), kSegments[2]}));
  // Reversing the loop changes the order in which the curves come out, here from 0, 1, 2 to 2, 1,
  // 0, but leaves the direction of each as its coedge gives it.
  loop->SetOrientation(Dtk_Orientation::kReversed);
  EXPECT_EQ(EndsOf(body->GetWireCurves()),
            (std::vector{kSegments[2], turned(kSegments[1]), kSegments[0]}));
  // Flipping works on each coedge and not on the order: curves 2 and 0 are turned now, and curve
  // 1, reversed before, is back in its first direction.
  loop->FlipCoedgeOrientations();
  EXPECT_EQ(EndsOf(body->GetWireCurves()),
            (std::vector{turned(kSegments[2]), kSegments[1], turned(kSegments[0])}));
}

TEST(WireExtraction, PointsAndAttributesComeBack) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  body->AddOpenShell(shell);  // the shell is filled when it hangs in the body already
  const Dtk_PointPtr point = Dtk_Point::Create(1, 2, 3);
  point->SetName("centre");
  shell->AddWirePoints({point, Dtk_Point::Create(4, 5, 6)});
  shell->AddWire({Dtk_Line::Create({0, 0, 0}, {1, 0, 0})});
  // Points and curves come out in separate lists, so the wire of points adds nothing to the count
  // of curves, and the name of a point has to survive both the extraction and the copy.
  for (const Dtk_BodyPtr& each : {body, Dtk_Body::CreateCopy(*body)}) {
    const Dtk_Body::Wires wires = each->GetWireCurvesAndPoints();
    ASSERT_EQ(wires.points.Count(), 2);
    EXPECT_EQ(wires.points[0]->GetPoint(), (Dtk_pnt{1, 2, 3}));
    EXPECT_EQ(wires.points[0]->GetName(), "centre");
    EXPECT_EQ(wires.points[1]->GetPoint(), (Dtk_pnt{4, 5, 6}));
    EXPECT_EQ(wires.curves.Count(), 1);
    EXPECT_EQ(each->GetWireCurves().Count(), 1);
  }
  // What a wire holds depends on how it was added: points are kept as vertices, curves as edges.
  // Two wires were added, so index 2 is the first one out of range.
  EXPECT_EQ((*shell->GetWireVertices(0))[1]->GetType(), DTK_TYPE_VERTEX);
  EXPECT_EQ((*shell->GetWireVertices(1))[0]->GetType(), DTK_TYPE_EDGE);
  EXPECT_EQ(shell->GetWireCurves(2).status, dtkErrorOutOfRange);
}

TEST(WireExtraction, OpenShellInAVisibleVolumeCountsOnce) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_LumpPtr lump = Dtk_Lump::Create(body);
  Dtk_VolumePtr volume = Dtk_Volume::Create(body);
  body->AddLump(lump);
  lump->AddVolume(volume);
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  shell->AddWire(Segments());
  // The shell hangs in a volume that the body reaches through its lump. Were it visited a second
  // time as an open shell, six curves would come out instead of three.
  body->AddOpenShell(shell, volume);
  EXPECT_EQ(EndsOf(body->GetWireCurves()), kSegments);
}

// The boundary of each face comes out as a closed chain, each edge once in each direction.
TEST(WireExtraction, WireframeOfABlock) {
  const Dtk_BodyPtr body = MakeBlock({1, 2, 3});
  const Dtk_Result<Dtk_BodyPtr> copy = body->CreateWireframeCopy();
  ASSERT_EQ(copy.status, dtkNoError);
  EXPECT_TRUE(body->HasFaces());
  EXPECT_FALSE(copy.value->HasFaces());
  const Dtk_tab<Dtk_CurvePtr> curves = copy.value->GetWireCurves();
  // Six faces with four edges each make 24 curves, which is each of the 12 edges twice.
  ASSERT_EQ(curves.Count(), 24);
  Dtk_dir sum;
  for (size_t i = 0; i < curves.Count(); ++i) {
    // Curves come in groups of four, one for each face, and the last of a group leads back to its
    // first: 3 is followed by 0, and 7 by 4.
    const size_t next = i % 4 == 3 ? i - 3 : i + 1;
    EXPECT_EQ(curves[i]->EndPoint(), curves[next]->StartPoint()) << i;
    sum += curves[i]->EndPoint() - curves[i]->StartPoint();
  }
  // Each edge is run through in both directions, so all the differences cancel out. Closed chains
  // alone would give this sum too; together with the count it backs up the pairing.
  EXPECT_EQ(sum, Dtk_dir());
}

TEST(WireExtraction, WireframeTellsWhatIsMissing) {
  const Dtk_BodyPtr body = MakeBlock({1, 2, 3});
  const Dtk_tab<Dtk_EdgePtr> edges = body->GetEntities<Dtk_Edge>();
  edges[0]->SetCurve(nullptr);
  EXPECT_EQ(body->CreateWireframeCopy().status, dtkWarningTopologyIncomplete);
  // The edge still has no curve, yet after this call on its coedge the copy no longer counts as
  // incomplete.
  edges[0]->GetCoedge(1).value->InitUseAttribute();
  EXPECT_EQ(body->CreateWireframeCopy().status, dtkNoError);
  // With no curve left on any edge there is nothing to build a wireframe from, which is an error
  // and no longer a warning.
  for (const Dtk_EdgePtr& edge : edges) edge->SetCurve(nullptr);
  EXPECT_EQ(body->CreateWireframeCopy().status, dtkTopologyFaceHasNo3DGeom);
}

}  // namespace
