/*
 * Writes and reads handles to curves and surfaces as a flag, a class number and the object's own
 * record. The same code serves both directions, since Transfer writes or reads its argument.
 * Reading first makes a small object of the stored class, then lets its Serialize fill it. Objects
 * may hold others, so the depth of nesting is counted. The required variants treat null as an
 * error and leave the caller's handle alone on failure.
 */
#include "sources/util/GeometryReference.h"

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/surfaces/Dtk_ConicalSurface.h"
#include "sources/util/surfaces/Dtk_CylindricalSurface.h"
#include "sources/util/surfaces/Dtk_FilletSurface.h"
#include "sources/util/surfaces/Dtk_LinearExtrusionSurface.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/surfaces/Dtk_RevolutionSurface.h"
#include "sources/util/surfaces/Dtk_RuledSurface.h"
#include "sources/util/surfaces/Dtk_SphericalSurface.h"
#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"
#include "sources/util/surfaces/Dtk_ToroidalSurface.h"
#include "sources/util/surfaces/Dtk_TransformedSurface.h"

namespace {

const Dtk_pnt kStart{0, 0, 0}, kEnd{1, 0, 0};
const Dtk_ConicPlacement kPlacement{kStart, {0, 0, 1}, {1, 0, 0}};

// Some object of the class, which its record then fills. Null for classes that can't be read.
Dtk_CurvePtr MakeCurve(int32_t type) {
  // Serialize asks for an object when writing too, so a class without a case here can't be written
  // either.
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
      // The knots must match the points: 2 points + degree 1 + 1 = 4 knots.
      return Dtk_NurbsCurve::Create(1, {0, 0, 1, 1}, {kStart, kEnd}, {});
    default:
      return nullptr;
  }
}

Dtk_SurfacePtr MakeSurface(int32_t type) {
  // A new line at each call, so a ruled surface doesn't get the same object for both sides.
  const auto line = [] { return MakeCurve(DTK_TYPE_LINE); };
  switch (type) {
    case DTK_TYPE_PLANE:
      return Dtk_PlaneSurface::Create({kStart, {0, 0, 1}}, {1, 0, 0});
    case DTK_TYPE_CYLINDRICAL_SURFACE:
      return Dtk_CylindricalSurface::Create({}, 1);
    case DTK_TYPE_CONICAL_SURFACE:
      return Dtk_ConicalSurface::Create({}, {1, 1});
    case DTK_TYPE_SPHERICAL_SURFACE:
      return Dtk_SphericalSurface::Create({}, 1);
    case DTK_TYPE_TOROIDAL_SURFACE:
      return Dtk_ToroidalSurface::Create({}, {1, 0.5});
    case DTK_TYPE_RULED_SURFACE:
      return Dtk_RuledSurface::Create(line(), line());
    case DTK_TYPE_REVOLUTION_SURFACE:
      return Dtk_RevolutionSurface::Create(line(), {});
    case DTK_TYPE_STANDARD_REVOLUTION_SURFACE:
      return Dtk_StandardRevolutionSurface::Create(line(), {});
    case DTK_TYPE_LINEAR_EXTRUSION_SURFACE:
      return Dtk_LinearExtrusionSurface::Create(line(), {0, 0, 1});
    case DTK_TYPE_OFFSET_SURFACE:
      return Dtk_OffsetSurface::Create(MakeSurface(DTK_TYPE_PLANE), 1);
    case DTK_TYPE_TRANSFORMED_SURFACE:
      return Dtk_TransformedSurface::Create(MakeSurface(DTK_TYPE_PLANE), {});
    case DTK_TYPE_FILLET_SURFACE:
      return Dtk_FilletSurface::Create({.spine = line(), .sectionSpan = 1});
    case DTK_TYPE_NURBS_SURFACE:
      // Degree 1 with 4 knots gives 4 - 1 - 1 = 2 points each way, hence 2 * 2 = 4 points.
      return Dtk_NurbsSurface::Create(
          Dtk_NurbsSurfaceArrays{1, 1, {0, 0, 1, 1}, {0, 0, 1, 1}, Dtk_tab<Dtk_pnt>(4)});
    default:
      return nullptr;
  }
}

// Surfaces hold surfaces, and a damaged stream could nest them until the stack is full.
class Nesting {
 public:
  Nesting() { ++t_depth; }
  Nesting(const Nesting&) = delete;
  ~Nesting() { --t_depth; }
  // The count includes the object at hand: the 100th level passes, the 101st fails.
  bool IsTooDeep() const { return t_depth > kDeepest; }

 private:
  static constexpr int kDeepest = 100;
  // One count for curves and surfaces together; each thread has its own.
  static inline thread_local int t_depth = 0;
};

template <class T>
void Serialize(Dtk_SerialFile& file, Dtk_SmartPtr<T>& object, Dtk_SmartPtr<T> (*make)(int32_t)) {
  bool isThere = object != nullptr;
  file.Transfer(isThere);
  if (!isThere) return;
  int32_t type = file.IsWriting() ? object->GetType() : 0;
  file.Transfer(type);
  // When writing, this only tests that the class can be read back.
  const Dtk_SmartPtr<T> fresh = make(type);
  // Lives until the object has been transferred, so inner calls count on top of it; its destructor
  // lowers the count on each way out.
  const Nesting nesting;
  if (!fresh || nesting.IsTooDeep()) return file.Fail();
  // The handle changes before the record is read, so a record that fails leaves the new object in
  // it. SerializeRequired therefore passes a handle of its own.
  if (!file.IsWriting()) object = fresh;
  object->Serialize(file);
}

template <class T>
void SerializeRequired(Dtk_SerialFile& file, Dtk_SmartPtr<T>& object,
                       Dtk_SmartPtr<T> (*make)(int32_t)) {
  // Starts null when reading: Serialize leaves the handle as it is for a null reference, and an
  // object already there would hide that.
  Dtk_SmartPtr<T> transferred = file.IsWriting() ? object : nullptr;
  Serialize(file, transferred, make);
  if (!transferred) file.Fail();
  if (!file.HasFailed()) object = transferred;
}

}  // namespace

void Dtk_SerializeCurveRef(Dtk_SerialFile& file, Dtk_CurvePtr& curve) {
  Serialize(file, curve, MakeCurve);
}

void Dtk_SerializeSurfaceRef(Dtk_SerialFile& file, Dtk_SurfacePtr& surface) {
  Serialize(file, surface, MakeSurface);
}

void Dtk_SerializeRequiredRef(Dtk_SerialFile& file, Dtk_CurvePtr& curve) {
  SerializeRequired(file, curve, MakeCurve);
}

void Dtk_SerializeRequiredRef(Dtk_SerialFile& file, Dtk_SurfacePtr& surface) {
  SerializeRequired(file, surface, MakeSurface);
}
