// Axis systems and work planes, axes and points, as they come back from the saved part.
#include <gmock/gmock.h>

#include <ctime>
#include <numbers>
#include <set>

#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/entities/Dtk_Info.h"
#include "tests/ugw/writer/SampleContent.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/ReferenceSets.h"
#include "ugw/writer/part/OrientationMatrices.h"
#include "ugw/writer/session/PartWriting.h"

namespace Dtk_Ugw {
namespace {

using namespace Sample;
using namespace Stored;
using namespace UGS;
using testing::ElementsAre;

constexpr double kDegree = std::numbers::pi / 180;

// The XY plane, turned about X.
Dtk_PlaneSurfacePtr TiltedPlane(double angle) {
  // Angles are in radians. The normal is Z turned about X and the first direction stays X, so the
  // second is (0, cos, sin).
  return Dtk_PlaneSurface::Create({{1, 2, 3}, {0, -std::sin(angle), std::cos(angle)}}, {1, 0, 0});
}

// Of a plane: origin, normal, four corners. Of an axis: its ends.
std::vector<Dtk_pnt> PointsOf(const RM_entity& datum) {
  // Cuts the record's numbers into threes, so the 18 numbers of a plane give six points. The
  // normal comes back as a point too, at index 1, and the corners at 2 to 5.
  const std::vector<double> values = DoublesOf(datum);
  std::vector<Dtk_pnt> points;
  // Written as a sum because the size is unsigned: size() - 2 would wrap around for a record
  // without numbers. One or two numbers left over are dropped.
  for (size_t i = 0; i + 2 < values.size(); i += 3) {
    points.push_back({values[i], values[i + 1], values[i + 2]});
  }
  return points;
}

// Throws if the feature's parameters are of another type. The result refers into the feature, so
// it must not outlive it.
template <class Parameters>
const Parameters& ParametersOf(const FEATURE_RECORD& feature) {
  return dynamic_cast<const Parameters&>(*feature.parameters.GetObject());
}

// The number of each reference of a feature's list, with the record that it names.
using Numbered = std::pair<int32_t, ShaPtr<OM::StorableObject>>;
// Goes from each node of the list to its reference object and from there to the owning record,
// keeping the order of the nodes.
std::vector<Numbered> ReferencesOf(const StrongLink<CM_LIST>& list) {
  std::vector<Numbered> found;
  for (const auto& node : list.GetTarget()->GetNodes()) {
    const auto& reference =
        dynamic_cast<const CM_reference&>(*dynamic_cast<CM_NODE&>(*node).object.GetTarget());
    found.emplace_back(reference.otherID, Behind(reference.owner));
  }
  return found;
}

// Runs each test for both formats, in millimetres and in inches. The members are initialised in
// the order of their declaration, so isMetric must stay above the two that read it.
struct Datums : testing::TestWithParam<std::tuple<int, bool>> {
  const bool isMetric = std::get<1>(GetParam());
  // One millimetre in the unit of the part. Only default sizes are multiplied by it: 45.72 mm
  // becomes 1.8 in an inch part, while given coordinates are expected unchanged.
  const double millimetre = isMetric ? 1 : 1 / 25.4;
  TestPart part{std::get<0>(GetParam()), isMetric};
};
INSTANTIATE_TEST_SUITE_P(FormatsAndUnits, Datums,
                         testing::Combine(testing::Values(45, 60), testing::Bool()));

// One axis system yields three axes, three planes, a coordinate system and a point, all tied to a
// single feature. The test checks the geometry first, then the links from the feature to these
// records.
TEST_P(Datums, AxisSystem) {
  const Dtk_dir axes[] = {{0, 0.6, 0.8}, {1, 0, 0}, {0, 0.8, -0.6}};
  const Dtk_pnt origin{5, 6, 7};
  // The first axis is given at twice its length, but the lines below must have the default length
  // along the unit direction.
  ASSERT_EQ(AddAxisSystem(*part, AxisSystem({2 * axes[0], axes[1], axes[2], origin})), 0);
  const SavedPart saved = part.Save();

  const auto planes = saved.Listed(PartList::kDatumPlanes);
  const auto lines = saved.Listed(PartList::kDatumAxes);
  ASSERT_EQ(planes.size(), 3u);
  ASSERT_EQ(lines.size(), 3u);
  for (size_t i = 0; i < 3; ++i) {
    EXPECT_THAT(PointsOf(*lines[i]), ElementsAre(origin, origin + 45.72 * millimetre * axes[i]));
    EXPECT_EQ(dynamic_cast<DAXIS&>(*lines[i]).number, i + 1);
    const std::vector<Dtk_pnt> plane = PointsOf(*planes[i]);
    EXPECT_EQ(plane.at(0), origin);
    // Plane i is spanned by axes i and i + 1, so its normal is the remaining one: plane 0 has axis
    // 2, plane 1 has axis 0, plane 2 has axis 1.
    EXPECT_EQ(plane.at(1), axes[(i + 2) % 3]);
    // The third of the four corners lies half a side along both spanning axes, opposite the first.
    EXPECT_EQ(plane.at(4), origin + 39.9071 * millimetre * (axes[i] + axes[(i + 1) % 3]));
  }
  const auto system = saved.Listed(PartList::kCoordinateSystems).back();
  EXPECT_THAT(PointsOf(*system), ElementsAre(origin));
  // This compares the matrix objects, not their values: the system shares the matrix of the plane
  // that its first two axes span.
  EXPECT_EQ(OrientationOf(*system), OrientationOf(*planes[0]));
  // The origin comes first, then the first two axes; the third is not among the numbers, as it
  // follows from the other two.
  EXPECT_THAT(saved.All<XFORM>().at(0)->values, AreNear({5, 6, 7, 0, 0.6, 0.8, 1, 0, 0, 1}));

  ASSERT_THAT(FeatureKinds(saved), ElementsAre("DATUM_CSYS"));
  const auto feature = FeaturesOf(saved)[0];
  // The numbers run downwards while the records keep the order of their list, so the first record
  // has number 3.
  const auto numbered = [](const auto& records) {
    return ElementsAre(Numbered(3, records[0]), Numbered(2, records[1]), Numbered(1, records[2]));
  };
  EXPECT_THAT(ReferencesOf(feature->faceList), numbered(planes));
  EXPECT_THAT(ReferencesOf(feature->edgeList), numbered(lines));
  Objects linked;
  for (const auto& link : ParametersOf<DATUM_CSYS_PARMS>(*feature).links) {
    linked.push_back(Behind(link));
  }
  EXPECT_THAT(linked, ElementsAre(system, saved.Listed(PartList::kPoints).back(), lines[0],
                                  lines[1], lines[2], planes[0], planes[1], planes[2]));

  const auto layout = saved.Listed(PartList::kLayouts).at(0);
  const auto settings = saved.Listed(PartList::kParameters);
  const auto isControl = [](const auto& record) {
    return record->GetClassName() == "UGS::DWG_control_parameter";
  };
  const auto control = std::ranges::find_if(settings, isControl);
  // The iterator is dereferenced next, so the test has to stop here if no such record was found.
  ASSERT_NE(control, settings.end());
  EXPECT_THAT(LinksOf(**control, 0x40010581), ElementsAre(layout, layout));
}

// A face without limits becomes a DATUM_PLANE of default size around its origin, a trimmed one an
// ABSOLUTE_DATUM_PLANE with the corners of its domain.
TEST_P(Datums, PlanesAxesAndPoints) {
  const Dtk_PlaneSurfacePtr bounded = Dtk_PlaneSurface::Create({{1, 2, 3}, {1, 0, 0}}, {0, 1, 0});
  // The ranges are -1 to 2 along Y and 10 to 20 along Z. From the origin (1, 2, 3) this gives
  // corners with y from 1 to 4 and z from 13 to 23.
  bounded->TrimByDomain({-1, 2, 10, 20});
  for (const Dtk_BodyPtr& body : {PointBody({7, 8, 9}), LineBody({1, 1, 1}, {1, 1, 6}),
                                  FaceBody(TiltedPlane(0)), FaceBody(bounded)}) {
    ASSERT_EQ(AddWorkGeometry(*part, body), 0);
  }
  const SavedPart saved = part.Save();
  ASSERT_THAT(FeatureKinds(saved),
              ElementsAre("DATUM_PLANE", "ABSOLUTE_DATUM_PLANE", "ABSOLUTE_DATUM_AXIS", "POINT"));
  const auto features = FeaturesOf(saved);

  const auto planes = saved.Listed(PartList::kDatumPlanes);
  const double half = 39.9071 * millimetre;
  EXPECT_EQ(Behind(features[0]->tail), planes.at(0));
  EXPECT_EQ(PointsOf(*planes[0]).at(2), (Dtk_pnt{1 - half, 2 - half, 3}));

  EXPECT_EQ(Behind(features[1]->tail), planes.at(1));
  // After origin and normal, the corners of a trimmed plane start at the low first and high second
  // parameter. The lowest corner is thus the second, unlike in a plane of default size, where it
  // is the first.
  EXPECT_THAT(DoublesOf(*planes[1]),
              ElementsAre(1, 2, 3, 1, 0, 0, 1, 1, 23, 1, 1, 13, 1, 4, 13, 1, 4, 23));
  const auto& plane = ParametersOf<ABS_DPLANE_PARMS>(*features[1]);
  EXPECT_THAT(plane.origin, ElementsAre(1, 2, 3));
  EXPECT_THAT(plane.xAxis, ElementsAre(0, 1, 0));
  EXPECT_THAT(plane.yAxis, ElementsAre(0, 0, 1));
  EXPECT_THAT(plane.normal, ElementsAre(1, 0, 0));

  const auto axis = saved.Listed(PartList::kDatumAxes).at(0);
  EXPECT_EQ(Behind(features[2]->tail), axis);
  EXPECT_THAT(DoublesOf(*axis), ElementsAre(1, 1, 1, 1, 1, 6));
  EXPECT_THAT(ParametersOf<ABS_DAXIS_PARMS>(*features[2]).start, ElementsAre(1, 1, 1));
  EXPECT_THAT(ParametersOf<ABS_DAXIS_PARMS>(*features[2]).end, ElementsAre(1, 1, 6));

  const auto point = saved.Listed(PartList::kPoints).back();
  EXPECT_EQ(Behind(ParametersOf<FEATURE_CURVE_PARMS>(*features[3]).tail), point);
  EXPECT_THAT(dynamic_cast<POINT&>(*point).coordinates, ElementsAre(7, 8, 9));
}

// They come in the opposite order.
TEST(WorkGeometry, FeaturesOfAllKindsStandInTheirOrder) {
  const Dtk_PlaneSurfacePtr bounded = TiltedPlane(1);
  bounded->TrimByDomain({0, 1, 0, 1});
  for (const int format : {45, 60}) {
    TestPart part(format);
    const Dtk_BodyPtr line = LineBody({0, 0, 0}, {1, 0, 0});
    for (const Dtk_BodyPtr& body :
         {PointBody(), line, FaceBody(bounded), FaceBody(TiltedPlane(2))}) {
      ASSERT_EQ(AddWorkGeometry(*part, body), 0);
    }
    // The same line body is added a second time, now as a wire, and so gives a LINE feature beside
    // the datum axis.
    ASSERT_EQ(AddWire(*part, line), 0);
    ASSERT_EQ(AddParasolidBuffer(*part, Cube(1), nullptr), 0);
    ASSERT_EQ(AddAxisSystem(*part, AxisSystem()), 0);
    const SavedPart saved = part.Save();
    // The trimmed plane was added before the endless one and stays before it. In
    // PlanesAxesAndPoints they come the other way round, so both kinds of plane share one place
    // and keep their order of arrival.
    EXPECT_THAT(FeatureKinds(saved),
                ElementsAre("DATUM_CSYS", "BREP", "LINE", "ABSOLUTE_DATUM_PLANE", "DATUM_PLANE",
                            "ABSOLUTE_DATUM_AXIS", "POINT"));
    EXPECT_EQ(saved.ForeignFindings(), "");
  }
}

TEST(WorkGeometry, CarriesItsAttributes) {
  TestPart part;
  // Sets two names because they end up in different places: "nx" on the records, "own" on the
  // features.
  const auto describe = [](Dtk_Entity& entity) {
    entity.SetName("own");
    entity.EditInfo().AddAttribute("NXNAME", Dtk_string("nx"));
    entity.EditInfo().AddAttribute("NXREFERENCESET", Dtk_string("datums\\"));
    entity.EditInfo().SetLayer(7);
    entity.EditInfo().SetBlankedStatus(1);
  };
  const auto system = AxisSystem();
  describe(*system);
  ASSERT_EQ(AddAxisSystem(*part, system), 0);
  for (const Dtk_BodyPtr& body :
       {FaceBody(TiltedPlane(0)), LineBody({0, 0, 0}, {1, 0, 0}), PointBody()}) {
    describe(*body);
    ASSERT_EQ(AddWorkGeometry(*part, body), 0);
  }
  const SavedPart saved = part.Save();

  // The set holds one record for each entity given, in the order of the calls. Of the axis system
  // only the CSYSTEM is a member, not its planes and axes.
  std::vector<std::string_view> members;
  for (const auto& link :
       saved.All<Assy::ReferenceSet>().back()->solidBodies.GetTarget()->members) {
    const auto& record = dynamic_cast<const RM_displayable_entity&>(*link.GetTarget());
    members.push_back(record.GetClassName());
    EXPECT_EQ(NameOf(record), "nx");
    EXPECT_EQ(record.layer, 7);
    EXPECT_FALSE(record.isShown);
  }
  EXPECT_THAT(members, ElementsAre("UGS::CSYSTEM", "UGS::DPLANE", "UGS::DAXIS", "UGS::POINT"));
  // The planes and axes of the axis system are not in the set, so the loop above missed them; they
  // must be hidden as well.
  for (const auto& plane : saved.All<DPLANE>()) EXPECT_FALSE(plane->isShown);
  for (const auto& axis : saved.All<DAXIS>()) EXPECT_FALSE(axis->isShown);
  for (const auto& feature : FeaturesOf(saved)) EXPECT_EQ(NameOf(*feature), "own");
}

// The stored plane is an upright rectangle around the trimmed face, with a matrix that follows the
// surface's normal and not its parameter directions.
TEST(WorkGeometry, PlanesKeepTheirNormalWhateverTheirParameters) {
  const Dtk_Plane ground{{0, 0, 0}, {0, 0, 3}};
  const struct {
    Dtk_dir u, v;
    Dtk_pnt lowest, highest;  // of the corners, for parameters from 0 to 1
  } cases[] = {{{2, 0, 0}, {0, 5, 0}, {0, 0, 0}, {2, 5, 0}},
               {{1, 0, 0}, {0, -1, 0}, {0, -1, 0}, {1, 0, 0}},
               {{1, 0, 0}, {1, 1, 0}, {0, 0, 0}, {2, 1, 0}}};
  TestPart part;
  for (const auto& c : cases) {
    const Dtk_PlaneSurfacePtr surface = Dtk_PlaneSurface::Create(ground, c.u, c.v);
    surface->TrimByDomain({0, 1, 0, 1});
    ASSERT_EQ(AddWorkGeometry(*part, FaceBody(surface)), 0);
  }
  const SavedPart saved = part.Save();
  for (size_t i = 0; i < std::size(cases); ++i) {
    const auto plane = saved.All<DPLANE>().at(i);
    // X and Y are the same for all three cases, so the normal they imply stays at +Z even where v
    // is mirrored.
    EXPECT_THAT(OrientationOf(*plane)->axes, ElementsAre(1, 0, 0, 0, 1, 0));
    EXPECT_EQ(PointsOf(*plane).at(3), cases[i].lowest) << i;
    EXPECT_EQ(PointsOf(*plane).at(5), cases[i].highest) << i;
  }
}

TEST(WorkGeometry, PlanesShareAMatrixOnlyWhenItIsTheirs) {
  TestPart part;
  const Dtk_PlaneSurfacePtr ofArc = TiltedPlane(1);
  // Takes both directions from the plane tilted by 1, so the arc, which is written first, creates
  // the matrix that this plane should find.
  const Dtk_ConicPlacement placement{{0, 0, 0}, ofArc->GetNormal(), ofArc->GetUDirection()};
  ASSERT_EQ(AddWire(*part, WireBody({Dtk_Ellipse::CreateCircle(placement, 5)})), 0);
  for (const double angle : {0.0, 2 * kDegree, 2 * kDegree, 1.0}) {
    ASSERT_EQ(AddWorkGeometry(*part, FaceBody(TiltedPlane(angle))), 0);
  }
  const SavedPart saved = part.Save();
  const auto planes = saved.All<DPLANE>();
  ASSERT_EQ(planes.size(), 4u);
  EXPECT_EQ(OrientationOf(*planes[0]), saved.Listed(PartList::kMatrices).at(0));  // the top view's
  // The cosine of 2 degrees: the plane is near the top view but must keep its own tilt and not
  // take over that matrix.
  EXPECT_NEAR(PointsOf(*planes[1]).at(1).z, 0.999391, 1e-6);
  EXPECT_EQ(OrientationOf(*planes[1]), OrientationOf(*planes[2]));
  EXPECT_EQ(OrientationOf(*planes[3]), saved.All<ARC>().at(0)->orientation.GetTarget());
}

TEST_P(Datums, EachChainMeetsEveryRecordOnce) {
  for (int i = 0; i < 100; ++i) {
    // The remainder gives seven different angles, 0 to 6 radians, so a hundred planes need only
    // seven orientations between them.
    ASSERT_EQ(AddWorkGeometry(*part, FaceBody(TiltedPlane(i % 7))), 0);
    ASSERT_EQ(AddWorkGeometry(*part, LineBody({0, 0, 0}, {1, 1, 1.0 * i})), 0);
  }
  const SavedPart saved = part.Save();
  // Compares what the part's list reaches with all records of that type. A multiset ignores the
  // order but counts repeats, so both a record left out and one met twice are noticed.
  const auto expectAllListed = [&saved](const auto& all, int32_t list, size_t atLeast) {
    EXPECT_GE(all.size(), atLeast);
    const auto listed = saved.Listed(list);
    using Records = std::multiset<ShaPtr<RM_entity>>;
    EXPECT_EQ(Records(listed.begin(), listed.end()), Records(all.begin(), all.end())) << list;
  };
  expectAllListed(saved.All<DPLANE>(), PartList::kDatumPlanes, 100);
  expectAllListed(saved.All<DAXIS>(), PartList::kDatumAxes, 100);
  expectAllListed(saved.All<MATRIX>(), PartList::kMatrices, 7);
  for (const auto& plane : saved.All<DPLANE>()) EXPECT_TRUE(OrientationOf(*plane));
}

// Wherever the borders between the cells of the search lie, some of these values are beside one.
TEST(OrientationMatrices, AreTheSameWithinTheToleranceAndNoFarther) {
  const auto frame = [](double value) {
    return Dtk_transfo({value, -value, value}, {-value, value, value}, {0, 0, 1}, {});
  };
  for (int step = 0; step < 500; ++step) {
    const double value = 0.5 + step * 0.3e-9;
    // A new part for each step, because the matrix of the step before is only 0.3e-9 away and
    // would be found instead.
    RM_part part;
    OrientationMatrices matrices(part);
    const auto first = matrices.FindOrCreateMatrix(frame(value));
    for (const double side : {-1, 1}) {
      ASSERT_EQ(matrices.FindOrCreateMatrix(frame(value + side * 0.9e-9)), first) << step;
    }
    ASSERT_NE(matrices.FindOrCreateMatrix(frame(value + 1.1e-9)), first) << step;
    // One for the first value and one for the distant one; the two close values must not have
    // added any.
    ASSERT_EQ(part.GetPartTabList(PartList::kMatrices).size(), 2u);
  }
}

// Of the processor, to list so many orientations that all differ.
double SecondsForMatrices(size_t count) {
  RM_part part;
  const std::clock_t start = std::clock();
  OrientationMatrices matrices(part);
  // Whole radians never repeat a direction. The closest call, 710, is 113 full turns but for
  // 0.00006, still far above the tolerance.
  for (double angle = 0; angle < static_cast<double>(count); ++angle) {
    matrices.FindOrCreateMatrix({{1, 0, 0}, {0, std::cos(angle), std::sin(angle)}, {}, {}});
  }
  // If any two orientations were merged, the measured time would belong to fewer matrices than
  // asked for.
  EXPECT_EQ(part.GetPartTabList(PartList::kMatrices).size(), count);
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

TEST(OrientationMatrices, TimeGrowsInStepWithTheirNumber) {
  // The short run sets the scale on the same machine, so no fixed time limit is needed. A hundred
  // times as many matrices should take about a hundred times as long, and the factor 20 leaves
  // room for noise and slower memory.
  const double few = SecondsForMatrices(1000);
  EXPECT_LT(SecondsForMatrices(100'000), 100 * 20 * few);  // growing with the square: 100 * 100
}

}  // namespace
}  // namespace Dtk_Ugw
