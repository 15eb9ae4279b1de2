#include "cdtk/intersect/search/CDtkIntSf_Marcher.h"

#include <algorithm>

#include "cdtk/intersect/search/Poles.h"
#include "numeric/ClampedAcos.h"

using namespace cdtk;
using namespace cdtk::search;

namespace {

// How far a point may move in space when it gets parameters next to those of its neighbour.
constexpr double kAdjustTolerance = 0.001;

}  // namespace

// The start

CDtkIntSf_Marcher::CDtkIntSf_Marcher(const Side& first, const Side& second, const Dtk_pnt& start,
                                     const Dtk_dir& direction)
    : m_sides{first, second} {
  for (Side& side : m_sides) side.checkBounds |= side.surface->HasSeam();
  const auto feet = Feet(start);
  if (!feet || !(StartTransversally(*feet) || StartAtContact(*feet, direction))) return;
  StoreParams();
  m_start.uv = m_current.uv;
  m_start.point = m_at[0].P;
}

bool CDtkIntSf_Marcher::StartTransversally(const CDtk3d_PointPair& feet) {
  if (!SolveCutting(feet, /*allowTangent=*/true) || !ComputeTangent(/*strong=*/true)) return false;
  m_start.status = Point::kCutting;
  m_branches = {{m_current.tangent[0]}};
  return true;
}

bool CDtkIntSf_Marcher::StartAtContact(const CDtk3d_PointPair& feet, const Dtk_dir& direction) {
  if (!SolveTouching(feet)) return false;
  const bool isDirected = direction.Norm() > kTolerance;
  const Dtk_dir wanted = direction.GetNormalized();
  FindContact();
  if (!HasContactDirections()) {
    if (!isDirected) return false;
    m_contact = {ContactKind::kOneBranch, {wanted, -wanted}};
  }
  m_bothWays = m_contact.kind == ContactKind::kOneBranch;
  m_start.status = m_bothWays ? Point::kTouching : Point::kBranching;
  if (m_bothWays) {
    m_branches = {{m_contact.directions[0]}};
  } else if (isDirected) {
    ChooseTangent(wanted);
    m_branches = {{m_current.tangent[0]}};
  } else {
    constexpr size_t kWaysFromCrossing = 4;
    for (const Dtk_dir& way : m_contact.directions) {
      if (m_branches.size() < kWaysFromCrossing) m_branches.push_back({way});
    }
  }
  return true;
}

// Branches

std::vector<CDtkIntSf_Marcher::Segment> CDtkIntSf_Marcher::Run() {
  std::vector<Segment> segments;
  for (const Branch& branch : m_branches) {
    if (branch.done) continue;
    Segment segment = MarchBranch(branch.direction);
    if (m_swapped) SwapSurfaces();
    if (!segment.empty()) segments.push_back(std::move(segment));
  }
  return segments;
}

CDtkIntSf_Marcher::Segment CDtkIntSf_Marcher::MarchBranch(const Dtk_dir& direction) {
  m_loopClosed = false;
  m_points = {m_start};
  m_points[0].tangent[0] = direction;
  if (!MarchHalf(/*isFirst=*/true)) return {};
  Point start = m_points.front();
  Segment segment = FinishHalf();
  if (m_loopClosed || !m_bothWays) return segment;

  start.tangent[0].Reverse();
  m_points = {start};
  SwapSurfaces();
  if (!MarchHalf(/*isFirst=*/false)) return segment;
  if (m_loopClosed) return FinishHalf();  // all round: the first half has ended at a seam
  m_points.erase(m_points.begin());
  const Segment rest = FinishHalf();
  segment.insert(m_swapped ? segment.begin() : segment.end(), rest.begin(), rest.end());
  return segment;
}

// A half that was marched with exchanged surfaces runs backwards in the result.
CDtkIntSf_Marcher::Segment CDtkIntSf_Marcher::FinishHalf() {
  Segment half = std::exchange(m_points, {});
  if (!m_swapped) return half;
  std::ranges::reverse(half);
  for (Point& point : half) {
    std::swap(point.uv[0], point.uv[1]);
    point.tangent[0].Reverse();
  }
  return half;
}

void CDtkIntSf_Marcher::SwapSurfaces() {
  m_swapped = !m_swapped;
  std::swap(m_sides[0], m_sides[1]);
  for (Point& point : m_points) std::swap(point.uv[0], point.uv[1]);
}

void CDtkIntSf_Marcher::EndAtBranchPoint() {
  constexpr double kSameWay = 0.14;  // radians
  m_current.status = Point::kBranching;
  AppendCurrent();
  const Point& end = m_points.back();
  if (m_start.status != Point::kBranching || !end.point.IsEqual(m_start.point, kSamePlace)) return;
  const Dtk_dir back = -end.tangent[0];
  for (Branch& branch : m_branches)
    branch.done |= Dtk_ClampedAcos(branch.direction.DotProduct(back)) <= kSameWay;
}

CDtkIntSf_Marcher::Outcome CDtkIntSf_Marcher::MarkBranchEnd() {
  m_loopClosed = false;
  m_points.back().status += Point::kEndOfMarch;
  return Outcome::kEnded;
}

// The point being tried

double CDtkIntSf_Marcher::Period(CDtk3d_PairParam param) const {
  const auto period = Surface(param.surface).GetPeriod(param.along);
  return period ? period.length : 0;
}

// Next to the last point, if there is one.
std::optional<CDtk3d_PointPair> CDtkIntSf_Marcher::Feet(const Dtk_pnt& target) const {
  CDtk3d_PointPair feet;
  for (const size_t side : {0u, 1u}) {
    const auto last = m_points.empty() ? std::nullopt : std::optional(m_points.back().uv[side]);
    const auto foot = Surface(side).ProjectPoint(target, last, kTolerance);
    if (!foot) return std::nullopt;
    feet[side] = *foot;
    if (last) feet[side].uv = Surface(side).AdjustParamNear(foot->uv, *last, kAdjustTolerance);
  }
  return feet;
}

void CDtkIntSf_Marcher::TakeSolved(const CDtk3d_PointPair& solved) {
  m_at = solved;
  ReturnOverPoles({m_sides[0].surface, m_sides[1].surface}, m_at);
}

bool CDtkIntSf_Marcher::SolveCutting(const CDtk3d_PointPair& start, bool allowTangent) {
  const auto solved = Surface(0).RefineSurfSurfPoint(
      Surface(1), ParamsOf(start), CDtkIntSf_PointTolerance, {.allowTangent = allowTangent});
  if (solved) TakeSolved(*solved);
  return solved.has_value();
}

bool CDtkIntSf_Marcher::SolveTouching(const CDtk3d_PointPair& start) {
  const auto solved =
      Surface(0).SolveSurfSurfPoint(Surface(1), ParamsOf(start), CDtkIntSf_PointTolerance);
  if (solved) TakeSolved(*solved);
  return solved.has_value();
}

bool CDtkIntSf_Marcher::ComputeTangent(bool strong) {
  const Dtk_dir tangent = m_at[0].UnitNormal().CrossProduct(m_at[1].UnitNormal());
  m_current.sine = tangent.Norm();
  if (m_current.sine == 0 || (strong && m_current.sine < CDtkIntSf_AngularTolerance)) return false;
  m_current.tangent[0] = tangent / m_current.sine;
  return true;
}

void CDtkIntSf_Marcher::FindContact() {
  m_contact = Surface(0).TangentContactDirections(Surface(1), ParamsOf(m_at));
}

bool CDtkIntSf_Marcher::HasContactDirections() const {
  return m_contact.kind == ContactKind::kOneBranch || m_contact.kind == ContactKind::kTwoBranches;
}

bool CDtkIntSf_Marcher::TakeChordAsContact() {
  Dtk_dir chord = Between(m_at[0].P, m_at[1].P) - m_points.back().point;
  if (chord.Normalize() < kTolerance) return false;
  m_contact = {ContactKind::kOneBranch, {chord, -chord}};
  return true;
}

void CDtkIntSf_Marcher::ChooseTangent(const Dtk_dir& reference) {
  Dtk_dir best = m_contact.directions.front();
  if (m_contact.directions.size() == 1 && best.DotProduct(reference) <= 0) best.Reverse();
  for (const Dtk_dir& direction : m_contact.directions) {
    if (direction.DotProduct(reference) >= best.DotProduct(reference)) best = direction;
  }
  m_current.tangent[0] = best;
  m_current.sine = 0;
}

// Into the period that lies evenly about the range: from its start on, when that is a whole one. On
// the seam itself, to the side of the last point.
void CDtkIntSf_Marcher::StoreParams() {
  m_current.uv = ParamsOf(m_at);
  for (const Param param : kPairParams) {
    const double period = Period(param);
    if (period == 0) continue;
    const double middle = Surface(param.surface).Range(param.along).Middle();
    double& value = ValueOf(m_current.uv, param);
    value -= period * std::floor((value - middle) / period + 0.5);
    if (m_points.empty()) continue;
    const double beside = value + SeamJump(param) * period;
    if (std::abs(beside - middle) <= period / 2 + kTolerance) value = beside;
  }
}

void CDtkIntSf_Marcher::AppendCurrent() {
  for (const size_t side : {0u, 1u}) {
    m_current.uv[side] = Surface(side).AdjustParamNear(m_current.uv[side], m_points.back().uv[side],
                                                       kAdjustTolerance);
  }
  m_points.push_back(m_current);
}
