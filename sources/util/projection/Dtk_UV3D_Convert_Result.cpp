// The curve through the finished samples, and straight segments.
#include <algorithm>
#include <cmath>

#include "sources/util/curves/CornerKnots.h"
#include "sources/util/curves/CurveInterpolation.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/projection/Dtk_UV3D_Convert.h"

Dtk_NurbsCurvePtr Dtk_UV3D_Convert::MakeLinearNurbs(const Dtk_pnt& start, const Dtk_pnt& end,
                                                    const Dtk_Range& range) {
  return Dtk_NurbsCurve::Create(1, {range.start, range.start, range.end, range.end}, {start, end},
                                {});
}

Dtk_CurvePtr Dtk_UV3D_Convert::MakeSegment(const Dtk_pnt& start, const Dtk_pnt& end,
                                           SegmentForm form) {
  constexpr double kShortestLine = 1e-4;
  Dtk_dir direction = end - start;
  const double length = direction.Normalize();
  if (!std::isfinite(length)) return nullptr;
  const bool isLine = form == SegmentForm::kLine && length >= kShortestLine;
  const Dtk_CurvePtr segment =
      isLine ? Dtk_CurvePtr(Dtk_Line::CreateFromPointDirection({start, direction}))
             : Dtk_CurvePtr(MakeLinearNurbs(start, end, {0, 1}));
  if (isLine) segment->TrimByParameters(0, length);
  segment->EditInfo().AddAttribute(kNotSameParametrisationKey, 1);
  return segment;
}

// One fit would round the corners. Null for a curve without any, and when a piece fails.
Dtk_NurbsCurvePtr Dtk_UV3D_Convert::ConvertInPieces(CurveSpace space) {
  constexpr double kCornerCosine = 0.9986;               // a turn of 3 degrees
  constexpr double kSamePoint = 1e-8, kSameFoot = 1e-6;  // where two pieces meet
  const Dtk_NurbsCurvePtr nurbs =
      m_Curve->GetType() == DTK_TYPE_NURBS_CURVE ? m_Curve->ToNurbs() : nullptr;
  if (!nurbs) return nullptr;
  const Dtk_tab<Dtk_NurbsCurvePtr> pieces = Dtk_SplitNurbsCurveAtCorners(nurbs, kCornerCosine);
  if (pieces.Count() < 2) return nullptr;
  const bool isToUV = space == CurveSpace::kUV;
  Dtk_tab<Dtk_CurvePtr> images;
  Dtk_NurbsCurvePtr image;
  for (const Dtk_NurbsCurvePtr& piece : pieces) {
    image = isToUV ? PieceToUV(piece, image.get()) : UVto3DBySampling(*piece);
    if (!image) return nullptr;
    images.PushBack(image);
  }
  const Dtk_NurbsCurvePtr joined =
      Dtk_NurbsCurve::CreateByJoining(images, isToUV ? kSameFoot : kSamePoint, false);
  if (joined) FinishResult(space, *joined);
  return joined;
}

// From two samples or more.
Dtk_NurbsCurvePtr Dtk_UV3D_Convert::BuildResultCurve(CurveSpace space) const {
  const CU3_P &first = m_Points.front(), &last = m_Points.back();
  if (first.Param == last.Param)
    return MakeLinearNurbs(first.PointIn(space), last.PointIn(space), {0, 1});
  Dtk_CurveSamples samples;
  for (const CU3_P& sample : m_Points) {
    samples.points.PushBack(sample.PointIn(space));
    samples.tangents.PushBack(sample.TangentIn(space));
    samples.parameters.PushBack(sample.Param);
  }
  const Dtk_NurbsCurvePtr curve = approximate_curve_points(samples).value;
  if (space == CurveSpace::kUV && curve) {
    if (const Dtk_NurbsCurvePtr line = TryIsoLine2D(*curve)) return line;
    if (m_Sides.rings.Any())
      for (size_t i = 0; i < curve->GetNumPoints(); ++i)
        curve->SetPoint(i, WithinRings(curve->GetPoint(i)));
  }
  if (curve && first.PointIn(space) == last.PointIn(space) &&
      first.TangentIn(space) == last.TangentIn(space))
    curve->SetClosedFlag(true);
  return curve;
}

// Beyond the ring that it makes of a pole, an offset lies on the other side of its base. A fit that
// passes the side by a hair, though no sample does, would be twice the offset away there.
Dtk_pnt Dtk_UV3D_Convert::WithinRings(Dtk_pnt uv) const {
  for (const DomainSide side : kDomainSides) {
    const auto isBeyond = [&](const Dtk_pnt& p) {
      return Inwards(side) * (Coordinate(p, FixedOn(side)) - ValueOn(m_Sides.box, side)) < 0;
    };
    if (m_Sides.rings[side] && isBeyond(uv) &&
        std::ranges::none_of(m_Points, isBeyond, &CU3_P::Point2D))
      Coordinate(uv, FixedOn(side)) = ValueOn(m_Sides.box, side);
  }
  return uv;
}

// The straight segment between the ends, if all samples lie on it along one parameter line.
Dtk_NurbsCurvePtr Dtk_UV3D_Convert::TryIsoLine2D(const Dtk_NurbsCurve& fit) const {
  constexpr double kConstant = 0.001;  // of a parameter, and of its derivative
  if (m_Surface.GetType() == DTK_TYPE_BLEND_SURFACE) return nullptr;
  const CU3_P &first = m_Points.front(), &last = m_Points.back();
  const auto isConstant = [&](Along along) {
    return std::ranges::all_of(m_Points, [&](const CU3_P& sample) {
      return sample.Tang2D && std::abs(Coordinate(*sample.Tang2D, along)) <= kConstant &&
             std::abs(Coordinate(sample.Point2D - first.Point2D, along)) <= kConstant;
    });
  };
  if (std::ranges::none_of(kBothDirections, isConstant)) return nullptr;
  const Dtk_NurbsCurvePtr line =
      MakeLinearNurbs(first.Point2D, last.Point2D, {first.Param, last.Param});
  for (size_t i = 1; line && i + 1 < m_Points.size(); ++i) {
    const Dtk_Result<Dtk_pnt> image = ImageOf(line->EvaluatePoint(m_Points[i].Param).value);
    if (!image || (*image - m_Points[i].Point3D).Norm() > m_Options.tolerance) return nullptr;
  }
  return line && IsAsGoodAs(fit, *line) ? line : nullptr;
}

// Between the samples, which may be few: whether the line keeps as near to the curve as the fit.
bool Dtk_UV3D_Convert::IsAsGoodAs(const Dtk_NurbsCurve& fit, const Dtk_NurbsCurve& line) const {
  for (size_t i = 1; i < m_Points.size(); ++i)
    for (const double fraction : {0.5, kOffMiddle}) {
      const double parameter = ValueAt({m_Points[i - 1].Param, m_Points[i].Param}, fraction);
      const auto point = m_Curve->EvaluateDerivative(parameter, 0, m_Options.extension);
      const auto ofFit = ImageOf(fit.EvaluatePoint(parameter).value),
                 ofLine = ImageOf(line.EvaluatePoint(parameter).value);
      if (point && ofFit && ofLine &&
          (*ofLine - Dtk_pnt(*point)).Norm() >
              (*ofFit - Dtk_pnt(*point)).Norm() + m_Options.tolerance)
        return false;
    }
  return true;
}

void Dtk_UV3D_Convert::FinishResult(CurveSpace space, Dtk_NurbsCurve& result) const {
  result.SetInfo(m_Info);
  if (space == CurveSpace::k3D) result.SetKind(DTK_TYPE_SP_CURVE);
  if (!m_Options.keepParametrisation) result.Reparametrize(0, 1);
  if (m_OverAffine) result.EditInfo().AddAttribute(kOverAffineKey, 1);
}
