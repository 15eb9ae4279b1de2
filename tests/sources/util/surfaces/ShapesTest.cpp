// What holds for every class of surface.
#include <gtest/gtest.h>

#include <vector>

#include "sources/util/GeometryCopy.h"
#include "sources/util/surfaces/DerivativeTable.h"
#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"
#include "tests/sources/util/surfaces/ShapeTable.h"
#include "tests/sources/util/surfaces/SurfaceStreams.h"

namespace {

constexpr double kExact = 1e-9 * ShapeRow::kSize;

class Shapes : public testing::TestWithParam<ShapeRow> {
 protected:
  std::vector<Dtk_2dVector> Places(int count = 6) {
    std::vector<Dtk_2dVector> places;
    for (int i = 0; i < count; ++i) {
      const double uShare = random.Number(0.02, 0.98);
      places.push_back(GetParam().At(uShare, random.Number(0.02, 0.98)));
    }
    return places;
  }

  // The other one is this surface after the transform.
  void ExpectMoved(const Dtk_Surface& other, const Dtk_transfo& transform, double tolerance) {
    for (const auto [u, v] : Places()) {
      const Dtk_Result<Dtk_pnt> point = other.EvaluatePoint(u, v);
      ASSERT_TRUE(point);
      ASSERT_THAT(*point,
                  IsNear(transform.TransformPoint(*surface->EvaluatePoint(u, v)), tolerance));
    }
  }

  RandomGeometry random;
  const Dtk_SurfacePtr surface = GetParam().MakeBounded();
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(, Shapes, testing::ValuesIn(AllShapes()), ShapeName);

TEST_P(Shapes, PointsLieOnTheShape) {
  std::vector<Dtk_2dVector> places = Places();
  places.insert(places.end(), {GetParam().At(0, 0), GetParam().At(1, 1), GetParam().At(0.3, 1)});
  for (const auto [u, v] : places) {
    const Dtk_Result<Dtk_pnt> point = surface->EvaluatePoint(u, v);
    ASSERT_TRUE(point);
    EXPECT_LT(GetParam().DistanceTo(*point), kExact) << u << " " << v;
  }
}

TEST_P(Shapes, DerivativesAndNormalFollowFromThePoints) {
  constexpr double kStep = 1e-5;
  const double secondTolerance = GetParam().offset != 0 ? 0.05 : 1e-6;  // offsets: from their form
  for (const auto [u, v] : Places()) {
    const auto difference = [&, u = u, v = v](int i, int j, double du, double dv) {
      return (*surface->EvaluateDerivative(u + du, v + dv, i, j) -
              *surface->EvaluateDerivative(u - du, v - dv, i, j)) /
             (2 * kStep);
    };
    DerivativeTable first(kFirstDerivatives), second(kSecondDerivatives);
    ASSERT_EQ(surface->EvaluateDerivatives(u, v, kFirstDerivatives, first.Entries()), dtkNoError);
    ASSERT_EQ(surface->EvaluateDerivatives(u, v, kSecondDerivatives, second.Entries()), dtkNoError);
    EXPECT_THAT(first(0, 0), IsNear(*surface->EvaluatePoint(u, v), kExact));
    EXPECT_THAT(first(1, 0), IsNear(difference(0, 0, kStep, 0), 1e-6));
    EXPECT_THAT(first(0, 1), IsNear(difference(0, 0, 0, kStep), 1e-6));
    EXPECT_THAT(second(2, 0), IsNear(difference(1, 0, kStep, 0), secondTolerance));
    EXPECT_THAT(second(1, 1), IsNear(difference(1, 0, 0, kStep), secondTolerance));
    EXPECT_THAT(second(0, 2), IsNear(difference(0, 1, 0, kStep), secondTolerance));
    EXPECT_THAT(*surface->EvaluateNormal(u, v),
                IsNear(first(1, 0).CrossProduct(first(0, 1)).GetNormalized(), 1e-9));
  }
}

TEST_P(Shapes, SimilaritiesTakeEachPointAlong) {
  const struct {
    double columns, scale, hand;
  } cases[] = {{1, 1, 1}, {1, 1, -1}, {25.4, 1, 1}, {1, 0.001, -1}, {2, -3, 1}};
  for (const auto& [columns, scale, hand] : cases) {
    const Dtk_dir x = random.UnitVector(), y = x.AnyPerpendicular();
    const Dtk_transfo transform(columns * x, columns * y, hand * columns * x.CrossProduct(y),
                                random.Vector(), scale);
    const Dtk_SurfacePtr moved = Dtk_CloneSurface(surface);
    ASSERT_EQ(moved->Transform(transform), dtkNoError);
    const double size = std::abs(columns * scale);
    ExpectMoved(*moved, transform, size * kExact);

    const auto [u, v] = Places(1)[0];
    EXPECT_THAT(
        *moved->EvaluateDerivative(u, v, 0, 1),
        IsNear(transform.TransformDir(*surface->EvaluateDerivative(u, v, 0, 1)), size * 1e-7));
    const Dtk_dir normal = transform.TransformDir(*surface->EvaluateNormal(u, v)) / size;
    if (!transform.IsRightHanded()) moved->ReverseStoredNormals();
    EXPECT_THAT(*moved->EvaluateNormal(u, v),
                IsNear(transform.IsRightHanded() ? normal : -normal, 1e-7));
    if (GetParam().offset == 0)
      ExpectMoved(*moved->ToNurbs(), transform, size * 1e-4 * ShapeRow::kSize);
  }
}

// Their rounding adds up.
TEST(RoundShapes, StayRoundWhenAxesOfSixDigitsMoveThem) {
  const Dtk_SurfacePtr tube = Dtk_CylindricalSurface::Create({}, 1000);
  const Dtk_transfo lean({1, 0, 0}, {0.000003, 1, 0}, {0, 0, 1}, {});
  for (int i = 0; i < 10; ++i) ASSERT_EQ(tube->Transform(lean), dtkNoError);
  for (const double u : {0.0, 0.8, 1.6, 2.4})
    EXPECT_NEAR(Dtk_dir(*tube->EvaluatePoint(u, 0)).Norm(), 1000, 1e-6);
}

TEST_P(Shapes, FormAgreesAndQuestionsChangeNothing) {
  const std::string before = BytesOf(surface);
  const Dtk_NurbsSurfacePtr form = surface->ToNurbs();
  ASSERT_TRUE(form);
  ExpectMoved(*form, {}, 1e-4 * ShapeRow::kSize);
  const Dtk_Box box = *surface->GetBoundingBox();
  for (const auto [u, v] : Places()) {
    Dtk_Box wider = box;
    wider.Merge(*surface->EvaluatePoint(u, v));
    EXPECT_THAT(wider.max - wider.min, IsNear(box.max - box.min, 1e-3));
  }

  form->Transform(Dtk_transfo({2, 0, 0}, {0, 2, 0}, {0, 0, 2}, {}));  // the caller's own
  ExpectMoved(*surface->ToNurbs(), {}, 1e-4 * ShapeRow::kSize);
  EXPECT_EQ(BytesOf(surface), before);
}

TEST_P(Shapes, ComesBackFromAStreamUnlessThatIsCut) {
  const std::string bytes = BytesOf(surface);
  const Dtk_SurfacePtr read = SurfaceFrom(bytes);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->GetType(), surface->GetType());
  EXPECT_EQ(read->GetDomain(), surface->GetDomain());
  ExpectMoved(*read, {}, 1e-12);
  for (size_t size = bytes.size() - 1; size > 7; size -= 7)
    ASSERT_FALSE(SurfaceFrom(bytes.substr(0, size))) << size;
}
