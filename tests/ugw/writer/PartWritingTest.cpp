/*
 * Checks what bodies of the model and ready-made JT data leave behind in a part that starts
 * without a seed. Small helpers build bodies out of wires, points or a single face, and tables of
 * cases pair each body with the answer and the counts expected afterwards. Each case gets a new
 * part, so its counts start at zero. Nothing is saved here: the checks read the lists the part
 * collects in accum, its records and the JT data of its file.
 */
#include "ugw/writer/PartWriting.h"

#include <gtest/gtest.h>

#include <numbers>
#include <vector>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "tests/sources/util/topology/TestBodies.h"
#include "tests/ugw/writer/BarePart.h"
#include "ugw/om/facet/JtBody.h"

namespace {

using namespace Dtk_Ugw;

const PartEntry kEntry = NewEntry("part");
// Shared by many bodies, since the tests count curves and don't look at where they lie.
const Dtk_LinePtr kLine = Dtk_Line::Create({1, 1, 1}, {1, 1, 6});

// Each call makes one more shell, so two calls with a line each differ from one call with two
// lines; the work geometry cases depend on that.
void AddWires(const Dtk_BodyPtr& body, const Dtk_tab<Dtk_CurvePtr>& curves) {
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  shell->AddWire(curves);
  body->AddWireShell(shell);
}

Dtk_BodyPtr WireBody(const Dtk_tab<Dtk_CurvePtr>& curves) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  AddWires(body, curves);
  return body;
}

Dtk_BodyPtr PointBody() {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  shell->AddWirePoints({Dtk_Point::Create(1, 2, 3)});
  body->AddWireShell(shell);
  return body;
}

// Faces are answered with an error, but curves in the same body still get into the part: the mixed
// body gives the error and one wire with two curves. A body with nothing in it is no error, while
// a null body is.
TEST(PartWriting, BodiesOfTheModel) {
  const Dtk_BodyPtr mixed = MakeBlock({1, 2, 3});
  AddWires(mixed, {kLine, kLine});
  struct Case {
    const char* name;
    Dtk_BodyPtr body;
    int answer;
    size_t wires, curves, points;  // in the part afterwards
  };
  const std::vector<Case> cases = {
      {"curves", WireBody({kLine, kLine}), 0, 1, 2, 0},
      {"a point", PointBody(), 0, 1, 0, 1},
      {"faces", MakeBlock({1, 2, 3}), dtkErrorNotYetImplemented, 0, 0, 0},
      {"faces and curves", mixed, dtkErrorNotYetImplemented, 1, 2, 0},
      {"neither", Dtk_Body::Create(), 0, 0, 0, 0},
      {"no body", nullptr, dtkErrorNullPointer, 0, 0, 0}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    BarePart part(kEntry, "/part.prt", 60);
    EXPECT_EQ(WriteDtkBody(part, c.body), c.answer);
    EXPECT_TRUE(part.file.GetParasolidBlocs().empty());
    // Curves and points are summed over all wires, so the number of wires is checked apart from
    // what they hold.
    size_t curves = 0, points = 0;
    for (const Wire& wire : part.accum.wires) {
      curves += wire.curves.size();
      points += wire.points.size();
    }
    EXPECT_EQ(part.accum.wires.size(), c.wires);
    EXPECT_EQ(curves, c.curves);
    EXPECT_EQ(points, c.points);
  }
}

// A body with this surface on one face, in an open shell.
Dtk_BodyPtr FaceBody(const Dtk_SurfacePtr& surface) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  face->SetSurface(surface);
  shell->AddFace(face, Dtk_Orientation::kForward);
  body->AddOpenShell(shell);
  return body;
}

// A body counts as work geometry only if it is one plane, one line or one point and nothing else.
// The remaining cases each miss this in one way, such as a circle in place of a line, or two lines
// in one shell or in two.
TEST(PartWriting, WorkGeometry) {
  const Dtk_SurfacePtr plane =
      Dtk_PlaneSurface::Create({{0, 0, 0}, {0, 0, 1}}, {1, 0, 0}, {0, 1, 0});
  const Dtk_CurvePtr circle = Dtk_Ellipse::CreateCircle({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}}, 5);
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
    BarePart part(kEntry, "/part.prt", 60);
    // Whatever can't be taken gets the same answer as a null body and must leave all three lists
    // empty.
    const bool isTaken = c.planes + c.axes + c.points > 0;
    EXPECT_EQ(AddWorkGeometry(part, c.body), isTaken ? 0 : dtkErrorNullPointer);
    EXPECT_EQ(part.accum.datumPlanes.size(), c.planes);
    EXPECT_EQ(part.accum.datumAxes.size(), c.axes);
    EXPECT_EQ(part.accum.datumPoints.size(), c.points);
  }
}

// The bytes are kept in the file's JT data and not in the record. The record in the chunk, the one
// in accum and the one in the part table must be the same object, not equal copies.
TEST(PartWriting, JtDataStandBesideTheirRecord) {
  BarePart part(kEntry, "/part.prt", 60);
  const std::vector<std::byte> data(5, std::byte{7});
  ASSERT_EQ(AddJtBody(part, data, nullptr), 0);
  const auto& chunks = part.file.jtData.chunks;
  ASSERT_EQ(chunks.size(), 1);
  EXPECT_EQ(chunks[0].bytes, data);
  EXPECT_EQ(chunks[0].record, part.accum.jtBodies.at(0).record);
  EXPECT_EQ(chunks[0].record, part.records->GetFirstInPartTab(139));
}

}  // namespace
