/*
 * Carries B-spline curves between records, the toolkit's NURBS curves and the kernel. Both ways in
 * fill the kernel's data and end in CreateInKernel, which adjusts the weights and needs a running
 * session. The way back to a toolkit curve goes through the record form, so both ways out share
 * its checks and its treatment of tiny weights.
 */
#include "geom/records/kernel/KernelCurves.h"

#include "geom/records/BSplineData.h"
#include "geom/records/kernel/KernelSession.h"

namespace records {
namespace {

constexpr double kTooShortSpan = 1e-5;
constexpr double kSpanWidening = 1e-4;  // at each end
constexpr double kNoWeight = 1e-7;      // a smaller one comes back as 1

IwBSplinePtr CreateInKernel(IwBSplineData data) {
  std::vector<double>& weights = data.poles.weights;
  if (!weights.empty()) {
    const auto [least, most] = std::ranges::minmax(weights);
    // One common factor leaves the shape of a rational curve as it is. The largest weight lands on
    // the upper limit: 1 and twice the limit become 0.5 and the limit. Without a positive weight
    // there is nothing to scale by.
    if (most > 0 && (least < kGwLeastWeight || most > kGwMostWeight)) {
      for (double& weight : weights) weight = weight / most * kGwMostWeight;
    }
  }
  IwContext* context = Dtk_TslibContext();
  return context ? IwBSplineCurve::CreateFromData(context, data).value : nullptr;
}

double WeightOf(const IwControlPoints& poles, size_t i) {
  return poles.weights.empty() || std::abs(poles.weights[i]) < kNoWeight ? 1 : poles.weights[i];
}

double DivisorOf(double largestWeight) {
  return largestWeight > 1000 ? 100 : largestWeight > kGwMostWeight ? 10 : 1;
}

}  // namespace

IwBSplinePtr b_spline_curve_to_iw(const rational_b_spline_curve_with_knots& curve) {
  IwBSplineData data{.degree = curve.degree, .poles = {{}, curve.weights}};
  for (const Dtk_pnt& p : curve.control_points_list) data.poles.points.push_back({p.x, p.y, p.z});
  data.knots.values = curve.knots;
  for (const int multiplicity : curve.knot_multiplicities) {
    // A negative count would turn into a huge one when made unsigned.
    if (multiplicity < 0) return nullptr;
    data.knots.multiplicities.push_back(static_cast<std::uint32_t>(multiplicity));
  }
  return CreateInKernel(std::move(data));
}

std::shared_ptr<rational_b_spline_curve_with_knots> iw_to_b_spline_curve(
    const IwBSplineCurve& curve) {
  const IwResult<IwBSplineData> data = curve.GetData();
  if (!data) return nullptr;
  auto made = std::make_shared<rational_b_spline_curve_with_knots>();
  made->degree = data->degree;
  made->closed_curve = 0;
  made->knots = data->knots.values;
  made->knot_multiplicities.assign(data->knots.multiplicities.begin(),
                                   data->knots.multiplicities.end());
  for (const IwVector3d& p : data->poles.points) {
    // One weight is added for each point, so the number of weights so far is the index of this
    // point. A curve without weights gets 1 throughout.
    made->weights.push_back(WeightOf(data->poles, made->weights.size()));
    made->control_points_list.push_back({p.x, p.y, p.z});
  }
  return spline_of_curve(*made) ? made : nullptr;
}

IwBSplinePtr dtk_nurbs_curve_to_iw(const Dtk_NurbsCurvePtr& curve) {
  if (!curve) return nullptr;
  IwBSplineData data{.degree = static_cast<int>(curve->GetDegree())};
  std::vector<double>& knots = data.knots.values;
  for (size_t i = 0; i < curve->GetNumKnots(); ++i) {
    knots.push_back(curve->GetKnotValue(i));
    data.knots.multiplicities.push_back(curve->GetKnotMultiplicity(i));
  }
  // Knots 1 and 1.000005 become 0.9999 and 1.000105. Both move outwards, so the middle of the
  // range stays.
  if (knots.size() == 2 && knots[1] - knots[0] < kTooShortSpan) {
    knots = {knots[0] - kSpanWidening, knots[1] + kSpanWidening};
  }

  double largestWeight = 0;
  for (size_t i = 0; i < curve->GetNumPoints(); ++i) {
    const Dtk_pnt& p = curve->GetPoint(i);
    data.poles.points.push_back({p.x, p.y, p.z});
    largestWeight = std::max(largestWeight, data.poles.weights.emplace_back(curve->GetWeight(i)));
  }
  // The divisor rests on the largest weight before any division, so it is the same for all: with a
  // largest weight of 5000 each is divided by 100. CreateInKernel still scales what remains
  // outside the limits.
  for (double& weight : data.poles.weights) weight /= DivisorOf(largestWeight);
  return CreateInKernel(std::move(data));
}

Dtk_NurbsCurvePtr iw_to_dtk_nurbs_curve(const IwBSplineCurve* curve) {
  const auto form = curve ? iw_to_b_spline_curve(*curve) : nullptr;
  if (!form) return nullptr;
  const std::vector<int>& counts = form->knot_multiplicities;
  return Dtk_NurbsCurve::CreateWithMultiplicities(
      {static_cast<uint32_t>(form->degree), Dtk_tab<double>(form->knots),
       Dtk_tab<uint8_t>(std::vector<uint8_t>(counts.begin(), counts.end())),
       Dtk_tab<Dtk_pnt>(form->control_points_list), Dtk_tab<double>(form->weights)});
}

}  // namespace records
