/*
 * Prepares the free geometry of one body for storing. Each curve is turned into one of three forms
 * and joined with its attributes and the body's memberships. A curve that can't be turned is
 * dropped and only noted, so a caller has to ask Check to learn of it. Records are left null for a
 * later step.
 */
#include "ugw/writer/part/Wire.h"

#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_Info.h"

namespace Dtk_Ugw {
namespace {

// Null when there is none.
Dtk_CurvePtr StorableForm(const Dtk_CurvePtr& curve) {
  switch (curve->GetType()) {
    case DTK_TYPE_LINE:
      return curve->IsTrimmed() ? curve : nullptr;
    case DTK_TYPE_ELLIPSE:
      return curve;
    case DTK_TYPE_NURBS_CURVE:
      // A trimmed NURBS curve goes through ToNurbs like the other types, since the stored form has
      // no trim.
      if (!curve->IsTrimmed()) return curve;
      [[fallthrough]];
    default:
      return curve->ToNurbs();
  }
}

// Entities of several bodies may share an attribute set, so what is added goes into a copy.
Dtk_InfoPtr WithMembershipsOfBody(const Dtk_InfoPtr& own, const Dtk_InfoPtr& body) {
  static const Dtk_string kMembershipKeys[] = {"NXGROUPS", "NXREFERENCESET"};
  if (!body) return own;
  Dtk_InfoPtr copy;
  for (const Dtk_string& key : kMembershipKeys) {
    const Dtk_Val* const memberships = body->GetAttributePtr(key);
    if (!memberships) continue;
    // Made at the first membership found; without any, the entity's own set is handed back
    // uncopied.
    if (!copy) copy = own ? own->Clone() : Dtk_Info::Create();
    copy->AddAttribute(key, *memberships);
  }
  return copy ? copy : own;
}

}  // namespace

Wire::Wire(const Dtk_tab<Dtk_CurvePtr>& bodyCurves, const Dtk_tab<Dtk_PointPtr>& bodyPoints,
           Dtk_InfoPtr bodyInfo)
    : info(std::move(bodyInfo)) {
  for (const Dtk_CurvePtr& curve : bodyCurves) {
    if (const Dtk_CurvePtr form = StorableForm(curve)) {
      // The attributes come from the incoming curve, as the form may be a new one.
      curves.push_back({form, WithMembershipsOfBody(curve->GetInfo(), info), nullptr});
    } else {
      m_hasAllCurves = false;
    }
  }
  for (const Dtk_PointPtr& point : bodyPoints) {
    points.push_back({point, WithMembershipsOfBody(point->GetInfo(), info), nullptr});
  }
}

int Wire::Check() const { return m_hasAllCurves ? dtkNoError : dtkErrorCannotCompute; }

}  // namespace Dtk_Ugw
