// Offset and trimmed records, through the geometry kernel into a part file and back.
#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/model/RecordToCurve.h"
#include "tests/geom/records/HandmadeRecords.h"
#include "tests/ugw/writer/SampleContent.h"
#include "tests/ugw/writer/StoredSplines.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/writer/WriterInterface.h"

namespace records::handmade {
namespace {

using Dtk_Ugw::Stored::PointOf;

TEST(KernelCurvesInParts, AreReadBackAtTheirPlaces) {
  const Dtk_Ugw::ModelSession session;
  auto offset = std::make_shared<offset_curve_3d>();
  offset->basis_curve = Curve(Polyline({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}));
  offset->distance = 1;
  offset->ref_direction = {0, 0, 1};
  // y = x * x from -1 to 1, of which the right half is kept.
  const auto parabola = Spline<bezier_curve>(2, {{-1, 1, 0}, {0, -1, 0}, {1, 1, 0}});
  const auto half = Curve(Trimmed(curve_to_b_spline(*Curve(parabola)).form, 0.5, 1.));
  auto beside = std::make_shared<offset_curve_3d>(*offset);
  beside->basis_curve = Curve(parabola);
  const auto model = [](const nurbs_curve_ptr& form) { return dtk_NurbsCurveFromRecord(*form); };

  const auto file = session.folder / "kernel.prt";
  ASSERT_EQ(DtkUgw_StartWriter(file, 60, true, 0), 0);
  EXPECT_EQ(
      DtkUgw_WriteDtkBody(Sample::WireBody(
          {dtk_CurveFromRecord(*Curve(offset)), model(curve_to_b_spline(*half).form),
           model(curve_to_b_spline_tol(*half).form), model(curve_to_b_spline(*Curve(beside)).form),
           model(curve_to_b_spline_tol(*Curve(beside)).form)})),
      0);
  ASSERT_EQ(DtkUgw_EndWriter(), 0);

  const Dtk_Ugw::SavedPart part(file);
  const auto splines = part.All<Dtk_Ugw::UGS::BCURVE>();
  ASSERT_EQ(splines.size(), 5u);
  EXPECT_EQ(PointOf(*splines[0], 0), (Dtk_pnt{0, -1, 0}));
  EXPECT_EQ(PointOf(*splines[0], 1), (Dtk_pnt{11, 10, 0}));
  for (int i = 0; i <= 100; ++i) {
    const double t = i / 100.;
    const Dtk_pnt p = PointOf(*splines[0], t);
    EXPECT_NEAR(std::hypot(std::max(p.x - 10, 0.), std::min(p.y, 0.)), 1, 2e-6);
    for (const size_t k : {1, 2}) EXPECT_EQ(PointOf(*splines[k], t), (Dtk_pnt{t, t * t, 0}));
    const double x = 2 * t - 1;
    const double speed = std::hypot(1, 2 * x);
    for (const size_t k : {3, 4}) {
      const Dtk_pnt q = PointOf(*splines[k], t);
      EXPECT_LT(std::hypot(q.x - x - 2 * x / speed, q.y - x * x + 1 / speed), 2e-6) << k;
    }
  }
}

}  // namespace
}  // namespace records::handmade
