// NURBS curves in the table of curves: free ones, and the forms of lines and conics.
#include "tests/cdtk/ConicRows.h"
#include "tests/cdtk/nurbs/NurbsFixtures.h"

namespace {

template <class Nurbs, class Curve>
std::vector<CurveRow<Curve>> NurbsRows(std::vector<CurveRow<Curve>> rows) {
  for (CurveRow<Curve>& row : rows) row.curve = Nurbs::FromCurve(*row.curve);
  rows.push_back({"CubicSegment", Nurbs::FromCurve(*rows.front().curve)->RaiseOrder(4),
                  rows.front().equation});
  for (const auto& [name, curve] : CurvesOfEveryBuild<Nurbs>())
    rows.push_back({name, curve.Clone()});
  for (CurveRow<Curve>& row : rows) {
    row.formTolerance = 1e-7;
    row.areaTolerance = 0.01;  // by chords
    row.paramsModuloPeriod = row.cutsOverSeam = row.curve->IsPeriodic();
  }
  return rows;
}

using NurbsInSpace = testing::TestWithParam<CurveRow<CDtk3d_Curve>>;
using NurbsInPlane = testing::TestWithParam<CurveRow<CDtk2d_Curve>>;

TEST_P(NurbsInSpace, IsSoundInEveryFormAndCut) {
  ExpectSoundCurve(GetParam());
  ExpectSoundForms(GetParam());
  ExpectCutsJoin(GetParam());
}

TEST_P(NurbsInPlane, IsSoundInEveryFormAndCut) {
  ExpectSoundCurve(GetParam());
  ExpectSoundForms(GetParam());
  ExpectCutsJoin(GetParam());
}

INSTANTIATE_TEST_SUITE_P(, NurbsInSpace,
                         testing::ValuesIn(NurbsRows<CDtk3d_CNurbs>(ConicRowsInSpace())),
                         testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, NurbsInPlane,
                         testing::ValuesIn(NurbsRows<CDtk2d_CNurbs>(ConicRowsInPlane())),
                         testing::PrintToStringParamName());

}  // namespace
