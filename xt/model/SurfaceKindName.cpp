#include "xt/model/SurfaceKindName.h"

#include <string>

#include "sources/util/BaseTypes/Dtk_TypeId.h"

Dtk_string SurfaceKindName(int type) {
  switch (type) {
    case DTK_TYPE_PLANE:
      return "PLAN";
    case DTK_TYPE_CYLINDRICAL_SURFACE:
      return "CYL";
    case DTK_TYPE_CONICAL_SURFACE:
      return "CONE";
    case DTK_TYPE_SPHERICAL_SURFACE:
      return "SPHERE";
    case DTK_TYPE_TOROIDAL_SURFACE:
      return "TORE";
    case DTK_TYPE_BLEND_SURFACE:
      return "BLENDSRF";
    case DTK_TYPE_OFFSET_SURFACE:
      return "OFFSET";
    case DTK_TYPE_NURBS_SURFACE:
      return "NURBSS";
    case DTK_TYPE_STANDARD_REVOLUTION_SURFACE:
      return "REVOL";
    case DTK_TYPE_LINEAR_EXTRUSION_SURFACE:
      return "LINEAREXTRUD";
    case DTK_TYPE_BLEND_BOUND:
      return "BLENDBOUND";
    default:
      return "UNKNOW (" + std::to_string(type) + ")";
  }
}
