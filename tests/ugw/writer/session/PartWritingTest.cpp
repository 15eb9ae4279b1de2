/*
 * Adds bodies to a fresh part for each case and compares the outcome with a table of counts.
 * WriteDtkBody and AddJtBody are judged by the file that is saved and read back, AddWorkGeometry
 * by what it has collected in the accum of the part, without a save.
 */
#include "ugw/writer/session/PartWriting.h"

#include <gtest/gtest.h>

#include <vector>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "tests/sources/util/topology/TestBodies.h"
#include "tests/ugw/writer/SampleContent.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/part/PartLists.h"

namespace {

using namespace Dtk_Ugw;
using namespace Sample;
namespace PartList = UGS::PartList;

const Dtk_LinePtr kLine = Dtk_Line::Create({1, 1, 1}, {1, 1, 6});

TEST(PartWriting, BodiesOfTheModel) {
  const Dtk_BodyPtr mixed = MakeBlock({1, 2, 3});
  AddWires(mixed, {kLine, kLine});
  struct Case {
    const char* name;
    Dtk_BodyPtr body;
    // An empty body is answered with 0 and writes nothing, a null one with an error. The part must
    // still save after either.
    int answer;
    size_t lines, points, solids;  // in the file afterwards
  };
  const std::vector<Case> cases = {{"curves", WireBody({kLine, kLine}), 0, 2, 0, 0},
                                   {"a point", PointBody(), 0, 0, 1, 0},
                                   {"faces", MakeBlock({1, 2, 3}), 0, 0, 0, 1},
                                   {"faces and curves", mixed, 0, 2, 0, 1},
                                   {"neither", Dtk_Body::Create(), 0, 0, 0, 0},
                                   {"no body", nullptr, dtkErrorNullPointer, 0, 0, 0}};
  // The seed has points of its own, so each case counts what it adds to those of an untouched
  // part.
  const size_t pointsOfSeed = TestPart().Save().Listed(PartList::kPoints).size();
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    TestPart part;
    EXPECT_EQ(WriteDtkBody(*part, c.body), c.answer);
    const SavedPart saved = part.Save();
    EXPECT_EQ(saved.GetFile().GetParasolidBlocs().size(), c.solids);
    EXPECT_EQ(saved.Listed(PartList::kLines).size(), c.lines);
    EXPECT_EQ(saved.Listed(PartList::kPoints).size(), pointsOfSeed + c.points);
  }
}

TEST(PartWriting, WorkGeometry) {
  const Dtk_SurfacePtr plane =
      Dtk_PlaneSurface::Create({{0, 0, 0}, {0, 0, 1}}, {1, 0, 0}, {0, 1, 0});
  const Dtk_CurvePtr circle = Dtk_Ellipse::CreateCircle({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}}, 5);
  // Unlike in the case of two lines, the second line comes in by a call of its own, as a second
  // shell.
  const Dtk_BodyPtr twoShells = WireBody({kLine});
  AddWires(twoShells, {kLine});
  struct Case {
    const char* name;
    Dtk_BodyPtr body;
    size_t planes, axes, points;  // in the part afterwards
  };
  const std::vector<Case> cases = {{"a plane", FaceBody(plane), 1, 0, 0},
                                   {"a line", WireBody({kLine}), 0, 1, 0},
                                   {"a point", PointBody(), 0, 0, 1},
                                   {"a face that is no plane", FaceBody(nullptr), 0, 0, 0},
                                   {"a circle", WireBody({circle}), 0, 0, 0},
                                   {"two lines", WireBody({kLine, kLine}), 0, 0, 0},
                                   {"two shells", twoShells, 0, 0, 0},
                                   {"a solid", MakeBlock({1, 2, 3}), 0, 0, 0},
                                   {"no body", nullptr, 0, 0, 0}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    TestPart part;
    // The answer follows from the counts: a body that yields nothing gets dtkErrorNullPointer even
    // when it is not null. What yields something is a single plane, line or point.
    const bool isTaken = c.planes + c.axes + c.points > 0;
    EXPECT_EQ(AddWorkGeometry(*part, c.body), isTaken ? 0 : dtkErrorNullPointer);
    EXPECT_EQ(part->accum.datumPlanes.size(), c.planes);
    EXPECT_EQ(part->accum.datumAxes.size(), c.axes);
    EXPECT_EQ(part->accum.datumPoints.size(), c.points);
  }
}

TEST(PartWriting, JtDataStandBesideTheirRecord) {
  TestPart part;
  const std::vector<std::byte> data(5, std::byte{7});
  // The five bytes must come back unchanged as one chunk of the file, next to the one record that
  // stands for them among the objects.
  ASSERT_EQ(AddJtBody(*part, data, nullptr), 0);
  const SavedPart saved = part.Save();
  const auto& chunks = saved.GetFile().jtData.chunks;
  ASSERT_EQ(chunks.size(), 1);
  EXPECT_EQ(chunks[0].bytes, data);
  EXPECT_EQ(saved.All<UGS::Facet::JT::Body>().size(), 1);
}

}  // namespace
