// What the curve solvers are asked, and the records in which they answer.
#pragma once

#include <array>
#include <optional>

#include "include/tslib/IwTA.h"

// Questions about a curve and a point, or about two curves. "First" is the point, or the curve that
// is asked. D, S and A are the direction, the side and the point of the reference; D has length 1.
enum class IwSolveMode : std::int32_t {
  kWithinTolerance = 0,
  kInterference = 2,  // one record that sums up where two curves come close
  kMinimum = 3,
  kMaximum = 4,
  kStationary = 5,  // feet of perpendiculars, common normals
  kAtDistance = 6,
  kZeros = 7,           // of a property
  kRayHit = 8,          // how far the first moves along D until it touches
  kAlongDirection = 9,  // the same, and backwards too
  // The offset along S between points that lie in one plane along D and S: its least value, its
  // least size and its greatest size.
  kPlaneSigned = 10,
  kPlaneNearest = 11,
  kPlaneFarthest = 12,
  kLineNearest = 13,  // this and the next two: seen along D
  kLineFarthest = 14,
  kProjectedIntersect = 15,
  kLeastAngle = 17,           // about D, from S to a line from the first to the second
  kProjectedStationary = 18,  // lines that touch both, seen along D
  kRotationAngle = 19,        // about the axis through A along D, to touch on the side of S
  kTangentCircle = 20,        // the centre follows the two parameters
};

// What is sought on one curve. The axis runs through the reference's point along its direction, and
// angles about it count from the side.
enum class IwProperty : std::int32_t {
  kTangentPerpendicular = 0,  // to the direction
  kInflection = 1,
  kRadius = 2,  // of curvature; this and the next equal the value
  kSpeed = 3,
  kTangentParallel = 4,      // to the direction
  kNormalPerpendicular = 5,  // the principal normal, to the direction
  kNormalAcrossPoint = 6,    // the same, to the line of sight from the point
  kExtremeX = 7,
  kExtremeY = 8,
  kExtremeZ = 9,
  kExtremeCoordinate = 10,
  kLeastSpeed = 11,        // its square
  kGreatestSpeed = 12,     // one over its square
  kLeastRadius = 13,       // its square
  kGreatestRadius = 14,    // one over its square
  kAbovePlane = 15,        // the ranges in which direction . X + value > 0
  kPlaneCrossing = 16,     // direction . X + value = 0
  kLeastElevation = 17,    // the angle to the plane through the axis that is normal to the side
  kLeastSignedAngle = 18,  // from -pi
  kLeastAngle = 19,        // from 0
  kNearestToAxis = 20,
  kFarthestFromAxis = 21,
  kDistanceFromAxis = 22,  // equals the value
  kThroughPoint = 23,
};

// The vectors that a mode or property measures against; each reads those that it needs.
struct IwReference {
  IwVector3d direction{};
  IwVector3d point{};
  IwVector3d side{};
};

struct IwQuestion {
  IwSolveMode mode = IwSolveMode::kMinimum;
  double tolerance = 0;
  std::optional<double> value{};  // a distance, a radius, or a bound on the best value
  // Local point solves only: the square of kAtDistance's distance. Their value is a ray's radius.
  std::optional<double> secondValue{};
  std::optional<IwReference> reference{};
  bool keepAll = false;  // all that are as good as the best
};

struct IwPropertyQuestion {
  IwProperty property{};
  double tolerance = 0;
  std::optional<double> value{};
  IwReference reference{};
};

enum class IwSolutionType : std::uint32_t { kUnset = 0, kSingleValue = 1, kRangeOfValues = 2 };

struct IwSolutionEnd {
  double value = 0;
  std::array<double, 10> parameters{};  // one for each curve, in the order of the question

  IwParameterPair Pair() const { return {parameters[0], parameters[1]}; }
};

enum class IwSolutionPlace : std::int32_t {
  kBefore = -2,
  kAtStart = -1,
  kInside = 0,
  kAtEnd = 1,
  kAfter = 2,
  kNotComparable = 3,
};

inline constexpr double kIwSameValue = 1e-6;  // values of solutions closer than this are one

struct IwSolution {
  IwSolutionType type = IwSolutionType::kSingleValue;
  std::uint32_t parameterCount = 0;
  IwSolutionEnd start{};
  IwSolutionEnd end{};  // of a range
  std::uint32_t referenceCount = 0;
  std::array<const void*, 5> references{};  // solutions with different ones are never merged
  std::array<const void*, 5> nodes{};       // where a search found it; they end with the caches

  static IwSolution At(double t, double value) {
    return {.parameterCount = 1, .start = {value, {t}}};
  }
  static IwSolution At(IwParameterPair at, double value) {
    return {.parameterCount = 2, .start = {value, {at.s, at.t}}};
  }
  static IwSolution Between(IwSolution first, const IwSolution& last) {
    first.type = IwSolutionType::kRangeOfValues;
    first.end = last.start;
    return first;
  }

  bool IsRange() const { return type == IwSolutionType::kRangeOfValues; }
  const IwSolutionEnd& Last() const { return IsRange() ? end : start; }
  bool IsComparableTo(const IwSolution& other) const;  // by counts and references
  // Where one end of the other, its `start` or its `end`, lies along this one.
  IwSolutionPlace LocateEnd(const IwSolution& other, IwSolutionEnd IwSolution::*which) const;

  void Dump() const;
};

inline bool IwIsStrictlyBetween(double a, double b, double c) {
  return (a < b && b < c) || (a > b && b > c);
}

class IwSolutionArray : public IwArrayOf<IwSolution> {
 public:
  using IwArrayOf::IwArrayOf;

  IwType GetType() const override { return IwType::kSolutionArray; }
  void Dump() const override;

  void SetCapacity(size_t count) { SetAllocSize(count); }
  void InsertArrayAt(size_t index, const IwSolutionArray& other);
  size_t Append(const IwSolutionArray& other);  // answers the index of the first

 protected:
  size_t MostElements() const override { return UINT32_MAX; }
};
