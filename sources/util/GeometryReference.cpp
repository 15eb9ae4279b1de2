#include "sources/util/GeometryReference.h"

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"

namespace {

const Dtk_pnt kStart{0, 0, 0}, kEnd{1, 0, 0};
const Dtk_ConicPlacement kPlacement{kStart, {0, 0, 1}, {1, 0, 0}};

// Some object of the class, which its record then fills. Null for classes that can't be read.
Dtk_CurvePtr MakeCurve(int32_t type) {
  switch (type) {
    case DTK_TYPE_LINE:
      return Dtk_Line::Create(kStart, kEnd);
    case DTK_TYPE_POLYLINE:
      return Dtk_Polyline::Create(kStart, kEnd);
    case DTK_TYPE_ELLIPSE:
      return Dtk_Ellipse::CreateCircle(kPlacement, 1);
    case DTK_TYPE_HYPERBOLA:
      return Dtk_Hyperbola::Create(kPlacement, 1, 1);
    case DTK_TYPE_PARABOLA:
      return Dtk_Parabola::Create(kPlacement, 1);
    case DTK_TYPE_PARAMETRIC_CURVE:
      return Dtk_ParametricCurve::Create({.coefficients = 2, .segments = 1});
    case DTK_TYPE_NURBS_CURVE:
      return Dtk_NurbsCurve::Create(1, {0, 0, 1, 1}, {kStart, kEnd}, {});
    default:
      return nullptr;
  }
}

Dtk_SurfacePtr MakeSurface(int32_t type) {
  if (type != DTK_TYPE_PLANE) return nullptr;
  return Dtk_PlaneSurface::Create({kStart, {0, 0, 1}}, {1, 0, 0});
}

template <class T>
void Serialize(Dtk_SerialFile& file, Dtk_SmartPtr<T>& object, Dtk_SmartPtr<T> (*make)(int32_t)) {
  bool isThere = object != nullptr;
  file.Transfer(isThere);
  if (!isThere) return;
  int32_t type = file.IsWriting() ? object->GetType() : 0;
  file.Transfer(type);
  const Dtk_SmartPtr<T> fresh = make(type);
  if (!fresh) return file.Fail();
  if (!file.IsWriting()) object = fresh;
  object->Serialize(file);
}

}  // namespace

void Dtk_SerializeCurveRef(Dtk_SerialFile& file, Dtk_CurvePtr& curve) {
  Serialize(file, curve, MakeCurve);
}

void Dtk_SerializeSurfaceRef(Dtk_SerialFile& file, Dtk_SurfacePtr& surface) {
  Serialize(file, surface, MakeSurface);
}
