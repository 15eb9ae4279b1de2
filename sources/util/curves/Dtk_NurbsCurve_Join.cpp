// A chain of curves as one NURBS curve.
#include <algorithm>

#include "sources/util/GeometryCopy.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"

namespace {

// The knots go on where the chain ends, the junction's point is shared, and a common factor on all
// weights, which changes no curve, makes the junction's weights meet.
void Append(Dtk_NurbsDefinition& chain, const Dtk_NurbsCurve& next) {
  const double offset = chain.knots[chain.knots.Count() - 1] - next.GetKnotValue(0);
  const double factor = chain.weights[chain.weights.Count() - 1] / next.GetWeight(0);
  --chain.multiplicities[chain.multiplicities.Count() - 1];
  for (size_t i = 1; i < next.GetNumKnots(); ++i) {
    chain.knots.PushBack(next.GetKnotValue(i) + offset);
    chain.multiplicities.PushBack(next.GetKnotMultiplicity(i));
  }
  for (size_t i = 1; i < next.GetNumPoints(); ++i) {
    chain.points.PushBack(next.GetPoint(i));
    chain.weights.PushBack(next.GetWeight(i) * factor);
  }
}

}  // namespace

Dtk_NurbsCurvePtr Dtk_NurbsCurve::CreateByJoining(const Dtk_tab<Dtk_CurvePtr>& curves,
                                                  double tolerance, bool reparametrize) {
  Dtk_tab<Dtk_NurbsCurvePtr> forms;
  uint32_t degree = 0;
  for (const Dtk_CurvePtr& curve : curves) {
    const Dtk_NurbsCurvePtr form = curve ? curve->ToNurbs() : nullptr;
    if (!form) continue;
    Dtk_TrimNurbsCurveToDomain(*form);
    if (reparametrize) form->Reparametrize(0, curve->GetLength());
    degree = std::max(degree, form->GetDegree());
    forms.PushBack(form);
  }
  if (forms.Count() < 2) return nullptr;

  Dtk_NurbsDefinition chain;
  for (const Dtk_NurbsCurvePtr& form : forms) {
    form->ElevateDegree(degree);
    if (chain.points.IsEmpty()) {
      chain = form->m_definition;
      if (!form->IsRational()) chain.weights.Resize(chain.points.Count(), 1);
      continue;
    }
    const Dtk_pnt& end = chain.points[chain.points.Count() - 1];
    if (!form->GetStartPoint().IsEqual(end, tolerance)) return nullptr;
    Append(chain, *form);
  }
  return CreateWithMultiplicities(chain);
}
