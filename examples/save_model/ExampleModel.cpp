#include "examples/save_model/ExampleModel.h"

#include <array>
#include <cmath>
#include <memory>
#include <numbers>
#include <utility>
#include <variant>
#include <vector>

#include "framework/SolidSketch.h"

using namespace ZEK;

namespace {

constexpr double kWholeTurn = 2 * std::numbers::pi;
constexpr double kQuarterTurn = std::numbers::pi / 2;

Matrix3d MoveTo(const Position& origin) {
  return Matrix3d({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, origin);
}

// Turns by 90 degrees about Z, then moves.
Matrix3d TurnAndMoveTo(const Position& origin) {
  return Matrix3d({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, origin);
}

UTF8String AddStyle(MemoryModel& model, const RGBColor& colour) {
  auto& style = model.Add<MemoryRenderStyle>();
  style.colour = colour;
  return style.Id();
}

// Layers name what lies on them by id. The number 0 leaves the choice to the consumer.
MemoryLayer& AddLayer(MemoryModel& model, int number, const IdSet& members) {
  auto& layer = model.Add<MemoryLayer>();
  layer.number = number;
  layer.members = members;
  return layer;
}

// --- Solids ---

// Solids travel as Parasolid transmit data. Hosts get them from their modelling kernel; here a
// SolidSketch writes them, in one version for each format that the model may be saved in.
MemoryBrep& AddSolid(MemoryModel& model, MemoryPart& part, const SolidSketch& sketch) {
  ParasolidBody data;
  for (TransmitVersion version : {TransmitVersion::k18, TransmitVersion::k33}) {
    data.push_back({static_cast<int>(version), sketch.Transmit(version)});
  }
  auto& body = model.AddTo<MemoryBrep>(part, part.name);
  body.kind = BodyKind::kSolid;
  body.parasolidBodies = {std::make_shared<ParasolidBody>(std::move(data))};
  return body;
}

MemoryPart& AddBox(MemoryModel& model, const UTF16String& name, double edge) {
  SolidSketch box;
  box.Box({0, 0, 0}, {edge, edge, edge});
  auto& part = model.Add<MemoryPart>(name);
  AddSolid(model, part, box);
  return part;
}

// The body has no style of its own, so it takes the part's. Colours of faces are in the transmit
// data.
MemoryPart& AddPlate(MemoryModel& model) {
  SolidSketch plate;
  const int firstFace = plate.Box({0, 0, 0}, {100, 60, 10}, {{.x = 50, .y = 30, .radius = 12}});
  const int wallOfHole = firstFace + 6;
  plate.ColourFace(wallOfHole, {1, 0, 0});

  auto& part = model.Add<MemoryPart>(u"Plate");
  part.renderStyles = {AddStyle(model, {0.5, 0.5, 0.5})};
  auto& body = AddSolid(model, part, plate);
  body.distanceTolerance = 0.01;
  AddLayer(model, 5, {body.Id()});
  return part;
}

MemoryPart& AddPin(MemoryModel& model) {
  constexpr double kRadius = 4, kLength = 25;
  SolidSketch pin;
  const int bottom = pin.Circle({0, 0, 0}, kRadius);
  const int top = pin.Circle({0, 0, kLength}, kRadius);
  pin.Plane({0, 0, 0}, kDown, {{-bottom}});
  pin.Plane({0, 0, kLength}, kUp, {{+top}});
  pin.Cylinder({0, 0, 0}, kUp, kRadius, Material::kInside, {{+bottom}, {-top}});

  auto& part = model.Add<MemoryPart>(u"Pin");
  auto& body = AddSolid(model, part, pin);
  body.renderStyles = {AddStyle(model, {0, 0, 1})};
  AddLayer(model, 300, {body.Id()});
  return part;
}

// A part may be placed any number of times; it is saved once.
MemoryAssembly& AddFixture(MemoryModel& model) {
  auto& fixture = model.Add<MemoryAssembly>(u"Fixture");
  model.Place(AddPlate(model), fixture);
  const MemoryPart& pin = AddPin(model);
  for (const Position& foot : {Position{15, 15, 10}, {85, 15, 10}, {15, 45, 10}, {85, 45, 10}}) {
    model.Place(pin, fixture, MoveTo(foot));
  }
  return fixture;
}

// --- Curves and points ---

IEllipseData Circle(const Position& centre, double radius, const Interval& range) {
  return {centre, {0, 0, 1}, {radius, 0, 0}, 1, range};
}

// Four quarters of degree 2. Every second control point is a corner of the square around the
// circle.
INurbsCurveData CircleAsNurbs(const Position& centre, double radius) {
  INurbsCurveData curve;
  curve.degree = 2;
  curve.knots = {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4};
  curve.isRational = true;
  constexpr std::array<std::pair<int, int>, 9> kSquare{
      {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}}};
  for (const auto& [x, y] : kSquare) {
    const bool isCorner = x != 0 && y != 0;
    curve.controlPoints.push_back({{centre.x + x * radius, centre.y + y * radius, centre.z},
                                   isCorner ? std::numbers::sqrt2 / 2 : 1});
  }
  return curve;
}

MemoryCurve& AddCurve(MemoryModel& model, MemoryContainer& container, const UTF16String& name,
                      std::vector<ICurveData> segments) {
  auto& curve = model.AddTo<MemoryCurve>(container, name);
  curve.segments = std::move(segments);
  return curve;
}

// A body that the host has no transmit data for is saved as the curves of its edges. An edge is a
// piece of a curve between two vertices, and may run against it.
void AddWireBody(MemoryModel& model, MemoryPart& part) {
  const Position start{0, -20, 0}, bend{10, -20, 0}, lower{15, -25, 0}, end{27, -25, 0};
  INurbsCurveData wave;
  wave.degree = 3;
  wave.knots = {0, 0, 0, 0, 1, 1, 1, 1};
  wave.controlPoints = {{{9, -34, 0}}, {{17, -18, 0}}, {{25, -18, 0}}, {{33, -34, 0}}};

  auto& body = model.AddTo<MemoryBrep>(part, u"Wire body");
  body.kind = BodyKind::kWire;
  body.edges = {{IStraightData{start, bend}, start, bend, {0, 10}, false},
                {Circle({10, -25, 0}, 5, {0, kWholeTurn}), bend, lower, {0, kQuarterTurn}, true},
                {wave, lower, end, {0.25, 0.75}, false}};
}

// Geometric sets become groups, or are dissolved: the consumer's options decide. Something may be
// in several of them.
MemoryPart& AddWires(MemoryModel& model) {
  auto& part = model.Add<MemoryPart>(u"Wires");
  auto& outer = model.AddTo<MemoryGeometricSet>(part, u"Outer");
  const auto& line = AddCurve(model, outer, u"Line", {IStraightData{{0, 0, 0}, {10, 0, 0}}});
  auto& inner = model.AddTo<MemoryGeometricSet>(outer, u"Inner");
  inner.isVisible = false;
  AddCurve(model, inner, u"Circle", {Circle({20, 0, 0}, 5, {0, kWholeTurn})});
  model.AddTo<MemoryGeometricSet>(part, u"Other").AddChild(line);

  AddCurve(model, part, u"Quarter", {Circle({30, 0, 0}, 5, {0, kQuarterTurn})});
  const IEllipseData half{{45, 0, 0}, {0, 0, 1}, {5, 0, 0}, 3.0 / 5, {0, std::numbers::pi}};
  AddLayer(model, 12, {AddCurve(model, part, u"Half ellipse", {half}).Id()}).isVisible = false;
  AddCurve(model, part, u"NURBS circle", {CircleAsNurbs({60, 0, 0}, 5)});
  AddCurve(model, part, u"Computed line", {IIntCurveData{IStraightData{{70, 0, 0}, {80, 0, 0}}}});
  constexpr std::monostate kNoSegment;
  AddCurve(model, part, u"Corner",
           {IStraightData{{90, 0, 0}, {100, 0, 0}}, kNoSegment,
            IStraightData{{100, 0, 0}, {100, 10, 0}}});
  AddWireBody(model, part);

  model.AddTo<MemoryPoint>(part, u"Point 1").location = {0, 10, 0};
  model.AddTo<MemoryPoint>(part, u"Point 2").location = {10, 10, 5};
  return part;
}

// --- Work geometry ---

MemoryPart& AddDatums(MemoryModel& model) {
  auto& part = model.Add<MemoryPart>(u"Datums");
  constexpr double kTilt = 2 * std::numbers::pi / 180;
  model.AddTo<MemoryWorkPlane>(part, u"Tilted").normal = {std::sin(kTilt), 0, std::cos(kTilt)};

  auto& bounded = model.AddTo<MemoryWorkPlane>(part, u"Bounded");
  bounded.xDirection = Vector{1, 0, 0};
  bounded.extent = {{-20, -10, 0}, {20, 10, 0}};

  auto& axis = model.AddTo<MemoryWorkAxis>(part, u"Axis");
  axis.end = {0, 0, 30};
  model.AddTo<MemoryWorkPoint>(part, u"Origin").location = {5, 5, 0};
  return part;
}

// --- Meshes ---

// A side of a cube, seen from outside counter-clockwise. Corner i has the greater x, y and z where
// the bits 0, 1 and 2 of i are set.
struct CubeSide {
  Vector normal;
  std::array<uint32_t, 4> corners;
};
constexpr std::array<CubeSide, 6> kCubeSides{{{{0, 0, -1}, {0, 2, 3, 1}},
                                              {{0, 0, +1}, {4, 5, 7, 6}},
                                              {{0, -1, 0}, {0, 1, 5, 4}},
                                              {{0, +1, 0}, {2, 6, 7, 3}},
                                              {{-1, 0, 0}, {0, 4, 6, 2}},
                                              {{+1, 0, 0}, {1, 3, 7, 5}}}};

enum class Normals { kNone, kGiven };

// Two triangles for each side. With normals, the three corners of a triangle name theirs too.
PolygonSet SidesOfCube(size_t first, size_t count, Normals normals) {
  PolygonSet set;
  for (size_t side = first; side < first + count; ++side) {
    const auto& [a, b, c, d] = kCubeSides[side].corners;
    set.vertexIndices.insert(set.vertexIndices.end(), {a, b, c, a, c, d});
    if (normals == Normals::kGiven) {
      set.normalIndices.insert(set.normalIndices.end(), 6, static_cast<uint32_t>(side));
    }
  }
  return set;
}

MemoryPolygonMesh& AddCubeMesh(MemoryModel& model, MemoryPart& part, const UTF16String& name,
                               double x, double edge, Normals normals) {
  auto& mesh = model.AddTo<MemoryPolygonMesh>(part, name);
  for (int i = 0; i < 8; ++i) {
    mesh.vertices.push_back({i & 1 ? x + edge : x, i & 2 ? edge : 0, i & 4 ? edge : 0});
  }
  if (normals == Normals::kGiven) {
    for (const CubeSide& side : kCubeSides) mesh.normals.push_back(side.normal);
  }
  mesh.polygonSets = {SidesOfCube(0, 2, normals), SidesOfCube(2, 4, normals)};
  return mesh;
}

MemoryPart& AddMeshes(MemoryModel& model, bool hasJtCube) {
  auto& part = model.Add<MemoryPart>(u"Meshes");
  IdSet members = {
      AddCubeMesh(model, part, u"Shaded cube", 0, 10, Normals::kGiven).Id(),
      AddCubeMesh(model, part, u"Plain cube", 20, 20, Normals::kNone).Id(),
  };
  if (hasJtCube) {
    members.Add(AddCubeMesh(model, part, kJtCubeName, 50, 30, Normals::kGiven).Id());
  }
  AddLayer(model, 0, members);
  return part;
}

// --- Annotations ---

using namespace PMI3DAExtensionData;
using LabelData = AnnotationLabelExtensionData;

void AddCallout(MemoryModel& model, MemoryPart& part, const UTF16String& name,
                LabelData::LocatorType type, std::vector<ALDataItem> items) {
  auto& label = model.AddTo<MemoryAnnotationCallout>(part, name).label.emplace();
  label.locatorType = type;
  label.items = std::move(items);
}

ALTextItem Text(const Position& origin, std::vector<UTF8String> lines) {
  ALTextItem text;
  text.origin = origin;
  text.lines = std::move(lines);
  text.size = 3.5;
  return text;
}

MemoryPart& AddNotes(MemoryModel& model, bool hasNote) {
  auto& part = model.Add<MemoryPart>(u"Notes");

  const Position besideText{30, 20, 0}, knee{20, 20, 0}, tip{0, 0, 0};
  ALLeaderItem leader;
  leader.lineBreaks = {{{besideText, knee}, {knee, tip}}};
  ALArrowItem arrow;
  arrow.arrowFillType = ALArrowItem::ArrowFillType::kFilled;
  arrow.origin = tip;
  AddCallout(model, part, u"Label", LabelData::LocatorType::kLabel,
             {Text(besideText, {"4 × Ø8 H7", "pressed in"}), leader, arrow});

  if (hasNote) {
    AddCallout(model, part, u"Note", LabelData::LocatorType::kNote,
               {Text({0, 40, 30}, {"Deburr all edges"})});
  }
  return part;
}

}  // namespace

MemoryModel ExampleModel(const ExampleContent& content) {
  MemoryModel model;
  auto& root = model.Add<MemoryAssembly>(u"Example");
  model.SetRoot(root);

  const MemoryAssembly& fixture = AddFixture(model);
  model.Place(fixture, root);
  model.Place(fixture, root, TurnAndMoveTo({200, 0, 0}));
  model.Place(AddWires(model), root, MoveTo({0, -40, 0}));
  model.Place(AddDatums(model), root, MoveTo({140, -40, 0}));
  model.Place(AddMeshes(model, content.hasJtCube), root, MoveTo({0, -110, 0}));
  model.Place(AddNotes(model, content.hasNote), root, MoveTo({100, -110, 0}));

  // Names from all over the world, and from other systems. Each part gets a file of its own.
  double edge = 10, x = 0;
  for (const char16_t* name : {u"gear.1", u"gear_1", u"Pièce", u"piece", u"AUX", u"歯車 😀",
                               u"C:\\models\\bracket.prt", u""}) {
    model.Place(AddBox(model, name, edge++), root, MoveTo({x, -140, 0}));
    x += 25;
  }

  model.File().layerCategories.emplace().categories = {
      {"Steel", "", {5, 300}}, {"all", "", {1}}, {"A:B", "", {12}}};
  return model;
}
