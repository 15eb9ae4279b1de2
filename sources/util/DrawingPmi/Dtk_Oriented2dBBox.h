// A rectangle in space: the place of a text.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"

class Dtk_transfo;

// The point of a text or symbol that stays put.
enum Dtk_anchor_type : unsigned {
  DTK_ANCHOR_TOP_LEFT = 0,
  DTK_ANCHOR_TOP_CENTER = 1,
  DTK_ANCHOR_TOP_RIGHT = 2,
  DTK_ANCHOR_MIDDLE_LEFT = 3,
  DTK_ANCHOR_MIDDLE_CENTER = 4,
  DTK_ANCHOR_MIDDLE_RIGHT = 5,
  DTK_ANCHOR_BOTTOM_LEFT = 6,
  DTK_ANCHOR_BOTTOM_CENTER = 7,
  DTK_ANCHOR_BOTTOM_RIGHT = 8,
};

// bottom_left + s x_length x + t y_length y, s and t from 0 to 1. A length may be negative: then
// its direction is turned round.
struct Dtk_Oriented2dBBox {
  Dtk_pnt bottom_left;
  Dtk_dir x_local_vector{1, 0, 0}, y_local_vector{0, 1, 0};
  double x_length = 0, y_length = 0;

  // Without extent. Its y axis lies in the plane, at right angles to x.
  static Dtk_Oriented2dBBox InPlane(const Dtk_Plane& plane, const Dtk_dir& x);

  void PlaceAtAnchor(const Dtk_pnt& point, Dtk_anchor_type anchor);
  void PlaceMiddleLeftAt(const Dtk_pnt& p) { PlaceAtAnchor(p, DTK_ANCHOR_MIDDLE_LEFT); }
  void SetXLength(double length);
  void SetYLength(double length);
  void Translate(const Dtk_dir& v) { bottom_left += v; }
  void Transform(const Dtk_transfo& transform);
};
