#include "tests/cdtk/ConicRows.h"

namespace {

using ConicInSpace = testing::TestWithParam<CurveRow<CDtk3d_Curve>>;
using ConicInPlane = testing::TestWithParam<CurveRow<CDtk2d_Curve>>;

TEST_P(ConicInSpace, IsSound) { ExpectSoundCurve(GetParam()); }
TEST_P(ConicInSpace, KeepsItsPointsInOtherForms) { ExpectSoundForms(GetParam()); }
TEST_P(ConicInSpace, IsCutAndJoinedAgain) { ExpectCutsJoin(GetParam()); }

TEST_P(ConicInPlane, IsSound) { ExpectSoundCurve(GetParam()); }
TEST_P(ConicInPlane, KeepsItsPointsInOtherForms) { ExpectSoundForms(GetParam()); }
TEST_P(ConicInPlane, IsCutAndJoinedAgain) { ExpectCutsJoin(GetParam()); }

INSTANTIATE_TEST_SUITE_P(, ConicInSpace, testing::ValuesIn(ConicRowsInSpace()),
                         testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, ConicInPlane, testing::ValuesIn(ConicRowsInPlane()),
                         testing::PrintToStringParamName());

}  // namespace
