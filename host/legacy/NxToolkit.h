// The toolkit that the legacy back end drives: it makes part files, keeps them open while they are
// filled, and saves them all at once. The back end knows it by this header alone.
//
// Every operation answers 0 or a code of the toolkit's own. Objects are known by tags, and belong
// to the part that made them. Lengths are in the units of the part, angles in radians unless said.
#pragma once

#include <array>
#include <bitset>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "framework/Maths.h"
#include "framework/ParasolidBridge.h"

namespace ZEK {

using UGW_TAG = int32_t;
using UGW_TAGS = std::vector<UGW_TAG>;

template <class T>
struct [[nodiscard]] UGW_RESULT {
  int code = 0;
  T value{};
};

// The functions of the Parasolid session in which the host's bodies live.
struct PS_COMPONENT {
  decltype(&ParasolidBridgePSComponent::PS_PART_transmit_b) PS_PART_transmit_b = nullptr;
  decltype(&ParasolidBridgePSComponent::PS_MEMORY_block_f) PS_MEMORY_block_f = nullptr;
};

// --- Geometry ---

struct UGW_LINE {
  Position start, end;
};

struct UGW_ARC {
  Position centre;  // along the axes of the matrix
  double radius = 0;
  double start = 0, end = 0;  // from its X axis; the smaller one first
  UGW_TAG matrix = 0;
};

struct UGW_ELLIPSE {
  Position centre;
  double firstRadius = 0, secondRadius = 0;  // the larger one first
  double start = 0, end = 0;                 // from the first radius
  double rotation = 0;                       // of the first radius, from the X axis of the matrix
  UGW_TAG matrix = 0;
};

struct UGW_BSPLINE {
  int order = 0;
  std::vector<double> knots;
  std::vector<double> poles;  // w x, w y, w z and w of each
  bool isPeriodic = false;
};

struct UGW_DATUM_AXIS {
  int form = 2;  // through two points
  Position start, end;
};

struct UGW_DATUM_PLANE {
  Position origin;
  Vector normal;
};

struct UGW_BOUNDED_PLANE : UGW_DATUM_PLANE {
  std::array<Position, 4> corners;  // row by row; the first two along X
};

struct UGW_FACET {
  std::span<const uint32_t> vertices, normals;  // indices; maybe no normals
};

struct UGW_FACET_BODY {
  std::span<const Position> vertices;
  std::span<const Vector> normals;
  std::span<const UGW_FACET> facets;

  // How the facets were made.
  int mostEdgesOfFacet = 3;
  double surfaceDistance = 0.05, surfaceAngle = 0, curveDistance = 0.05, curveAngle = 0.785398163;
  double longestEdge = 1e6;
  int64_t storage = 0;
  bool hasSurfaceTolerance = true, hasCurveTolerance = true;
};

// --- What sorts it ---

struct UGW_LAYER_CATEGORY {
  static constexpr size_t kLongestText = 128;  // bytes

  std::string name, description;
  std::bitset<257> layers;  // by number, from 1 on
};

enum UGW_LAYER_STATE { kLayerHidden = 0, kLayerSelectable = 2 };

struct UGW_GROUP {
  std::string name;
  UGW_TAGS members;  // groups too
};

struct UGW_DEFAULTS {
  std::string path;  // of the file with the 216 colours
};

// --- Annotations; their points are those of the work coordinate system ---

struct UGW_TEXT {
  int alignment = 1, justification = 1, lineWidth = 1, textType = 1;
  RGBColor colour;
  int font = 1;
  Position origin;
  double size = 0, angle = 0, height = 0, aspectRatio = 0, gap = 0, lineSpacing = 0;
  std::vector<std::string> lines;
};

struct UGW_LEADER_BREAK {
  std::vector<UGW_LINE> segments;
};

struct UGW_LEADER {
  std::vector<UGW_LEADER_BREAK> pieces;
  int direction = 1;
};

struct UGW_ARROW {
  int arrowType = 1, fill = 0;
  Position origin;
  double angle = 0, includedAngle = 0, width = 0, height = 0;
};

// The origin of an annotation is a point of the model.
class UGW_ANNOTATION {
 public:
  virtual ~UGW_ANNOTATION() = default;

  virtual UGW_RESULT<UGW_TAG> CreateNote(const UGW_TEXT& text, const Position& origin) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateLabel(const UGW_TEXT& text, std::span<const UGW_LEADER> leaders,
                                          std::span<const UGW_ARROW> arrows,
                                          const Position& origin) = 0;
};

// --- Parts ---

enum UGW_SYSTEM { kAbsoluteSystem = 1, kWorkSystem = 2 };

class UGW_PART {
 public:
  virtual ~UGW_PART() = default;

  virtual UGW_RESULT<UGW_TAG> CreatePoint(const Position& point) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateLine(const UGW_LINE& line) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateArc(const UGW_ARC& arc) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateEllipse(const UGW_ELLIPSE& ellipse) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateBSplineCurve(const UGW_BSPLINE& curve) = 0;
  virtual UGW_RESULT<UGW_TAGS> AddParasolidBodies(std::span<const int> bodies) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateDatumAxis(const UGW_DATUM_AXIS& axis) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateDatumPlane(const UGW_DATUM_PLANE& plane) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateBoundedDatumPlane(const UGW_BOUNDED_PLANE& plane) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateFacetBody(const UGW_FACET_BODY& body) = 0;
  virtual UGW_RESULT<UGW_TAG> AddJtMesh(std::span<const std::byte> data) = 0;
  // Of the open part with this path.
  virtual UGW_RESULT<UGW_TAG> AddComponent(const std::string& path, const std::string& name,
                                           const Matrix3d& placement) = 0;

  virtual UGW_RESULT<UGW_TAG> CreateMatrix(const Vector& x, const Vector& y) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateCsys(const Position& origin, UGW_TAG matrix) = 0;
  virtual int SetWorkCsys(UGW_TAG csys) = 0;
  virtual UGW_RESULT<UGW_TAG> AskWorkCsys() = 0;
  virtual UGW_RESULT<Position> MapPoint(UGW_SYSTEM from, const Position& point, UGW_SYSTEM to) = 0;
  virtual UGW_RESULT<Position> PointInMatrix(const Position& point, UGW_TAG matrix) = 0;

  virtual int SetName(UGW_TAG object, const std::string& name) = 0;
  virtual int SetColor(UGW_TAG object, const RGBColor& colour) = 0;
  virtual int SetBlanked(UGW_TAG object, bool isBlanked) = 0;
  virtual int SetLayer(UGW_TAG object, int layer) = 0;
  virtual int SetLayerState(int layer, UGW_LAYER_STATE state) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateLayerCategory(const UGW_LAYER_CATEGORY& category) = 0;
  virtual UGW_RESULT<UGW_TAG> CreateGroup(const UGW_GROUP& group) = 0;

  virtual UGW_RESULT<UGW_DEFAULTS> LoadDefaults(const std::string& path) = 0;
  virtual int ApplyDefaults(const UGW_DEFAULTS& defaults) = 0;
  virtual int SetAngleTolerance(double degrees) = 0;
  virtual int SetDistanceTolerance(double length) = 0;

  virtual UGW_RESULT<int> FindFont(const std::string& name, bool isStandardFont) = 0;
  virtual UGW_ANNOTATION* GetAnnotation() = 0;  // the part's own; or null
};

enum UGW_UNITS { kUgwMillimetres = 1, kUgwInches = 2 };

class UGW {
 public:
  virtual ~UGW() = default;

  virtual int RegisterPSComponent(const PS_COMPONENT& functions) = 0;
  // The part is the toolkit's, until all are closed.
  virtual UGW_RESULT<UGW_PART*> CreatePartFile(const std::string& path, int version,
                                               UGW_UNITS units) = 0;
  // Saves them. A failure comes with the path of the first part that couldn't be saved.
  virtual UGW_RESULT<std::string> CloseAllParts() = 0;
};

}  // namespace ZEK
