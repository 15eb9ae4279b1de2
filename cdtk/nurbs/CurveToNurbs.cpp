// Every kind of curve as a NURBS curve, in space and in the plane, and the way between the two.
#include <algorithm>
#include <cmath>

#include "cdtk/curves/CDtk3d_Circle.h"
#include "cdtk/curves/CDtk3d_Ellipse.h"
#include "cdtk/curves/CDtk3d_Line.h"
#include "cdtk/curves/CDtk3d_OpenConics.h"
#include "cdtk/curves2d/CDtk2d_Circle.h"
#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Hermite.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_OpenConics.h"
#include "cdtk/curves2d/CDtk2d_Polygon.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/nurbs/CDtk3d_CNurbs.h"
#include "cdtk/nurbs/ConicArcs.h"
#include "cdtk/nurbs/NurbsRepair.h"
#include "cdtk/nurbs/fit/ThroughPoints.h"
#include "numeric/CubicSpline.h"

using cdtk::Distance;
using cdtk::kPi;
using cdtk::kTolerance;
using cdtk::kTwoPi;

namespace {

constexpr ArcPieces kFewestPieces{.twoFrom = kWidestArcPiece, .threeFrom = 1.5 * kPi};
constexpr ArcPieces kPiecesBelowAThird{.twoFrom = kTwoPi / 3, .threeFrom = 2 * kTwoPi / 3};

// Conics of space and plane

template <class Conic>
typename Conic::Vector InFrame(const Conic& conic, const Dtk_2ddir& local) {
  return local.x * conic.Position().X + local.y * conic.Position().Y;
}

template <class Conic>
ConicArc<typename Conic::Point> ArcOf(const Conic& conic, const ConicShape& ellipse) {
  const auto atStart = ellipse.Derivatives(conic.Start());
  return {conic.Position().origin, InFrame(conic, atStart[0]), InFrame(conic, atStart[1]),
          conic.End() - conic.Start()};
}

ConicShape CircleOfRadius(double radius) { return {ConicShape::kEllipse, radius, radius}; }

// On a large conic even a tiny angle leaves a gap.
template <class Pnt>
bool IsWhole(const ConicArc<Pnt>& arc) {
  return (kTwoPi - arc.sweep) * std::max(1.0, arc.v.Norm()) < kTolerance;
}

template <class Pnt>
std::optional<CDtk_NurbsShape<Pnt>> WholeOrInPieces(const ConicArc<Pnt>& arc, ArcPieces pieces) {
  return IsWhole(arc) ? WholeTurn(arc) : ArcInPieces(arc, pieces);
}

// The carrier of a hyperbola or a parabola is one piece.
template <class Conic>
std::optional<CDtk_NurbsShape<typename Conic::Point>> OpenArcOf(const Conic& conic) {
  const double span = conic.End() - conic.Start();
  if (!conic.HasFiniteRange() || !(span > 0)) return std::nullopt;
  const ConicShape& shape = conic.Shape();
  const auto pole = [&](const Dtk_2ddir& local) {
    return conic.Position().origin + InFrame(conic, local);
  };
  return CDtk_NurbsShape<typename Conic::Point>::Make(
      {.order = 3,
       .poles = {pole(shape.Derivatives(conic.Start())[0]), pole(shape.Apex(conic.Range())),
                 pole(shape.Derivatives(conic.End())[0])},
       .weights = {1, shape.form == ConicShape::kHyperbola ? std::cosh(span / 2) : 1, 1},
       .form = {.uniform = true}});
}

template <class To, class From>
CDtk_NurbsShape<To> InOtherDimension(const CDtk_NurbsShape<From>& shape,
                                     To (*imageOf)(const From&)) {
  const CDtk_NurbsData<From>& tables = shape.Tables();
  CDtk_NurbsData<To> data{tables.order, {}, tables.weights, tables.knots, tables.form};
  for (const From& pole : tables.poles) data.poles.push_back(imageOf(pole));
  return CDtk_NurbsShape<To>::Make(std::move(data)).value();
}

// Curves of the plane

enum class OffsetIs { kInThePoles, kTakenAlong };

CDtk2d_CNurbs::Ptr Converted(const CDtk2d_Curve& source, std::optional<CDtk2d_NurbsShape> shape,
                             OffsetIs offset) {
  if (!shape) return nullptr;
  auto curve = std::make_unique<CDtk2d_CNurbs>(std::move(*shape));
  curve->NormalizeRange();
  curve->SetPeriods(source.Periods());
  if (offset == OffsetIs::kTakenAlong) curve->SetOffset(source.OffsetDistance());
  return curve;
}

CDtk2d_CNurbs::Ptr WithSampleCount(CDtk2d_CNurbs::Ptr curve, int count) {
  if (curve) curve->SetSampleCount(count);
  return curve;
}

CDtk2d_CurvePoint OnCarrier(const CDtk2d_Curve& curve, double t, int order) {
  CDtk2d_CurvePoint at;
  curve.EvaluateDerivsRaw(at, t, order);
  return at;
}

// Cubic pieces between the nodes; `bezierOf` gives the four points of the one after a node.
std::optional<CDtk2d_NurbsShape> ChainOfSpans(const CDtk2d_NodeCurve& curve, const auto& bezierOf) {
  const auto nodes = curve.Nodes();
  CDtk2d_NurbsData data{.order = 4, .poles = {nodes.front().point}};
  data.knots.assign(4, nodes.front().t);
  for (size_t i = 0; i + 1 < nodes.size(); ++i) {
    const std::array<Dtk_2dpnt, 4> bezier = bezierOf(i);
    data.poles.insert(data.poles.end(), bezier.begin() + 1, bezier.end());
    data.knots.insert(data.knots.end(), 3, nodes[i + 1].t);
  }
  data.knots.push_back(nodes.back().t);
  return CDtk2d_NurbsShape::Make(std::move(data));
}

// A cubic is known by its points at the thirds.
std::array<Dtk_2dpnt, 4> BezierOfSpan(const CDtk2d_Polygon& polygon, size_t span) {
  const auto& from = polygon.Nodes()[span];
  const auto& to = polygon.Nodes()[span + 1];
  const Dtk_2ddir a = OnCarrier(polygon, std::lerp(from.t, to.t, 1.0 / 3), 0).P - from.point;
  const Dtk_2ddir b = OnCarrier(polygon, std::lerp(from.t, to.t, 2.0 / 3), 0).P - from.point;
  const Dtk_2ddir chord = to.point - from.point;
  return {from.point, from.point + (18 * a - 9 * b + 2 * chord) / 6,
          from.point + (18 * b - 9 * a - 5 * chord) / 6, to.point};
}

// In a surface's (u, v) the whole face may be small.
bool PassesItsPoles(const CDtk2d_NurbsShape& shape) {
  constexpr double kLargestPart = 1e-4;  // of the polygon's length
  const double tolerance = std::min(kLargestPart * shape.PolygonLength(), cdtk::kCoarseTolerance);
  const CDtk2d_CNurbs curve(shape);
  for (int i = 1; i + 1 < shape.PoleCount(); ++i) {
    const double nearPole = (shape.Knot(i + 1) + shape.Knot(i + 2)) / 2;
    const auto isNear = [&](const Dtk_2dpnt& point) {
      return Distance(point, shape.Pole(i)) <= tolerance;
    };
    if (!isNear(curve.PointAt(nearPole)) && !isNear(curve.ProjectPoint(shape.Pole(i), nearPole).P))
      return false;
  }
  return true;
}

}  // namespace

// In space

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::FromCurve(const CDtk3d_Curve& source) {
  if (const auto* nurbs = source.As<CDtk3d_CNurbs>()) return nurbs->Copy();
  auto curve = std::make_unique<CDtk3d_CNurbs>();
  bool converted = false;
  if (const auto* line = source.As<CDtk3d_Line>()) converted = curve->SetFromLine(*line);
  if (const auto* circle = source.As<CDtk3d_Circle>()) converted = curve->SetFromCircle(*circle);
  if (const auto* parabola = source.As<CDtk3d_Parabola>())
    converted = curve->SetFromParabola(*parabola);
  if (const auto* hyperbola = source.As<CDtk3d_Hyperbola>())
    converted = curve->SetFromHyperbola(*hyperbola);
  if (const auto* ellipse = source.As<CDtk3d_Ellipse>()) {
    converted = curve->SetCarrierOf(
        source, WholeOrInPieces(ArcOf(*ellipse, ellipse->Shape()), kFewestPieces));
  }
  if (!converted) return nullptr;
  curve->UpdateSampleCount();
  curve->m_sampleCount = std::max(curve->m_sampleCount, source.SampleCount());
  return curve;
}

// Without offset, over [0, pole count].
bool CDtk3d_CNurbs::SetConverted(std::optional<NurbsShape> shape, int sampleCount) {
  if (!SetShapeIfAny(std::move(shape))) return false;
  NormalizeToPoleCount();
  m_offset = 0;
  m_sampleCount = sampleCount;
  return true;
}

bool CDtk3d_CNurbs::SetCarrierOf(const CDtk3d_Curve& source, std::optional<NurbsShape> carrier) {
  if (!SetConverted(std::move(carrier), source.SampleCount())) return false;
  UpdateSampleCount();
  if (source.HasOffset()) SetOffset(source.OffsetDistance(), source.OffsetDirection());
  return true;
}

bool CDtk3d_CNurbs::SetFromLine(const CDtk3d_Line& line) {
  if (!line.HasFiniteRange() ||
      !Init({.order = 2,
             .poles = {line.StartPoint(), line.EndPoint()},
             .knots = {line.Start(), line.Start(), line.End(), line.End()},
             .form = {.uniform = true}})) {
    return false;
  }
  m_offset = 0;
  return true;
}

bool CDtk3d_CNurbs::SetFromCircle(const CDtk3d_Circle& circle) {
  return SetConverted(SmoothArc(ArcOf(circle, CircleOfRadius(circle.GetEffectiveRadius()))),
                      circle.SampleCount()) ||
         SetFromCircleBySegments(circle);
}

bool CDtk3d_CNurbs::SetFromCircleBySegments(const CDtk3d_Circle& circle) {
  const auto arc = ArcOf(circle, CircleOfRadius(circle.GetEffectiveRadius()));
  return SetConverted(WholeOrInPieces(arc, kPiecesBelowAThird), circle.SampleCount());
}

bool CDtk3d_CNurbs::SetFullEllipse(const Dtk_pnt& centre, const Dtk_dir& u, const Dtk_dir& v) {
  return SetConverted(WholeTurn<Dtk_pnt>({centre, u, v}), cdtk::kFullTurnSampleCount);
}

bool CDtk3d_CNurbs::SetFromEllipse(const CDtk3d_EllipseArc& given) {
  const Dtk_dir x = given.a * given.X;
  const Dtk_dir y = given.b * given.normal.CrossProduct(given.X);
  const auto angleOf = [&](const Dtk_pnt& point) {
    const Dtk_dir radius = point - given.centre;
    return std::atan2(radius.DotProduct(y) / y.SquareNorm(), radius.DotProduct(x) / x.SquareNorm());
  };
  const double start = angleOf(given.start), ahead = angleOf(given.end) - start;
  const ConicArc<Dtk_pnt> arc{given.centre, std::cos(start) * x + std::sin(start) * y,
                              std::cos(start) * y - std::sin(start) * x,
                              ahead > 0 ? ahead : ahead + cdtk::kTwoPi};
  if (Distance(given.start, given.end) < kTolerance || arc.sweep == cdtk::kTwoPi)
    return SetFullEllipse(arc.centre, arc.u, arc.v);
  auto shape = ArcInPieces(arc, kFewestPieces);
  if (!shape) return false;
  shape->SetPole(0, given.start);
  shape->SetPole(shape->PoleCount() - 1, given.end);
  return SetConverted(std::move(shape), cdtk::ArcSampleCount(PolarSweep(arc)));
}

bool CDtk3d_CNurbs::SetFromParabola(const CDtk3d_Parabola& parabola) {
  return SetCarrierOf(parabola, OpenArcOf(parabola));
}

bool CDtk3d_CNurbs::SetFromHyperbola(const CDtk3d_Hyperbola& hyperbola) {
  return SetCarrierOf(hyperbola, OpenArcOf(hyperbola));
}

CDtk3d_CNurbs::Ptr CDtk3d_CNurbs::ApproximateOffset(double tolerance) const {
  return HasOffset() ? CDtk_CubicAlong(*this, tolerance) : nullptr;
}

// Between space and plane

void CDtk3d_CNurbs::InitFrom2d(const CDtk2d_CNurbs& source) {
  SetShape(InOtherDimension<Dtk_pnt, Dtk_2dpnt>(source.Shape(), cdtk::InSpace));
  TakeRangeOf(source);
  m_offset = 0;
  if (source.HasOffset()) SetOffset(source.OffsetDistance(), {0, 0, 1});
}

std::unique_ptr<CDtk2d_Curve> CDtk3d_CNurbs::Make2d() const {
  auto image =
      std::make_unique<CDtk2d_CNurbs>(InOtherDimension<Dtk_2dpnt, Dtk_pnt>(m_shape, cdtk::InPlane));
  image->TakeRangeOf(*this);
  if (HasOffset()) image->SetOffset(m_offsetDirection.z > 0 ? m_offset : -m_offset);
  return image;
}

std::unique_ptr<CDtk3d_Curve> CDtk2d_CNurbs::Make3d() const {
  auto image = std::make_unique<CDtk3d_CNurbs>();
  image->InitFrom2d(*this);
  if (HasOffset()) image->Offset(0, {0, 0, 1});  // for the samples that an offset curve takes
  return image;
}

// In the plane

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromCurve(const CDtk2d_Curve& source) {
  if (const auto* nurbs = source.As<CDtk2d_CNurbs>()) return nurbs->Copy();
  if (const auto* line = source.As<CDtk2d_Line>()) return FromLine(*line);
  if (const auto* circle = source.As<CDtk2d_Circle>()) return FromCircle(*circle);
  if (const auto* ellipse = source.As<CDtk2d_Ellipse>()) return FromEllipse(*ellipse);
  if (const auto* hyperbola = source.As<CDtk2d_Hyperbola>()) return FromHyperbola(*hyperbola);
  if (const auto* parabola = source.As<CDtk2d_Parabola>()) return FromParabola(*parabola);
  if (const auto* hermite = source.As<CDtk2d_Hermite>()) return FromHermite(*hermite);
  if (const auto* polygon = source.As<CDtk2d_Polygon>()) return FromPolygon(*polygon);
  return nullptr;
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromLine(const CDtk2d_Line& line) {
  if (!line.HasFiniteRange()) return nullptr;
  return Converted(line, NurbsShape::Straight(line.StartPoint(), line.EndPoint()),
                   OffsetIs::kInThePoles);
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromCircle(const CDtk2d_Circle& circle) {
  const double radius = circle.GetOffsetRadius();
  if (std::abs(radius) < kTolerance) return nullptr;
  const auto shape = WholeOrInPieces(ArcOf(circle, CircleOfRadius(radius)), kFewestPieces);
  return WithSampleCount(Converted(circle, shape, OffsetIs::kInThePoles), circle.SampleCount());
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromEllipse(const CDtk2d_Ellipse& ellipse) {
  Ptr curve = Converted(ellipse, WholeOrInPieces(ArcOf(ellipse, ellipse.Shape()), kFewestPieces),
                        OffsetIs::kTakenAlong);
  if (curve) curve->m_sampleCount = std::max(curve->m_sampleCount, ellipse.SampleCount());
  return curve;
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromHyperbola(const CDtk2d_Hyperbola& hyperbola) {
  constexpr int kSampleCount = 15;
  return WithSampleCount(Converted(hyperbola, OpenArcOf(hyperbola), OffsetIs::kTakenAlong),
                         kSampleCount);
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromParabola(const CDtk2d_Parabola& parabola) {
  constexpr int kSampleCount = 12;
  return WithSampleCount(Converted(parabola, OpenArcOf(parabola), OffsetIs::kTakenAlong),
                         kSampleCount);
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromHermite(const CDtk2d_Hermite& hermite) {
  std::vector<double> points, tangents, parameters;
  for (const auto& node : hermite.Nodes()) {
    const Dtk_2ddir tangent = OnCarrier(hermite, node.t, 1).D1;
    points.insert(points.end(), {node.point.x, node.point.y});
    tangents.insert(tangents.end(), {tangent.x, tangent.y});
    parameters.push_back(node.t);
  }
  const auto cubic = CubicThroughPoints({2, points, tangents, parameters});
  const auto bezierOf = [&](size_t span) { return hermite.GetSpanBezier(static_cast<int>(span)); };
  return Converted(hermite,
                   cubic ? NurbsShape::FromSpline(*cubic) : ChainOfSpans(hermite, bezierOf),
                   OffsetIs::kTakenAlong);
}

CDtk2d_CNurbs::Ptr CDtk2d_CNurbs::FromPolygon(const CDtk2d_Polygon& polygon) {
  NurbsData data{.order = 3, .form = {.uniform = true}};
  for (const auto& node : polygon.Nodes()) data.poles.push_back(node.point);
  auto shape = NurbsShape::Make(std::move(data));
  if (shape && !PassesItsPoles(*shape)) {
    shape = ChainOfSpans(polygon, [&](size_t span) { return BezierOfSpan(polygon, span); });
  }
  return Converted(polygon, std::move(shape), OffsetIs::kTakenAlong);
}

bool CDtk2d_CNurbs::SetFullCircle(const Dtk_2dpnt& centre, const Dtk_2ddir& u, const Dtk_2ddir& v) {
  if (!SetShapeIfAny(WholeTurn<Dtk_2dpnt>({centre, u, v}))) return false;
  NormalizeRange();
  return true;
}
