// Halves the segments between samples until the cubic through their ends follows the true curve.
#include <cmath>
#include <numbers>

#include "numeric/CubicSpline.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/projection/Dtk_PointProjCurve2.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"

namespace {

constexpr int kMostHalvings = 6;

// The point at the parameter on the cubic that the fit will lay between the two samples.
Dtk_pnt Predict(CurveSpace space, const ConversionSample& a, const ConversionSample& b,
                double parameter) {
  const auto both = [](const Dtk_pnt& p, const Dtk_pnt& q) {
    return std::array{p.x, p.y, p.z, q.x, q.y, q.z};
  };
  const std::array points = both(a.PointIn(space), b.PointIn(space));
  const std::array tangents = both(a.TangentIn(space), b.TangentIn(space));
  const std::array parameters{a.Param, b.Param};
  const std::optional<CubicSegments> fit =
      HermiteSpline({3, points, tangents, parameters}, TangentRepair::kOn);
  if (!fit) return a.PointIn(space);
  const auto value = [&](size_t axis) { return Shifted(fit->At(0, axis), parameter - a.Param)[0]; };
  return {value(0), value(1), value(2)};
}

// From one value to the other; a margin keeps it from being empty.
Dtk_Range RangeBetween(double a, double b) {
  constexpr double kMargin = 0.001;
  return b > a ? Dtk_Range{a, b} : Dtk_Range{b - kMargin, a + kMargin};
}

// A step that goes far round an axis may pass a pole, where tangents tell nothing of its course.
bool SwingsRoundPole(const Dtk_Surface& surface, const SurfaceSides& sides, const Dtk_dir& step) {
  constexpr double kSwing = std::numbers::pi / 4;
  constexpr double kPartOfSide = 1.0 / 8;  // the same where the parameter may be no angle
  for (const Along along : kBothDirections)
    if (sides.collapsed.Any(Across(along)) &&
        std::abs(Coordinate(step, along)) > kPartOfSide * RangeOf(sides.box, along).Length())
      return true;
  const Dtk_TypeId type = surface.GetType();
  const bool isTurnedCurve = type == DTK_TYPE_STANDARD_REVOLUTION_SURFACE;
  const bool mayHavePole =
      isTurnedCurve || type == DTK_TYPE_SPHERICAL_SURFACE || type == DTK_TYPE_CONICAL_SURFACE;
  return mayHavePole && (std::abs(step.x) > kSwing || (isTurnedCurve && std::abs(step.y) > kSwing));
}

}  // namespace

// `curve` is the one that the samples come from.
int Dtk_UV3D_Convert::Affine(CurveSpace space, const Dtk_Curve& curve) {
  if (space == CurveSpace::kUV && m_Info && m_Info->GetAttributePtr(kOverAffineKey))
    m_FarCurve3D = true;
  Samples added;
  for (size_t i = 1; i < m_Points.size(); ++i)
    if (const int status =
            AffineSegment(space, curve, {m_Points[i - 1], m_Points[i]}, kMostHalvings, added))
      return status;
  m_Points.insert(m_Points.end(), added.begin(), added.end());
  MergeSortPoints(m_Points);
  return dtkNoError;
}

int Dtk_UV3D_Convert::AffineSegment(CurveSpace space, const Dtk_Curve& curve,
                                    const Segment& segment, int depth, Samples& added) {
  const auto& [a, b] = segment;
  if (a.Param >= b.Param) return dtkNoError;
  if (depth == 0) {
    m_OverAffine = true;
    return dtkNoError;
  }
  CU3_P middle((a.Param + b.Param) / 2);
  const Middle verdict = space == CurveSpace::kUV ? AffineMidPoint2D(segment, middle)
                                                  : AffineMidPoint3D(curve, segment, middle);
  if (verdict != Middle::kInserted)
    return verdict == Middle::kFailed ? dtkErrorCannotCompute : dtkNoError;
  added.push_back(middle);
  if (const int status = AffineSegment(space, curve, {Facing(a, middle), middle}, depth - 1, added))
    return status;
  return AffineSegment(space, curve, {middle, Facing(b, middle)}, depth - 1, added);
}

// An end of the curve at a pole will take its free parameter from its neighbour.
ConversionSample Dtk_UV3D_Convert::Facing(const CU3_P& sample, const CU3_P& neighbour) const {
  CU3_P facing = sample;
  const bool isEnd =
      sample.Param == m_Points.front().Param || sample.Param == m_Points.back().Param;
  for (const Along along : kBothDirections)
    if (isEnd && sample.IsFree(along))
      Coordinate(facing.Point2D, along) = Coordinate(neighbour.Point2D, along);
  return facing;
}

// --- Towards space: the middle is exact ---

Dtk_UV3D_Convert::Middle Dtk_UV3D_Convert::AffineMidPoint3D(const Dtk_Curve& uvCurve,
                                                            const Segment& segment,
                                                            CU3_P& middle) const {
  const auto isPredicted = [&](const CU3_P& sample) {
    return (Predict(CurveSpace::k3D, segment.a, segment.b, sample.Param) - sample.Point3D).Norm() <
           m_Options.tolerance;
  };
  const Dtk_Result<CU3_P> atMiddle = LiftedSampleAt(uvCurve, middle.Param);
  if (!atMiddle) return Middle::kFailed;
  middle = *atMiddle;
  if (!isPredicted(middle)) return Middle::kInserted;
  const Dtk_Result<CU3_P> beside =
      LiftedSampleAt(uvCurve, ValueAt({segment.a.Param, segment.b.Param}, kOffMiddle));
  if (!beside) return Middle::kFailed;
  return isPredicted(*beside) ? Middle::kPredicted : Middle::kInserted;
}

// --- Towards the plane: the middle is a foot, and may be the wrong one ---

Dtk_UV3D_Convert::Middle Dtk_UV3D_Convert::AffineMidPoint2D(const Segment& segment, CU3_P& middle) {
  const auto& [a, b] = segment;
  if (!TangentsAllowHalving(segment)) return Middle::kGivenUp;
  CU3_P beside(ValueAt({a.Param, b.Param}, kOffMiddle));
  Middle verdict = Middle::kPredicted;
  for (CU3_P* sample : {&middle, &beside}) {
    if (verdict != Middle::kPredicted) break;
    if (sample->ComputeFromCurve(CurveSpace::k3D, *m_Curve, m_Options.extension) != dtkNoError)
      return Middle::kFailed;
    verdict = TestPrediction2D(segment, *sample);
  }
  if (verdict != Middle::kInserted) return verdict;

  Search search = UsualSearch();
  search.seed = a.Point2D + (b.Point2D - a.Point2D) / 2;
  for (const Along along : kBothDirections)
    search.box =
        WithRange(search.box, along,
                  RangeBetween(Coordinate(a.Point2D, along), Coordinate(b.Point2D, along)));
  if (Compute2DFrom3D(middle, search) != dtkNoError) m_FarCurve3D = true;
  if (!middle.Tang2D) return Middle::kGivenUp;
  if (!m_FarCurve3D && SwingsRoundPole(m_Surface, m_Sides, b.Point2D - a.Point2D))
    return Middle::kInserted;
  const Dtk_dir before = middle.Point2D - Facing(a, middle).Point2D;
  const Dtk_dir after = Facing(b, middle).Point2D - middle.Point2D;
  const bool isInOrder =
      LeadsOn(a, before) && LeadsOn(b, after) && LeadsOn(middle, before) && LeadsOn(middle, after);
  return isInOrder ? Middle::kInserted : Middle::kGivenUp;
}

// Both must run along the chord, unless the segment swings round a pole. One that the fit will
// choose itself says nothing.
bool Dtk_UV3D_Convert::TangentsAllowHalving(const Segment& segment) const {
  const auto& [a, b] = segment;
  const Dtk_dir chord = b.Point2D - a.Point2D;
  return SwingsRoundPole(m_Surface, m_Sides, chord) || (LeadsOn(a, chord) && LeadsOn(b, chord));
}

// Whether the step goes the way that the curve has at the sample. Where one parameter is far faster
// than the other, only space can tell.
bool Dtk_UV3D_Convert::LeadsOn(const CU3_P& sample, const Dtk_dir& step) const {
  const Dtk_dir& tangent = sample.TangentIn(CurveSpace::kUV);
  if (step.DotProduct(tangent) >= 0) return true;
  const auto derivative = [&](int u, int v) {
    return m_Surface.EvaluateDerivative(sample.Point2D.x, sample.Point2D.y, u, v,
                                        m_Options.extension);
  };
  const Dtk_Result<Dtk_dir> su = derivative(1, 0), sv = derivative(0, 1);
  const auto inSpace = [&](const Dtk_dir& uv) { return uv.x * *su + uv.y * *sv; };
  return su && sv && inSpace(step).DotProduct(inSpace(tangent)) > 0;
}

// A curve beside the surface is followed well when it lies straight above the predicted point.
Dtk_UV3D_Convert::Middle Dtk_UV3D_Convert::TestPrediction2D(const Segment& segment,
                                                            const CU3_P& sample) const {
  constexpr double kSidewaysTolerances = 0.1, kCurveTolerance = 0.001;
  Dtk_pnt uv = WithinRings(Predict(CurveSpace::kUV, segment.a, segment.b, sample.Param));
  if (const Dtk_Domain& box = m_Sides.box;
      m_Options.extension == Dtk_Extension::kTangentLine && !Contains(box, AsPlace(uv))) {
    uv = segment.a.Point2D + (sample.Param - segment.a.Param) /
                                 (segment.b.Param - segment.a.Param) *
                                 (segment.b.Point2D - segment.a.Point2D);
    uv = AsPoint(Clamped(box, AsPlace(uv)));
  }
  const Dtk_Result<Dtk_dir> image =
      m_Surface.EvaluateDerivative(uv.x, uv.y, 0, 0, m_Options.extension);
  if (!image) return Middle::kInserted;
  const Dtk_pnt point = *image;
  if ((point - sample.Point3D).Norm() < m_Options.tolerance) return Middle::kPredicted;
  if (!m_Options.nearSurface) return Middle::kInserted;

  Dtk_Result<Dtk_dir> normal = m_Surface.EvaluateNormal(uv.x, uv.y);
  if (!normal) return Middle::kInserted;
  if (normal.value.Normalize() < Foot::kShortestNormal) return Middle::kGivenUp;
  const auto isAbove = [&](const Dtk_pnt& onCurve) {
    const Dtk_dir gap = onCurve - point;
    return gap.Norm() < m_Options.tolerance ||
           gap.CrossProduct(*normal).Norm() < kSidewaysTolerances * m_Options.tolerance;
  };
  if (isAbove(sample.Point3D)) return Middle::kPredicted;
  Dtk_GeometricalTools::Dtk_PointProjCurve2 foot(*m_Curve, point, kCurveTolerance,
                                                 ProjectionFlag::kPoint, Dtk_Extension::kOffset);
  foot.SetSeed(sample.Param);
  return foot.Projection() >= dtkNoError && isAbove(foot.m_Point) ? Middle::kPredicted
                                                                  : Middle::kInserted;
}
