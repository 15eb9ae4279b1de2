/*
 * Mends a chain by looking at the ends of its curves. JointsOf pairs the end of each segment with
 * the start of the next, round to the first, and the closedness test, the gap filling and the seam
 * snapping all judge by these pairs. They read each curve in its own direction, so a curve that
 * lies the wrong way shows up as gaps until orient_chain_segments has turned it. The winding is
 * summed over sampled points, and its sign tells the seam snapping which side to choose.
 */
#include "geom/records/boundary/CurveChain.h"

#include <algorithm>

#include "geom/records/conversion/CurveToBSpline.h"
#include "geom/records/curves/CurveReversal.h"
#include "geom/records/curves/CurveToPolyline.h"
#include "geom/records/curves/StraightCurve.h"
#include "geom/records/fits/Refit.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

namespace records {
namespace {

using Segment = owned<composite_curve_segment>;

bool IsEmpty(const Segment& segment) { return !segment || !segment->parent_curve; }

struct Ends {
  Dtk_pnt start, end;
};

Dtk_Result<Ends> EndsOf(const Segment& segment) {
  if (IsEmpty(segment)) return {dtkErrorNullPointer};
  const auto start = curve_start_point(*segment->parent_curve),
             end = curve_end_point(*segment->parent_curve);
  // A failing start is reported ahead of a failing end.
  return {start ? end.status : start.status, {start.value, end.value}};
}

// Behind each segment: from its end to the next one's start.
Dtk_Result<std::vector<Ends>> JointsOf(const segment_list& chain) {
  const size_t count = chain.segments.size();
  std::vector<Ends> joints(count);
  for (size_t i = 0; i < count; ++i) {
    const Dtk_Result<Ends> ends = EndsOf(chain.segments[i]);
    // One segment that is empty or has no known end fails the whole chain, so after a success
    // every segment has a curve.
    if (!ends) return {ends.status};
    joints[i].start = ends->end;
    // The start of a segment completes the joint behind the one before it. Adding the count first
    // keeps the unsigned index from wrapping: of 4 segments, number 0 writes joint 3. A lone
    // segment gets a joint from its own end to its own start.
    joints[(i + count - 1) % count].end = ends->start;
  }
  return {dtkNoError, std::move(joints)};
}

// Others who hold the segment or its curve see no change.
void ReverseCurveOf(Segment& segment) {
  // The curve can be shared at three levels: the segment, the select in it and the record in that.
  // One other holder at any of them is enough to work on a clone.
  if (segment.holders() > 1 || segment->parent_curve.holders() > 1 ||
      segment->parent_curve->held().holders() > 1)
    segment = clone_of(*segment);
  reverse_curve(*segment->parent_curve);
}

// Winding

Dtk_Result<polyline> PointsAlong(const curve_entity& curve) {
  // B-splines with this many control points or more take the general path further down.
  constexpr size_t kMostPointsToRefit = 1000;
  if (const auto* c = curve.as<nurbs_curve>();
      c && c->control_points_list.size() < kMostPointsToRefit)
    return b_spline_to_polyline(*c);
  if (curve.as<circle>()) return sample_curve_to_polyline(curve, {0, 2 * M_PI});
  Dtk_Result<polyline> samples = curve_to_polyline(curve);
  // The form of a curve with falling trims runs the other way.
  std::vector<Dtk_pnt>& points = samples.value.points;
  // If the last sample is nearer to the curve's start than the first, the samples run backwards
  // and would turn the sign of the winding. A closed polyline is left alone, as both of its ends
  // are equally near.
  const Dtk_Result<Dtk_pnt> start = curve_start_point(curve);
  if (start && !points.empty() && points.front() != points.back() &&
      (points.back() - *start).Norm() < (points.front() - *start).Norm())
    std::ranges::reverse(points);
  return samples;
}

// Seams

// The points that decide where the chain's curves lie; none for a curve of another kind.
std::optional<std::vector<Dtk_pnt*>> DefiningPoints(segment_list& chain) {
  // The pointers lead into the curves themselves, so writing through them moves the curves. They
  // hold only while no control point list is resized. No segment may be empty here; the caller
  // makes sure of that by calling JointsOf first.
  std::vector<Dtk_pnt*> points;
  for (Segment& segment : chain.segments) {
    curve_entity& curve = *segment->parent_curve;
    if (auto* straight = curve.as<line>()) {
      // The computed end is stored in the line so that there is a point to address and move.
      straight->end_point = line_end_point(*straight);
      points.insert(points.end(), {&straight->start_point, &*straight->end_point});
    } else if (curve.as<curve_knots>()) {
      for (Dtk_pnt& p : curve.as<b_spline_curve_block>()->control_points_list) points.push_back(&p);
    } else {
      return std::nullopt;
    }
  }
  return points;
}

void SetAll(const std::vector<double*>& coordinates, double value) {
  for (double* coordinate : coordinates) *coordinate = value;
}

}  // namespace

std::shared_ptr<composite_curve_segment> new_segment_of(std::shared_ptr<curve_entity> curve,
                                                        bool same_sense) {
  auto segment = std::make_shared<composite_curve_segment>();
  segment->parent_curve = std::move(curve);
  segment->same_sense = same_sense;
  return segment;
}

void remove_empty_segments(segment_list& chain) { std::erase_if(chain.segments, IsEmpty); }

// An empty chain has no joints and counts as closed; a chain with an unknown end counts as open.
bool is_closed_chain(const segment_list& chain, double tolerance) {
  const auto joints = JointsOf(chain);
  return joints && std::ranges::all_of(*joints, [&](const Ends& joint) {
           return joint.start.IsEqual(joint.end, tolerance);
         });
}

// `reached` is the point up to which the chain has been laid. For (0,0) to (1,0) followed by (2,0)
// to (1,0), the second curve's end meets `reached`, so it is reversed and `reached` moves on to
// (2,0). A segment without known ends is passed over and leaves `reached` as it was.
void orient_chain_segments(segment_list& chain, double tolerance) {
  std::optional<Dtk_pnt> reached;
  for (size_t i = 0; i < chain.segments.size(); ++i) {
    const Dtk_Result<Ends> own = EndsOf(chain.segments[i]);
    if (!own) continue;
    const Dtk_Result<Ends> next = i + 1 < chain.segments.size()
                                      ? EndsOf(chain.segments[i + 1])
                                      : Dtk_Result<Ends>{dtkErrorNullPointer};
    const auto meetsLast = [&](const Dtk_pnt& p) {
      return reached && reached->IsEqual(p, tolerance);
    };
    const auto meetsNext = [&](const Dtk_pnt& p) {
      return next && (next->start.IsEqual(p, tolerance) || next->end.IsEqual(p, tolerance));
    };
    // A start that meets the chain settles the matter. The next segment is asked only if neither
    // end meets it, and a curve that touches the next one with both ends stays as it is.
    const bool isReversed =
        !meetsLast(own->start) &&
        (meetsLast(own->end) || (meetsNext(own->start) && !meetsNext(own->end)));
    if (isReversed) ReverseCurveOf(chain.segments[i]);
    // `own` was read before the reversal, so its start is now the end.
    reached = isReversed ? own->start : own->end;
  }
}

int close_composite_curve_gaps(segment_list& chain, double tolerance) {
  if (chain.segments.size() < 2) return dtkNoError;
  const auto joints = JointsOf(chain);
  if (!joints) return joints.status;
  // The new list is built aside and swapped in at the end, so a bridge that can't be made leaves
  // the chain untouched.
  list_of<composite_curve_segment> closed;
  for (size_t i = 0; i < chain.segments.size(); ++i) {
    closed.push_back(chain.segments[i].share());
    const auto& [from, to] = joints.value[i];
    const Dtk_dir gap = to - from;
    // The sum of the parts is stricter than the length: a gap of (0.3, 0.4, 0) counts as 0.7, not
    // 0.5.
    if (std::abs(gap.x) + std::abs(gap.y) + std::abs(gap.z) <= tolerance) continue;
    const nurbs_curve_ptr bridge = segment_to_b_spline(from, to);
    if (!bridge) return kNotEvaluated;
    bridge->header.layer = Dtk_API::GetConfiguration().generatedGeometryLayer;
    closed.push_back(new_segment_of(holding<curve_entity>(bridge)));
  }
  chain.segments = std::move(closed);
  return dtkNoError;
}

Dtk_Result<double> composite_curve_winding(const segment_list& chain) {
  double sum = 0;
  for (const Segment& segment : chain.segments) {
    if (IsEmpty(segment)) continue;
    const Dtk_Result<polyline> samples = PointsAlong(*segment->parent_curve);
    if (!samples) return {samples.status};
    const std::vector<Dtk_pnt>& p = samples->points;
    // Twice the area under each step, signed by its direction in x. The unit square run
    // counter-clockwise from the origin adds 0, 0, -1 * 2 and 0, which gives -1 after halving.
    // Steps between two curves aren't added, so a gap leaves its share out.
    for (size_t k = 0; k + 1 < p.size(); ++k) sum += (p[k + 1].x - p[k].x) * (p[k + 1].y + p[k].y);
  }
  return {dtkNoError, sum / 2};
}

int snap_composite_curve_seam(segment_list& chain, int bound_kind, const seam& where,
                              double tolerance) {
  constexpr size_t kTooManyPoints = 1000;
  const auto joints = JointsOf(chain);
  if (!joints) return kSeamNotSnapped;
  if (std::ranges::all_of(*joints, [&](const Ends& joint) {
        return (joint.end - joint.start).Norm() <= tolerance;
      }))
    return 0;
  const auto points = DefiningPoints(chain);
  if (!points) return kSeamNotSnapped;

  std::vector<double*> atFrom, atTo;
  // A point within the tolerance of both sides counts as one at `from`.
  for (Dtk_pnt* p : *points) {
    double& coordinate = where.coordinate == Along::kU ? p->x : p->y;
    if (std::abs(coordinate - where.from) < tolerance)
      atFrom.push_back(&coordinate);
    else if (std::abs(coordinate - where.to) < tolerance)
      atTo.push_back(&coordinate);
  }
  if (std::max(atFrom.size(), atTo.size()) >= kTooManyPoints) return kSeamNotSnapped;

  // Tries one side first: the points at `from` go over to `to`, and the chain is measured in that
  // state. A negative winding is counter-clockwise, as an outer bound needs. If the sense doesn't
  // suit the bound, these points go back, exactly onto `from`, and those at `to` join them.
  SetAll(atFrom, where.to);
  if ((composite_curve_winding(chain).value < 0) != (bound_kind == code::face_outer_bound)) {
    SetAll(atFrom, where.from);
    SetAll(atTo, where.from);
  }
  // The points of a line were moved behind its back; setting both ends again brings the rest of
  // its record into step.
  for (Segment& segment : chain.segments)
    if (auto* straight = segment->parent_curve->as<line>())
      set_line_ends(*straight, straight->start_point, *straight->end_point);
  return 0;
}

}  // namespace records
