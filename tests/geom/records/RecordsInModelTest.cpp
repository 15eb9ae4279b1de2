#include "geom/records/model/AnnotationGeometry.h"
#include "geom/records/model/ParametricToNurbs.h"
#include "geom/records/model/PolyhedralMesh.h"
#include "geom/records/model/RecordToCurve.h"
#include "geom/records/model/RecordToSurface.h"
#include "geom/records/model/RecordUtilities.h"
#include "sources/util/BaseTypes/values/ColorQueries.h"
#include "sources/util/entities/Dtk_Info.h"
#include "tests/geom/records/HandmadeRecords.h"

namespace records::handmade {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;

TEST(RecordsInModel, HeadersBecomeAttributes) {
  const auto straight = new_line_from_points({}, {1, 0, 0});
  straight->header.form_flag = 5;
  straight->header.layer = 3;
  straight->header.curve_thickness = 350;
  for (const auto& [tag, millimetres] : {std::pair("CATIAV4", 0.35), {"WV50.25", 0.25}}) {
    straight->header.style.emplace().text = tag;
    const Dtk_InfoPtr attributes = dtk_LineFromRecord(*straight)->GetInfo();
    EXPECT_EQ(attributes->GetCurveThicknessInMM(), millimetres);
    EXPECT_EQ(attributes->GetLayer(), 3);
    EXPECT_TRUE(attributes->GetAttributePtr("#filledarrow"));
  }
  const auto holder = Curve(straight);
  holder->header.layer = 8;
  EXPECT_EQ(dtk_CurveFromRecord(*holder)->GetInfo()->GetLayer(), 8);
}

TEST(RecordsInModel, WhatIsNoCurveGivesNone) {
  const std::shared_ptr<record> bad[] = {nullptr,
                                         new_polyline(),
                                         new_circle(),
                                         new_trimmed_curve(),
                                         new_parametric_curve(),
                                         new_b_spline_curve(),
                                         new_circle_with_placement({.axis = {1, 0, 0}}, 1),
                                         Trimmed(QuarterCircle(), 7., 8.)};
  for (const auto& member : bad) EXPECT_FALSE(dtk_CurveFromRecord(*Curve(member)));
  EXPECT_FALSE(dtk_NurbsSurfaceFromRecord({}));
  EXPECT_EQ(parametric_curve_to_nurbs({}, false).status, -33);
  EXPECT_EQ(parametric_curve_to_nurbs(*TwistedCubic({1, 0}), false).status, -33);
  EXPECT_EQ(parametric_surface_to_nurbs({}, false).status, -33);
  EXPECT_EQ(trimmed_curve_parameters(*Trimmed(QuarterCircle(), 3., {})).status, -1001);
  EXPECT_FALSE(composite_curve_segment_curve(new_composite_curve_with_segments(1).get(), -1));
}

TEST(RecordsInModel, PolynomialsBecomeNurbsOnTheirOwnParameters) {
  const Dtk_NurbsCurvePtr curve = *parametric_curve_to_nurbs(*TwistedCubic({-1, 0.5, 3}), false);
  for (const double t : {-0.5, 2.})
    EXPECT_THAT(*curve->EvaluatePoint(t), IsAt({t, t * t, t * t * t}));
  EXPECT_THAT((*parametric_curve_to_nurbs(*TwistedCubic({0, 5}), true))->EndPoint(),
              IsAt({1, 1, 1}));

  const Dtk_NurbsSurfacePtr surface = *parametric_surface_to_nurbs(*TwoPatches(), false);
  const auto there = dtk_NurbsSurfaceToRecord(*surface);
  EXPECT_THAT(there->u_multiplicities, ElementsAre(4, 3, 4));
  const Dtk_NurbsSurfacePtr back = dtk_NurbsSurfaceFromRecord(*there);
  for (const double u : {0.5, 2.})
    EXPECT_THAT(*back->EvaluatePoint(u, 0.3), IsAt({u, 0.3, 0.3 * u + u * u * u}));
}

TEST(RecordsInModel, SymbolsAndLeaders) {
  const Session session;
  const auto round = new_circle_xy(0, 0, 1);
  const Dtk_SymbolPtr note = Dtk_Symbol::Create();
  AddRecordGeometry(*note, Element(round));
  EXPECT_EQ(note->GetNumGeometries(), 1u);
  const Dtk_transfo inches({25.4, 0, 0}, {0, 25.4, 0}, {0, 0, 25.4}, {});
  note->Clone()->Transform(inches);
  EXPECT_EQ(round->radius, 1);
  note->Transform(inches);
  EXPECT_DOUBLE_EQ(round->radius, 25.4);

  const Dtk_LeaderPtr leader =
      Dtk_Leader::Create({1, 1}, {1, 2, 0}, TerminatorTypeOpenArrow, {{5, 2, 0}});
  leader->SetRecordsThickness(0.35);
  leader->SetRecordsColor({255, 0, 51, 255});
  const auto corners = PolylineRecord(*leader);
  EXPECT_THAT(corners->points, ElementsAre(IsAt({1, 2, 0}), IsAt({5, 2, 0})));
  EXPECT_EQ(dtk_PolylineFromRecord(*corners)->GetInfo()->GetCurveThicknessInMM(), 0.35);
  EXPECT_THAT(*dtk_GetColorPercentRGBInTable(corners->header.color_id),
              ElementsAre(DoubleNear(100, 1e-9), 0, DoubleNear(20, 1e-9)));

  const Dtk_matrix shift = operator_to_transfo(*Shift({1, 0, 0})).ToMatrix();
  EXPECT_THAT(TransformPointRecord(shift, *new_cartesian_point_xyz(1, 2, 3))->coordinates,
              IsAt({2, 2, 3}));
  EXPECT_THAT(TransformVectorRecord(shift, *new_direction_xyz(1, 2, 3))->direction_ratios,
              IsAt({1, 2, 3}));
}

TEST(RecordsInModel, MeshFacesWithUnknownPointsAreLeftOut) {
  polyhedral_mesh source;
  source.coordinates = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  source.faces = {{{}, {{0, 1, 2, 3}}}, {{}, {{0, 1, 4}}}, {{}, {{0, 1, -1}}}};
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition);
  EXPECT_EQ(polyhedral_mesh_to_mesh(*mesh, source), -1005);
  EXPECT_EQ(mesh->GetMeshFaces().Count(), 1u);
  EXPECT_THAT(polyhedral_face_loop_normal(source.faces[0], 0, source).value(), IsAt({0, 0, 2}));
  EXPECT_FALSE(polyhedral_face_loop_normal(source.faces[1], 0, source));
}

TEST(RecordUtilities, SharingPointsAndIntervals) {
  const auto round = new_circle();
  EXPECT_EQ(share_curve_entity(*Element(Curve(round)))->member(), round.get());
  EXPECT_FALSE(share_curve_entity(*Element(new_plane())));

  std::array chain = {*new_cartesian_point_xyz(0, 0, 0), *new_cartesian_point_xyz(0, 0, 2e-8)};
  EXPECT_FALSE(points_chain_coincident(chain));
  chain[0].dimension = 2;
  EXPECT_TRUE(points_chain_coincident(chain));
  EXPECT_TRUE(point_in_chord_circle({-1, 0, 0}, {1, 0, 0}, {0, 1, 9}));
  EXPECT_FALSE(point_in_chord_circle({-1, 0, 0}, {1, 0, 0}, {0, 1.001, 0}));

  const counted_interval twoToThree{{-2, 1}, {3, 4}};
  const counted_interval negated = interval_times_scalar(twoToThree, {-1, 0});
  EXPECT_THAT(negated, testing::FieldsAre(testing::FieldsAre(3, 5), testing::FieldsAre(-2, 2)));
  EXPECT_THAT(interval_sum(twoToThree, negated).upper, testing::FieldsAre(1, 17));
}

}  // namespace
}  // namespace records::handmade
