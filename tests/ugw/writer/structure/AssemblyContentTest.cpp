/*
 * Writes assemblies from a map of parts and their components, reads back the files of the folder
 * and checks them against that same map. AssemblyFiles opens and closes the parts through the
 * writer and resolves links, also those that lead into another file. TreeCheck walks the
 * occurrences of a file alongside the map and compares positions and links. One test does this for
 * a random tree, one pins down numbers and classes for a small fixed tree, and one covers the
 * name, colour and layer of components.
 */
#include "ugw/writer/structure/AssemblyContent.h"

#include <gmock/gmock.h>

#include <map>
#include <numbers>
#include <random>

#include "sources/util/entities/Dtk_Info.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "ugw/om/assembly/ComponentOrders.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/assembly/PartReferences.h"
#include "ugw/om/collections/Maps.h"
#include "ugw/om/collections/Sets.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;
using testing::ElementsAre;

// One placing of a part below another. What the part itself contains is described once, under its
// name in Components, however often it is placed.
struct Component {
  std::string part;
  Dtk_transfo placement = {};
  Dtk_InfoPtr info = nullptr;
};
// By the name of their part. The root is "part".
using Components = std::map<std::string, std::vector<Component>>;

struct AssemblyFiles : testing::TestWithParam<int> {
  // Saves the root and all parts below it, and reads them back.
  void SaveAndOpen() {
    // The folder is read after End, when the writer has finished. A fatal assertion leaves just
    // the function it stands in, not the test.
    OpenComponents("part");
    ASSERT_EQ(root.Writer().End(), 0);
    for (const auto& file : std::filesystem::directory_iterator(root.Folder().Path())) {
      files.try_emplace(file.path().filename(), file.path());
    }
  }

  void OpenComponents(const std::string& name) {
    Assembly& writer = root.Writer();
    // The loop holds a reference into the map while the recursion may insert an empty entry for a
    // part without components; std::map keeps such references valid.
    for (const auto& [part, placement, info] : components[name]) {
      ASSERT_EQ(writer.OpenPart(part, placement, info), 0);
      // There is no current part if this one was opened before: its components were added the
      // first time and must not be added twice. ClosePart is due in either case.
      if (writer.GetCurrentPart()) OpenComponents(part);
      ASSERT_EQ(writer.ClosePart(), 0);
    }
  }

  ShaPtr<OCC_part> MainObjectOf(const std::string& name) {
    return files.at(name + ".prt").Block(BlocType::kOCC).GetPartObject<OCC_part>();
  }

  // What a record links, here or in the file that an extern link node names.
  template <class T>
  ShaPtr<T> Resolve(const AnyLink& link) {
    // A link within the file gives its target as it is. A link node gives the object with the same
    // tag in the block of the named file. Null stands for an unknown file, another block or an
    // object of another class.
    ShaPtr<Serializable> target = link.Target();
    if (const auto node = DynamicCast<Tail2>(target)) {
      const auto file = files.find(std::string(node->assocFile->GetFileName()));
      if (file == files.end() || node->assocFile->GetBlocKey() != "O") return nullptr;
      target = file->second.Block(BlocType::kOCC).FindObjectByTag(node->object->GetTag());
    }
    return DynamicCast<T>(target);
  }

  TestPart root{GetParam()};
  Components components;
  std::map<std::string, SavedPart> files;
};
INSTANTIATE_TEST_SUITE_P(Formats, AssemblyFiles, testing::Values(45, 60));

// Each occurrence is where the placements on its path put it, and leads to the instance that made
// it, in whatever file.
struct TreeCheck {
  AssemblyFiles& test;
  int occurrences = 0, foreign = 0;

  // The path holds the components from the root of the file down to this occurrence and is empty
  // for the root itself. Children are expected in the order in which the map lists them.
  void Compare(const OCC_part_occurrence& occurrence, const std::string& part,
               const std::vector<const Component*>& path) {
    ++occurrences;
    // The origin and the three unit points settle an affine placement completely.
    for (const Dtk_pnt& local : {Dtk_pnt(0, 0, 0), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
      Dtk_pnt expected = local;
      // Innermost placement first: for X below S, the point goes through the placement of X and
      // then that of S. Testing before the decrement ends the loop at 0, where an unsigned index
      // would wrap around.
      for (size_t i = path.size(); i-- > 0;) {
        expected = path[i]->placement.TransformPoint(expected);
      }
      // Three rows of four values, the last of each being the shift: z is m[8] * x + m[9] * y +
      // m[10] * z + m[11].
      const auto& m = occurrence.matrix.values;
      const auto coordinate = [&](size_t row) {
        return m[4 * row] * local.x + m[4 * row + 1] * local.y + m[4 * row + 2] * local.z +
               m[4 * row + 3];
      };
      EXPECT_NEAR(coordinate(0), expected.x, 1e-12);
      EXPECT_NEAR(coordinate(1), expected.y, 1e-12);
      EXPECT_NEAR(coordinate(2), expected.z, 1e-12);
    }
    // The root occurrence is not made by an instance, so it has no such links to check.
    if (!path.empty()) CompareLinks(occurrence, part);

    const auto children = Stored::ChildrenOf(occurrence);
    const std::vector<Component>& components = test.components[part];
    ASSERT_EQ(children.size(), components.size());
    for (size_t i = 0; i < children.size(); ++i) {
      // A copy, so that the step to one child does not stay in the path of the next.
      std::vector<const Component*> pathOfChild = path;
      pathOfChild.push_back(&components[i]);
      Compare(*children[i], components[i].part, pathOfChild);
    }
  }

  void CompareLinks(const OCC_part_occurrence& occurrence, const std::string& part) {
    const auto instance = test.Resolve<OCC_instance>(occurrence.instance);
    const auto data = test.Resolve<CONFG_component_data>(occurrence.componentData);
    ASSERT_TRUE(instance && data);
    // Counts the instances in other files: there the link's direct target is the link node and not
    // the instance.
    foreign += instance != occurrence.instance.Target();
    EXPECT_EQ(instance->identity.text, test.files.at(part + ".prt").GetFile().GetHeader().identity);
    EXPECT_EQ(data->instance.GetTarget(), instance);
    EXPECT_EQ(data->configuration.GetTarget()->name.text, "Arrangement 1");

    const ShaPtr<OCC_part> main = test.MainObjectOf(part);
    EXPECT_EQ(test.Resolve<OCC_part>(instance->partLink), main);
    EXPECT_EQ(test.Resolve<OCC_part>(occurrence.partReference.GetTarget()->target), main);
    // The component's own arrangement, where it has components.
    const auto own = test.Resolve<CONFG_configuration>(data->partLink);
    ASSERT_EQ(own != nullptr, !test.components[part].empty());
    if (own) {
      EXPECT_EQ(own, main->configurationManager.GetTarget()->current.GetTarget());
    }
  }
};

TEST_P(AssemblyFiles, RandomTree) {
  std::mt19937 random(7);
  const auto number = [&](double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
  };
  // Level 2 gives part_20 to part_23, level 0 the root.
  const auto onePartOf = [&](size_t level) {
    return level == 0 ? "part" : "part_" + std::to_string(10 * level + random() % 4);
  };
  for (int i = 0; i < 50; ++i) {
    // The child is at least one level deeper, so no part can contain itself: parent level 0 gives
    // 1 to 3, parent level 2 gives 3.
    const size_t parent = random() % 3, child = parent + 1 + random() % (3 - parent);
    Dtk_transfo placement;
    // The fixed z of 1 keeps the axis from being a null vector.
    placement.SetAxisRotation({number(-1, 1), number(-1, 1), 1}, number(0, std::numbers::pi));
    placement.SetOrigin({number(-9, 9), number(-9, 9), number(-9, 9)});
    const std::string name = onePartOf(parent);
    components[name].push_back({onePartOf(child), placement});
  }
  SaveAndOpen();

  TreeCheck check{*this};
  // Each file is checked as the root of its own tree. A part that the random choice left out of
  // reach of the root is not opened and so not looked for here.
  for (const auto& [fileName, file] : files) {
    const std::string name = file.Path().stem();
    const auto first = MainObjectOf(name)->rootOccurrence.GetTarget();
    ASSERT_EQ(first == nullptr, components[name].empty());
    if (first) check.Compare(*first, name, {});
  }
  // Keeps the test from passing on a tree with hardly any occurrences or links between files.
  EXPECT_GT(check.occurrences, 100);
  EXPECT_GT(check.foreign, 50);
}

TEST_P(AssemblyFiles, TwoLevels) {
  components = {{"part", {{"S"}, {"B"}}}, {"S", {{"X"}, {"Y"}}}};
  SaveAndOpen();
  EXPECT_EQ(files.at("part.prt").ForeignFindings(), "");

  const auto main = MainObjectOf("part");
  std::vector<std::string> parts;
  // Following owner leads from one occurrence to the next, depth first. The walk ends where the
  // link is empty or leads to something else.
  for (auto occurrence = main->rootOccurrence.GetTarget(); occurrence;
       occurrence = DynamicCast<OCC_part_occurrence>(occurrence->owner.GetTarget())) {
    parts.push_back(Stored::NameOf(*occurrence));
  }
  EXPECT_THAT(parts, ElementsAre("", "S", "X", "Y", "B"));
  EXPECT_EQ(main->rootOccurrence.GetTarget()->tag, 5);

  const auto first = main->firstInstance.GetTarget(), second = first->next.GetTarget();
  EXPECT_EQ(first->tag, 0x10000000);
  EXPECT_EQ(second->tag, 0x10000001);
  EXPECT_EQ(second->previous.GetTarget(), first);
  EXPECT_EQ(second->next.GetTarget(), nullptr);
  // Counts the occurrences of the whole tree from 0, depth first, and not the instances of this
  // part: S is 0, X 1, Y 2 and B 3.
  EXPECT_EQ(first->numInstance, 0);
  EXPECT_EQ(second->numInstance, 3);  // of S, X, Y and B
  EXPECT_EQ(first->GetClassName(),
            GetParam() == 45 ? "UGS::OCC_instance" : "UGS::OCC::BasicInstance");
  EXPECT_EQ(main->orderManager.GetTarget() != nullptr, GetParam() == 60);

  const auto references = main->partReferences.GetTarget();
  // One for each part in the tree, the root included. Slots without a reference are passed over
  // below.
  EXPECT_EQ(references->count, 5);
  for (const auto& slot : references->slots) {
    const auto reference = DynamicCast<OCC_part_reference>(slot.GetTarget());
    if (!reference) continue;
    const bool isOwn = reference->target.Target() == main;
    EXPECT_EQ(reference->FindValue(BBOXVL::kRecordCode) == nullptr, isOwn);
    EXPECT_EQ(reference->FindValue(ATTRBT::kRecordCode) != nullptr, !isOwn && GetParam() == 45);
  }

  const auto manager = main->configurationManager.GetTarget();
  EXPECT_EQ(manager->positionCache.GetTarget()->count, 2);
  const auto current = manager->current.GetTarget(), base = manager->base.GetTarget();
  EXPECT_EQ(current->tag, 0x30000000);
  EXPECT_EQ(current->parent.GetTarget(), base);
  // The base arrangement holds the places of both components. The current one, its child, holds
  // none but lists the same components.
  for (const auto& [configuration, places] : {std::pair(base, 2), std::pair(current, 0)}) {
    EXPECT_EQ(configuration->positionSet.GetTarget()->places.GetTarget()->count, places);
    const auto components = configuration->components.GetTarget();
    EXPECT_EQ(components->count, 2);
    EXPECT_EQ(components->keys[1].GetTarget(), second);
    EXPECT_EQ(components->values[1].GetTarget()->instance.GetTarget(), second);
  }
}

TEST_P(AssemblyFiles, LookOfComponents) {
  struct Case {
    const char* name;
    Dtk_RGB color;
    int32_t layer;
    // What the occurrence has.
    std::string expectedName;
    int flags, translucency;
  };
  // The flags are bits: 1 for a colour, 2 for a layer and 0x100 for a translucency, so 0x103 has
  // all three. Alpha 128 fits (255 - 128) * 100 / 255 = 49.8, cut to 49. A colour given without
  // alpha gets no translucency at all, unlike alpha 255 with its stored 0.
  const Case cases[] = {
      {"", {}, -1, "bolt", 0, -1},
      {"left", {}, 7, "left", 2, -1},
      {"", {1, 2, 3}, -1, "bolt", 1, -1},
      {"", {1, 2, 3, 0}, 7, "bolt", 0x103, 100},
      {"", {1, 2, 3, 128}, -1, "bolt", 0x101, 49},
      {"", {1, 2, 3, 255}, -1, "bolt", 0x101, 0},
  };
  for (const Case& c : cases) {
    const Dtk_InfoPtr info = Dtk_Info::Create();
    info->SetName(c.name);
    info->SetColor(c.color);
    info->SetLayer(c.layer);
    components["part"].push_back({"bolt", {}, info});
  }
  SaveAndOpen();

  const auto children = Stored::ChildrenOf(*MainObjectOf("part")->rootOccurrence.GetTarget());
  ASSERT_EQ(children.size(), std::size(cases));
  for (size_t i = 0; i < children.size(); ++i) {
    SCOPED_TRACE(i);
    const Case& c = cases[i];
    const auto& occurrence = *children[i];
    EXPECT_EQ(occurrence.flags, c.flags);
    // Layer -1 in the info means that none was given, and the occurrence then has layer 1.
    EXPECT_EQ(occurrence.layer, c.layer == -1 ? 1 : c.layer);
    EXPECT_EQ(Stored::NameOf(occurrence), c.expectedName);
    // A missing area is told apart from a stored 0 by the value -1.
    const auto translucency = occurrence.FindValue<RM_one_int_record_area>(73440);
    EXPECT_EQ(translucency ? translucency->value : -1, c.translucency);
  }
}

}  // namespace
}  // namespace Dtk_Ugw
