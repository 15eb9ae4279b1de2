// Where a view is seen from.
#pragma once

#include "ugw/om/base/RM_entity.h"

namespace Dtk_Ugw::UGS {

struct POINT;
struct VIEW_base;

namespace Display {

struct Camera : Named<"UGS::Display::Camera", RM_entity> {
  double angle = 0, scale = 0;
  double frontZclip = 0, backZclip = 0;
  Tab<double> values;                  // 2, or 4 from format 50 on
  SubBloc<OM::SubObject> perspective;  // a VIEW_perspective_relative; other readers need it
  StrongLink<POINT> eye, target;
  FixedSizeTab<int32_t, 4> numbers;
  StrongLink<VIEW_base> view;
  int32_t first = 0, second = 0;

  void Serialize(Flux& f) override;
};

}  // namespace Display

}  // namespace Dtk_Ugw::UGS
