#include "cdtk/intersect/CDtkIntSf_Intersection.h"

#include <algorithm>

#include "cdtk/intersect/pairs/Routines.h"
#include "cdtk/tools/CDtk2d_CurveSplit.h"
#include "cdtk/tools/CDtkTools_SplitCurve.h"

using namespace cdtk;
using namespace cdtk::section;

namespace {

// The closed forms

struct Routine {
  CDtk3d_Kind major, minor;
  Status (*intersect)(Section&);
  bool postProcess;  // the others see to their seams themselves
};

const Routine* RoutineFor(const Section& section) {
  using enum CDtk3d_Kind;
  static constexpr Routine kRoutines[] = {
      {kPlan, kPlan, IntersectPlanePlane, false},
      {kCylinder, kPlan, IntersectCylinderPlane, false},
      {kCylinder, kCylinder, IntersectCylinderCylinder, true},
      {kCone, kPlan, IntersectConePlane, false},
      {kCone, kCylinder, IntersectConeCylinder, true},
      {kCone, kCone, IntersectCoaxial, true},
      {kSphere, kPlan, IntersectSpherePlane, false},
      {kSphere, kCylinder, IntersectSphereCylinder, true},
      {kSphere, kCone, IntersectSphereCone, true},
      {kSphere, kSphere, IntersectSphereSphere, true},
      {kTorus, kPlan, IntersectTorusPlane, false},
      {kTorus, kCylinder, IntersectTorusCylinder, true},
      {kTorus, kCone, IntersectCoaxial, true},
      {kTorus, kSphere, IntersectCoaxial, true},
      {kTorus, kTorus, IntersectCoaxial, true},
      {kSExtrud, kPlan, IntersectExtrusionPlane, false},
      {kSRevol, kPlan, IntersectRevolutionPlane, false},
      {kSRuled, kPlan, IntersectRuledPlane, false},
  };
  for (const Routine& routine : kRoutines) {
    if (routine.major == section.Surface(kMajor).Kind() &&
        routine.minor == section.Surface(kMinor).Kind())
      return &routine;
  }
  return nullptr;
}

uint32_t Refusals(const IntersectionRequest& request) {
  if (request.offsets == CDtk3d_OffsetPair{}) return 0;
  const auto mark = [&](size_t i, uint32_t refusal) {
    const CDtk3d_Surf& surface = *request.surfaces[i];
    return surface.CanOffset(surface.OffsetDistance() + request.offsets[i]) ? 0 : refusal;
  };
  return mark(0, CDtkIntSf_Intersection::kFirstRefuses) |
         mark(1, CDtkIntSf_Intersection::kSecondRefuses);
}

// The reference point

double DistanceToCurve(const CDtk3d_Curve& curve, const Dtk_pnt& point) {
  const CDtk3d_Foot foot = curve.ProjectPoint(point, std::nullopt, kTolerance);
  if (foot.t >= curve.Start() - kTolerance && foot.t <= curve.End() + kTolerance)
    return Distance(foot.P, point);
  double least = kUnbounded;
  for (const double end : {curve.Start(), curve.End()}) {
    if (std::abs(end) < kUnbounded) least = std::min(least, Distance(curve.PointAt(end), point));
  }
  return least;
}

// On a surface with a seam, only where there is no corner.
bool HasMovableClosure(const CDtkIntSf_Result& result) {
  constexpr double kSmooth = 0.95;  // the cosine between the tangents
  const auto& [first, second] = result.pcurves;
  if (!first->IsClosed() || !second->IsClosed()) return false;
  if (first->Periods().IsNull(kTolerance) && second->Periods().IsNull(kTolerance)) return true;
  const auto tangent = [&](double t) { return result.curve->DerivativeAt(t).GetNormalized(); };
  return tangent(result.curve->Start()).DotProduct(tangent(result.curve->End())) > kSmooth;
}

// In tenths of the range.
double ShareFarthestFrom(const CDtk3d_Curve& curve, const Dtk_pnt& point) {
  constexpr int kSamples = 10;
  double farthest = 0, greatest = 0;
  for (int i = 0; i < kSamples; ++i) {
    const double share = 1.0 * i / kSamples;
    const double distance = Distance(curve.PointAt(ParamAtShare(curve, share)), point);
    if (distance <= greatest) continue;
    greatest = distance;
    farthest = share;
  }
  return farthest;
}

// Null unless the point lies between the ends.
std::unique_ptr<CDtk3d_Curve> ClosedAt(const CDtk3d_Curve& curve, const Dtk_pnt& point) {
  if (!CDtkTools_IsPointOnCurveInterior(curve, point)) return nullptr;
  auto [first, second] = CDtkTools_SplitCurveAtPoint(curve, point);
  return second ? second->Join(*first) : std::move(first);  // a periodic curve stays whole
}

}  // namespace

CDtkIntSf_Intersection::CDtkIntSf_Intersection(const IntersectionRequest& request) {
  if (!Init(request)) return;
  m_failureMark = Refusals(request);
  if (m_failureMark != 0) {
    m_status = CDtkIntSf_Status::kOffsetRefused;
    return;
  }
  std::array<std::unique_ptr<CDtk3d_Surf>, 2> moved;
  for (const size_t i : {0u, 1u}) {
    LimitTolerance(*request.surfaces[i]);
    if (request.offsets[i] == 0) continue;
    moved[i] = request.surfaces[i]->Clone();
    moved[i]->SetOffset(moved[i]->OffsetDistance() + request.offsets[i]);
    m_request.surfaces[i] = moved[i].get();
  }
  Compute();
  m_request = {};
}

bool CDtkIntSf_Intersection::Init(const IntersectionRequest& request) {
  m_request = request;
  return std::ranges::none_of(request.surfaces,
                              [](const auto* surface) { return surface->IsOffsetDegenerate(0); });
}

void CDtkIntSf_Intersection::LimitTolerance(const CDtk3d_Surf& surface) {
  constexpr double kShareOfRadius = 0.1;
  using enum CDtk3d_Kind;
  const CDtk3d_Kind kind = surface.Kind();
  if (kind != kCylinder && kind != kSphere && kind != kTorus) return;
  const CDtk3d_Analytic shape = *surface.AsAnalytic();
  double radius = std::abs(shape.radius);
  // A torus without a major radius is a sphere; no chords could keep the tolerance 0.
  if (std::abs(shape.majorRadius) > kTolerance)
    radius = std::min(radius, std::abs(shape.majorRadius));
  m_request.tolerance = std::min(m_request.tolerance, kShareOfRadius * radius);
}

void CDtkIntSf_Intersection::Compute() {
  Section section(m_request);
  const Routine* routine = RoutineFor(section);
  m_status = routine ? routine->intersect(section) : kUnanswered;
  if (m_status != kUnanswered) {
    if (routine->postProcess) section.PostProcess();
    m_results = std::move(section).TakeResults();
  } else if (!m_request.analyticOnly) {
    m_status = IntersectGeneral();
  }
  if (!m_request.reference || m_results.empty()) return;
  PutNearestResultFirst(*m_request.reference);
  MoveClosureAwayFrom(*m_request.reference);
}

void CDtkIntSf_Intersection::PutNearestResultFirst(const Dtk_pnt& reference) {
  if (Count() < 2) return;
  auto nearest = m_results.begin();
  double least = kUnbounded;
  for (auto result = m_results.begin(); result != m_results.end(); ++result) {
    const double distance = DistanceToCurve(*result->curve, reference);
    if (distance >= least - kTolerance) continue;
    least = distance;
    nearest = result;
  }
  std::iter_swap(m_results.begin(), nearest);
}

void CDtkIntSf_Intersection::MoveClosureAwayFrom(const Dtk_pnt& reference) {
  CDtkIntSf_Result& result = m_results.front();
  if (!HasMovableClosure(result)) return;
  const double share = ShareFarthestFrom(*result.curve, reference);
  if (share == 0) return;

  // The pcurves have parameters of their own, so the same share may be another point on each.
  const Dtk_pnt farthest = result.curve->PointAt(ParamAtShare(*result.curve, share));
  const auto& surfaces = m_request.surfaces;
  CDtk3d_ParamPair start;
  for (const size_t i : {0u, 1u}) {
    const CDtk2d_Curve& pcurve = *result.pcurves[i];
    start[i] = surfaces[i]->ParamOfPointNear(farthest, pcurve.PointAt(ParamAtShare(pcurve, share)));
  }
  const auto common = surfaces[0]->RefineSurfSurfPoint(
      *surfaces[1], start, CDtkIntSf_PointTolerance, {.allowTangent = true});
  if (!common) return;

  CDtkIntSf_Result moved{ClosedAt(*result.curve, MeanPoint(*common)), {}, result.flags};
  for (const size_t i : {0u, 1u}) {
    const CDtk2d_CurveSplit split(*result.pcurves[i], (*common)[i].uv);
    if (!split.firstPiece || !split.secondPiece) return;
    moved.pcurves[i] = split.secondPiece->Join(*split.firstPiece);
  }
  if (moved.IsComplete()) result = std::move(moved);
}
