// One NURBS surface from two, and the same surface under other parameters.
#include <algorithm>
#include <utility>

#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"

using namespace cdtk;

namespace {

// What makes the first weights of b those with which a ends. None when the lines disagree on it.
std::optional<double> WeightRatio(const CDtk3d_NurbsNet& a, const CDtk3d_NurbsNet& b, Along along) {
  constexpr double kSameRatio = 1e-7;  // relative
  const auto ratioOf = [&](int across) {
    // Scaling all weights of a net by one factor leaves its shape alone, so b can be matched to a
    // if each line across gives the same ratio. Ending weights 2 and 4 against starting weights 1
    // and 2 give 2 on both lines.
    return a.Weight(along, a.PoleCount(along) - 1, across) / b.Weight(along, 0, across);
  };
  const double ratio = ratioOf(0);
  for (int across = 1; across < a.PoleCount(Across(along)); ++across) {
    // Written as a negation so that a ratio that is not a number is refused too.
    if (!(std::abs(ratioOf(across) / ratio - 1) <= kSameRatio)) return std::nullopt;
  }
  return ratio;
}

// The domain of b is shifted to begin where that of a ends. Leaving out the last knot of a and the
// first `order` knots of b keeps order - 1 equal knots at the joint. With order 3, {0,0,0,1,1,1}
// and {0,0,0,2,2,2} give {0,0,0,1,1,3,3,3}: eight knots for 3 + 3 - 1 = 5 poles.
CDtk3d_NetKnots ChainedKnots(const CDtk3d_NurbsNet& a, const CDtk3d_NurbsNet& b, Along along) {
  const int order = a.Order(along);
  const double shift = a.Domain(along).end - b.Domain(along).start;
  std::vector<double> knots(a.Knots(along).begin(), a.Knots(along).end() - 1);
  for (const double knot : b.Knots(along).subspan(static_cast<size_t>(order)))
    knots.push_back(knot + shift);
  return {a.PoleCount(along) + b.PoleCount(along) - 1, order, std::move(knots)};
}

// Of clamped nets. The last line of a stands in for the first of b.
std::optional<CDtk3d_NetData> Chained(const CDtk3d_NurbsNet& a, const CDtk3d_NurbsNet& b,
                                      Along along) {
  const Along other = Across(along);
  const int lines = a.PoleCount(other);
  // Poles are paired by index, so both nets need the same orders and equally many lines across.
  if (a.Order(kU) != b.Order(kU) || a.Order(kV) != b.Order(kV) || b.PoleCount(other) != lines)
    return std::nullopt;
  const std::optional<double> ratio = WeightRatio(a, b, along);
  if (!ratio) return std::nullopt;

  CDtk3d_NetData data;
  data.directions[along] = ChainedKnots(a, b, along);
  // The knots across come from a alone, so the poles of b have to belong to the same ones.
  data.directions[other] = {lines, a.Order(other), a.Direction(other).knots};
  const int count = data.directions[along].poleCount, joint = a.PoleCount(along) - 1;
  data.poles.resize(static_cast<size_t>(count) * static_cast<size_t>(lines));
  data.weights.resize(data.poles.size());
  for (int across = 0; across < lines; ++across) {
    for (int i = 0; i < count; ++i) {
      const size_t index = data.IndexOf(along, i, across);
      // Up to the joint the poles are those of a, after it those of b from its second one on. If a
      // has 3 poles, the joint is 2 and i = 3 reads pole 1 of b.
      data.poles[index] = i <= joint ? a.Pole(along, i, across) : b.Pole(along, i - joint, across);
      data.weights[index] =
          i <= joint ? a.Weight(along, i, across) : *ratio * b.Weight(along, i - joint, across);
    }
  }
  // Two polynomial nets give a polynomial one, so the weights filled in above are dropped again.
  if (!a.IsRational() && !b.IsRational()) data.weights.clear();
  return data;
}

CDtk3d_SNurbs::Ptr Joined(const CDtk3d_NurbsNet& a, const CDtk3d_NurbsNet& b, Along along,
                          double offset, double closing) {
  // Chained relies on end knots of full multiplicity, hence the clamping. A net holds no offset,
  // so it is set on the finished surface.
  auto data = Chained(a.Clamped(), b.Clamped(), along);
  auto joined = data ? CDtk3d_SNurbs::Make(std::move(*data), {}, closing) : nullptr;
  if (joined) joined->SetOffset(offset);
  return joined;
}

// How far along the domain each line of poles lies, by the lengths of the control polygon.
std::vector<double> ChordParams(const CDtk3d_NurbsNet& net, Along along) {
  constexpr double kShareOfShortest = 0.1;  // stands in for a leg without length
  const int lines = net.PoleCount(Across(along));
  std::vector<double> legs;
  double shortest = kUnbounded;
  for (int i = 0; i + 1 < net.PoleCount(along); ++i) {
    // One line in the middle stands for all of them. With only two lines there is no middle one,
    // and the lengths on both are added.
    legs.push_back(net.Leg(along, i, lines / 2).Norm() +
                   (lines == 2 ? net.Leg(along, i, 0).Norm() : 0));
    if (legs.back() > kTolerance) shortest = std::min(shortest, legs.back());
  }
  std::vector<double> params{0};
  // Poles that coincide would give equal parameters, so their leg gets a tenth of the shortest
  // real one. Legs of 4, 0 and 6 give 0, 4, 4.4 and 10.4 before they are mapped to the domain.
  for (const double leg : legs)
    params.push_back(params.back() + (leg > kTolerance ? leg : kShareOfShortest * shortest));
  MapKnots(params, net.Domain(along).start, net.Domain(along).end);
  return params;
}

// None without a joint: order - 1 knots that are within the tolerance of each other.
std::optional<std::vector<double>> KnotsAtChords(const CDtk3d_NurbsNet& net, Along along,
                                                 double tolerance) {
  const std::span<const double> old = net.Knots(along);
  const size_t order = static_cast<size_t>(net.Order(along)), count = old.size() - order;
  const std::vector<double> chords = ChordParams(net, along);
  std::vector<double> knots(old.begin(), old.end());
  // Index of the last knot whose new place is settled, at first the start of the domain.
  size_t fixed = order - 1;
  // Knots between two settled ones follow them in proportion. Each piece between joints is thus
  // only reparametrized, and the poles can stay as they are.
  const auto spreadUpTo = [&](size_t next) {
    for (size_t i = fixed + 1; i < next; ++i)
      knots[i] = Stretched(old[i], {old[fixed], old[next]}, {knots[fixed], knots[next]});
  };
  bool hasJoint = false;
  for (size_t first = order, end = order; first < count; first = end) {
    do ++end;
    while (end < count && old[end] - old[end - 1] <= tolerance);
    // Smaller groups are no joints. They wait until the next joint, or the end of the domain, is
    // settled.
    if (end - first < order - 1) continue;
    hasJoint |= end - first == order - 1;
    // At a joint the surface passes through the line of poles at first - 1, so the knots go to the
    // parameter of that line. With order 3 and knots {0,0,0,1,1,2,2,2} the group starts at 3, and
    // pole 2 lies on the joint.
    std::ranges::fill(std::span(knots).subspan(first, end - first), chords[first - 1]);
    spreadUpTo(first);
    fixed = end - 1;
  }
  spreadUpTo(count);
  return hasJoint ? std::optional(std::move(knots)) : std::nullopt;
}

}  // namespace

void CDtk3d_SNurbs::SwapUV() {
  m_net = m_net.Transposed();
  std::swap(m_ranges[kU], m_ranges[kV]);
  std::swap(m_defaultSampleCounts[kU], m_defaultSampleCounts[kV]);
  // Exchanging the parameters reverses the normal. The offset changes sign with it, so that the
  // offset surface stays where it is.
  m_offset = -m_offset;
  ClearSampleGrid();
}

CDtk3d_SNurbs::Ptr CDtk3d_SNurbs::Concatenate(const CDtk3d_SNurbs& next, Along along,
                                              double closing) const {
  return Joined(m_net, next.m_net, along, m_offset, closing);
}

CDtk3d_SNurbs::Ptr CDtk3d_SNurbs::MoveSeamTo(Along along, double t, double closing) const {
  constexpr double kNextToKnot = 0.001;
  if (!Range(along).IsPeriodic()) return nullptr;
  const auto [start, end] = m_net.Domain(along);
  // A cut very close to a knot would leave a sliver of a span, so t moves onto that knot. The
  // reach is in units of the parameter and shrinks below 0.001 for more than 1000 poles.
  const double snapping = std::min(kNextToKnot, 1.0 / PoleCount(along));
  for (const double knot : m_net.Knots(along)) {
    if (knot >= start && std::abs(knot - t) < snapping) t = knot;
  }
  // At either end of the domain one of the two pieces would be empty.
  if (!(start + kTolerance <= t && t <= end - kTolerance)) return nullptr;
  const auto before = m_net.ExtractPiece(along, {start, t});
  const auto after = m_net.ExtractPiece(along, {t, end});
  // The later piece goes first. For a domain from 0 to 10 and t = 4 the part from 4 to 10 is
  // followed by that from 0 to 4, which puts the old seam inside and the new one at 4.
  return before && after ? Joined(*after, *before, along, m_offset, closing) : nullptr;
}

bool CDtk3d_SNurbs::MapParams(Along along, double factor, double shift) {
  // The knots are changed in a copy, so a net that cannot be built leaves the surface as it was.
  CDtk3d_NetData data = m_net.Tables();
  CDtk3d_NetKnots& direction = data.directions[along];
  for (double& knot : direction.knots) knot = factor * knot + shift;
  // Clamped, a ring stays one however close its knots get.
  const bool wasPeriodic = direction.periodic;
  auto net = CDtk3d_NurbsNet::Make(std::move(data));
  if (!net) return false;
  // The rebuilt net lost its periodicity, so the mapping starts again from the clamped one. That
  // has no such flag to lose, so the second call does not come back here.
  if (wasPeriodic && !net->Direction(along).periodic) {
    m_net = m_net.Clamped(along);
    return MapParams(along, factor, shift);
  }
  m_net = std::move(*net);
  CDtk3d_ParamRange& range = m_ranges[along];
  // Positions take the factor and the shift, lengths only the factor. With factor 2 and shift 3 a
  // range from 0 to 1 becomes 3 to 5, and a step of 0.1 becomes 0.2.
  for (double* t : {&range.min, &range.max, &range.boundMin, &range.boundMax})
    *t = factor * *t + shift;
  range.step *= factor;
  range.period *= factor;
  ClearSampleGrid();
  return true;
}

bool CDtk3d_SNurbs::ScaleParams(Along along, double factor) {
  // A factor of zero would make all knots equal, and a negative one would reverse their order.
  return factor > 0 && MapParams(along, factor, 0);
}

bool CDtk3d_SNurbs::ShiftParams(Along along, double amount) { return MapParams(along, 1, amount); }

bool CDtk3d_SNurbs::RespaceKnotsByChordLength(Along along, double tolerance) {
  // With order 2 a single knot would already count as a joint, so at least order 3 is asked for.
  if (IsRational() || Order(along) < 3 || m_net.Direction(along).periodic) return false;
  auto knots = KnotsAtChords(m_net, along, tolerance);
  if (!knots) return false;
  CDtk3d_NetData data = m_net.Tables();
  data.directions[along].knots = std::move(*knots);
  if (!ChangeTables(std::move(data))) return false;
  ClearSampleGrid();
  return true;
}
