// Records that no conversion makes, kept values and ids: from nodes made by hand, in both forms.
#include <gmock/gmock.h>

#include <set>

#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_IntersectCurve.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/surfaces/Dtk_BlendSurface.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_MeshSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "tests/xt/records/HandmadeNodes.h"
#include "xt/convert/SurfaceConversion.h"
#include "xt/records/NodeValues.h"

namespace {

using testing::ElementsAre;

// Runs each test four times. The first parameter chooses text or binary, the second value mode, in
// which the records must come from the values kept beforehand because the entities are gone when
// the nodes are written. Tests make nodes through Geometry or Surface, note them, and call Read
// once at the end, when their indices are those of the records.
struct NodeRecords : testing::TestWithParam<std::tuple<bool, bool>> {
  NodeRecords() { context.options.isValueMode = std::get<1>(GetParam()); }

  XMT_Lowlevel_Accessors Read() { return WriteAndRead(context, std::get<0>(GetParam())); }
  DtkXtNode& Geometry(XMT_NodeType type, const Dtk_EntityPtr& entity, int records = 1) {
    DtkXtNode& node = context.model.CreateNode(type, entity);
    // A node may write several records in a row, and the count reserves their indices. It has to
    // be right before writing, as later nodes are numbered behind them.
    node.ownRecordCount = records;
    KeepValues(context, node);
    return node;
  }
  const DtkXtNode& Surface(const Dtk_SurfacePtr& surface) {
    return *ConvertSurface(context, surface, XtSharing::kShared);
  }

  DtkParasolidWriteContext context;
};
INSTANTIATE_TEST_SUITE_P(TextAndValueMode, NodeRecords,
                         testing::Combine(testing::Bool(), testing::Bool()));

TEST_P(NodeRecords, OpenConics) {
  context.options.translation = {1, 0, 0};
  const Dtk_ConicPlacement place{{10, 20, 30}, {0, 0, 1}, {0, 1, 0}};
  const DtkXtNode& parabola = Geometry(kXmtParabola, Dtk_Parabola::Create(place, 2));
  const DtkXtNode& hyperbola = Geometry(kXmtHyperbola, Dtk_Hyperbola::Create(place, 3, 4));
  const auto graph = Read();
  // Lengths are divided by 1000 and the translation is added afterwards, without being divided: 10
  // / 1000 + 1 = 1.01. Directions are neither scaled nor moved.
  EXPECT_EQ(graph.GetVectorField(parabola.index, "centre"), Dtk_pnt(1.01, 0.02, 0.03));
  EXPECT_EQ(graph.GetVectorField(parabola.index, "x_axis"), Dtk_pnt(0, 1, 0));
  EXPECT_EQ(graph.GetRealField(parabola.index, "focal_length"), 0.002);
  EXPECT_EQ(graph.GetRealField(hyperbola.index, "semi_axis"), 0.003);
  EXPECT_EQ(graph.GetRealField(hyperbola.index, "semi_imag_axis"), 0.004);
}

TEST_P(NodeRecords, IntersectionsAndBlends) {
  const Dtk_Limit terminator{'T', {{0, 0, 9}, {0, 0, 8}}}, help{'H', {{7, 0, 0}}};
  // The three records are the curve itself, its chart and one limit, as the start has none. The
  // blend below needs three as well, for itself and its two limits.
  DtkXtNode& spine =
      Geometry(kXmtIntersection,
               Dtk_IntersectCurve::Create(
                   {5, 1, 2, 0.1, {{0, 0, 0}, {0, 0, 9}}, {std::nullopt, terminator}}),
               3);
  DtkXtNode& blend =
      Geometry(kXmtBlendedEdge, Dtk_BlendSurface::Create({'R', {3, -3}, {help, help}}), 3);
  DtkXtNode& bound = Geometry(kXmtBlendBound, Dtk_BlendBound::Create(1));
  // The curve has two owners in different chains, and both are written into its array of surfaces,
  // the member chain first. The blend and its spine name each other, so at least one reference
  // points to a record that comes later.
  spine.SetOwner(XtChain::kMember, &bound);
  spine.SetOwner(XtChain::kOnGeometry, &blend);
  blend.SetPartner(&spine);
  bound.SetPartner(&blend);
  const auto graph = Read();

  EXPECT_THAT(graph.GetNodeRefArrayField(spine.index, "surface"),
              ElementsAre(bound.index, blend.index));
  const int chart = graph.GetNodeRefField(spine.index, "chart"),
            end = graph.GetNodeRefField(spine.index, "end");
  EXPECT_EQ(graph.GetRealField(chart, "chordal_error"), 0.002);
  EXPECT_THAT(graph.GetVectorArrayField(chart, "hvec"),
              ElementsAre(Dtk_pnt(), Dtk_pnt(0, 0, 0.009)));
  // A missing limit gives the reference 0 and takes no record.
  EXPECT_EQ(graph.GetNodeRefField(spine.index, "start"), 0);
  EXPECT_EQ(graph.GetIntField(end, "type"), 'T');
  // The terminator has two points and the help point only one, so a limit has to be written with
  // its own length.
  EXPECT_EQ(graph.GetVectorArrayField(end, "hvec").size(), 2u);

  EXPECT_THAT(graph.GetRealArrayField(blend.index, "range"), ElementsAre(0.003, -0.003));
  EXPECT_EQ(graph.GetNodeRefField(blend.index, "spine"), spine.index);
  EXPECT_EQ(graph.GetVectorField(graph.GetNodeRefField(blend.index, "end"), "hvec"),
            Dtk_pnt(0.007, 0, 0));
  // The owner is not named directly: the blend refers to a record in between, and that one names
  // the bound.
  EXPECT_EQ(graph.GetNodeRefField(graph.GetNodeRefField(blend.index, "geometric_owner"), "owner"),
            bound.index);
  EXPECT_EQ(graph.GetIntField(bound.index, "boundary"), 1);
}

TEST_P(NodeRecords, MeshesLieInBlocks) {
  Dtk_tab<Dtk_pnt> points;
  // 5000 points are more than one block of 4096 holds, so a second block is needed, and the pool
  // has room for 8192.
  for (int i = 0; i < 5000; ++i) points.PushBack({1.0 * i, -2, 0});
  const DtkXtNode& node = Surface(Dtk_MeshSurface::Create(points, {0, 1, 4999}));
  const auto graph = Read();
  EXPECT_EQ(context.version, 310);
  // The box gives the least and greatest value for each axis in turn. All points share one y and
  // one z, so those pairs repeat a value.
  EXPECT_THAT(graph.GetRealArrayField(node.index, "mesh_box"),
              ElementsAre(0, 4.999, -0.002, -0.002, 0, 0));
  const int mesh = graph.GetNodeRefField(node.index, "psm_imesh");
  const int positions = graph.GetNodeRefField(mesh, "position_pool");
  EXPECT_EQ(graph.GetIntField(positions, "n_max_vectors"), 8192);
  // The second block begins with point 4096, whose x of 4096 is written as 4.096.
  EXPECT_EQ(graph.GetRealField(graph.GetNodeRefArrayField(positions, "teeth").at(1), "values"),
            4.096);
  const int corners =
      graph.GetNodeRefField(graph.GetNodeRefField(mesh, "position_indices"), "teeth");
  // Corners are counted from 1 in the data, so 0, 1 and 4999 become 1, 2 and 5000. A 0 follows the
  // triangle.
  EXPECT_THAT(graph.GetIntArrayField(corners, "values"), ElementsAre(1, 2, 5000, 0));
}

TEST_P(NodeRecords, KeptValuesTakeThePlaceOfTheModels) {
  UseKeptData(context);
  const Dtk_SurfacePtr cone = Dtk_ConicalSurface::Create({}, {10, 0.5});
  // The kept values differ from those of the model, so each check below tells which source was
  // used. The model has a radius of 10, but the record must show 12 as 0.012.
  Keep(*cone, 5, 12.0);
  Keep(*cone, 16, Dtk_pnt{0, 0, -1});
  Keep(*cone, 12, 0);
  const Dtk_SurfacePtr offset = Dtk_OffsetSurface::Create(cone, 1);
  // This value is written as it was kept, unlike the radius: the record has 0.25, where the
  // model's offset of 1 would give 0.001.
  Keep(*offset, 46, 0.25);
  Keep(*offset, 47, 'V');
  Keep(*offset, 25, XMT_Lowlevel::kNullReal);
  const Dtk_CurvePtr curve =
      Dtk_NurbsCurve::Create(1, {0, 0, 1, 2, 2}, {{0, 0, 0}, {5, 0, 5}, {0, 0, 9}}, {});
  // The curve is a chain of straight pieces with the knots 0, 1 and 2. The attribute has it
  // written as one Bezier curve of degree 2 through its three control points, which leaves two
  // knots that each count 2 + 1 = 3 times.
  curve->EditInfo().AddAttribute("_dtk_HugeDegreeBezier", 2);
  Keep(*curve, 7, 4);
  Keep(*curve, 8, Dtk_pnt{1, 2, 3});
  Keep(*curve, 11, 1.5);
  const Dtk_SurfacePtr spun = Dtk_StandardRevolutionSurface::Create(curve, {});
  Keep(*spun, 21, XMT_Lowlevel::kNullReal);
  const Dtk_SurfacePtr patch = Dtk_NurbsSurface::Create(Dtk_NurbsSurfaceArrays{
      1, 1, {0, 0, 1, 1}, {0, 0, 1, 1}, {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}, {1, 1, 1}}});
  Keep(*patch, 27, 3);

  const DtkXtNode &offsetNode = Surface(offset), &spunNode = Surface(spun),
                  &patchNode = Surface(patch);
  DtkXtNode& basis = *ConvertCurve(context, curve, std::nullopt, XtSharing::kShared);
  const DtkXtNode& trimmed = CreateTrimmedCurveNode(context, curve, basis);
  CreateTrimmedCurveNode(context, curve,
                         *ConvertCurve(context, curve, std::nullopt, XtSharing::kShared));
  const auto graph = Read();

  const int base = graph.GetNodeRefField(offsetNode.index, "surface");
  EXPECT_EQ(graph.GetRealField(base, "radius"), 0.012);
  EXPECT_EQ(graph.GetVectorField(base, "axis"), Dtk_pnt(0, 0, -1));
  // The cone was given no sine, so it is worked out from the model's half angle. The tolerance
  // allows for rounding, which a kept value would not need.
  EXPECT_NEAR(graph.GetRealField(base, "sin_half_angle"), std::sin(0.5), 1e-14);  // none was kept
  EXPECT_FALSE(graph.IsSensePositive(base));
  EXPECT_EQ(graph.GetRealField(offsetNode.index, "offset"), 0.25);
  EXPECT_EQ(graph.GetIntField(offsetNode.index, "check"), 'V');
  EXPECT_EQ(graph.GetRealField(offsetNode.index, "scale"), XMT_Lowlevel::kNullReal);
  EXPECT_EQ(graph.GetRealField(spunNode.index, "end_param"), XMT_Lowlevel::kNullReal);
  // The record with the knots and poles lies directly behind that of the surface.
  EXPECT_EQ(graph.GetIntField(patchNode.index + 1, "v_knot_type"), 3);
  // Only a knot type was kept for this patch. That alone brings no data record, so the reference
  // stays 0.
  EXPECT_EQ(graph.GetNodeRefField(patchNode.index, "data"), 0);

  const int nurbs = graph.GetNodeRefField(basis.index, "nurbs");
  EXPECT_EQ(graph.GetIntField(nurbs, "curve_form"), 4);
  EXPECT_THAT(graph.GetIntArrayField(graph.GetNodeRefField(nurbs, "knot_mult"), "mult"),
              ElementsAre(3, 3));
  EXPECT_EQ(graph.GetVectorField(trimmed.index, "point_1"), Dtk_pnt(0.001, 0.002, 0.003));
  // A kept parameter is not divided by 1000, while the kept point above is.
  EXPECT_EQ(graph.GetRealField(trimmed.index, "parm_2"), 1.5);
  EXPECT_EQ(graph.CollectChain(basis.index, "geometric_owner").size(), 2u);
}

TEST_P(NodeRecords, EachKeptValueHasItsField) {
  UseKeptData(context);
  const Dtk_SurfacePtr cone = Dtk_ConicalSurface::Create({}, {10, 0.5});
  Keep(*cone, 0, Dtk_pnt{0, 0, 7});
  Keep(*cone, 4, Dtk_pnt{0, 1, 0});
  // 0.6 and 0.8 fit together as sine and cosine but do not belong to the model's half angle of
  // 0.5, so they can only come from the kept values.
  Keep(*cone, 17, 0.6);
  Keep(*cone, 18, 0.8);
  const Dtk_SurfacePtr torus = Dtk_ToroidalSurface::Create({}, {10, 3});
  Keep(*torus, 2, Dtk_pnt{0, 0, 7});
  Keep(*torus, 15, 2.0);
  const Dtk_SurfacePtr swept =
      Dtk_LinearExtrusionSurface::Create(Dtk_Line::Create({1, 0, 0}, {1, 0, 2}), {1, 0, 0});
  Keep(*swept, 25, 3.0);
  const Dtk_SurfacePtr spun =
      Dtk_StandardRevolutionSurface::Create(Dtk_Line::Create({3, 0, 0}, {4, 0, 4}), {});
  Keep(*spun, 16, Dtk_pnt{0, 0, -1});
  Keep(*spun, 19, Dtk_pnt{0, 0, 7});
  const Dtk_SurfacePtr patch = Dtk_NurbsSurface::Create(Dtk_NurbsSurfaceArrays{
      1, 1, {0, 0, 1, 1}, {0, 0, 1, 1}, {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}, {1, 1, 1}}});
  Keep(*patch, 26, 2);
  Keep(*patch, 28, 3);
  // Eight reals take the keys 29 to 36 and eight characters the keys 38 to 45, with key 37 between
  // them set apart below. Every value is different, so two fields that were swapped would show.
  for (uint8_t i = 0; i < 8; ++i) {
    Keep(*patch, 29 + i, 10.0 + i);
    Keep(*patch, 38 + i, static_cast<char>('a' + i));
  }
  Keep(*patch, 37, 4);
  const Dtk_CurvePtr curve = Dtk_NurbsCurve::Create(1, {0, 0, 1, 1}, {{0, 0, 0}, {5, 0, 5}}, {});
  Keep(*curve, 6, 3);

  const DtkXtNode &coneNode = Surface(cone), &torusNode = Surface(torus),
                  &sweptNode = Surface(swept), &spunNode = Surface(spun),
                  &patchNode = Surface(patch),
                  &curveNode = *ConvertCurve(context, curve, std::nullopt, XtSharing::kShared);
  const auto graph = Read();
  const Dtk_pnt place(0, 0, 0.007);
  EXPECT_EQ(graph.GetVectorField(coneNode.index, "pvec"), place);
  EXPECT_EQ(graph.GetVectorField(coneNode.index, "x_axis"), Dtk_pnt(0, 1, 0));
  EXPECT_EQ(graph.GetRealField(coneNode.index, "sin_half_angle"), 0.6);
  EXPECT_EQ(graph.GetRealField(coneNode.index, "cos_half_angle"), 0.8);
  EXPECT_EQ(graph.GetVectorField(torusNode.index, "centre"), place);
  EXPECT_EQ(graph.GetRealField(torusNode.index, "minor_radius"), 0.002);
  EXPECT_EQ(graph.GetRealField(sweptNode.index, "scale"), 3);
  EXPECT_EQ(graph.GetVectorField(spunNode.index, "base"), place);
  EXPECT_EQ(graph.GetVectorField(spunNode.index, "axis"), Dtk_pnt(0, 0, -1));

  const int nurbs = graph.GetNodeRefField(patchNode.index, "nurbs"),
            data = graph.GetNodeRefField(patchNode.index, "data");
  EXPECT_EQ(graph.GetIntField(nurbs, "u_knot_type"), 2);
  EXPECT_EQ(graph.GetIntField(nurbs, "surface_form"), 3);
  EXPECT_THAT(graph.GetRealArrayField(data, "original_uint"), ElementsAre(10, 11));
  // This pair comes last among the reals: the keys 35 and 36 hold 10 + 6 and 10 + 7.
  EXPECT_THAT(graph.GetRealArrayField(data, "extended_vint"), ElementsAre(16, 17));
  EXPECT_EQ(graph.GetIntField(data, "self_int"), 4);
  EXPECT_EQ(graph.GetIntField(data, "original_u_start"), 'a');
  // The letter g is the seventh, from key 38 + 6 = 44.
  EXPECT_EQ(graph.GetIntField(data, "extended_v_start"), 'g');
  EXPECT_EQ(graph.GetIntField(graph.GetNodeRefField(curveNode.index, "nurbs"), "knot_type"), 3);
}

TEST_P(NodeRecords, ALoneFinBringsItsPartner) {
  DtkXtNode& edge = context.model.CreateNode(kXmtEdge, nullptr);
  DtkXtNode& loop = context.model.CreateNode(kXmtLoop, nullptr);
  DtkXtNode& vertex = context.model.CreateNode(kXmtVertex, nullptr);
  DtkXtNode& fin = context.model.CreateNode(kXmtHalfedge, nullptr);
  // The only fin runs against its edge, but the edge has to name one that runs along it. The
  // writer therefore makes up a partner, and the count of 2 keeps an index free for it.
  fin.finSense = XtFinSense::kAgainst;
  fin.ownRecordCount = 2;
  edge.FindOrAddAttribute(XtChain::kAcross, XtList::kFins).Append(&fin);
  vertex.FindOrAddAttribute(XtChain::kListed, XtList::kFins).Append(&fin);
  DtkXtNodeList& ring = loop.FindOrAddAttribute(XtChain::kMember, XtList::kFins);
  ring.Append(&fin);
  // A loop is a ring, so its only fin follows itself.
  ring.Close();
  const auto graph = Read();
  const int partner = graph.GetNodeRefField(fin.index, "other");
  ASSERT_EQ(graph.GetNodeType(partner), kXmtHalfedge);
  EXPECT_EQ(graph.GetNodeRefField(edge.index, "halfedge"), partner);  // it runs along the edge
  EXPECT_TRUE(graph.IsSensePositive(partner));
  EXPECT_EQ(graph.GetNodeRefField(partner, "other"), fin.index);
  EXPECT_EQ(graph.GetNodeRefField(partner, "edge"), edge.index);
  // The partner has the opposite direction and takes over the edge and the vertex. It lies in no
  // loop, as no face stands on its side.
  EXPECT_EQ(graph.GetNodeRefField(partner, "vertex"), vertex.index);
  EXPECT_EQ(graph.GetNodeRefField(partner, "loop"), 0);
}

TEST_P(NodeRecords, KeptValuesGrowWithTheirGeometry) {
  UseKeptData(context);
  const Dtk_dir x(1, 0, 0), z(0, 0, 1);
  const auto profile = [&] { return Dtk_Line::Create({1, 0, 0}, {1, 0, 2}); };
  const Dtk_SurfacePtr torus = Dtk_ToroidalSurface::Create({}, {10, 3});
  Keep(*torus, 2, Dtk_pnt());
  Keep(*torus, 16, z);
  Keep(*torus, 4, -x);
  // Kept data have to follow when the geometry is transformed. This radius is in the unit of the
  // model, so 11 is doubled to 22 and written as 0.022.
  Keep(*torus, 14, 11.0);
  const Dtk_SurfacePtr swept = Dtk_LinearExtrusionSurface::Create(profile(), x);
  Keep(*swept, 24, x);
  const Dtk_SurfacePtr spun =
      Dtk_StandardRevolutionSurface::Create(Dtk_Line::Create({3, 0, 0}, {0, 0, 4}), {});
  Keep(*spun, 23, Dtk_pnt{0, 0, 4});
  // Parameters are kept in the unit of the data: the profile from (3, 0, 0) to (0, 0, 4) is 5
  // long, which gives 0.005. Doubling makes that 0.01, and no division by 1000 follows.
  Keep(*spun, 21, 0.005);
  Keep(*spun, 19, Dtk_pnt());
  Keep(*spun, 16, z);
  const Dtk_CurvePtr line = Dtk_Line::CreateFromPointDirection({{}, z});
  Keep(*line, 8, Dtk_pnt{0, 0, 2});
  Keep(*line, 9, Dtk_pnt{0, 0, 5});
  // The parameters 0.002 and 0.005 belong to the points at 2 and 5 on the line. All four are kept
  // before the transformation, which has to change points and parameters alike.
  Keep(*line, 10, 0.002);
  Keep(*line, 11, 0.005);
  const Dtk_transfo doubling({2, 0, 0}, {0, 2, 0}, {0, 0, 2}, {});
  // The matrix scales by 2 and moves nothing. Kept directions must come out with length 1 all the
  // same, as the checks of the axes and of the sweep show.
  for (const Dtk_SurfacePtr& surface : {torus, swept, spun}) surface->Transform(doubling);
  line->Transform(doubling);

  const DtkXtNode &torusNode = Surface(torus), &sweptNode = Surface(swept),
                  &spunNode = Surface(spun);
  const DtkXtNode& trimmed = CreateTrimmedCurveNode(
      context, line, *ConvertCurve(context, line, std::nullopt, XtSharing::kShared));
  const auto graph = Read();
  EXPECT_EQ(graph.GetRealField(torusNode.index, "major_radius"), 0.022);
  EXPECT_EQ(graph.GetVectorField(torusNode.index, "axis"), z);
  EXPECT_EQ(graph.GetVectorField(torusNode.index, "x_axis"), Dtk_pnt(-1, 0, 0));
  EXPECT_EQ(graph.GetVectorField(sweptNode.index, "sweep"), x);
  EXPECT_EQ(graph.GetVectorField(spunNode.index, "axis"), z);
  EXPECT_DOUBLE_EQ(graph.GetRealField(spunNode.index, "end_param"), 0.01);
  EXPECT_EQ(graph.GetRealField(trimmed.index, "parm_1"), 0.004);
  EXPECT_EQ(graph.GetRealField(trimmed.index, "parm_2"), 0.01);
}

TEST_P(NodeRecords, AnAssemblyWithIdsThatNeverRepeat) {
  DtkXtNode& assembly = context.model.CreateNode(kXmtAssembly, nullptr);
  DtkXtNode& body = context.model.CreateNode(kXmtBody, nullptr);
  // The matrix swaps x and y, so it mirrors as well as turns, and it moves by 5 along x.
  const Dtk_transfo mirrored({0, 1, 0}, {1, 0, 0}, {0, 0, 1}, {5, 0, 0});
  const DtkXtNode& moved = context.AddInstance(assembly, body, &mirrored);
  const DtkXtNode& unmoved = context.AddInstance(assembly, body, nullptr);
  std::vector<DtkXtNode*> nodes;
  // Three nodes ask for 7 and one for the largest integer there is. The loop comes first, yet it
  // is the first face that keeps the 7. The face with 3 keeps its id too.
  for (const auto& [type, id] : {std::pair{kXmtLoop, 7},
                                 {kXmtFace, 7},
                                 {kXmtFace, 7},
                                 {kXmtFace, 3},
                                 {kXmtEdge, INT32_MAX}}) {
    nodes.push_back(&context.model.CreateNode(type, nullptr));
    nodes.back()->sourceId = id;
  }
  const auto graph = Read();

  EXPECT_THAT(graph.CollectChain(assembly.index, "sub_instance"),
              ElementsAre(moved.index, unmoved.index));
  // The body names one instance only, the first, although two refer to it.
  EXPECT_EQ(graph.GetNodeRefField(body.index, "ref_instance"), moved.index);
  // An instance without a transformation gets the reference 0 and not a record with the identity.
  EXPECT_EQ(graph.GetNodeRefField(unmoved.index, "transform"), 0);
  const int transform = graph.GetNodeRefField(moved.index, "transform");
  // The factor 1000 turns the stored translation of 0.005 back into 5, so the result can be
  // compared with the input.
  EXPECT_EQ(graph.GetTransformField(transform, 1000), mirrored);
  EXPECT_EQ(graph.GetIntField(transform, "flag"), 1 + 2 + 8);

  EXPECT_EQ(graph.GetNodeId(nodes[1]->index), 7);
  EXPECT_EQ(graph.GetNodeId(nodes[3]->index), 3);
  std::set<int> ids;
  // The assembly and the body are the first two nodes and are left out, as they are asked for
  // their highest id instead. Indices without a node are passed over, and insert reports an id
  // that was there before.
  for (int node = body.index + 1; node < graph.GetNodeCount(); ++node) {
    EXPECT_TRUE(!graph.HasNode(node) || ids.insert(graph.GetIntField(node, "node_id")).second)
        << node;
  }
  // The set is sorted, so its last element is the highest id. The bound shows that the largest
  // integer was not taken over: counting on from it would overflow.
  EXPECT_LT(*ids.rbegin(), 20);
  for (const DtkXtNode* part : {&body, &assembly})
    EXPECT_EQ(graph.GetIntField(part->index, "highest_node_id"), *ids.rbegin());
}

}  // namespace
