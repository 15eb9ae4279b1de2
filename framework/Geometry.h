// What parts and geometric sets are filled with: bodies, curves, points, meshes, work geometry and
// annotations. All lengths are in the unit that the consumer asked for, but transmit data are in
// metres.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <variant>
#include <vector>

#include "framework/Export.h"
#include "framework/IEntity.h"
#include "framework/Maths.h"

namespace ZEK {

struct IStraightData {
  Position start, end;
};

// The parameter is the angle from the major axis, right-handed about the normal.
struct IEllipseData {
  Position centre;
  Vector normal;
  Vector majorAxis;  // as long as the major radius
  double ratio = 1;  // of the minor radius to the major one
  Interval range;
};

struct INurbsCurveData {
  struct ControlPoint {
    Position position;  // not multiplied by the weight
    double weight = 1;
  };

  int degree = 0;
  std::vector<double> knots;  // as many as control points + degree + 1
  std::vector<ControlPoint> controlPoints;
  bool isRational = false;
  bool isPeriodic = false;
};

// A curve that was computed, with the curve that stands for it.
struct IIntCurveData {
  std::variant<std::monostate, IStraightData, IEllipseData, INurbsCurveData> underlyingCurve;
};

// The shape of a curve; std::monostate when there is none.
using ICurveData =
    std::variant<std::monostate, IStraightData, IEllipseData, INurbsCurveData, IIntCurveData>;

// A piece of a curve between two vertices.
struct Edge {
  ICurveData curve;
  Position startVertex, endVertex;
  Interval range;           // parameters of the curve, the smaller one first
  bool isReversed = false;  // the edge runs from the end of the range to its start
};

class ZEK_API IGeometry : public IEntity {};

enum class BodyKind { kUnknown, kSolid, kSheet, kSolids, kSheets, kWire, kWires };

// Tells a body apart whose BodyKind is unknown.
enum class BodyContent { kNone, kSolids, kSheets, kSolidsAndSheets, kWires };

// The Parasolid transmit data of one body, in the schema of one version, such as 18 or 33.
struct TransmitData {
  int version = 0;
  std::vector<std::byte> bytes;
};
using ParasolidBody = std::vector<TransmitData>;  // the same body for one or several versions

class ZEK_API IBrep : public IGeometry {
 public:
  virtual BodyKind Kind() const = 0;
  virtual BodyContent Content() const = 0;
  // What the body consists of, for ParasolidBridge.h to hand out; empty when the host has only its
  // edges.
  virtual std::span<const std::shared_ptr<const ParasolidBody>> ParasolidBodies() const = 0;
  virtual std::span<const Edge> Edges() const = 0;
  virtual double DistanceTolerance() const = 0;  // 0 when not set
  virtual double AngleTolerance() const = 0;     // in radians; 0 when not set
};

class ZEK_API ICurve : public IGeometry {
 public:
  virtual std::span<const ICurveData> Segments() const = 0;
};

class ZEK_API IPoint : public IGeometry {
 public:
  virtual Position Location() const = 0;
};

// Triangles, three indices each. Either no normals are given or one for each corner.
struct PolygonSet {
  std::vector<uint32_t> vertexIndices;
  std::vector<uint32_t> normalIndices;
};

class ZEK_API IPolygonMesh : public IGeometry {
 public:
  virtual std::span<const Position> Vertices() const = 0;
  virtual std::span<const Vector> Normals() const = 0;
  virtual std::span<const PolygonSet> PolygonSets() const = 0;
};

class ZEK_API IWorkPlane : public IGeometry {
 public:
  // Opposite corners of a rectangle in the plane, whose sides run along the X direction and across.
  struct Corners {
    Position first, second;
  };

  virtual Position Origin() const = 0;
  virtual Vector Normal() const = 0;
  virtual std::optional<Vector> XDirection() const = 0;
  virtual std::optional<Corners> Extent() const = 0;
};

class ZEK_API IWorkAxis : public IGeometry {
 public:
  virtual Position StartPoint() const = 0;
  virtual Position EndPoint() const = 0;
};

class ZEK_API IWorkPoint : public IGeometry {
 public:
  virtual Position Location() const = 0;
};

// A note or a label. What it shows is its PMI3DAExtensionData::AnnotationLabelExtensionData.
class ZEK_API IAnnotationCallout : public IEntity {};

}  // namespace ZEK
