#include "cdtk/intersect/CDtkIntSf_Tracer.h"

#include <algorithm>

#include "cdtk/intersect/StraySpans.h"
#include "cdtk/intersect/pairs/Section.h"

using namespace cdtk;
using section::CubicThrough;
using section::ParamAtShare;
using section::TurnedAlong;

namespace {

using Point = CDtkIntSf_Point;
using Points = CDtkTools_DblList<Point>;
using Node = Points::Node;
using PCurves = std::array<const CDtk2d_Curve*, 2>;

constexpr size_t kBoth[] = {0, 1};
// A middle point that lies nearer to its chord shows a straight branch.
constexpr double kStraight = 1e-5;
// How far a point may move in space when its (u, v) go next to its neighbour's.
constexpr double kSamePlace = 0.001;

// How a point lies between two others.
struct Bulge {
  double deviation = 0;  // from their line
  double balance = 0;    // its shorter distance to them over its longer one

  Bulge(const Dtk_pnt& a, const Dtk_pnt& middle, const Dtk_pnt& b, double shortest) {
    deviation = CrossNorm((b - a).GetNormalized(), middle - a);
    const auto [near, far] = std::minmax({Distance(a, middle), Distance(middle, b)});
    balance = near > shortest ? near / far : 0;
  }
};

class Branch {
 public:
  explicit Branch(const CDtkIntSf_Tracer::Setting& setting) : m_setting(setting) {}

  CDtkIntSf_Result FromSeeds(std::span<const Point> seeds) {
    m_points.assign(seeds.begin(), seeds.end());
    if (seeds.size() < 2 || (seeds.size() == 2 ? !SplitOnlyChord() : IsThreeInLine())) return {};
    Densify();
    KeepCurvesClose();
    return MakeCurves();
  }

  CDtkIntSf_Result AlongGuide(const CDtk3d_Curve& guide, const PCurves& pcurves) {
    m_guide = &guide;
    const auto middle = MiddleOfGuide(pcurves);
    if (!middle) return {};
    m_points.Append(*middle);
    const auto samples = guide.Discretize(guide.Start(), guide.End(), m_setting.chordTolerance);
    const size_t steps = std::max<size_t>(samples.points.size(), 3) / 2;
    for (const bool forwards : {false, true}) March(pcurves, *middle, steps, forwards);
    if (IsThreeInLine()) return {};
    Densify();
    KeepCurvesClose();
    CloseLikeGuide(pcurves);
    return MakeCurves();
  }

 private:
  const CDtk3d_Surf& Surface(size_t i) const { return *m_setting.surfaces[i]; }
  bool HasOffset() const {
    return std::ranges::any_of(m_setting.offsets,
                               [](double d) { return std::abs(d) > kTolerance; });
  }

  // Single points

  // Where the surfaces touch, the point keeps its tangent, and needs one.
  std::optional<Point> RefinePoint(Point point) const {
    const auto common = Surface(0).RefineSurfSurfPoint(
        Surface(1), point.uv, m_setting.pointTolerance, {.allowTangent = true});
    if (!common) return std::nullopt;
    const auto& [first, second] = *common;
    point.uv = {first.uv, second.uv};
    point.point = section::MeanPoint(*common);
    Dtk_dir crossing = first.UnitNormal().CrossProduct(second.UnitNormal());
    if (crossing.Normalize() > CDtkIntSf_AngularTolerance) point.tangent = crossing;
    if (point.tangent.Norm() < kTolerance) return std::nullopt;
    return point;
  }

  void MoveNextTo(Point& point, const Point& neighbour) const {
    for (const size_t i : kBoth)
      point.uv[i] = Surface(i).AdjustParamNear(point.uv[i], neighbour.uv[i], kSamePlace);
  }

  std::optional<Point> MakeMidPoint(const Point& a, const Point& b) const {
    constexpr double kLeastShare = 0.33, kMostShare = 3;  // of the way to b, for the way to a
    for (const double fraction : {0.45, 0.55}) {
      Point start;
      for (const size_t i : kBoth) start.uv[i] = a.uv[i] + fraction * (b.uv[i] - a.uv[i]);
      auto middle = RefinePoint(start);
      if (!middle) continue;
      MoveNextTo(*middle, a);
      middle->tangent = TurnedAlong(middle->tangent, b.point - a.point);
      const double toA = Distance(a.point, middle->point), toB = Distance(middle->point, b.point);
      if (std::min(toA, toB) > m_setting.pointTolerance && toA > kLeastShare * toB &&
          toA < kMostShare * toB)
        return middle;
    }
    return std::nullopt;
  }

  // A middle point whose foot on the curve lies between theirs.
  std::optional<Point> PointBetween(const Point& a, const Point& b,
                                    const CDtk3d_Curve& curve) const {
    auto middle = MakeMidPoint(a, b);
    if (!middle) return std::nullopt;
    const CDtk3d_Foot foot = curve.ProjectPoint(middle->point, (a.param + b.param) / 2, kTolerance);
    if (!foot.found || foot.t <= a.param || foot.t >= b.param) return std::nullopt;
    middle->param = foot.t;
    return middle;
  }

  Bulge ChordDeviation(const Point& a, const Point& middle, const Point& b) const {
    constexpr double kShortestChord = 1e-4;
    Bulge worst(a.point, middle.point, b.point, kShortestChord);
    if (!HasOffset()) return worst;
    for (const size_t i : kBoth) {
      const auto own = [&](const Point& p) {
        return Surface(i).PointAt(p.uv[i], -m_setting.offsets[i]);
      };
      const Bulge bulge(own(a), own(middle), own(b), m_setting.pointTolerance);
      if (bulge.balance == 0) continue;
      worst.deviation = std::max(worst.deviation, bulge.deviation);
      worst.balance = std::min(worst.balance, bulge.balance);
    }
    return worst;
  }

  bool Strays(const Point& a, const Point& middle, const Point& b) const {
    return ChordDeviation(a, middle, b).deviation > m_setting.chordTolerance;
  }

  // A solver may end on another branch.
  static bool LiesBeside(const Point& a, const Point& middle, const Point& b) {
    return std::max(Distance(a.point, middle.point), Distance(middle.point, b.point)) <
           Distance(a.point, b.point);
  }

  bool IsThreeInLine() const {
    return m_points.size() == 3 &&
           ChordDeviation(m_points.front(), *std::next(m_points.begin()), m_points.back())
                   .deviation < kStraight;
  }

  // More points

  // The curve that orders points among these nodes: the guide, or else a cubic through them, which
  // gives them new parameters and lasts until the next call. Null without one.
  const CDtk3d_Curve* OrderingCurve(std::initializer_list<Node> nodes) {
    if (m_guide) return m_guide;
    std::vector<Point> through;
    for (const Node node : nodes) through.push_back(*node);
    m_local = CubicThrough(through);
    if (!m_local) return nullptr;
    double index = 0;
    for (const Node node : nodes)
      node->param = ParamAtShare(*m_local, index++ / static_cast<double>(nodes.size() - 1));
    return m_local.get();
  }

  void Subdivide(Node a, Node b, Node c, const CDtk3d_Curve& curve) {
    for (const auto& [from, to] : {std::pair(b, c), std::pair(a, b)}) {
      const auto point = PointBetween(*from, *to, curve);
      if (!point) continue;
      const Node middle = m_points.InsertAfter(from, *point);
      if (Strays(*from, *middle, *to)) Subdivide(from, middle, to, curve);
    }
  }

  std::optional<Point> MiddleOfChord(Node a, Node b) {
    const CDtk3d_Curve* curve = OrderingCurve({a, b});
    return curve ? PointBetween(*a, *b, *curve) : std::nullopt;
  }

  // A flat arc tightens the tolerance, so that it gets points enough to show its bend.
  bool SplitOnlyChord() {
    const Node a = m_points.begin(), b = std::next(a);
    const auto middle = MiddleOfChord(a, b);
    if (!middle) return false;
    const double deviation = ChordDeviation(*a, *middle, *b).deviation;
    if (deviation > kStraight && deviation < m_setting.chordTolerance)
      m_setting.chordTolerance = deviation / 2;
    if (deviation <= m_setting.chordTolerance) return false;
    m_points.InsertAfter(a, *middle);
    return true;
  }

  void DensifyTriple(Node a, Node middle, Node b) {
    constexpr double kLopsided = 0.4;
    const CDtk3d_Curve* curve = OrderingCurve({a, middle, b});
    if (curve && ChordDeviation(*a, *middle, *b).balance < kLopsided) {
      const auto centred = PointBetween(*a, *b, *curve);
      if (centred && Distance(centred->point, middle->point) > m_setting.pointTolerance) {
        *middle = *centred;
        curve = OrderingCurve({a, middle, b});
      }
    }
    if (curve && Strays(*a, *middle, *b)) Subdivide(a, middle, b, *curve);
  }

  void Densify() {
    for (Node first = m_points.begin(); std::next(first) != m_points.end();) {
      Node middle = std::next(first), last = std::next(middle);
      if (last == m_points.end()) {
        last = middle;
        const auto point = MiddleOfChord(first, last);
        if (!point || !Strays(*first, *point, *last)) return;
        middle = m_points.InsertAfter(first, *point);
      }
      DensifyTriple(first, middle, last);
      first = last;
    }
  }

  // The curves bend between the points. Beside a double point they would leave the branch.
  void KeepCurvesClose() {
    constexpr int kMostHalvings = 8;
    for (int i = 0; i < kMostHalvings; ++i) {
      const size_t count = m_points.size();
      const std::vector<bool> strays = StraySpans();
      Node node = m_points.begin();
      for (const bool strayed : strays) {
        const Node next = std::next(node);
        const auto middle = strayed ? MakeMidPoint(*node, *next) : std::nullopt;
        if (middle && LiesBeside(*node, *middle, *next)) m_points.InsertAfter(node, *middle);
        node = next;
      }
      if (m_points.size() == count) return;
    }
  }

  // How far a tangent pulls the curve off the chord.
  static double Pull(const Dtk_dir& tangent, const Dtk_dir& chord) {
    constexpr double kMostOfCubic = 4.0 / 27;
    return kMostOfCubic * CrossNorm(tangent, chord);
  }

  std::vector<bool> StraySpans() const {
    std::vector<CDtk3d_ParamPair> uvs;
    std::vector<Dtk_pnt> places;
    for (const Point& point : m_points) {
      uvs.push_back(point.uv);
      places.push_back(point.point);
    }
    auto strays =
        CDtkIntSf_StraySpans(m_setting.surfaces, uvs, places, 2 * m_setting.chordTolerance);
    auto from = m_points.begin();
    for (size_t i = 0; i < strays.size(); ++i) {
      const Dtk_dir chord = places[i + 1] - places[i];
      const auto to = std::next(from);
      if (std::max(Pull(from->tangent, chord), Pull(to->tangent, chord)) > m_setting.chordTolerance)
        strays[i] = true;
      from = to;
    }
    return strays;
  }

  // Along a guide

  // Taken on the simpler surface, and projected onto the other.
  Point PCurvePoint(const PCurves& pcurves, const std::array<double, 2>& params) const {
    const size_t simple = Surface(0).Kind() <= Surface(1).Kind() ? 0 : 1, other = 1 - simple;
    Point point;
    point.uv[simple] = pcurves[simple]->PointAt(params[simple]);
    point.point = Surface(simple).PointAt(point.uv[simple]);
    point.uv[other] =
        Surface(other).ParamOfPointNear(point.point, pcurves[other]->PointAt(params[other]));
    return point;
  }

  std::optional<Point> RefinedOnGuide(const Point& rough, double reach = kUnbounded) const {
    auto point = RefinePoint(rough);
    if (!point) return std::nullopt;
    const CDtk3d_Foot foot = m_guide->ProjectPoint(point->point, std::nullopt, kTolerance);
    if (!foot.found || Distance(foot.P, point->point) > reach) return std::nullopt;
    point->param = foot.t;
    return point;
  }

  std::optional<Point> MiddleOfGuide(const PCurves& pcurves) const {
    constexpr double kNearGuide = 0.1;
    return RefinedOnGuide(
        PCurvePoint(pcurves, {ParamAtShare(*pcurves[0], 0.5), ParamAtShare(*pcurves[1], 0.5)}),
        kNearGuide);
  }

  // From the middle to one end, which is always reached, if need be by the pcurves' own point.
  void March(const PCurves& pcurves, const Point& middle, size_t steps, bool forwards) {
    const auto endOf = [&](const CDtk_CurveState& curve) {
      return forwards ? curve.End() : curve.Start();
    };
    const std::array starts{pcurves[0]->ParamOfPoint(middle.uv[0]),
                            pcurves[1]->ParamOfPoint(middle.uv[1])};
    const Dtk_dir endTangent = m_guide->DerivativeAt(endOf(*m_guide)).GetNormalized();
    Point previous = middle;
    for (size_t step = 1; step <= steps; ++step) {
      const double share = static_cast<double>(step) / static_cast<double>(steps);
      Point point = PCurvePoint(pcurves, {std::lerp(starts[0], endOf(*pcurves[0]), share),
                                          std::lerp(starts[1], endOf(*pcurves[1]), share)});
      MoveNextTo(point, previous);
      const bool isLast = step == steps;
      if (isLast) point.tangent = endTangent;
      const auto refined = RefinedOnGuide(point);
      const bool advances = refined && (forwards ? refined->param > m_points.back().param
                                                 : refined->param < m_points.front().param);
      if (advances) {
        point = *refined;
        MoveNextTo(point, previous);
      }
      if (isLast) {
        point.param = endOf(*m_guide);
        point.tangent = TurnedAlong(point.tangent, endTangent);
      }
      if (advances || isLast)
        m_points.InsertBefore(forwards ? m_points.end() : m_points.begin(), point);
      previous = point;
    }
  }

  void CloseLikeGuide(const PCurves& pcurves) {
    if (m_guide->IsClosed()) m_points.back().point = m_points.front().point;
    for (const size_t i : kBoth) {
      if (Distance(pcurves[i]->StartPoint(), pcurves[i]->EndPoint()) < m_setting.pointTolerance)
        m_points.back().uv[i] = m_points.front().uv[i];
    }
  }

  // The curves

  CDtkIntSf_Result MakeCurves() const {
    std::vector<Dtk_pnt> points;
    std::vector<Dtk_dir> tangents;
    std::array<std::vector<Dtk_2dpnt>, 2> uvs;
    for (const Point& p : m_points) {
      tangents.push_back(points.empty() ? p.tangent
                                        : TurnedAlong(p.tangent, p.point - points.back()));
      points.push_back(p.point);
      for (const size_t i : kBoth) uvs[i].push_back(p.uv[i]);
    }
    CDtkIntSf_Result result;
    result.curve = CDtk3d_Curve::MakeThroughPoints(points, tangents, /*allowLine=*/true);
    for (const size_t i : kBoth) {
      result.pcurves[i] = CDtk2d_Curve::MakeThroughPoints(uvs[i], /*allowLine=*/!HasOffset());
      if (result.pcurves[i]) result.pcurves[i]->SetPeriods(Surface(i).GetPeriods());
    }
    return result;
  }

  CDtkIntSf_Tracer::Setting m_setting;
  Points m_points;
  const CDtk3d_Curve* m_guide = nullptr;
  std::unique_ptr<CDtk3d_Curve> m_local;
};

}  // namespace

CDtkIntSf_Tracer::CDtkIntSf_Tracer(const Setting& setting, const CDtk3d_Curve& guide,
                                   const std::array<const CDtk2d_Curve*, 2>& pcurves)
    : m_result(Branch(setting).AlongGuide(guide, pcurves)) {}

CDtkIntSf_Tracer::CDtkIntSf_Tracer(const Setting& setting, std::span<const CDtkIntSf_Point> seeds)
    : m_result(Branch(setting).FromSeeds(seeds)) {}
