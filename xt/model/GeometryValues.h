// The numbers of each kind of geometry record. Points and lengths are those of the model, in
// millimetres, unless a field says otherwise; directions are as they are written.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/KernelGeometry.h"

struct XtFrame {
  Dtk_pnt origin;
  Dtk_dir axis, xAxis;
};

// --- Splines ---

struct XtClosure {
  bool isClosed = false;
  bool isPeriodic = false;  // closed without a corner

  bool HasCorner() const { return isClosed && !isPeriodic; }
  bool operator==(const XtClosure&) const = default;
};

enum XtKnotType : uint8_t { kXtUnsetKnots = 1, kXtBezierKnots = 5, kXtClampedKnots = 6 };
inline constexpr uint8_t kXtUnsetForm = 1;

// One parameter of a spline.
struct XtKnots {
  int16_t degree = 0;
  int32_t pointCount = 0;
  std::vector<double> values{};  // each once
  std::vector<int16_t> multiplicities{};
  uint8_t type = kXtUnsetKnots;
  XtClosure closure{};
};

struct XtControlPoints {
  std::vector<Dtk_pnt> points;
  std::vector<double> weights;  // none unless the spline is rational

  bool IsRational() const { return !weights.empty(); }
};

// --- Curves ---

struct XtConicValues {
  XtFrame frame;
  double first = 0;  // radius, major radius, focal length or real half axis
  std::optional<double> second{};
};

struct XtBCurveValues {
  XtKnots knots;
  XtControlPoints control;
  uint8_t form = kXtUnsetForm;
};

struct XtTrimmedCurveValues {
  Dtk_pnt start, end;
  Dtk_Range range;  // in the parameters of the basis as it is written
};

using XtIntersectionValues = Dtk_IntersectionData;

// --- Surfaces ---

struct XtRoundValues {  // cylinder and sphere
  XtFrame frame;
  double radius = 0;
};

struct XtConeValues {
  XtFrame frame;
  double radius = 0, sine = 0, cosine = 0;  // of the half angle
};

struct XtTorusValues {
  XtFrame frame;
  double majorRadius = 0, minorRadius = 0;
};

struct XtOffsetValues {
  char check = 'U';
  double distance = 0;  // in units of the data
  std::optional<double> scale{};
};

struct XtSweptValues {
  Dtk_dir direction;
  double scale = 1;
};

struct XtSpunValues {
  struct End {  // of the profile, where it lies on the axis
    std::optional<Dtk_pnt> point;
    std::optional<double> parameter;
  };
  Dtk_Axis axis;
  End start{}, end{};
};

using XtBlendValues = Dtk_BlendData;

struct XtBlendBoundValues {
  int16_t boundary = 0;
};

struct XtSurfaceData {
  std::array<double, 8> bounds{};  // from and to in u and in v: the natural ones, the extended ones
  uint8_t selfIntersection = 1;    // not looked for
  std::array<char, 8> boundKinds{};
};

struct XtBSurfaceValues {
  XtKnots u, v;
  XtControlPoints control;  // v runs fastest
  uint8_t form = kXtUnsetForm;
  std::optional<XtSurfaceData> data;
};

// A point is a Dtk_pnt, a line a Dtk_Axis and a plane an XtFrame.
struct XtGeometryValues
    : std::variant<Dtk_pnt, Dtk_Axis, XtConicValues, XtBCurveValues, XtTrimmedCurveValues,
                   XtIntersectionValues, XtFrame, XtRoundValues, XtConeValues, XtTorusValues,
                   XtOffsetValues, XtSweptValues, XtSpunValues, XtBlendValues, XtBlendBoundValues,
                   XtBSurfaceValues> {
  using variant::variant;
};
