// What the base of all surfaces does itself, shown on a unit sphere with its poles.
#include "sources/util/surfaces/Dtk_Surface.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/sources/util/BaseTypes/geometry/RandomGeometry.h"

namespace {

class Sphere : public Dtk_Surface {
 public:
  explicit Sphere(double radius = 1) : m_radius(radius) {}

  Dtk_EntityPtr Clone() const override { return new Sphere(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo&) override { return dtkErrorNotYetImplemented; }
  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override {
    return {dtkNoError, {0, 2 * M_PI, -M_PI / 2, M_PI / 2}};
  }
  Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const override {
    return {dtkNoError, EvaluateDerivative(u, v, 0, 0).value};
  }
  // Each derivative of a sine or cosine is the same a quarter turn on.
  Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                         Dtk_Extension = {}) const override {
    const double uTurned = u + uOrder * M_PI / 2, vTurned = v + vOrder * M_PI / 2;
    const double height = uOrder > 0 ? 0 : std::sin(vTurned);
    return {dtkNoError, m_radius * Dtk_dir(std::cos(vTurned) * std::cos(uTurned),
                                           std::cos(vTurned) * std::sin(uTurned), height)};
  }

 private:
  double m_radius;
};

// A curve in the parameter plane with its derivatives.
struct Place {
  double u, v;
  Dtk_2dVector first, second;
};
Place At(double t) { return {1 + t * t, 0.5 - 2 * t, {2 * t, -2}, {2, 0}}; }

}  // namespace

TEST(Dtk_SurfaceTest, BoxSnapsToTheWholeSurface) {
  const Dtk_SurfacePtr sphere = new Sphere();
  const Dtk_Domain whole = sphere->GetDomain();
  EXPECT_FALSE(sphere->HasDomain());
  sphere->TrimByDomain({1e-11, 1, whole.vMin, whole.vMax - 1e-9});
  EXPECT_EQ(sphere->GetDomain(), (Dtk_Domain{0, 1, whole.vMin, whole.vMax - 1e-9}));
  sphere->TrimByDomain(whole);
  EXPECT_TRUE(sphere->HasDomain());
}

TEST(Dtk_SurfaceTest, NormalPointsOutwards) {
  for (const double radius : {0.001, 1.0, 1000.0}) {
    const Dtk_SurfacePtr sphere = new Sphere(radius);
    const Dtk_dir outwards = sphere->EvaluatePoint(2, 1).value - Dtk_pnt();
    EXPECT_THAT(sphere->EvaluateNormal(2, 1).value, IsNear(outwards / radius, 1e-12)) << radius;
  }
}

TEST(Dtk_SurfaceTest, NormalAtAPoleComesFromNearby) {
  const Dtk_SurfacePtr sphere = new Sphere();
  EXPECT_EQ(sphere->EvaluateNormal(1, M_PI / 2).status, dtkTypeNotSupported);
  sphere->TrimByDomain({0, 2, 0, M_PI / 2});
  const Dtk_Result<Dtk_dir> normal = sphere->EvaluateNormal(1, M_PI / 2);
  EXPECT_TRUE(normal);
  const Dtk_pnt nearby = sphere->EvaluatePoint(1, M_PI / 2 * 0.99).value;
  EXPECT_THAT(*normal, IsNear(nearby, 1e-12));
}

TEST(Dtk_SurfaceTest, CurveOnTheSurface) {
  const Dtk_SurfacePtr sphere = new Sphere();
  constexpr double kStep = 1e-4;
  const auto pointAt = [&](double t) { return sphere->EvaluatePoint(At(t).u, At(t).v).value; };
  for (const double t : {0.0, 0.3}) {
    const Place place = At(t);
    const Dtk_dir ahead = pointAt(t + kStep) - pointAt(t);
    const Dtk_dir behind = pointAt(t) - pointAt(t - kStep);
    EXPECT_THAT(sphere->EvaluateDirection(place.u, place.v, place.first).value,
                IsNear((ahead + behind).GetNormalized(), 1e-7));
    EXPECT_THAT(
        sphere->EvaluateCurveSecondDerivative(place.u, place.v, place.first, place.second).value,
        IsNear((ahead - behind) / (kStep * kStep), 1e-5));
  }
  EXPECT_EQ(sphere->EvaluateDirection(1, M_PI / 2, {1, 0}).status, dtkErrorCannotCompute);
}

TEST(Dtk_SurfaceTest, DerivativesUpToATotalOrder) {
  const Dtk_SurfacePtr sphere = new Sphere();
  std::array<Dtk_dir, 6> all;
  ASSERT_EQ(sphere->EvaluateDerivatives(1, 0.5, {1, 2, 2}, all), dtkNoError);
  EXPECT_EQ(all[2], sphere->EvaluateDerivative(1, 0.5, 0, 2).value);
  EXPECT_EQ(all[4], sphere->EvaluateDerivative(1, 0.5, 1, 1).value);
  EXPECT_EQ(all[5], Dtk_dir());
}
