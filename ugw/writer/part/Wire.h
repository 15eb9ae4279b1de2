// The free curves and points of one body, in the forms that a part can store.
#pragma once

#include <vector>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/Handles.h"
#include "ugw/serial/ShaPtr.h"

namespace Dtk_Ugw {

namespace UGS {
struct POINT;
namespace WireFrame {
struct Curve;
}
}  // namespace UGS

// An item has the attributes of the entity that came in, or null. The groups and reference sets of
// the body go before the entity's own. Its record is there once the part's records are made.

struct WireCurveItem {
  Dtk_CurvePtr curve;  // a line segment, an ellipse, or a NURBS curve without trim
  Dtk_InfoPtr info;
  ShaPtr<UGS::WireFrame::Curve> record;
};

struct WirePointItem {
  Dtk_PointPtr point;
  Dtk_InfoPtr info;
  ShaPtr<UGS::POINT> record;
};

class Wire {
 public:
  Wire() = default;
  // Changes none of them. A curve that has none of the three forms, like one without an end, is
  // left out.
  Wire(const Dtk_tab<Dtk_CurvePtr>& bodyCurves, const Dtk_tab<Dtk_PointPtr>& bodyPoints,
       Dtk_InfoPtr bodyInfo);

  // 0, or dtkErrorCannotCompute when a curve was left out.
  int Check() const;

  std::vector<WireCurveItem> curves;
  std::vector<WirePointItem> points;
  Dtk_InfoPtr info;  // of the whole body

 private:
  bool m_hasAllCurves = true;
};

}  // namespace Dtk_Ugw
