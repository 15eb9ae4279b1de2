// Turns one branch of the intersection of two surfaces into curves: it finds common points until
// their chords keep a tolerance, and lays a curve and two pcurves through them. The constructors do
// all the work. The curves run as the guide or the seeds do; the pcurves don't jump at seams.
#pragma once

#include <list>
#include <optional>
#include <span>

#include "cdtk/intersect/CDtkIntSf_Result.h"
#include "cdtk/surfaces/CDtk3d_Surf.h"

struct CDtkIntSf_Point {
  CDtk3d_ParamPair uv{};
  Dtk_pnt point{};
  Dtk_dir tangent{};  // of length 1; zero when there is none
  double param = 0;   // on a curve nearby: it only tells the order of points

  void Swap(CDtkIntSf_Point& other) { std::swap(*this, other); }
};

template <class T>
class CDtkTools_DblList : public std::list<T> {
 public:
  using Node = typename std::list<T>::iterator;

  // end() stands for no node: after it is the front, and before it the back.
  Node Append(const T& value) { return InsertBefore(this->end(), value); }
  Node InsertBefore(Node node, const T& value) { return this->insert(node, value); }
  Node InsertAfter(Node node, const T& value) {
    return InsertBefore(node == this->end() ? this->begin() : std::next(node), value);
  }
};

class CDtkIntSf_Tracer {
 public:
  struct Setting {
    std::array<const CDtk3d_Surf*, 2> surfaces{};
    // The part of each surface's offset without which the chords have to keep the tolerance, too.
    CDtk3d_OffsetPair offsets{};
    double chordTolerance = 0.01;
    double pointTolerance = CDtkIntSf_PointTolerance;
  };

  // From end to end of a rough branch, whose middle lies within 0.1 of the true one.
  CDtkIntSf_Tracer(const Setting& setting, const CDtk3d_Curve& guide,
                   const std::array<const CDtk2d_Curve*, 2>& pcurves);
  // Through common points that are in order, with tangents along that order.
  CDtkIntSf_Tracer(const Setting& setting, std::span<const CDtkIntSf_Point> seeds);

  // It also fails on a straight branch of which it has three points or fewer.
  bool Succeeded() const { return m_result.IsComplete(); }
  const CDtkIntSf_Result& Result() const { return m_result; }  // without flags
  CDtkIntSf_Result TakeResult() && { return std::move(m_result); }

 private:
  CDtkIntSf_Result m_result;
};
