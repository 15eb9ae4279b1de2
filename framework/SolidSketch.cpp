#include "framework/SolidSketch.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <ranges>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

namespace ZEK {
namespace {

SketchVector operator+(const SketchVector& a, const SketchVector& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}

SketchVector operator*(double factor, const SketchVector& a) {
  return {factor * a.x, factor * a.y, factor * a.z};
}

SketchVector Unit(const SketchVector& a) {
  const double length = std::hypot(a.x, a.y, a.z);
  if (!(length > 0)) throw std::invalid_argument("a direction without length");
  return {a.x / length, a.y / length, a.z / length};
}

double Positive(double length) {
  if (!(length > 0)) throw std::invalid_argument("a length that isn't above 0");
  return length;
}

// A unit vector at a right angle to one.
SketchVector Perpendicular(const SketchVector& unit) {
  const bool alongX = std::abs(unit.x) > 0.9;
  const SketchVector other = alongX ? SketchVector{0, 1, 0} : SketchVector{1, 0, 0};
  return Unit(other + -(alongX ? unit.y : unit.x) * unit);
}

double Metres(double millimetres) { return millimetres / 1000; }

SketchVector Metres(const SketchVector& a) { return {Metres(a.x), Metres(a.y), Metres(a.z)}; }

[[noreturn]] void Refuse(const char* what, size_t number, const char* fault) {
  throw std::invalid_argument(std::string(what) + " " + std::to_string(number) + " " + fault);
}

enum class NodeType : std::int16_t {
  kTerminator = 1,
  kBody = 12,
  kShell = 13,
  kFace = 14,
  kLoop = 15,
  kEdge = 16,
  kHalfedge = 17,
  kVertex = 18,
  kRegion = 19,
  kPoint = 29,
  kLine = 30,
  kCircle = 31,
  kPlane = 50,
  kCylinder = 51,
  kList = 70,
  kPointerListBlock = 74,
  kAttributeName = 79,
  kAttributeDefinition = 80,
  kAttribute = 81,
  kRealValues = 83,
};

// The index of a node.
struct Ref {
  std::int32_t index = 0;
};
constexpr Ref kNull;

// Nodes of one kind, numbered in a row. Before the first and behind the last there is none, so that
// the neighbours in a chain are simply [i - 1] and [i + 1].
class NodeRow {
 public:
  NodeRow(std::int32_t first, size_t count) : first_(first), count_(count) {}

  Ref operator[](size_t i) const {
    return i < count_ ? Ref{first_ + static_cast<std::int32_t>(i)} : kNull;
  }

 private:
  std::int32_t first_;
  size_t count_;
};

// Appends nodes in the binary form "PS": big-endian values, each written as its type says.
class NodeStream {
 public:
  template <class... Fields>
  void Node(NodeType type, Ref node, const Fields&... fields) {
    Put(type, node, fields...);
  }

  // A node whose last field has a length of its own.
  template <class... Fields>
  void VariableNode(NodeType type, size_t length, Ref node, const Fields&... fields) {
    Put(type, static_cast<std::int32_t>(length), node, fields...);
  }

  template <class... Fields>
  void Put(const Fields&... fields) {
    (PutField(fields), ...);
  }

  std::vector<std::byte> Take() { return std::move(bytes_); }

 private:
  void PutField(NodeType type) { PutField(static_cast<std::int16_t>(type)); }
  void PutField(bool value) { PutBytes(std::uint8_t{value}); }
  void PutField(char value) { PutBytes(static_cast<std::uint8_t>(value)); }
  void PutField(std::uint8_t value) { PutBytes(value); }
  void PutField(std::int16_t value) { PutBytes(static_cast<std::uint16_t>(value)); }
  void PutField(std::int32_t value) { PutBytes(static_cast<std::uint32_t>(value)); }
  void PutField(double value) { PutBytes(std::bit_cast<std::uint64_t>(value)); }
  void PutField(const SketchVector& value) { Put(value.x, value.y, value.z); }
  template <std::ranges::range Values>
  void PutField(const Values& values) {
    for (const auto& value : values) PutField(value);
  }

  // A small index takes one 16-bit value, one from 32767 on takes two.
  void PutField(Ref node) {
    constexpr std::int32_t kBase = 32767;
    if (node.index < kBase) {
      PutField(static_cast<std::int16_t>(node.index + 1));
    } else {
      PutField(static_cast<std::int16_t>(-(node.index % kBase) - 1));
      PutField(static_cast<std::int16_t>(node.index / kBase));
    }
  }

  template <class Unsigned>
  void PutBytes(Unsigned value) {
    for (int shift = 8 * (sizeof value - 1); shift >= 0; shift -= 8) {
      bytes_.push_back(static_cast<std::byte>(value >> shift));
    }
  }

  std::vector<std::byte> bytes_;
};

// A colour is an attribute of three reals. The modeller knows one kind for faces and edges and one
// for whole bodies.
struct ColourKind {
  std::string_view name;
  std::int32_t typeId;
  // assembly, instance, body, shell, face, loop, edge ...
  std::array<bool, 14> legalOwners;
};
constexpr ColourKind kFaceColour{"SDL/TYSA_COLOUR", 8001, {0, 0, 0, 0, 1, 0, 1}};
constexpr ColourKind kBodyColour{"SDL/TYSA_COLOUR_2", 8040, {1, 1, 1}};

// Constant fields.
constexpr double kNullReal = -3.14158e13;
constexpr double kGreatestSize = 1000;  // metres
constexpr double kLinearResolution = 1e-8;
constexpr char kForward = '+';
constexpr char kBackward = '-';

template <class Values>
std::int32_t Length(const Values& values) {
  return static_cast<std::int32_t>(values.size());
}

}  // namespace

size_t SolidSketch::VertexAt(const SketchVector& point) {
  const auto [at, isNew] = vertexAt_.try_emplace({point.x, point.y, point.z}, vertices_.size());
  if (isNew) vertices_.push_back(point);
  return at->second;
}

int SolidSketch::Line(const SketchVector& from, const SketchVector& to) {
  edges_.push_back({from, Unit(to + -1 * from), 0, VertexAt(from), VertexAt(to)});
  return static_cast<int>(edges_.size());
}

int SolidSketch::Circle(const SketchVector& centre, double radius, const SketchVector& axis) {
  edges_.push_back({centre, Unit(axis), Positive(radius), kNone, kNone});
  return static_cast<int>(edges_.size());
}

int SolidSketch::Plane(const SketchVector& point, const SketchVector& normal, Loops loops) {
  faces_.push_back({point, Unit(normal), 0, Material::kInside, std::move(loops)});
  return static_cast<int>(faces_.size());
}

int SolidSketch::Cylinder(const SketchVector& centre, const SketchVector& axis, double radius,
                          Material material, Loops loops) {
  faces_.push_back({centre, Unit(axis), Positive(radius), material, std::move(loops)});
  return static_cast<int>(faces_.size());
}

int SolidSketch::Box(const SketchVector& corner, const SketchVector& size,
                     const std::vector<Hole>& holes) {
  for (double length : {size.x, size.y, size.z}) Positive(length);
  const SketchVector far = corner + size;
  const std::array<SketchVector, 4> low{
      corner, {far.x, corner.y, corner.z}, {far.x, far.y, corner.z}, {corner.x, far.y, corner.z}};
  std::array<SketchVector, 4> high = low;
  for (SketchVector& point : high) point.z = far.z;

  std::array<int, 4> bottom, top, upright;
  for (size_t i = 0; i < 4; ++i) {
    const size_t next = (i + 1) % 4;
    bottom[i] = Line(low[i], low[next]);
    top[i] = Line(high[i], high[next]);
    upright[i] = Line(low[i], high[i]);
  }

  Loops below{{-bottom[3], -bottom[2], -bottom[1], -bottom[0]}};
  Loops above{{top[0], top[1], top[2], top[3]}};
  for (const Hole& hole : holes) {
    below.push_back({Circle({hole.x, hole.y, corner.z}, hole.radius)});
    above.push_back({-Circle({hole.x, hole.y, far.z}, hole.radius)});
  }

  const int first = Plane(corner, kDown, below);
  Plane(far, kUp, above);
  const std::array<SketchVector, 4> outwards{{{0, -1, 0}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}}};
  for (size_t i = 0; i < 4; ++i) {
    Plane(low[i], outwards[i], {{bottom[i], upright[(i + 1) % 4], -top[i], -upright[i]}});
  }
  for (size_t i = 0; i < holes.size(); ++i) {
    Cylinder({holes[i].x, holes[i].y, corner.z}, kUp, holes[i].radius, Material::kOutside,
             {{-below[i + 1][0]}, {-above[i + 1][0]}});
  }
  return first;
}

void SolidSketch::ColourFace(int face, const SketchColour& colour) {
  const size_t index = static_cast<size_t>(face) - 1;
  Face& coloured = faces_.at(index);
  if (coloured.colour == kNone) {
    coloured.colour = faceColours_.size();
    faceColours_.push_back({index, colour});
  }
  faceColours_[coloured.colour].colour = colour;
}

void SolidSketch::ColourBody(const SketchColour& colour) { bodyColour_ = colour; }

// How the two sides of the edges hang together in loops, and the faces in lumps.
class SolidSketch::Topology {
 public:
  struct Loop {
    size_t face;
    size_t first;  // halfedge
  };
  // Halfedge 2e runs along edge e, halfedge 2e + 1 against it.
  struct Halfedge {
    size_t loop = kNone, forward = kNone, backward = kNone;
    size_t nextAtVertex = kNone;  // another one that ends there
  };

  explicit Topology(const SolidSketch& sketch)
      : halfedges(2 * sketch.edges_.size()),
        firstAtVertex(sketch.vertices_.size(), kNone),
        edges_(sketch.edges_),
        faces_(sketch.faces_) {
    if (faces_.empty()) throw std::invalid_argument("a body without faces");
    for (size_t face = 0; face < faces_.size(); ++face) AddLoops(face);
    for (size_t i = 0; i < halfedges.size(); ++i) {
      if (halfedges[i].loop == kNone) Refuse("edge", i / 2 + 1, "lacks a face on one side");
      if (End(i) == kNone) continue;
      halfedges[i].nextAtVertex = std::exchange(firstAtVertex[End(i)], i);
    }
    FindLumps();
  }

  size_t End(size_t halfedge) const {
    const Edge& edge = edges_[halfedge / 2];
    return halfedge % 2 ? edge.start : edge.end;
  }

  std::vector<Halfedge> halfedges;
  std::vector<size_t> firstAtVertex;  // halfedge that ends there
  std::vector<Loop> loops;            // those of a face in a row
  std::vector<size_t> firstLoop;      // of each face
  std::vector<std::vector<size_t>> lumps;

 private:
  void AddLoops(size_t face) {
    if (faces_[face].loops.empty()) Refuse("face", face + 1, "has no loop");
    firstLoop.push_back(loops.size());
    for (const std::vector<int>& loop : faces_[face].loops) {
      if (loop.empty()) Refuse("face", face + 1, "has a loop without edges");
      for (size_t i = 0; i < loop.size(); ++i) {
        Join(face, HalfedgeOf(loop[i]), HalfedgeOf(loop[(i + 1) % loop.size()]));
      }
      loops.push_back({face, HalfedgeOf(loop[0])});
    }
  }

  // Two halfedges in turn of the loop that is being added.
  void Join(size_t face, size_t halfedge, size_t next) {
    const bool isCircle = End(halfedge) == kNone;
    if (isCircle ? next != halfedge : End(halfedge) != End(next ^ 1)) {
      Refuse("face", face + 1, "has a loop that isn't closed");
    }
    if (halfedges[halfedge].loop != kNone) {
      Refuse("edge", halfedge / 2 + 1, "has two faces on one side");
    }
    halfedges[halfedge].loop = loops.size();
    halfedges[halfedge].forward = next;
    halfedges[next].backward = halfedge;
  }

  size_t HalfedgeOf(int directedEdge) const {
    const size_t number = static_cast<size_t>(std::abs(directedEdge));
    if (number < 1 || number > edges_.size()) Refuse("edge", number, "doesn't exist");
    return 2 * (number - 1) + (directedEdge < 0);
  }

  void FindLumps() {
    std::vector<bool> found(faces_.size());
    for (size_t seed = 0; seed < faces_.size(); ++seed) {
      if (found[seed]) continue;
      found[seed] = true;
      std::vector<size_t> lump{seed};
      for (size_t i = 0; i < lump.size(); ++i) {
        for (size_t neighbour : Neighbours(lump[i])) {
          if (!found[neighbour]) lump.push_back(neighbour);
          found[neighbour] = true;
        }
      }
      std::sort(lump.begin(), lump.end());
      lumps.push_back(std::move(lump));
    }
  }

  std::vector<size_t> Neighbours(size_t face) const {
    std::vector<size_t> neighbours;
    for (const std::vector<int>& loop : faces_[face].loops) {
      for (int edge : loop) neighbours.push_back(loops[halfedges[HalfedgeOf(-edge)].loop].face);
    }
    return neighbours;
  }

  const std::vector<Edge>& edges_;
  const std::vector<Face>& faces_;
};

// Writes a sketch node by node; each call lists the fields of a node in their order.
class SolidSketch::Writer {
 public:
  Writer(const SolidSketch& sketch, TransmitVersion version)
      : sketch_(sketch), topology_(sketch), isRecent_(version == TransmitVersion::k33) {}

  std::vector<std::byte> Write() {
    WriteHeader();
    WriteBody();
    WriteRegions();
    for (size_t lump = 0; lump < topology_.lumps.size(); ++lump) WriteFaces(lump);
    WriteLoops();
    WriteEdges();
    WriteVertices();
    WriteColours();
    out_.Node(NodeType::kTerminator, kNull);
    return out_.Take();
  }

 private:
  NodeRow Row(size_t count) {
    const NodeRow row(nextIndex_, count);
    nextIndex_ += static_cast<std::int32_t>(count);
    return row;
  }

  // Node ids count up along the nodes that have one. They come first, behind the body.
  static std::int32_t Id(Ref node) { return node.index - 1; }

  template <class... Fields>
  void Entity(NodeType type, Ref node, const Fields&... fields) {
    out_.Node(type, node, Id(node), fields...);
  }

  // A curve or surface.
  template <class... Fields>
  void Geometry(NodeType type, const NodeRow& row, size_t i, Ref owner, const Fields&... fields) {
    Entity(type, row[i], kNull, owner, row[i + 1], row[i - 1], kNull, kForward, fields...);
  }

  void WriteHeader() {
    const std::string release = isRecent_ ? "3300000" : "1800000";
    const std::string schema = isRecent_ ? "32001" : "18007";
    const std::string version = ": TRANSMIT FILE created by modeller version " + release;
    const std::string key = "SCH_" + release + "_" + schema;
    constexpr std::int32_t kUserFieldSize = 0;
    out_.Put('P', 'S', Length(version), version, Length(key), key, kUserFieldSize);
  }

  void WriteBody() {
    constexpr std::uint8_t kNewState = 1, kSolid = 1, kNominalGeometryState = 1;
    out_.Node(NodeType::kBody, body_, highestId_, bodyColours_[0], lists_[0]);
    out_.Put(kNull, kNull, kNull);          // free surfaces, curves and points
    if (isRecent_) out_.Put(kNull, kNull);  // free meshes and polylines
    out_.Put(kNull, kGreatestSize, kLinearResolution, kNull, kNull, kNull, kNewState, kNull, kSolid,
             kNominalGeometryState, solidShells_[0], surfaces_[0], curves_[0], points_[0]);
    if (isRecent_) out_.Put(kNull, kNull);  // meshes and polylines
    out_.Put(regions_[0], edges_[0], vertices_[0]);
    if (isRecent_) out_.Put(0, kNull, kNull, kNull, kNull, 0, kNull);  // index maps, child bodies
  }

  // The region around the body comes first, then one for the material of each lump.
  void WriteRegions() {
    const size_t lumps = topology_.lumps.size();
    WriteRegion(0, outerShells_[0], 'V');
    for (size_t i = 0; i < lumps; ++i) WriteRegion(i + 1, solidShells_[i], 'S');
    for (size_t i = 0; i < lumps; ++i) {
      const Ref face = faces_[topology_.lumps[i][0]];
      Entity(NodeType::kShell, solidShells_[i], kNull, body_, kNull, face, kNull, kNull,
             regions_[i + 1], kNull);
      Entity(NodeType::kShell, outerShells_[i], kNull, kNull, outerShells_[i + 1], kNull, kNull,
             kNull, regions_[0], face);
    }
  }

  void WriteRegion(size_t i, Ref shell, char type) {
    Entity(NodeType::kRegion, regions_[i], kNull, body_, regions_[i + 1], regions_[i - 1], shell,
           type);
    if (isRecent_) out_.Put(kNull);  // owner
  }

  void WriteFaces(size_t lump) {
    const std::vector<size_t>& members = topology_.lumps[lump];
    for (size_t i = 0; i < members.size(); ++i) {
      const size_t face = members[i];
      const Ref next = i + 1 < members.size() ? faces_[members[i + 1]] : kNull;
      const Ref previous = i > 0 ? faces_[members[i - 1]] : kNull;
      const Face& given = sketch_.faces_[face];
      Entity(NodeType::kFace, faces_[face], faceColours_[given.colour], kNullReal, next, previous,
             loops_[topology_.firstLoop[face]], solidShells_[lump], surfaces_[face],
             given.material == Material::kInside ? kForward : kBackward, kNull, kNull, next,
             previous, outerShells_[lump]);
      WriteSurface(face, given);
    }
  }

  void WriteSurface(size_t i, const Face& face) {
    const SketchVector origin = Metres(face.origin), axis = face.direction;
    if (face.radius == 0) {
      Geometry(NodeType::kPlane, surfaces_, i, faces_[i], origin, axis, Perpendicular(axis));
    } else {
      Geometry(NodeType::kCylinder, surfaces_, i, faces_[i], origin, axis, Metres(face.radius),
               Perpendicular(axis));
    }
  }

  void WriteLoops() {
    for (size_t i = 0; i < topology_.loops.size(); ++i) {
      const auto [face, first] = topology_.loops[i];
      const bool isLast = i + 1 == topology_.loops.size() || topology_.loops[i + 1].face != face;
      Entity(NodeType::kLoop, loops_[i], kNull, halfedges_[first], faces_[face],
             isLast ? kNull : loops_[i + 1]);
    }
  }

  void WriteEdges() {
    for (size_t i = 0; i < sketch_.edges_.size(); ++i) {
      Entity(NodeType::kEdge, edges_[i], kNull, kNullReal, halfedges_[2 * i], edges_[i - 1],
             edges_[i + 1], curves_[i], kNull, kNull, body_);
      WriteCurve(i, sketch_.edges_[i]);
      WriteHalfedge(2 * i, kForward);
      WriteHalfedge(2 * i + 1, kBackward);
    }
  }

  void WriteCurve(size_t i, const Edge& edge) {
    const SketchVector origin = Metres(edge.origin);
    if (edge.radius == 0) {
      Geometry(NodeType::kLine, curves_, i, edges_[i], origin, edge.direction);
    } else {
      Geometry(NodeType::kCircle, curves_, i, edges_[i], origin, edge.direction,
               Perpendicular(edge.direction), Metres(edge.radius));
    }
  }

  void WriteHalfedge(size_t i, char sense) {
    const Topology::Halfedge& halfedge = topology_.halfedges[i];
    out_.Node(NodeType::kHalfedge, halfedges_[i], kNull, loops_[halfedge.loop],
              halfedges_[halfedge.forward], halfedges_[halfedge.backward],
              vertices_[topology_.End(i)], halfedges_[i ^ 1], edges_[i / 2], kNull,
              halfedges_[halfedge.nextAtVertex], sense);
  }

  void WriteVertices() {
    for (size_t i = 0; i < sketch_.vertices_.size(); ++i) {
      Entity(NodeType::kVertex, vertices_[i], kNull, halfedges_[topology_.firstAtVertex[i]],
             vertices_[i - 1], vertices_[i + 1], points_[i], kNullReal, body_);
      Entity(NodeType::kPoint, points_[i], kNull, vertices_[i], points_[i + 1], points_[i - 1],
             Metres(sketch_.vertices_[i]));
    }
  }

  void WriteColours() {
    std::vector<Ref> kinds;  // each named by its first attribute
    for (Ref first : {faceColours_[0], bodyColours_[0]}) {
      if (first.index > 0) kinds.push_back(first);
    }
    if (kinds.empty()) return;
    WriteAttributeList(kinds);

    std::vector<Coloured> faces, bodies;
    for (const FaceColour& f : sketch_.faceColours_) faces.push_back({faces_[f.face], f.colour});
    if (sketch_.bodyColour_) bodies.push_back({body_, *sketch_.bodyColour_});
    if (!faces.empty()) WriteColours(kFaceColour, faceColours_, faces);
    if (!bodies.empty()) WriteColours(kBodyColour, bodyColours_, bodies);
  }

  void WriteAttributeList(const std::vector<Ref>& kinds) {
    constexpr std::int32_t kNoId = 0, kFirst = 1;
    constexpr std::uint8_t kAttributeChains = 4;
    const Ref block = Row(1)[0];
    out_.Node(NodeType::kList, lists_[0], kNoId, kAttributeChains, true, body_, kNull, kNull,
              Length(kinds), Length(kinds), kFirst, block, block);
    out_.VariableNode(NodeType::kPointerListBlock, kinds.size(), block, Length(kinds));
    if (isRecent_) out_.Put(0);  // index map
    out_.Put(kNull, kinds);
  }

  struct Coloured {
    Ref node;
    SketchColour colour;
  };

  void WriteColours(const ColourKind& kind, const NodeRow& attributes,
                    const std::vector<Coloured>& owners) {
    constexpr std::array<std::uint8_t, 8> kActions{0, 0, 0, 0, 3, 5, 0, 0};
    constexpr std::uint8_t kRealField = 2;
    const Ref definition = Row(1)[0], name = Row(1)[0];
    out_.VariableNode(NodeType::kAttributeDefinition, 1, definition, kNull, name, kind.typeId,
                      kActions, kNull, kind.legalOwners, kRealField);
    out_.VariableNode(NodeType::kAttributeName, kind.name.size(), name, kind.name);
    for (size_t i = 0; i < owners.size(); ++i) {
      const Ref values = Row(1)[0];
      const auto& [owner, colour] = owners[i];
      out_.VariableNode(NodeType::kAttribute, 1, attributes[i], Id(attributes[i]), definition,
                        owner, kNull, kNull, attributes[i + 1], attributes[i - 1], values);
      out_.VariableNode(NodeType::kRealValues, 3, values, colour.red, colour.green, colour.blue);
    }
  }

  const SolidSketch& sketch_;
  const Topology topology_;
  const bool isRecent_;
  NodeStream out_;

  std::int32_t nextIndex_ = 1;
  const Ref body_ = Row(1)[0];
  const NodeRow regions_ = Row(1 + topology_.lumps.size());
  const NodeRow solidShells_ = Row(topology_.lumps.size());
  const NodeRow outerShells_ = Row(topology_.lumps.size());
  const NodeRow faces_ = Row(sketch_.faces_.size());
  const NodeRow loops_ = Row(topology_.loops.size());
  const NodeRow edges_ = Row(sketch_.edges_.size());
  const NodeRow vertices_ = Row(sketch_.vertices_.size());
  const NodeRow surfaces_ = Row(sketch_.faces_.size());
  const NodeRow curves_ = Row(sketch_.edges_.size());
  const NodeRow points_ = Row(sketch_.vertices_.size());
  const NodeRow faceColours_ = Row(sketch_.faceColours_.size());
  const NodeRow bodyColours_ = Row(sketch_.bodyColour_ ? 1 : 0);
  const std::int32_t highestId_ = nextIndex_ - 2;
  // Nodes without id.
  const NodeRow halfedges_ = Row(topology_.halfedges.size());
  const NodeRow lists_ = Row(sketch_.bodyColour_ || !sketch_.faceColours_.empty() ? 1 : 0);
};

std::vector<std::byte> SolidSketch::Transmit(TransmitVersion version) const {
  return Writer(*this, version).Write();
}

}  // namespace ZEK
