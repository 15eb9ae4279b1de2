// Wires and points as bodies of their own.
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "tests/framework/TransmitChecker.h"
#include "tests/xt/BodyRules.h"
#include "tests/xt/writer/WriterSession.h"
#include "xt/graph/XMT_Lowlevel_Accessors.h"
#include "xt/model/DtkParasolidWriteContext.h"

namespace {

using namespace testing;
using Wires = WriterSession;
using Curves = Dtk_tab<Dtk_CurvePtr>;

enum class Form { kCurves, kEdges, kKeptEdges };

// Edges share the vertices at one place.
Dtk_BodyPtr WireOf(const Curves& curves, Form form) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  shell->AddWire(curves);
  body->AddWireShell(shell);
  if (form == Form::kCurves) return body;
  if (form == Form::kKeptEdges) body->EditInfo().AddAttribute("_dtk_read_xtgeom", 1);
  const auto vertexAt = [&](const Dtk_pnt& point) {
    for (const Dtk_VertexPtr& known : body->GetEntities<Dtk_Vertex>()) {
      if (known->GetPoint()->GetPoint().IsEqual(point, 1e-3)) return known;
    }
    const Dtk_VertexPtr vertex = Dtk_Vertex::Create(body);
    vertex->SetPoint(Dtk_Point::Create(point));
    return vertex;
  };
  for (const Dtk_EdgePtr& edge : body->GetEntities<Dtk_Edge>()) {
    const Dtk_CurvePtr curve = edge->GetCurve(Dtk_Edge::Trim::kAsStored);
    edge->SetStartVertex(vertexAt(curve->GetStartPoint()));
    edge->SetEndVertex(vertexAt(curve->GetEndPoint()));
  }
  return body;
}

Dtk_CurvePtr Line(const Dtk_pnt& start, const Dtk_pnt& end) { return Dtk_Line::Create(start, end); }

struct WireCase {
  const char* name;
  Curves curves;
  size_t edges, vertices;
  double length;
};

std::vector<WireCase> WireCases(Form form) {
  const Dtk_EllipsePtr circle = Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, {1, 0, 0}}, 5);
  const Dtk_CurvePtr loop = Dtk_NurbsCurve::Create(
      3, {0, 0, 0, 0, 1, 2, 2, 2, 2}, {{0, 0, 0}, {5, 0, 0}, {0, 9, 0}, {-5, 0, 0}, {0, 0, 0}}, {});
  const Dtk_CurvePtr corner = Dtk_NurbsCurve::Create(
      2, {0, 0, 0, 1, 1, 2, 2, 2},
      {{0, 0, 0}, {500, 0, 0}, {1000, 0, 0}, {1000, 500, 0}, {1000, 1000, 0}}, {});
  const Dtk_CurvePtr straight =
      Dtk_NurbsCurve::Create(1, {0, 0, 1, 2, 2}, {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}, {});
  const size_t legs = form == Form::kCurves ? 1 : 2;  // a polyline, or cut at its corner
  return {{"triangle, one side backwards",
           {Line({0, 0, 0}, {3, 0, 0}), Line({3, 4, 0}, {3, 0, 0}), Line({3, 4, 0}, {0, 0, 0})},
           3,
           3,
           12},
          {"circle", {circle}, 1, 1, 10 * M_PI},
          {"closed spline", {loop}, 2, 2, loop->GetLength()},
          {"L", {corner}, 2, 3, 2000},
          {"straight spans", {straight}, legs, legs + 1, 7},
          {"two chains", {Line({0, 0, 0}, {3, 0, 0}), Line({0, 5, 0}, {3, 5, 0})}, 2, 4, 6}};
}

TEST_F(Wires, KeepTheirShape) {
  std::vector<std::vector<std::byte>> all;
  for (const Form form : {Form::kCurves, Form::kEdges, Form::kKeptEdges}) {
    for (const int healing : {0, 16}) {
      Dtk_API::GetAPI()->EditConfiguration().HEALING = healing;  // value mode
      for (const WireCase& c : WireCases(form)) {
        if (form == Form::kKeptEdges && c.vertices > c.edges + 1) continue;  // no kernel makes that
        SCOPED_TRACE(Message() << c.name << ", form " << static_cast<int>(form));
        all.push_back(Write({WireOf(c.curves, form)}));
        const std::vector<BodyReport> bodies = CheckBodies(all.back());
        ASSERT_EQ(bodies.size(), 1u);
        EXPECT_THAT(bodies[0].faults, IsEmpty());
        EXPECT_EQ(bodies[0].type, BodyReport::kWire);
        EXPECT_EQ(bodies[0].counts, (BodyCounts{0, 0, c.edges, c.vertices}));
        EXPECT_NEAR(bodies[0].length, c.length, 1e-3 * c.length);
      }
    }
  }
  EXPECT_THAT(Text("log"), HasSubstr(" Warning : Converting NURBS of degree 1 to POLYLINE   \n"));
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf(all), "");
  }
}

TEST_F(Wires, AVertexCoversTheGapBetweenItsCurves) {
  for (const Form form : {Form::kCurves, Form::kEdges}) {
    const auto data =
        Write({WireOf({Line({0, 0, 0}, {3, 0, 0}), Line({3.0005, 0, 0}, {3.0005, 4, 0})}, form)});
    const XMT_Lowlevel_Accessors graph(data);
    std::vector<double> tolerances;
    for (const int vertex : graph.CollectNodes(kXmtVertex))
      tolerances.push_back(graph.GetRealField(vertex, "tolerance"));
    EXPECT_THAT(tolerances, ElementsAre(DoubleNear(5e-7, 1e-15), graph.kNullReal, graph.kNullReal));
    EXPECT_THAT(CheckBodies(data).at(0).faults, IsEmpty());
  }
}

TEST_F(Wires, AnEdgeKeepsItsWayBetweenRoundedVertices) {
  const Dtk_CurvePtr circle = Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, {1, 0, 0}}, 5);
  const Dtk_CurvePtr quarter = Dtk_Ellipse::CreateCircle({{}, {0, 0, 1}, {1, 0, 0}}, 5);
  quarter->TrimByParameters(M_PI / 2, 0);
  struct Case {
    Dtk_CurvePtr curve;
    Dtk_dir toEndVertex;  // from the end of the curve
    BodyCounts counts;
    double length;
  };
  for (const Case& c : {Case{circle, {0, 1e-6, 0}, {0, 0, 1, 1}, 10 * M_PI},
                        {circle, {0, -1e-6, 0}, {0, 0, 1, 1}, 10 * M_PI},
                        {circle, {0, 8e-6, 0}, {0, 0, 1, 1}, 10 * M_PI},
                        {circle->ToNurbs(), {0, 1e-6, 0}, {0, 0, 2, 2}, 10 * M_PI},
                        {quarter, {0, 1e-4, 0}, {0, 0, 1, 2}, 2.5 * M_PI}}) {
    const Dtk_BodyPtr body = WireOf({c.curve}, Form::kEdges);
    const Dtk_VertexPtr end = Dtk_Vertex::Create(body);
    end->SetPoint(Dtk_Point::Create(c.curve->GetEndPoint() + c.toEndVertex));
    body->GetEntities<Dtk_Edge>()[0]->SetEndVertex(end);
    const BodyReport report = CheckBodies(Write({body})).at(0);
    EXPECT_THAT(report.faults, IsEmpty());
    EXPECT_EQ(report.counts, c.counts);
    EXPECT_NEAR(report.length, c.length, 1e-3);
  }
}

TEST_F(Wires, APolylineStaysOneAndALineWithoutLengthIsReported) {
  const Dtk_CurvePtr corner =
      Dtk_Polyline::Create(Dtk_tab<Dtk_pnt>{{0, 0, 0}, {3, 0, 0}, {3, 4, 0}});
  const Dtk_BodyPtr body = WireOf({corner}, Form::kCurves);
  const Dtk_CurvePtr spot = Line({9, 9, 9}, {9, 9, 9 + 1e-9});
  spot->EditInfo().SetId(77);
  body->GetOpenShell(0).value->AddWire({spot});
  const XMT_Lowlevel_Accessors graph(Write({body}, dtkErrorCannotCompute));
  EXPECT_EQ(graph.CollectNodes(kXmtPolyline).size(), 1u);
  EXPECT_THAT(CheckBodies(graph).at(0).faults, IsEmpty());
  EXPECT_NEAR(CheckBodies(graph).at(0).length, 7, 1e-9);
  EXPECT_THAT(Text("log"), HasSubstr("Wire frame not written\tF/E/V ID :\t    77"));
}

TEST_F(Wires, EdgesTakeWhatIsSaidOfThem) {
  for (const Form form : {Form::kCurves, Form::kEdges, Form::kKeptEdges}) {
    const Dtk_BodyPtr body = WireOf({Line({0, 0, 0}, {3, 0, 0})}, form);
    const Dtk_EdgePtr edge = body->GetEntities<Dtk_Edge>()[0];
    const Dtk_CurvePtr curve = edge->GetCurve(Dtk_Edge::Trim::kAsStored);
    for (Dtk_Info* info : {&edge->EditInfo(), &curve->EditInfo()}) {
      info->SetColor({1, 2, 3, 255});
      info->SetId(40);
      info->SetName("leg");
      info->SetPN("number");
    }
    std::vector<std::byte> data;
    writer.OpenBuffer(data);
    writer.WriteBody(body);
    const auto& nodes = writer.GetContext()->model.Nodes();
    const DtkXtNode& node = **std::ranges::find(nodes, kXmtEdge, &DtkXtNode::type);
    const auto& set = node.GetExtras().attributes;
    ASSERT_TRUE(set);
    EXPECT_EQ(std::tuple(set->colour.green, set->id, set->name, set->persistentName),
              std::tuple(2, 40, "leg", "number"));
  }
}

TEST_F(Wires, EachPointIsABody) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  const Dtk_PointPtr named = Dtk_Point::Create(1, 2, 3);
  named->EditInfo().SetId(40);
  shell->AddWirePoints({named, Dtk_Point::Create(4, 5, 6)});
  body->AddWireShell(shell);
  const auto data = Write({body});
  const XMT_Lowlevel_Accessors graph(data);
  const int vertex = graph.CollectNodes(kXmtVertex).at(0);
  EXPECT_EQ(graph.GetNodeId(vertex), 40);
  EXPECT_NE(graph.GetNodeRefField(vertex, "attributes_features"), 0);
  EXPECT_EQ(graph.GetNodeType(graph.GetNodeRefField(vertex, "owner")), kXmtShell);
  std::vector<Dtk_pnt> points;
  for (const BodyReport& report : CheckBodies(data)) {
    EXPECT_THAT(report.faults, IsEmpty());
    points.push_back(
        *graph.GetVectorField(graph.GetNodeRefField(report.node, "boundary_point"), "pvec"));
  }
  EXPECT_THAT(points, ElementsAre(Dtk_pnt(0.001, 0.002, 0.003), Dtk_pnt(0.004, 0.005, 0.006)));
  if (TransmitChecker::IsPresent()) {
    EXPECT_EQ(TransmitChecker::FaultsOf({data}), "");
  }
}

}  // namespace
