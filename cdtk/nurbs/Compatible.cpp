// NURBS curves in one space of splines, as the rails and sections of a surface have to be.
#include <algorithm>
#include <cmath>
#include <utility>

#include "cdtk/nurbs/CDtk3d_CNurbs.h"

namespace {

using Ptr = CDtk3d_CNurbs::Ptr;

constexpr int kFewestPolesWhenRefined = 4;

KnotRange KnotRangeOf(const CDtk3d_CNurbs& curve) {
  return {curve.GetStartParameter(), curve.GetEndParameter()};
}

// Only whether both are rational is compared, not the values of the weights. The ranges go along
// with the knots because the two curves may run over different ones.
bool AreCompatible(const CDtk3d_CNurbs& first, const CDtk3d_CNurbs& other) {
  return first.Order() == other.Order() && first.IsRational() == other.IsRational() &&
         first.Shape().Form().periodic == other.Shape().Form().periodic &&
         AreSameKnots(first.GetKnots(), KnotRangeOf(first), other.GetKnots(), KnotRangeOf(other),
                      first.Shape().ParameterLimit(cdtk::kTolerance));
}

// The curve, with its offset and its mark of origin, on another shape.
Ptr Reshaped(const CDtk3d_CNurbs& curve, const std::optional<CDtk3d_NurbsShape>& shape) {
  // A failed shape gives null, so callers can pass on an optional result without testing it first.
  if (!shape) return nullptr;
  CDtk_NurbsData<Dtk_pnt> data = shape->Tables();
  data.form.interpolated = curve.Shape().Form().interpolated;
  Ptr copy = curve.Copy();
  return copy->Init(std::move(data)) ? std::move(copy) : nullptr;
}

// Clamped over the range of the first, and of the highest order. None after a failure.
std::vector<Ptr> OfOneOrder(std::span<const CDtk3d_CNurbs* const> curves) {
  // The list must not be empty, as the result of the search for the highest order is dereferenced
  // at once.
  const int order = (*std::ranges::max_element(curves, {}, &CDtk3d_CNurbs::Order))->Order();
  std::vector<Ptr> raised;
  for (const CDtk3d_CNurbs* curve : curves) {
    std::optional<CDtk3d_NurbsShape> shape = curve->ShapeOverRange();
    // With orders 3 and 4, both curves get order 4. All then run from the first curve's start to
    // its end, without which their knots couldn't be united.
    if (shape) shape = shape->Raised(order).Reparametrized(curves[0]->Start(), curves[0]->End());
    if (!raised.emplace_back(Reshaped(*curve, shape))) return {};
  }
  return raised;
}

std::vector<double> AllKnots(const std::vector<Ptr>& curves) {
  std::vector<double> knots;
  for (const Ptr& curve : curves) {
    // Half the smallest gap, so that uniting doesn't merge two distinct knots of one curve. If the
    // gaps are 0.25 and 0.1, the tolerance is 0.05.
    double gap = SmallestKnotGap(curve->GetKnots(), curve->Order());
    if (!knots.empty()) gap = std::min(gap, SmallestKnotGap(knots, curve->Order()));
    knots = UniteKnots(knots, curve->GetKnots(), gap / 2);
  }
  return knots;
}

// None after a failure.
std::vector<Ptr> OnCommonKnots(std::span<const CDtk3d_CNurbs* const> curves) {
  std::vector<Ptr> common = OfOneOrder(curves);
  // After a failure the list is empty; then there are no knots, the loop does nothing and the
  // empty list is returned.
  const std::vector<double> knots = AllKnots(common);
  for (Ptr& curve : common) {
    // A curve with as many knots as the union needs no new poles. SetKnots still follows for every
    // curve, because knots united within the tolerance may differ slightly and shall become equal.
    if (curve->GetKnots().size() < knots.size())
      curve = Reshaped(*curve, curve->RefinePoles(knots));
    if (!curve || !curve->SetKnots(knots)) return {};
  }
  return common;
}

}  // namespace

// If the curves fit already, both are copied and just the second one's parameters are stretched to
// this curve's range. Otherwise both are rebuilt, which the third value of the pair marks. After a
// failure the pair is empty.
CDtk3d_CNurbs::CompatiblePair CDtk3d_CNurbs::MakeCompatiblePair(const CDtk3d_CNurbs& other) const {
  if (AreCompatible(*this, other)) {
    CompatiblePair pair{Copy(), other.Copy()};
    pair.second->StretchParameters(KnotRangeOf(*this));
    return pair;
  }
  std::vector<Ptr> common = OnCommonKnots(std::vector{this, &other});
  if (common.empty()) return {};
  return {std::move(common[0]), std::move(common[1]), true};
}

// The caller's curves are replaced only after every step has succeeded, so a failure leaves them
// as they were. Until then the plain pointers in the list refer to them.
bool CDtk3d_CNurbs::MakeCompatible(std::span<Ptr> curves, bool refineSmall) {
  std::vector<const CDtk3d_CNurbs*> given;
  for (const Ptr& curve : curves) {
    if (!given.emplace_back(curve.get())) return false;
  }
  const auto isTooSmall = [&](const CDtk3d_CNurbs& curve) {
    return refineSmall && curve.PoleCount() < kFewestPolesWhenRefined;
  };
  const auto isReady = [&](const CDtk3d_CNurbs* curve) {
    return AreCompatible(*given[0], *curve) && !isTooSmall(*curve);
  };
  // An empty list ends here too, before anything asks for its first curve.
  if (std::ranges::all_of(given, isReady)) return true;

  std::vector<Ptr> common = OnCommonKnots(given);
  for (Ptr& curve : common) {
    // By now all curves have the same order and knots, and so the same number of poles: either all
    // of them are refined or none.
    if (isTooSmall(*curve)) curve = curve->RefineEndSpans();
    if (!curve) return false;
  }
  std::ranges::move(common, curves.begin());
  return !common.empty();
}
