// Parameter intervals and boxes along the axes. Each starts empty and grows by what is added.
#pragma once

#include <optional>

#include "include/tslib/IwVector3d.h"

struct IwExtent1d {
  double min = kIwHuge;
  double max = -kIwHuge;

  static IwExtent1d Spanning(double a, double b) { return {std::min(a, b), std::max(a, b)}; }

  bool operator==(const IwExtent1d&) const = default;
  IwStatus Set(double start, double end);  // falling ends are reported, and change nothing
  void AddValue(double t) { *this = {std::min(min, t), std::max(max, t)}; }

  double GetLength() const { return max - min; }
  double GetMid() const { return Evaluate(0.5); }
  bool Contains(double t) const { return min <= t && t <= max; }
  double Clamp(double t) const { return std::min(std::max(t, min), max); }
  double Evaluate(double fraction) const { return Clamp(min + fraction * (max - min)); }

  void Dump() const;
};

struct IwExtent2d {
  IwVector2d min{kIwHuge, kIwHuge};
  IwVector2d max{-kIwHuge, -kIwHuge};

  IwVector2d GetMin() const { return min; }
  IwVector2d GetMax() const { return max; }
  IwVector2d GetSize() const { return max - min; }
  void AddPoint(const IwVector2d& point);

  bool TouchesAtCorner(const IwExtent2d& other) const;
  // The parameters between which the line runs inside; none when it only touches.
  std::optional<IwExtent1d> IntersectLine(const IwVector2d& point,
                                          const IwVector2d& direction) const;
  // The step along the direction, shortened so that it ends inside.
  double ClipStep(const IwVector2d& point, const IwVector2d& direction, double step) const;

  void Dump() const;
  void DebugDraw() const;
};

struct IwExtent3d {
  IwVector3d min{kIwHuge, kIwHuge, kIwHuge};
  IwVector3d max{-kIwHuge, -kIwHuge, -kIwHuge};

  IwExtent3d() = default;
  // Where the minimum exceeds the maximum, the box is flat at the maximum.
  IwExtent3d(const IwVector3d& minimum, const IwVector3d& maximum);
  // Such corners are reported as degenerate here, and change nothing.
  IwStatus Init(const IwVector3d& minimum, const IwVector3d& maximum);

  void AddPoint(const IwVector3d& p) {
    min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
  }
  IwExtent3d Union(const IwExtent3d& other) const;
  IwResult<IwExtent3d> Intersect(const IwExtent3d& other) const;  // degenerate when disjoint
  IwExtent3d Widened(double margin) const;

  IwVector3d GetSize() const { return max - min; }
  IwVector3d GetMid() const { return min + 0.5 * GetSize(); }
  IwVector3d Evaluate(double x, double y, double z) const;  // the point at these fractions

  bool IsDisjoint(const IwExtent3d& b) const {  // touching boxes are not
    return min.x > b.max.x || min.y > b.max.y || min.z > b.max.z || b.min.x > max.x ||
           b.min.y > max.y || b.min.z > max.z;
  }
  double SquaredDistance(const IwExtent3d& other) const;
};
