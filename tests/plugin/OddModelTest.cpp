// Models and paths that a host shouldn't hand over, or seldom does.
#include <gmock/gmock.h>

#include <filesystem>
#include <functional>
#include <limits>

#include "framework/Exceptions.h"
#include "tests/plugin/SavedModel.h"
#include "tests/ugw/writer/StoredValues.h"
#include "ugw/om/annotation/AnnotationRecords.h"
#include "ugw/om/assembly/Occurrences.h"

namespace {

using namespace Dtk_Ugw;
using namespace ZEK;
using namespace ZEK::PMI3DAExtensionData;
using testing::HasSubstr;

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Adds an entity to the part under the name "Odd", by which the tests recognise it in messages and
// among the saved records.
template <class Entity>
Entity& AddOdd(SavedModel& saved) {
  return saved.model.AddTo<Entity>(saved.part, u"Odd");
}

// One line of text at (30, 20), and a leader with a knee from there to (5, 0).
MemoryAnnotationCallout::LabelData& AddLabel(SavedModel& saved) {
  const Position besideText{30, 20, 0}, knee{20, 20, 0}, tip{5, 0, 0};
  ALTextItem text;
  text.lines = {"A"};
  text.origin = besideText;
  ALLeaderItem leader;
  leader.lineBreaks = {{{besideText, knee}, {knee, tip}}};
  ALArrowItem arrow;
  arrow.origin = tip;
  auto& label = AddOdd<MemoryAnnotationCallout>(saved).label.emplace();
  label.locatorType = AnnotationLabelExtensionData::LocatorType::kLabel;
  // The order matters to the tests, which change the text as items[0] and the arrow as items[2].
  // In the variant, too, the text is alternative 0 and the arrow alternative 2.
  label.items = {text, leader, arrow};
  return label;
}

// Saves a model of which something is lost, and answers what is said about it.
std::string Losses(SavedModel& saved) {
  AssertOption::SetAssertEnabled(true);
  testing::internal::CaptureStderr();
  const bool isWhole = saved.Save();
  const std::string said = testing::internal::GetCapturedStderr();
  // The switch isn't part of the model but holds for the tests that follow too, so it is turned
  // off again here.
  AssertOption::SetAssertEnabled(false);
  // A loss makes Save return false instead of throwing, because the rest of the model is still
  // written.
  EXPECT_FALSE(isWhole);
  return said;
}

using Change = std::function<void(SavedModel&)>;

// The data are copied into the function, since it runs long after the argument of this call is
// gone.
Change Curve(ICurveData data) {
  return [data](SavedModel& saved) { AddOdd<MemoryCurve>(saved).segments = {data}; };
}

TEST(OddModel, LosesGeometryWithUndefinedNumbersAndSaysSo) {
  // Each change spoils one number of an otherwise plausible entity, so the message can have no
  // other cause.
  const std::pair<const char*, Change> cases[] = {
      {"point", [](auto& saved) { AddOdd<MemoryPoint>(saved).location.x = kNaN; }},
      {"work point", [](auto& saved) { AddOdd<MemoryWorkPoint>(saved).location.y = kInfinity; }},
      {"axis", [](auto& saved) { AddOdd<MemoryWorkAxis>(saved).end.z = kNaN; }},
      {"plane", [](auto& saved) { AddOdd<MemoryWorkPlane>(saved).origin.x = -kInfinity; }},
      {"extent",
       [](auto& saved) {
         AddOdd<MemoryWorkPlane>(saved).extent = {{}, {kNaN, 1, 0}};
       }},
      {"line", Curve(IStraightData{{}, {kNaN, 0, 0}})},
      {"centre", Curve(IEllipseData{{kNaN, 0, 0}, {0, 0, 1}, {1, 0, 0}, 1, {0, 1}})},
      {"ratio", Curve(IEllipseData{{}, {0, 0, 1}, {1, 0, 0}, kInfinity, {0, 1}})},
      {"spline", Curve(INurbsCurveData{1, {0, 0, 1, 1}, {{}, {{kNaN, 0, 0}}}})},
      {"mesh beyond single precision",
       [](auto& saved) {
         auto& mesh = AddOdd<MemoryPolygonMesh>(saved);
         // 1e50 is finite as a double, but the largest float is about 3.4e38, so this coordinate
         // has no finite value in single precision.
         mesh.vertices = {{}, {0, 1, 0}, {1e50, 0, 0}};
         mesh.polygonSets = {{{0, 1, 2}, {}}};
       }},
      {"label", [](auto& saved) { AddLabel(saved).transform(0, 3) = kNaN; }},
      {"text", [](auto& saved) { std::get<0>(AddLabel(saved).items[0]).size = kInfinity; }},
      {"arrow", [](auto& saved) { std::get<2>(AddLabel(saved).items[2]).origin.x = kNaN; }},
  };
  for (const auto& [what, change] : cases) {
    SCOPED_TRACE(what);
    // A new model and folder for each case, so that neither a message nor a record can stem from
    // the case before.
    SavedModel saved;
    change(saved);
    EXPECT_THAT(Losses(saved), HasSubstr("Odd: has a number that is undefined"));
    // The part is still written and can be read, but no record may bear the name of the lost
    // entity: half of it would be worse than none.
    for (const auto& record : SavedPart(saved.folder / "Part.prt").All<UGS::RM_entity>()) {
      EXPECT_NE(Stored::NameOf(*record), "Odd");
    }
  }
}

TEST(OddModel, LosesComponentsThatCannotBePlacedAndSaysSo) {
  // Places the part once more below the root, with the matrix to be refused.
  const auto placed = [](const Matrix3d& matrix) -> Change {
    return [matrix](SavedModel& saved) { saved.model.Place(saved.part, saved.root, matrix); };
  };
  // Makes an instance of a new part inside a container that isn't an assembly.
  const auto addInstance = [](SavedModel& saved, MemoryContainer& to) {
    saved.model.AddTo<MemoryInstance>(to).componentId = saved.model.Add<MemoryPart>().Id();
  };
  // The last element divides all coordinates, so 2 would halve the part although its axes look
  // sound.
  Matrix3d withFactor;
  withFactor(3, 3) = 2;
  // The first matrix mirrors, with determinant -1. The second scales unevenly by 2, 2 and 4, the
  // third is skewed, as its first two axes have a dot product of 0.6, and the fourth has an
  // undefined origin. The last three cases put components where they can't be: in a part, in a
  // geometric set, and directly in the root without an instance.
  const std::pair<const char*, Change> cases[] = {
      {"placement of Part", placed({{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}})},
      {"placement of Part", placed({{2, 0, 0}, {0, 2, 0}, {0, 0, 4}, {}})},
      {"placement of Part", placed({{1, 0, 0}, {0.6, 0.8, 0}, {0, 0, 0.8}, {}})},
      {"placement of Part", placed({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, kNaN, 0}})},
      {"placement of Part", placed(withFactor)},
      {"Part: holds a component", [&](SavedModel& saved) { addInstance(saved, saved.part); }},
      {"Set: holds a component",
       [&](SavedModel& saved) {
         addInstance(saved, saved.model.AddTo<MemoryGeometricSet>(saved.root, u"Set"));
       }},
      {"Root: holds a component",
       [](SavedModel& saved) { saved.model.AddTo<MemoryPart>(saved.root); }},
  };
  for (const auto& [message, change] : cases) {
    SCOPED_TRACE(message);
    SavedModel saved;
    // Not quite a rotation: 2 × 0.7071² is 0.99998. Matrices rounded to four digits like this one
    // have to pass, so the check for sound axes needs some tolerance.
    saved.model.Place(saved.part, saved.root,
                      {{0.7071, 0.7071, 0}, {-0.7071, 0.7071, 0}, {0, 0, 1}, {}});
    change(saved);
    EXPECT_THAT(Losses(saved), HasSubstr(message));
    const SavedPart root(saved.folder / "root.prt");
    EXPECT_EQ(root.All<UGS::OCC_instance>(BlocType::kOCC).size(), 2u) << "the sound ones stay";
  }
}

TEST(OddModel, LosesTheSecondArrowOfALabelAndSaysSo) {
  SavedModel saved;
  // The label already has an arrow at the tip of its leader, so this is the second.
  AddLabel(saved).items.emplace_back(ALArrowItem());
  EXPECT_THAT(Losses(saved), HasSubstr("Odd: has several arrows"));
  // The label itself stays; it isn't given up for the arrow that is one too many.
  EXPECT_EQ(SavedPart(saved.folder / "Part.prt").All<UGS::DRAFT_base>().size(), 1u);
}

TEST(OddModel, KeepsALabelWhereItIsInATiltedPlane) {
  using Options = NXConsumerOptions;
  // The third value is the length of the part's unit in millimetres, which leads stored numbers
  // back to those of the model.
  for (const auto& [version, units, millimetres] :
       {std::tuple(Options::NXVersionEnum::kFormat45, Options::NXUnitsEnum::kMillimetres, 1.0),
        std::tuple(Options::NXVersionEnum::kFormat60, Options::NXUnitsEnum::kInches, 25.4)}) {
    SavedModel saved;
    saved.options.SetNXVersion(version);
    saved.options.SetNXUnits(units);
    // The columns are the axes of the label's plane, followed by its origin: x runs along (0, 0.6,
    // 0.8), y along (1, 0, 0), and z, their cross product, is (0, 0.8, -0.6).
    AddLabel(saved).transform = Matrix3d({0, 0.6, 0.8}, {1, 0, 0}, {0, 0.8, -0.6}, {100, 200, 300});
    ASSERT_TRUE(saved.Save());

    // Its points are stored along the axes of its plane, which runs through its origin.
    const SavedPart part(saved.folder / "Part.prt");
    const auto label = part.All<UGS::DRAFT_base>().at(0);
    const Dtk_transfo plane = Stored::OrientationOf(*label)->GetTransfo();
    const auto& origin = Stored::RecordOf<UGS::ATTDIS>(*label)->doubles;
    // Stored points have just two useful coordinates, along the axes of the plane. The third is
    // the same for the whole plane: its distance from the model's origin along the normal, found
    // here from the label's stored origin.
    const double height = plane.GetZdir().DotProduct(Dtk_dir(origin[0], origin[1], origin[2]));
    const auto inModel = [&, scale = millimetres](const auto& stored) {
      const Dtk_pnt point = plane.TransformPoint({stored[0], stored[1], height});
      return std::vector{scale * point.x, scale * point.y, scale * point.z};
    };
    // The tip of the leader is (5, 0) in the plane: 5 × (0, 0.6, 0.8) = (0, 3, 4), added to (100,
    // 200, 300).
    EXPECT_THAT(inModel(Stored::RecordOf<UGS::ARWBLK>(*label)->doubles),
                Stored::AreNear({100, 203, 304}, 1e-4));
    // The text is at (30, 20) in the plane. 30 × (0, 0.6, 0.8) + 20 × (1, 0, 0) = (20, 18, 24)
    // would lead to (120, 218, 324); half a millimetre down the plane's y axis, which is the
    // model's x axis, makes 119.5 of 120.
    EXPECT_THAT(inModel(Stored::RecordOf<UGS::TXTBL1>(*label)->doubles),
                Stored::AreNear({119.5, 218, 324}, 1e-4));  // half a millimetre lower for its line
  }
}

TEST(OddModel, TakesAFormerRootAsAComponent) {
  SavedModel saved;
  saved.model.SetRoot(saved.part);
  // The later call counts. The part that was the root for a while must still be saved as a
  // component with a file of its own.
  saved.model.SetRoot(saved.root);
  EXPECT_TRUE(saved.Save());
  EXPECT_TRUE(std::filesystem::exists(saved.folder / "Part.prt"));
}

TEST(OddModel, IsRefusedWhenTheRootContainsItself) {
  SavedModel saved;
  auto& inner = saved.model.Add<MemoryAssembly>(u"Inner");
  saved.model.Place(inner, saved.root);
  // Closes the circle from the root to Inner and back. Following the components down would never
  // end, so saving has to notice it, and before a file of the root is there.
  saved.model.Place(saved.root, inner);
  EXPECT_THROW(saved.Save(), FileException);
  EXPECT_FALSE(std::filesystem::exists(saved.folder / "root.prt"));
}

TEST(OddModel, IsNotSavedUnderAPathWithoutFileName) {
  // None of these ends in the name of a file; the last one also leads to a folder that doesn't
  // exist.
  for (const char* name : {"", ".", "..", "absent/"}) {
    SavedModel saved;
    EXPECT_THROW(saved.Save(name), FileException) << name;
    // Nothing may be left behind, not even a new folder "absent".
    EXPECT_TRUE(std::filesystem::is_empty(saved.folder.Path())) << name;
  }
}

}  // namespace
