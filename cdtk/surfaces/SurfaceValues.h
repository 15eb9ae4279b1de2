// What surfaces are asked with and what they hand back.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "cdtk/base/CDtk2d_Matrix.h"
#include "cdtk/base/CDtk3d_Axis.h"
#include "cdtk/base/Coordinates.h"
#include "cdtk/base/Tolerances.h"
#include "numeric/Along.h"

// cdtk::Coordinate(uv, along) is that parameter of a (u, v).
using enum Along;

namespace cdtk {

// The (u, v) that has `value` in this direction and `other` across it.
inline Dtk_2dpnt Uv(Along along, double value, double other) {
  return along == kU ? Dtk_2dpnt{value, other} : Dtk_2dpnt{other, value};
}

// No count that follows from a range and a step is larger.
inline constexpr int kMostIntervals = 10'000;

// The whole part of any number, held between the limits; `least` for NaN.
inline int CountOf(double number, int least, int most = kMostIntervals) {
  return !(number > least) ? least : number >= most ? most : static_cast<int>(number);
}

}  // namespace cdtk

// One parameter direction of a surface.
struct CDtk3d_ParamRange {
  double min = -kUnbounded, max = kUnbounded;     // the part in use
  double boundMin = -1e10, boundMax = 1e10;       // the natural bounds
  double period = 0;                              // 0: not periodic
  bool closed = false;                            // meets itself, with or without a period
  bool startIsPoint = false, endIsPoint = false;  // the boundary line there collapses
  int intervals = 1;                              // of the sample grid
  double step = 0;

  bool IsFinite() const { return min > -kUnbounded && max < kUnbounded; }
  double Length() const { return max - min; }
  double Middle() const { return (min + max) / 2; }
  double BoundLength() const { return boundMax - boundMin; }
  bool IsPeriodic() const { return period > 0; }
  bool HasSeam() const { return IsPeriodic() || closed; }
  bool HasPointBoundary() const { return startIsPoint || endIsPoint; }
  // How far apart two parameters of one point are; 0 without a seam.
  double WrapLength() const { return IsPeriodic() ? period : closed ? BoundLength() : 0; }
  // What a jump in this direction is measured by: the period, else the length of the bounds.
  double Extent() const { return IsPeriodic() ? period : BoundLength(); }
};

// Filled up to the order asked for. uv is as the evaluation left it: solvers go on from there.
struct CDtk3d_SurfPoint {
  Dtk_2dpnt uv;
  Dtk_pnt P;
  Dtk_dir Du, Dv, Duu, Dvv, Duv, Duuu, Dvvv, Duuv, Duvv;

  const Dtk_dir& D1(Along along) const { return along == kU ? Du : Dv; }
  const Dtk_dir& D2(Along a, Along b) const { return a != b ? Duv : a == kU ? Duu : Dvv; }
  Dtk_dir UnitNormal() const { return Du.CrossProduct(Dv).GetNormalized(); }  // or zero
};

// The normal of length 1 and its derivatives, up to the order asked for.
struct CDtk3d_SurfNormals {
  Dtk_dir N, Nu, Nv, Nuu, Nvv, Nuv;
};

struct CDtk3d_OrientedPoint {
  CDtk3d_SurfPoint at;
  CDtk3d_SurfNormals normals;
};

// Where a search for a point's foot ended, also when that place was refused.
struct CDtk3d_Inversion {
  CDtk3d_SurfPoint at;
  bool accepted = false;
};

// The defining data of a plane, cylinder, cone, sphere or torus; what its kind lacks is 0.
struct CDtk3d_Analytic {
  CDtk3d_Axis3 frame;
  double radius = 0, majorRadius = 0, halfAngle = 0, offset = 0;
};

// Between two surfaces' parameters: uv * matrix + offset. A zero matrix says that there is no map.
struct CDtk3d_ParamMap {
  CDtk2d_Matrix matrix = CDtk2d_Matrix::Identity();
  Dtk_2ddir offset;

  static CDtk3d_ParamMap None() { return {CDtk2d_Matrix(), {}}; }
  bool Exists() const { return matrix.Determinant() != 0; }
  Dtk_2dpnt Apply(const Dtk_2dpnt& uv) const { return uv.Transformed(matrix) + offset; }
};

// How finely a surface is to be divided.
struct CDtk3d_SampleRequest {
  int perQuarterTurn = 0, maxCount = 0;
  double tolerance = 0;           // of the chords
  bool wantSmallestStep = false;  // see CDtk3d_Curve::ChordLength
};
struct CDtk3d_SampleCounts {
  std::array<int, 2> counts{};      // of points, by Along
  std::array<double, 2> lengths{};  // in space; 0 where a kind doesn't measure
  bool measured = true;
};

// By how much a surface grows before and after its range in u (x) and v (y). Negative ones shorten.
struct CDtk3d_Margins {
  Dtk_2ddir before, after;
};

// Why a (u, v) has no tangent plane.
enum class Singularity {
  kNone = 0,
  kAnyV = 1,    // the line of constant u is one point
  kAnyU = 2,    // the line of constant v is one point
  kPinched = 4  // on an axis of revolution, or the two directions run together
};

// The stretch of its axis that a surface covers: from the axis's point over this length.
struct CDtk3d_RevolutionAxis {
  Dtk_Axis axis;
  double length = 0;
};

// Curvatures are positive where the surface bends towards its normal.
struct CDtk3d_Curvatures {
  double gaussian = 0, mean = 0;
  double k1 = 0, k2 = 0;          // k1 >= k2
  Dtk_dir firstForm, secondForm;  // (E, F, G) and (L, M, N)
  Dtk_dir d1, d2, normal;         // of length 1 and right-handed; d1 belongs to k1
};
struct CDtk3d_NormalCurvature {
  double curvature = kUnbounded;  // that: it couldn't be found
  Dtk_dir normal;
};

// The end of a pcurve at which a point is expected.
enum class CurveEnd { kNone = -1, kStart = 0, kEnd = 1 };

// A place on a pcurve that was looked for by a point in space.
struct CDtk3d_PCurvePlace {
  double t = 0;
  Dtk_2dpnt uv;
  bool found = false;
};

// Two surfaces: index 0 is the one that is asked, 1 the other.
using CDtk3d_ParamPair = std::array<Dtk_2dpnt, 2>;
using CDtk3d_PointPair = std::array<CDtk3d_SurfPoint, 2>;  // with first derivatives
using CDtk3d_OffsetPair = std::array<double, 2>;           // on top of the surfaces' own

struct CDtk3d_CommonPointOptions {
  bool allowTangent = false;  // look for a touching point where the normals get parallel
  // With these, even zeros, no parameter is tried on the end of its range.
  std::optional<CDtk3d_OffsetPair> offsets{};
  // The normal of the plane near the start in which the point is to lie; else the common tangent.
  std::optional<Dtk_dir> planeNormal{};
};

// One of the four parameters of two surfaces.
struct CDtk3d_PairParam {
  size_t surface = 0;
  Along along = kU;

  bool operator==(const CDtk3d_PairParam&) const = default;
};

namespace cdtk {

inline constexpr std::array<CDtk3d_PairParam, 4> kPairParams{{{0, kU}, {0, kV}, {1, kU}, {1, kV}}};
inline double& ValueOf(CDtk3d_ParamPair& uv, const CDtk3d_PairParam& param) {
  return Coordinate(uv[param.surface], param.along);
}
inline double ValueOf(const CDtk3d_ParamPair& uv, const CDtk3d_PairParam& param) {
  return Coordinate(uv[param.surface], param.along);
}
inline CDtk3d_ParamPair ParamsOf(const CDtk3d_PointPair& at) { return {at[0].uv, at[1].uv}; }

}  // namespace cdtk

struct CDtk3d_BoundaryPoint {
  CDtk3d_PointPair points;
  CDtk3d_PairParam fixed;  // the one that was held in the end
};

// How the common curves of two surfaces leave a point where these touch.
enum class ContactKind {
  kUnknown = 0,
  kOneBranch = 2,
  kTwoBranches = 4,
  kIsolated = 8,
  kOsculating = 16  // the surfaces agree to second order
};
struct CDtk3d_Contact {
  ContactKind kind = ContactKind::kUnknown;
  std::vector<Dtk_dir> directions{};  // at most five; each branch in both senses
};
