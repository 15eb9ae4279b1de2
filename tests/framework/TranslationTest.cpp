/*
 * Runs small models through Translation::Run with two consumers and checks what reaches them.
 * Recorder writes names into a log, which shows the order of the calls, what flattening leaves and
 * how long the entities live. InchReader compares values, which shows what the change of unit
 * scales and what it leaves alone. Run takes over the model and the consumer and has destroyed the
 * consumer when it returns or throws, so both consumers write their results to objects that belong
 * to the test.
 */
#include "framework/Translation.h"

#include <gmock/gmock.h>

#include <stdexcept>

#include "framework/OtherEntities.h"

namespace ZEK {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

// Writes down the names of the entities in the order in which they arrive.
class Recorder : public IConsumer {
 public:
  // Belongs to the test and is held by reference, since the Recorder is gone by the time the
  // results are compared.
  struct Log {
    std::vector<std::string> names;
    std::vector<std::string> childrenOfWires;
    std::vector<std::string> hidden;
    std::vector<std::string> namesAtTheEnd;  // read from the entities by the destructor
  };

  Recorder(Log& log, const ModelingServiceSettings& settings, IdSet extensions = {})
      : log_(log), settings_(settings), extensions_(std::move(extensions)) {}
  ~Recorder() override {
    // Reads through the pointers kept since Consume, so the entities must still be alive when the
    // consumer is destroyed.
    for (const IEntity* entity : kept_) log_.namesAtTheEnd.push_back(NameOf(entity));
  }

  IdSet SupportedExtensions() const override { return extensions_; }
  const ModelingServiceSettings* CustomizedServices() const override { return &settings_; }
  void BeginProcess(const EventManager*, const Universe*, ParameterUtility*) override {
    log_.names.push_back("begin");
  }
  void EndProcess() override { log_.names.push_back("end"); }

  using Result = ConsumptionReturnTypeEnum;
  Result Consume(const IPart* part) override {
    // Thrown before Record, so the part itself never enters the log.
    if (part->Name() == u"Unreadable") throw std::runtime_error("no part");
    for (size_t i = 0; part->Name() == u"Wires" && i < part->ChildCount(); ++i) {
      // A child is known by its id, and at() throws if that id hasn't been recorded yet. So this
      // also demands that children arrive before their part.
      log_.childrenOfWires.push_back(nameOf_.at(part->ChildAt(i)));
    }
    return Record(part);
  }
  Result Consume(const IAssembly* entity) override { return Record(entity); }
  Result Consume(const IInstance* entity) override { return Record(entity); }
  Result Consume(const IFile* entity) override {
    Record(entity);
    // Recorded all the same, but answered differently from the rest so that the test can see this
    // answer come back as the result of Run.
    return kNotConsumed;
  }
  Result Consume(const ILayer* entity) override { return Record(entity); }
  Result Consume(const IGeometricSet* entity) override { return Record(entity); }
  Result Consume(const IRenderStyle* entity) override { return Record(entity); }
  Result Consume(const IBrep* entity) override { return Record(entity); }
  Result Consume(const ICurve* entity) override { return Record(entity); }
  Result Consume(const IAnnotationCallout* entity) override { return Record(entity); }

 private:
  static std::string NameOf(const IEntity* entity) { return UTF8String(entity->Name()).Value(); }

  Result Record(const IEntity* entity) {
    kept_.push_back(entity);
    const std::string name = NameOf(entity);
    nameOf_[entity->Id()] = name;
    log_.names.push_back(name);
    if (!entity->IsVisible()) log_.hidden.push_back(name);
    return kConsumed;
  }

  Log& log_;
  // A copy, because CustomizedServices hands out a pointer to it that has to stay valid as long as
  // the consumer.
  ModelingServiceSettings settings_;
  IdSet extensions_;
  std::vector<const IEntity*> kept_;
  std::map<UTF8String, std::string> nameOf_;
};

ModelingServiceSettings ChildrenFirst() {
  ModelingServiceSettings settings;
  settings.wantMixedObjectDispatchOrder = true;
  settings.mixedObjectDispatchOrder.allLevelDispatchOrderType =
      MixedObjectDispatchOrderSettings::Type::kChildrenFirst;
  return settings;
}

// A root with a fixture, a pin that the fixture uses too, and wires in nested sets. The line is in
// two sets; the inner set is hidden.
MemoryModel Machine() {
  MemoryModel model;
  model.File().name = u"File";
  model.Add<MemoryLayer>(u"Layer");
  auto& root = model.Add<MemoryAssembly>(u"Root");
  auto& fixture = model.Add<MemoryAssembly>(u"Fixture");
  // Placed three times, once in the root and twice in the fixture, yet expected a single time in
  // the log, ahead of the instances that refer to it.
  auto& pin = model.Add<MemoryPart>(u"Pin");
  auto& wires = model.Add<MemoryPart>(u"Wires");
  model.SetRoot(root);
  model.AddTo<MemoryBrep>(root, u"Frame");
  model.Place(fixture, root, {}, u"Fixture 1");
  model.Place(pin, root, {}, u"Pin 3");
  model.Place(wires, root, {}, u"Wires 1");
  model.Place(fixture, root, {}, u"Fixture 2");
  model.Place(pin, fixture, {}, u"Pin 1");
  model.Place(pin, fixture, {}, u"Pin 2");
  model.AddTo<MemoryBrep>(pin, u"Pin body");
  model.AddTo<MemoryAnnotationCallout>(pin, u"Note");
  // Recorder has no overload for cameras, so this name is in neither list of expected names.
  model.AddTo<MemoryEntityOf<ICamera>>(pin, u"Camera");

  auto& outer = model.AddTo<MemoryGeometricSet>(wires, u"Outer");
  auto& line = model.AddTo<MemoryCurve>(outer, u"Line");
  auto& inner = model.AddTo<MemoryGeometricSet>(outer, u"Inner");
  inner.isVisible = false;
  model.AddTo<MemoryCurve>(inner, u"Circle");
  // Gives the existing line a second parent; no new curve is made.
  model.AddTo<MemoryGeometricSet>(wires, u"Other").AddChild(line);
  model.Add<MemoryRenderStyle>(u"Grey");
  return model;
}

TEST(Translation, HandsOverEachEntityOnceInTheOrderThatTheConsumerAsksFor) {
  ModelingServiceSettings flat = ChildrenFirst();
  // Flattening dissolves Outer, Inner and Other. Their curves become children of Wires, the shared
  // line just once, and the circle takes over the hidden state of the inner set.
  flat.flatten.emplace().flattenGeometryContainer = true;
  // The note is handed over when the consumer lists this id. The second case lists none, and its
  // names lack the note.
  const IdSet notes = {MemoryAnnotationCallout::LabelData::kExtensionDataTypeId};
  const struct {
    ModelingServiceSettings settings;
    IdSet extensions;
    std::vector<std::string> names, childrenOfWires, hidden;
  } cases[] = {
      {ChildrenFirst(),
       notes,
       {"begin", "Grey",    "Pin body",  "Note",  "Pin",   "Pin 1", "Pin 2", "Fixture",
        "Line",  "Circle",  "Inner",     "Outer", "Other", "Wires", "Frame", "Fixture 1",
        "Pin 3", "Wires 1", "Fixture 2", "Root",  "Layer", "File",  "end"},
       {"Outer", "Other"},
       {"Inner"}},
      {flat,
       {},
       {"begin", "Grey", "Pin body", "Pin", "Pin 1", "Pin 2", "Fixture", "Line", "Circle", "Wires",
        "Frame", "Fixture 1", "Pin 3", "Wires 1", "Fixture 2", "Root", "Layer", "File", "end"},
       {"Line", "Circle"},
       {"Circle"}},
  };
  for (const auto& expected : cases) {
    Recorder::Log log;
    // Run consumes the model, so each case builds a new one.
    const bool isSaved = Translation::Run(
        Machine(), std::make_unique<Recorder>(log, expected.settings, expected.extensions));
    EXPECT_FALSE(isSaved);  // what the consumer answers for the file
    EXPECT_THAT(log.names, ElementsAreArray(expected.names));
    EXPECT_THAT(log.childrenOfWires, ElementsAreArray(expected.childrenOfWires));
    EXPECT_THAT(log.hidden, ElementsAreArray(expected.hidden));
  }
}

TEST(Translation, DestroysAConsumerThatThrowsWhileItsEntitiesLive) {
  MemoryModel model;
  auto& part = model.Add<MemoryPart>(u"Unreadable");
  model.AddTo<MemoryBrep>(part, u"Body");
  model.SetRoot(part);
  Recorder::Log log;
  EXPECT_THROW(Translation::Run(std::move(model), std::make_unique<Recorder>(log, ChildrenFirst())),
               std::runtime_error);
  // The body comes before the part that throws, and after the exception there is no "end": a
  // consumer can't count on EndProcess for its cleanup.
  EXPECT_THAT(log.names, ElementsAre("begin", "Body"));
  // The destructor could still read the body's name, so the consumer goes before the model, even
  // while the exception unwinds.
  EXPECT_THAT(log.namesAtTheEnd, ElementsAre("Body"));
}

// Lengths of 25.4 become 1; directions, parameters and transmit data stay.
class InchReader : public IConsumer {
 public:
  explicit InchReader(int& consumed) : consumed_(consumed) {
    auto& scale = settings_.unitScale.emplace();
    scale = {true, UnitScaleSettings::Type::kConstantTargetUnit, LengthUnit::kInch};
  }
  const ModelingServiceSettings* CustomizedServices() const override { return &settings_; }
  IdSet SupportedExtensions() const override { return {LabelData::kExtensionDataTypeId}; }

  using Result = ConsumptionReturnTypeEnum;
  // Compared exactly, without a tolerance: 25.4 has to become 1 and not merely come close.
  Result Consume(const IPoint* point) override { return Check(point->Location() == kOne); }
  Result Consume(const IInstance* instance) override {
    const Matrix3d& m = *instance->Transform();
    // Column 3 holds the translation, which is scaled from 25.4 to 1. The entry (1, 0) comes from
    // the rotation and the entry (3, 3) from the last row; both must remain 1.
    return Check(m(0, 3) == 1 && m(1, 0) == 1 && m(3, 3) == 1);
  }
  Result Consume(const ICurve* curve) override {
    const auto& wrapped = std::get<IIntCurveData>(curve->Segments()[0]);
    const auto& ellipse = std::get<IEllipseData>(wrapped.underlyingCurve);
    // The major axis carries a length and shrinks from 25.4 to 1, while the normal and the end of
    // the parameter range stay. The ellipse sits inside another curve, so the scaling has to reach
    // into nested data.
    return Check(ellipse.centre == kOne && ellipse.majorAxis == Vector{1, 0, 0} &&
                 ellipse.normal == Vector{0, 0, 1} && ellipse.range.EndPt() == 3);
  }
  Result Consume(const IBrep* body) override {
    // The tolerance for distances is scaled but the one for angles isn't, and the 3 bytes of the
    // body keep their number.
    return Check(body->DistanceTolerance() == 1 && body->AngleTolerance() == 0.1 &&
                 body->ParasolidBodies()[0]->at(0).bytes.size() == 3);
  }
  Result Consume(const IAnnotationCallout* note) override {
    const auto& label = *FindExtensionData<LabelData>(*note);
    const auto& text = std::get<PMI3DAExtensionData::ALTextItem>(label.items[0]);
    // Origin and transform are both scaled: 1 + 1 gives 2 in each coordinate. Had one of them been
    // left out, the sum would be 26.4. The line spacing stays 2.
    return Check(text.size == 1 && text.lineSpacing == 2 &&
                 text.origin.TransformBy(label.transform) == Position{2, 2, 2});
  }

 private:
  using LabelData = MemoryAnnotationCallout::LabelData;
  static constexpr Position kOne{1, 1, 1};

  Result Check(bool isRight) {
    EXPECT_TRUE(isRight) << "entity " << consumed_;
    // Counts wrong entities too, so that the total tells whether each Consume was reached.
    ++consumed_;
    return kConsumed;
  }

  int& consumed_;
  ModelingServiceSettings settings_;
};

TEST(Translation, MeasuresTheModelInInches) {
  constexpr Position kInch{25.4, 25.4, 25.4};
  MemoryModel model;
  auto& root = model.Add<MemoryAssembly>();
  auto& part = model.Add<MemoryPart>();
  model.SetRoot(root);
  // The first three vectors are the columns of the rotation, a quarter turn about Z, and the last
  // is the translation.
  model.Place(part, root, Matrix3d({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, kInch));
  model.AddTo<MemoryPoint>(part).location = kInch;
  const IEllipseData ellipse{kInch, {0, 0, 1}, {25.4, 0, 0}, 1, {0, 3}};
  model.AddTo<MemoryCurve>(part).segments = {IIntCurveData{ellipse}};
  auto& body = model.AddTo<MemoryBrep>(part);
  body.distanceTolerance = 25.4;
  body.angleTolerance = 0.1;
  body.parasolidBodies = {std::make_shared<ParasolidBody>(
      ParasolidBody{{.version = 33, .bytes = std::vector<std::byte>(3)}})};
  PMI3DAExtensionData::ALTextItem text;
  text.origin = kInch;
  text.size = 25.4;
  text.lineSpacing = 2;
  auto& label = model.AddTo<MemoryAnnotationCallout>(part).label.emplace();
  label.transform = Matrix3d({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, kInch);
  label.items = {text};

  int consumed = 0;
  // InchReader gives no answer of its own for the file, and the result is then true.
  EXPECT_TRUE(Translation::Run(std::move(model), std::make_unique<InchReader>(consumed)));
  // Point, instance, curve, body and note. Without this count, a Consume that is never called
  // would pass unnoticed.
  EXPECT_EQ(consumed, 5);
}

}  // namespace
}  // namespace ZEK
