#include "examples/save_model/ExampleModel.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "framework/Translation.h"
#include "numeric/BSpline.h"
#include "tests/framework/TransmitNodes.h"
#include "tests/framework/TransmitVolume.h"

namespace ZEK {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

using Strings = std::vector<std::string>;

std::string NameOf(const IEntity& entity) { return UTF8String(entity.Name()).Value(); }

// Keeps what it gets, and shows it when all is there.
class Recorder : public IConsumer {
 public:
  using Look = std::function<void(const Recorder&)>;
  explicit Recorder(Look look) : look_(std::move(look)) {
    settings_.wantMixedObjectDispatchOrder = true;
    settings_.mixedObjectDispatchOrder.allLevelDispatchOrderType =
        MixedObjectDispatchOrderSettings::Type::kChildrenFirst;
  }

  template <class Kind>
  std::vector<const Kind*> All() const {
    std::vector<const Kind*> all;
    for (const IEntity* entity : entities_) {
      if (const auto* one = dynamic_cast<const Kind*>(entity)) all.push_back(one);
    }
    return all;
  }
  template <class Kind>
  const Kind& Named(const std::string& name) const {
    for (const Kind* entity : All<Kind>()) {
      if (NameOf(*entity) == name) return *entity;
    }
    throw std::runtime_error("no " + name);
  }
  const IEntity& Get(const UTF8String& id) const {
    const auto found = std::ranges::find(entities_, id, &IEntity::Id);
    if (found == entities_.end()) throw std::runtime_error("no entity " + id.Value());
    return **found;
  }

  IdSet SupportedExtensions() const override {
    return {MemoryAnnotationCallout::LabelData::kExtensionDataTypeId};
  }
  const ModelingServiceSettings* CustomizedServices() const override { return &settings_; }

  using Result = ConsumptionReturnTypeEnum;
  Result Consume(const IPart* entity) override { return Keep(entity); }
  Result Consume(const IAssembly* entity) override { return Keep(entity); }
  Result Consume(const IInstance* entity) override { return Keep(entity); }
  Result Consume(const ILayer* entity) override { return Keep(entity); }
  Result Consume(const IGeometricSet* entity) override { return Keep(entity); }
  Result Consume(const IBrep* entity) override { return Keep(entity); }
  Result Consume(const ICurve* entity) override { return Keep(entity); }
  Result Consume(const IPoint* entity) override { return Keep(entity); }
  Result Consume(const IPolygonMesh* entity) override { return Keep(entity); }
  Result Consume(const IWorkPlane* entity) override { return Keep(entity); }
  Result Consume(const IWorkAxis* entity) override { return Keep(entity); }
  Result Consume(const IWorkPoint* entity) override { return Keep(entity); }
  Result Consume(const IAnnotationCallout* entity) override { return Keep(entity); }
  Result Consume(const IFile* entity) override {
    Keep(entity);
    look_(*this);
    return kConsumed;
  }

 private:
  Result Keep(const IEntity* entity) {
    entities_.push_back(entity);
    return kConsumed;
  }

  Look look_;
  ModelingServiceSettings settings_;
  std::vector<const IEntity*> entities_;
};

void LookAtExample(const Recorder::Look& look, const ExampleContent& content = {}) {
  EXPECT_TRUE(Translation::Run(ExampleModel(content), std::make_unique<Recorder>(look)));
}

Strings NamesOf(const Recorder& model, const IContainer& container) {
  Strings names;
  for (size_t i = 0; i < container.ChildCount(); ++i) {
    names.push_back(NameOf(model.Get(container.ChildAt(i))));
  }
  return names;
}

struct Occurrence {
  std::string component;
  Position origin;
};

// Everything that is placed below an assembly, seen from there.
std::vector<Occurrence> OccurrencesBelow(const Recorder& model, const IAssembly& assembly) {
  std::vector<Occurrence> all;
  for (size_t i = 0; i < assembly.ChildCount(); ++i) {
    const auto& instance = dynamic_cast<const IInstance&>(model.Get(assembly.ChildAt(i)));
    const IEntity& component = model.Get(instance.ComponentId());
    all.push_back({NameOf(component), Position().TransformBy(*instance.Transform())});
    if (const auto* inner = dynamic_cast<const IAssembly*>(&component)) {
      for (const Occurrence& below : OccurrencesBelow(model, *inner)) {
        all.push_back({below.component, below.origin.TransformBy(*instance.Transform())});
      }
    }
  }
  return all;
}

TEST(ExampleModel, PlacesItsParts) {
  LookAtExample([](const Recorder& model) {
    EXPECT_EQ(model.All<IComponent>().size(), 16u);
    const auto occurrences = OccurrencesBelow(model, model.Named<IAssembly>("Example"));
    EXPECT_EQ(occurrences.size(), 24u);
    std::vector<Position> pins;
    for (const Occurrence& placed : occurrences) {
      if (placed.component == "Pin") pins.push_back(placed.origin);
    }
    EXPECT_THAT(pins, ElementsAreArray(std::vector<Position>{{15, 15, 10},
                                                             {85, 15, 10},
                                                             {15, 45, 10},
                                                             {85, 45, 10},
                                                             {185, 15, 10},
                                                             {185, 85, 10},
                                                             {155, 15, 10},
                                                             {155, 85, 10}}));
  });
}

TEST(ExampleModel, HasTheSolidsInBothVersions) {
  LookAtExample([](const Recorder& model) {
    std::vector<double> volumes = {60000 - 1440 * std::numbers::pi, 400 * std::numbers::pi};
    for (int edge = 10; edge <= 17; ++edge) volumes.push_back(edge * edge * edge);
    size_t next = 0;
    for (const IBrep* body : model.All<IBrep>()) {
      if (body->Kind() != BodyKind::kSolid) continue;
      ASSERT_LT(next, volumes.size());
      std::vector<int> versions;
      for (const TransmitData& data : *body->ParasolidBodies()[0]) {
        const TransmitNodes nodes(data.bytes);
        EXPECT_NEAR(TransmitVolume::Of(nodes), volumes[next], 1e-9) << NameOf(*body);
        versions.push_back(data.version);
      }
      EXPECT_THAT(versions, ElementsAre(18, 33));
      ++next;
    }
    EXPECT_EQ(next, volumes.size());
  });
}

Position PointAt(const IEllipseData& ellipse, double t) {
  const auto& [centre, normal, major, ratio, range] = ellipse;
  const Vector minor = MathUtil::CrossProduct(normal, major);
  const double c = std::cos(t), s = ratio * std::sin(t);
  return {centre.x + c * major.x + s * minor.x, centre.y + c * major.y + s * minor.y,
          centre.z + c * major.z + s * minor.z};
}

Position PointAt(const INurbsCurveData& curve, double t) {
  BSpline spline{curve.degree, 4, curve.knots, {}};
  for (const auto& [p, w] : curve.controlPoints) {
    spline.points.insert(spline.points.end(), {w * p.x, w * p.y, w * p.z, w});
  }
  EXPECT_TRUE(IsValid(spline));
  double point[3];
  EvaluateRational(spline, t, 0, point);
  return {point[0], point[1], point[2]};
}

void ExpectNear(const Position& a, const Position& b) {
  EXPECT_LT(std::hypot(a.x - b.x, a.y - b.y, a.z - b.z), 1e-12);
}

TEST(ExampleModel, HasEdgesThatMeetAtTheirVertices) {
  LookAtExample([](const Recorder& model) {
    const auto edges = model.Named<IBrep>("Wire body").Edges();
    ASSERT_EQ(edges.size(), 3u);
    for (size_t i = 1; i < edges.size(); ++i) {
      EXPECT_EQ(edges[i].startVertex, edges[i - 1].endVertex);
    }
    const auto& arc = std::get<IEllipseData>(edges[1].curve);
    EXPECT_TRUE(edges[1].isReversed);
    ExpectNear(PointAt(arc, edges[1].range.EndPt()), edges[1].startVertex);
    ExpectNear(PointAt(arc, edges[1].range.StartPt()), edges[1].endVertex);
    const auto& spline = std::get<INurbsCurveData>(edges[2].curve);
    ExpectNear(PointAt(spline, 0.25), edges[2].startVertex);
    ExpectNear(PointAt(spline, 0.75), edges[2].endVertex);
  });
}

TEST(ExampleModel, HasACircleOfNinePoles) {
  LookAtExample([](const Recorder& model) {
    const auto& circle =
        std::get<INurbsCurveData>(model.Named<ICurve>("NURBS circle").Segments()[0]);
    EXPECT_EQ(circle.controlPoints.size(), 9u);
    for (double t = 0; t <= 4; t += 0.125) {
      const Position p = PointAt(circle, t);
      EXPECT_NEAR(std::hypot(p.x - 60, p.y), 5, 1e-14);
    }
  });
}

// Six times the volume below a triangle, counted from the zero point.
double Determinant(const Position& a, const Position& b, const Position& c) {
  return a.x * (b.y * c.z - b.z * c.y) + a.y * (b.z * c.x - b.x * c.z) +
         a.z * (b.x * c.y - b.y * c.x);
}

TEST(ExampleModel, HasMeshesThatFaceOutwards) {
  const auto look = [](const Recorder& model) {
    std::vector<double> volumes;
    for (const IPolygonMesh* mesh : model.All<IPolygonMesh>()) {
      double volume = 0;
      EXPECT_EQ(mesh->PolygonSets().size(), 2u);
      for (const PolygonSet& set : mesh->PolygonSets()) {
        for (size_t i = 0; i < set.vertexIndices.size(); i += 3) {
          const Position a = mesh->Vertices()[set.vertexIndices[i]];
          const Position b = mesh->Vertices()[set.vertexIndices[i + 1]];
          const Position c = mesh->Vertices()[set.vertexIndices[i + 2]];
          volume += Determinant(a, b, c);
          if (set.normalIndices.empty()) continue;
          const Vector normal = MathUtil::Normalize(MathUtil::CrossProduct(
              {b.x - a.x, b.y - a.y, b.z - a.z}, {c.x - a.x, c.y - a.y, c.z - a.z}));
          for (size_t corner = i; corner < i + 3; ++corner) {
            EXPECT_EQ(mesh->Normals()[set.normalIndices[corner]], normal);
          }
        }
      }
      volumes.push_back(volume / 6);
    }
    EXPECT_THAT(volumes, ElementsAre(1000, 8000, 27000));
  };
  LookAtExample(look, {.hasJtCube = true});
}

TEST(ExampleModel, SortsItsContent) {
  LookAtExample([](const Recorder& model) {
    EXPECT_THAT(NamesOf(model, model.Named<IGeometricSet>("Outer")), ElementsAre("Line", "Inner"));
    EXPECT_THAT(NamesOf(model, model.Named<IGeometricSet>("Inner")), ElementsAre("Circle"));
    EXPECT_THAT(NamesOf(model, model.Named<IGeometricSet>("Other")), ElementsAre("Line"));

    std::map<int, Strings> layers;
    for (const ILayer* layer : model.All<ILayer>()) {
      for (const UTF8String& id : layer->Members()) {
        layers[layer->Number()].push_back(NameOf(model.Get(id)));
      }
      EXPECT_EQ(layer->IsVisible(), layer->Number() != 12);
    }
    const std::map<int, Strings> expected = {
        {0, {"Shaded cube", "Plain cube"}}, {5, {"Plate"}}, {12, {"Half ellipse"}}, {300, {"Pin"}}};
    EXPECT_EQ(layers, expected);
  });
}

TEST(ExampleModel, LeavesTheNoteOutOnDemand) {
  for (bool hasNote : {false, true}) {
    const auto look = [hasNote](const Recorder& model) {
      EXPECT_EQ(model.All<IAnnotationCallout>().size(), hasNote ? 2u : 1u);
    };
    LookAtExample(look, {.hasNote = hasNote});
  }
}

}  // namespace
}  // namespace ZEK
