/*
 * Finds where two segments meet or come closest, and on which side or in which sector something
 * lies. IwPlanarSegmentIntersections flattens both segments, and IwSegmentIntersections then looks
 * for contacts at their ends before it tries the crossing of their lines. The contacts are points
 * on the first segment, turned back into parameters at the end. Segments without length are sorted
 * out first, because the line functions fail for them.
 */
#include "sources/tslib/geometry/SegmentIntersections.h"

using enum IwStatus;

namespace {

constexpr double kOnLineSquared = 1e-12;  // a squared distance below it lies on the line
// In tolerances: a crossing so far from a contact at an end is a second one,
constexpr double kSeparateContacts = 10;
// and a nearer one replaces the contact unless that is already so exact.
constexpr double kExactContact = 1.0 / 30;

double ClampedToSegment(double t) { return std::clamp(t, 0.0, 1.0); }

// From the closest points of their lines, which aren't parallel.
IwContact ClosestApproach(const IwSegment& a, const IwSegment& b, const IwParameterPair& ofLines) {
  // If the lines come closest beyond an end of a, that end is kept and its foot on b is sought. If
  // the foot lies beyond an end of b, that end is kept in turn and a is measured again. Neither
  // segment may have zero length here.
  IwVector3d onA = a.At(ClampedToSegment(ofLines.s));
  const double t =
      ofLines.s == ClampedToSegment(ofLines.s) ? ofLines.t : *IwLineParameterOfPoint(b.Line(), onA);
  const IwVector3d onB = b.At(ClampedToSegment(t));
  if (t != ClampedToSegment(t)) onA = a.At(IwPointSegmentDistance(a, onB)->t);
  return {onA, onA.DistanceTo(onB)};
}

// Tries each end against the other segment. Overlapping segments are found this way: on one axis,
// 0 to 4 and 2 to 6 give contacts at 2 and 4. Once an addition has failed, its status stays and
// the remaining candidates are passed over.
IwResult<IwContacts> ContactsAtEnds(const IwSegment& a, const IwSegment& b, double tolerance) {
  IwFew<IwContact, 4> candidates;
  for (const IwVector3d& end : {b.start, b.end}) {
    if (const auto foot = IwPointNearSegment(a, end, tolerance)) {
      candidates.Add({a.At(foot->t), foot->distance});
    }
  }
  for (const IwVector3d& end : {a.start, a.end}) {
    if (const auto foot = IwPointNearSegment(b, end, tolerance)) {
      candidates.Add({end, foot->distance});
    }
  }
  IwResult<IwContacts> contacts;
  for (const IwContact& candidate : candidates) {
    if (contacts) contacts.status = IwAddDistinctPoint(candidate, tolerance, contacts.value);
  }
  return contacts;
}

// At least one of the two is shorter than the tolerance.
IwResult<IwClosePairs> ContactsOfPoint(const IwSegment& a, const IwSegment& b, double tolerance) {
  const bool aIsPoint = a.start.DistanceTo(a.end) < tolerance;
  if (aIsPoint && b.start.DistanceTo(b.end) < tolerance) {
    const double distance = a.start.DistanceTo(b.start);
    if (distance > tolerance) return {};
    // Two segments this short count as touching along their whole length, so the starts and the
    // ends are paired, both with the distance of the starts.
    return {kSuccess, {{0, 0, distance}, {1, 1, distance}}};
  }
  const auto foot =
      aIsPoint ? IwPointSegmentDistance(b, a.start) : IwPointSegmentDistance(a, b.start);
  // Too great a distance isn't an error: the foot's status is passed on without a pair.
  if (!foot || foot->distance > tolerance) return {foot.status};
  return {kSuccess, {IwClosePair{aIsPoint ? 0 : foot->t, aIsPoint ? foot->t : 0, foot->distance}}};
}

}  // namespace

std::optional<IwSegmentFoot> IwPointNearSegment(const IwSegment& segment, const IwVector3d& point,
                                                double tolerance) {
  const IwResult<IwSegmentFoot> foot = IwPointSegmentDistance(segment, point);
  // A segment without length has no foot and gives nothing, just like a point too far away.
  if (foot && foot->distance < tolerance) return *foot;
  return std::nullopt;
}

IwResult<IwLineSide> IwPointSideOfLine(const IwSegment& line, const IwVector3d& point) {
  const IwResult<double> t = IwLineParameterOfPoint(line.Line(), point);
  if (!t) return {t.status};
  const IwVector3d away = point - line.At(*t);
  if (away.LengthSquared() < kOnLineSquared) return {kSuccess, IwLineSide::kOn};
  // Seen from above, with z towards the viewer. For a line along x, a point at y = -2 has the
  // angle -90 degrees and is on the right. An offset straight along z has the angle 0 and counts
  // as left.
  const bool isRight = *IwSignedAngle({0, 0, 1}, line.Line().direction, away) < 0;
  return {kSuccess, isRight ? IwLineSide::kRight : IwLineSide::kLeft};
}

IwResult<IwEndDeviation> IwSegmentEndAngleDeviation(const IwSegment& segment,
                                                    const IwVector3d& point) {
  const IwResult<double> onLine = IwLineParameterOfPoint(segment.Line(), point);
  if (!onLine) return {onLine.status};
  const double t = ClampedToSegment(*onLine);
  const IwVector3d away = point - segment.At(t);
  // A foot inside the segment is perpendicular by construction, so just points beyond an end can
  // deviate.
  if (t == *onLine || away.IsZero()) return {kSuccess, {0, t}};
  // For the segment from (0, 0) to (1, 0), the point (2, 1) lies at 45 degrees from the end, which
  // deviates by 45; a point straight ahead deviates by 90.
  return {kSuccess, {std::abs(IwDegrees(*away.AngleBetween(segment.Line().direction)) - 90), t}};
}

bool IwDirectionsAlongSegment(const IwVector3d& a, const IwVector3d& b, const IwSegment& segment) {
  const IwVector3d along = segment.Line().direction;
  const auto isAlong = [&](const IwVector3d& direction) {
    // The absolute value lets the opposite direction count as well.
    return 1 - std::abs(direction.Unitized()->Dot(*along.Unitized())) < kIwZero;
  };
  return along.IsZero() || (isAlong(a) && isAlong(b));
}

bool IwDirectionInSector(const IwVector3d& direction, const IwSector& sector) {
  // This normal makes angles grow from the start towards the orient side, which settles which of
  // the two sectors between the borders is meant.
  const IwVector3d normal = *sector.start.CrossProduct(sector.orient).Unitized();
  double opening = *IwSignedAngle(normal, sector.start, sector.end);
  const double angle = *IwSignedAngle(normal, sector.start, direction);
  if (std::abs(opening) < kIwZeroAngle) return false;
  // With start x, orient y and end -y, the signed angle of -90 degrees becomes an opening of 270.
  // A direction at 180 is then inside, and one at -45, taken as 315, is outside.
  if (opening < 0) opening += 2 * kIwPi;

  // Angles are too coarse right beside a border.
  const auto isBeyond = [&](double border, const IwVector3d& along, const IwVector3d& inwards) {
    return std::abs(angle - border) < kIwZeroAngle &&
           (*direction.Unitized() - *along.Unitized()).Dot(*inwards.Unitized()) < -kIwZero;
  };
  if (isBeyond(0, sector.start, sector.orient)) return false;
  if (isBeyond(opening, sector.end, sector.end.CrossProduct(normal))) return false;
  return opening > (angle < 0 ? angle + 2 * kIwPi : angle);
}

void IwKeepClosestPairs(const IwClosePair& candidate, double tolerance, IwClosePairs& pairs) {
  if (pairs.empty() || candidate.distance < pairs[0].distance - tolerance) {
    pairs = {candidate};
    return;
  }
  const double worst = pairs[pairs.size() - 1].distance;
  if (candidate.distance < worst) {
    pairs = candidate.distance > pairs[0].distance ? IwClosePairs{pairs[0], candidate}
                                                   : IwClosePairs{candidate, pairs[0]};
  } else if (pairs.size() == 1 && candidate.distance <= worst + tolerance) {
    pairs.Add(candidate);
  }
}

IwResult<IwClosePairs> IwSegmentSegmentClosest(const IwSegment& a, const IwSegment& b,
                                               double tolerance) {
  if (a.Line().direction.IsZero() || b.Line().direction.IsZero()) return {kDegenerate};
  IwClosePairs pairs;
  const auto offer = [&](double s, double t) {
    IwKeepClosestPairs({s, t, a.At(s).DistanceTo(b.At(t))}, tolerance, pairs);
  };
  offer(IwPointSegmentDistance(a, b.start)->t, 0);
  offer(IwPointSegmentDistance(a, b.end)->t, 1);
  offer(0, IwPointSegmentDistance(b, a.start)->t);
  offer(1, IwPointSegmentDistance(b, a.end)->t);
  // Clamping may miss the closest pair when the lines meet outside a segment, but then an end is
  // involved, and the ends have been offered above. Parallel lines need the ends alone.
  if (const auto ofLines = IwClosestPointsOfLines(a.Line(), b.Line())) {
    offer(ClampedToSegment(ofLines->s), ClampedToSegment(ofLines->t));
  }
  return {kSuccess, pairs};
}

// Of points closer than the tolerance, the first stays. A fourth distinct one is an error.
IwStatus IwAddDistinctPoint(const IwContact& contact, double tolerance, IwContacts& contacts) {
  for (const IwContact& known : contacts) {
    if (known.point.DistanceTo(contact.point) < tolerance) return kSuccess;
  }
  if (contacts.size() == 3) return kError;
  contacts.Add(contact);
  return kSuccess;
}

IwResult<IwContacts> IwSegmentIntersections(const IwSegment& a, const IwSegment& b,
                                            double tolerance) {
  IwResult<IwContacts> result = ContactsAtEnds(a, b, tolerance);
  IwContacts& contacts = result.value;
  // Two contacts already describe an overlap or a segment joined at both ends, so no crossing is
  // sought.
  if (!result || contacts.size() >= 2) return result;
  if (a.Line().direction.IsZero() || b.Line().direction.IsZero()) return {kError};
  const auto ofLines = IwClosestPointsOfLines(a.Line(), b.Line());
  // Parallel lines have no single crossing, and the contacts at the ends are the whole answer.
  if (!ofLines) return result;

  const IwContact crossing = ClosestApproach(a, b, *ofLines);
  if (crossing.distance > tolerance) return result;
  // Nearly parallel segments can touch at an end and cross close by. With a tolerance of 0.03, a
  // crossing more than 0.3 away is added. A nearer one replaces the contact if it is closer, and
  // if the contact's distance is above 0.001.
  if (contacts.empty() ||
      crossing.point.DistanceTo(contacts[0].point) > kSeparateContacts * tolerance) {
    contacts.Add(crossing);
  } else if (contacts[0].distance > std::max(crossing.distance, kExactContact * tolerance)) {
    contacts[0] = crossing;
  }
  return result;
}

IwResult<IwClosePairs> IwPlanarSegmentIntersections(const IwSegment& a, const IwSegment& b,
                                                    const IwVector3d& normal, double tolerance) {
  const IwPlane3d plane{a.start, normal};
  // The plane goes through the start of a, which therefore needs no projection.
  const IwSegment flatA{a.start, IwProjectPointOnPlane(a.end, plane)};
  const IwSegment flatB{IwProjectPointOnPlane(b.start, plane), IwProjectPointOnPlane(b.end, plane)};
  // Measured after flattening, since a long segment along the normal shrinks to a point.
  if (std::min(flatA.start.DistanceTo(flatA.end), flatB.start.DistanceTo(flatB.end)) < tolerance) {
    return ContactsOfPoint(flatA, flatB, tolerance);
  }

  const IwResult<IwContacts> contacts = IwSegmentIntersections(flatA, flatB, tolerance);
  if (!contacts) return {contacts.status};
  IwClosePairs pairs;
  for (size_t i = 0; i < std::min<size_t>(contacts->size(), 2); ++i) {
    const IwVector3d& point = (*contacts)[i].point;
    const IwSegmentFoot onB = *IwPointSegmentDistance(flatB, point);
    pairs.Add({IwPointSegmentDistance(flatA, point)->t, onB.t, onB.distance});
  }
  return {kSuccess, pairs};
}

IwResult<std::array<IwParameterPair, 4>> IwEqualDistancePoints(const IwLine3d& a, const IwLine3d& b,
                                                               double distance) {
  const IwResult<IwParameterPair> closest = IwClosestPointsOfLines(a, b);
  if (!closest) return {kError};
  // The lines' least distance, which no pair of points can go below.
  const double gap = a.At(closest->s).DistanceTo(b.At(closest->t));
  const double angle = *a.direction.AngleBetween(b.direction);
  if (gap > distance || angle == 0 || angle == kIwPi) return {kError};

  // The gap is perpendicular to both lines, so Pythagoras leaves the distance across it. Equal
  // steps r from the closest points lie 2r sin(angle / 2) apart, or 2r cos(angle / 2) if one step
  // is reversed. A gap of 3 and a distance of 5 leave 4, so half is 2, and at 90 degrees each step
  // is about 2.83.
  const double half = IwSqrt(distance * distance - gap * gap) / 2;
  const double alike = half / std::sin(angle / 2);
  const double opposed = half / std::cos(angle / 2);
  const auto pair = [&](double alongA, double alongB) {
    return IwParameterPair{closest->s + alongA / a.direction.Length(),
                           closest->t + alongB / b.direction.Length()};
  };
  return {
      kSuccess,
      {pair(alike, alike), pair(-alike, -alike), pair(opposed, -opposed), pair(-opposed, opposed)}};
}

IwResult<std::array<IwVector3d, 2>> IwCornerOffset(const IwVector3d& a, const IwVector3d& b,
                                                   double fromA, double fromB) {
  const IwResult<double> angle = a.AngleBetween(b);
  if (!angle || *angle == 0 || *angle == kIwPi) return {kDegenerate};
  // A step along a alone changes the distance from b, hence the crossed names. With a along x, b
  // along y, fromA 1 and fromB 2, the results are (2, 1) and (-2, 1), one on either side of b.
  const IwVector3d alongA = fromB / std::sin(*angle) * *a.Unitized();
  const IwVector3d alongB = fromA / std::sin(*angle) * *b.Unitized();
  return {kSuccess, {alongA + alongB, alongB - alongA}};
}
