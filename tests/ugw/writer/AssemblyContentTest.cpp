/*
 * Describes assemblies as part entries, has AssemblyContent write them, and holds the resulting
 * records against those entries. The file tests build the whole tree with AddPart and AddComponent
 * first. SaveAndOpen then writes one file per part and reads it back into a map by file name,
 * through which Resolve follows links from one file into another. TreeCheck walks the occurrences
 * and the entries side by side. The last test needs no file: it builds a single block in memory
 * and looks at the occurrences there.
 */
#include "ugw/writer/AssemblyContent.h"

#include <gmock/gmock.h>

#include <deque>
#include <numbers>
#include <random>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/Dtk_Info.h"
#include "tests/TemporaryFolder.h"
#include "tests/ugw/file/RealPartFiles.h"
#include "tests/ugw/file/StructureCheck.h"
#include "tests/ugw/writer/BarePart.h"
#include "ugw/om/assembly/ComponentOrders.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/assembly/PartReferences.h"
#include "ugw/om/collections/Maps.h"
#include "ugw/om/collections/Sets.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;
using testing::ElementsAre;
using testing::IsEmpty;

// The entry keeps the address of the part, so the part must neither move nor go before the parent
// is written. The three lists run in parallel, and the tags count from 0 in each parent: its third
// component gets 0x10000002 and 0x20000002. A part that never gets a component has no
// configuration tag set here.
void AddComponent(PartEntry& parent, const PartEntry& part, const Dtk_transfo& placement = {},
                  const Dtk_InfoPtr& info = nullptr) {
  const int32_t number = static_cast<int32_t>(parent.instances.size());
  parent.instances.push_back({&part, placement, info});
  parent.configurationTag = 0x30000000;
  parent.instanceTags.push_back(0x10000000 + number);
  parent.componentTags.push_back(0x20000000 + number);
}

// The parent links only its first child, and each child links the next one to its right. Every
// child must also point back to the parent.
std::vector<ShaPtr<OCC_part_occurrence>> Children(const OCC_part_occurrence& parent) {
  std::vector<ShaPtr<OCC_part_occurrence>> children;
  for (auto child = parent.child.GetTarget(); child; child = child->right.GetTarget()) {
    EXPECT_EQ(child->pred.GetTarget().get(), &parent);
    children.push_back(child);
  }
  return children;
}

struct AssemblyFiles : testing::TestWithParam<int> {
  PartEntry& AddPart(const std::string& name) { return entries.emplace_back(NewEntry(name)); }

  // Saves all parts, and reads them back.
  void SaveAndOpen() {
    for (const PartEntry& entry : entries) {
      BarePart part(entry, folder / "any.prt", GetParam());
      part.Block(BlocType::kOCC).SetContent(std::make_unique<AssemblyContent>(part));
      const std::string name = entry.name.ToUtf8() + ".prt";
      ASSERT_EQ(part.file.Save(), 0);
      EXPECT_THAT(StructureFindings(FileBytes(folder / name)), IsEmpty());
      files[name] = std::make_unique<File>(entry.name, "", Header{});
      ASSERT_EQ(files[name]->OpenFromFile(folder / name), 0);
    }
  }

  const StandardBloc& BlockOf(const std::string& name) {
    return *files.at(name + ".prt")->GetBloc<StandardBloc>(BlocType::kOCC);
  }

  // What a record links, here or in the file that an extern link node names.
  template <class T>
  ShaPtr<T> Resolve(const AnyLink& link) {
    // A link into another file leads to a node that holds a file name, a block key and a tag. The
    // tag is looked up in the block of that file, so all files must be open. The result is null
    // when the file is unknown, the key is another or the type doesn't fit.
    ShaPtr<Serializable> target = link.Target();
    if (const auto node = std::dynamic_pointer_cast<Tail2>(target)) {
      const auto file = files.find(std::string(node->assocFile->GetFileName()));
      if (file == files.end() || node->assocFile->GetBlockKey() != "O") return nullptr;
      target = file->second->GetBloc<StandardBloc>(BlocType::kOCC)
                   ->FindObjectByTag(node->object->GetTag());
    }
    return std::dynamic_pointer_cast<T>(target);
  }

  // Members are destroyed in reverse order, so the open files go before the folder that they lie
  // in.
  const TemporaryFolder folder;
  // A deque, because adding to its end leaves earlier entries in place. Instances hold pointers to
  // them, which a growing vector would break.
  std::deque<PartEntry> entries;
  std::map<std::string, std::unique_ptr<File>> files;
};
INSTANTIATE_TEST_SUITE_P(Formats, AssemblyFiles, testing::Values(45, 60));

// Each occurrence is where the placements on its path put it, and leads to the instance that made
// it, in whatever file.
struct TreeCheck {
  AssemblyFiles& test;
  // Both counts run on over every Compare, so a test can tell at the end that enough was really
  // checked.
  int occurrences = 0, foreign = 0;

  // The path holds the instances from the root down to this occurrence, and the part is the one
  // that the last of them places. It is empty for the root.
  void Compare(const OCC_part_occurrence& occurrence, const PartEntry& part,
               const std::vector<const PartInstance*>& path) {
    ++occurrences;
    // The origin and one point on each axis settle the whole matrix, shift included.
    for (const Dtk_pnt& local : {Dtk_pnt(0, 0, 0), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
      Dtk_pnt expected = local;
      // Goes from the innermost placement outwards: with two on the path, path[1] is applied first
      // and path[0] to its result.
      for (size_t i = path.size(); i-- > 0;) {
        expected = path[i]->placement.TransformPoint(expected);
      }
      // Each row has four numbers, three factors and the shift. Row 1 is m[4] to m[7], with the
      // shift in m[7].
      const auto& m = occurrence.matrix.values;
      const auto coordinate = [&](size_t row) {
        return m[4 * row] * local.x + m[4 * row + 1] * local.y + m[4 * row + 2] * local.z +
               m[4 * row + 3];
      };
      EXPECT_NEAR(coordinate(0), expected.x, 1e-12);
      EXPECT_NEAR(coordinate(1), expected.y, 1e-12);
      EXPECT_NEAR(coordinate(2), expected.z, 1e-12);
    }
    // The root stands for the assembly itself, so no instance made it.
    if (!path.empty()) CompareLinks(occurrence, part);

    const auto children = Children(occurrence);
    ASSERT_EQ(children.size(), part.instances.size());
    for (size_t i = 0; i < children.size(); ++i) {
      // A copy for each child, so that siblings don't find each other's instances on their path.
      // The recursion ends at parts without instances, so the tree must have no cycles.
      std::vector<const PartInstance*> pathOfChild = path;
      pathOfChild.push_back(&part.instances[i]);
      Compare(*children[i], *part.instances[i].part, pathOfChild);
    }
  }

  void CompareLinks(const OCC_part_occurrence& occurrence, const PartEntry& part) {
    const auto instance = test.Resolve<OCC_instance>(occurrence.instance);
    const auto data = test.Resolve<CONFG_component_data>(occurrence.componentData);
    ASSERT_TRUE(instance && data);
    // Counts the links into other files: there the plain target is the node, which differs from
    // the instance that Resolve finds behind it.
    foreign += instance != occurrence.instance.Target();
    EXPECT_EQ(instance->identity.text, part.identity);
    EXPECT_EQ(data->instance.GetTarget(), instance);
    EXPECT_EQ(data->configuration.GetTarget()->name.text, "Arrangement 1");

    // Read from the part's own file. The instance and the occurrence must both lead to this very
    // object, by different links.
    const ShaPtr<OCC_part> main = test.BlockOf(part.name.ToUtf8()).GetPartObject<OCC_part>();
    EXPECT_EQ(test.Resolve<OCC_part>(instance->partLink), main);
    EXPECT_EQ(test.Resolve<OCC_part>(occurrence.partReference.GetTarget()->target), main);
    // The component's own arrangement, where it has components.
    const auto own = test.Resolve<CONFG_configuration>(data->partLink);
    ASSERT_EQ(own != nullptr, !part.instances.empty());
    if (own) {
      EXPECT_EQ(own, main->configurationManager.GetTarget()->current.GetTarget());
    }
  }
};

TEST_P(AssemblyFiles, RandomTree) {
  // The fixed seed gives the same tree on each run of a build, so the counts at the end don't vary
  // by chance.
  std::mt19937 random(7);
  const auto number = [&](double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
  };
  const auto oneOf = [&](const std::vector<PartEntry*>& parts) -> PartEntry& {
    return *parts[random() % parts.size()];
  };
  std::vector<PartEntry*> levels[4];
  for (size_t level = 0; level < 4; ++level) {
    for (size_t i = 0; i < (level == 0 ? 1 : 4); ++i) {
      levels[level].push_back(&AddPart("part " + std::to_string(level) + std::to_string(i)));
    }
  }
  for (int i = 0; i < 50; ++i) {
    // The child's level is always below the parent's, so no part can contain itself. From level 0
    // it is 1 to 3, from level 2 it can only be 3.
    const size_t parent = random() % 3, child = parent + 1 + random() % (3 - parent);
    Dtk_transfo placement;
    // With z at 1 the axis never has length zero.
    placement.SetAxisRotation({number(-1, 1), number(-1, 1), 1}, number(0, std::numbers::pi));
    placement.SetOrigin({number(-9, 9), number(-9, 9), number(-9, 9)});
    AddComponent(oneOf(levels[parent]), oneOf(levels[child]), placement);
  }
  SaveAndOpen();

  TreeCheck check{*this};
  for (const PartEntry& entry : entries) {
    const auto main = BlockOf(entry.name.ToUtf8()).GetPartObject<OCC_part>();
    // Every part is also checked as an assembly of its own. One without components has no root
    // occurrence.
    ASSERT_EQ(main->rootOccurrence.Target() == nullptr, entry.instances.empty());
    if (!entry.instances.empty()) check.Compare(*main->rootOccurrence.GetTarget(), entry, {});
  }
  // Guards against a tree so small that the checks above would pass without comparing much.
  EXPECT_GT(check.occurrences, 100);
  EXPECT_GT(check.foreign, 50);
}

// A of S and B, S of X and Y.
TEST_P(AssemblyFiles, TwoLevels) {
  PartEntry &a = AddPart("A"), &s = AddPart("S"), &b = AddPart("B");
  PartEntry &x = AddPart("X"), &y = AddPart("Y");
  AddComponent(s, x);
  AddComponent(s, y);
  AddComponent(a, s);
  AddComponent(a, b);
  SaveAndOpen();

  const StandardBloc& block = BlockOf("A");
  const auto main = block.GetPartObject<OCC_part>();
  std::vector<std::string> parts;
  // From the root on, the owner link leads through all occurrences in depth-first order, each
  // before its children and these before its next sibling. The root has no name record and adds an
  // empty string.
  for (auto occurrence = main->rootOccurrence.GetTarget(); occurrence;
       occurrence = std::dynamic_pointer_cast<OCC_part_occurrence>(occurrence->owner.GetTarget())) {
    const auto name = occurrence->FindValue<RM_one_complex_record_area>(NAMREC::kRecordCode);
    parts.push_back(name ? name->value.GetObject()->strings3[0].text : "");
  }
  EXPECT_THAT(parts, ElementsAre("", "S", "X", "Y", "B"));
  EXPECT_EQ(main->rootOccurrence.GetTarget()->tag, 5);

  const auto first = main->firstInstance.GetTarget(), second = first->next.GetTarget();
  EXPECT_EQ(first->tag, 0x10000000);
  EXPECT_EQ(second->tag, 0x10000001);
  EXPECT_EQ(second->previous.GetTarget(), first);
  EXPECT_EQ(second->next.GetTarget(), nullptr);
  EXPECT_EQ(first->numInstance, 0);
  // The number is the instance's place in that same walk, where S is 0, X is 1, Y is 2 and B is 3.
  EXPECT_EQ(second->numInstance, 3);  // of S, X, Y and B
  EXPECT_EQ(first->GetClassName(),
            GetParam() == 45 ? "UGS::OCC_instance" : "UGS::OCC::BasicInstance");
  EXPECT_EQ(main->orderManager.GetTarget() != nullptr, GetParam() == 60);

  const auto references = main->partReferences.GetTarget();
  // One for each part in the tree, with A itself among them.
  EXPECT_EQ(references->count, 5);
  for (const auto& slot : references->slots) {
    const auto reference = std::dynamic_pointer_cast<OCC_part_reference>(slot.GetTarget());
    if (!reference) continue;
    // The reference to A itself has neither of the two records. The others have the first in both
    // formats and the second only in format 45.
    const bool isOwn = reference->target.Target() == main;
    EXPECT_EQ(reference->FindValue(BBOXVL::kRecordCode) == nullptr, isOwn);
    EXPECT_EQ(reference->FindValue(ATTRBT::kRecordCode) != nullptr, !isOwn && GetParam() == 45);
  }

  const auto manager = main->configurationManager.GetTarget();
  EXPECT_EQ(manager->positionCache.GetTarget()->count, 2);
  const auto current = manager->current.GetTarget(), base = manager->base.GetTarget();
  EXPECT_EQ(current->tag, 0x30000000);
  EXPECT_EQ(current->parent.GetTarget(), base);
  // Both configurations list both components, but only the base holds places for them; the current
  // one has none of its own.
  for (const auto& [configuration, places] : {std::pair(base, 2), std::pair(current, 0)}) {
    EXPECT_EQ(configuration->positionSet.GetTarget()->places.GetTarget()->count, places);
    const auto components = configuration->components.GetTarget();
    EXPECT_EQ(components->count, 2);
    // Keys and values are parallel, so the entry at 1 must belong to the second instance on both
    // sides.
    EXPECT_EQ(components->keys[1].GetTarget(), second);
    EXPECT_EQ(components->values[1].GetTarget()->instance.GetTarget(), second);
  }
}

// Colours live in the session.
TEST(AssemblyContent, LookOfComponents) {
  const TemporaryFolder folder;
  ASSERT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0);
  struct Case {
    const char* name;
    Dtk_RGB color;
    // -1 means that no layer is set, and the occurrence then lies on layer 1.
    int32_t layer;
    // What the occurrence has.
    std::string expectedName;
    // The flags add up: 1 for a colour, 2 for a layer and 0x100 for a translucency, so all three
    // give 0x103. The translucency falls as the fourth colour value rises: (255 - 128) * 100 / 255
    // = 49.8 is cut to 49. -1 means that there is no such record.
    int flags, translucency;
  };
  const Case cases[] = {
      {"", {}, -1, "bolt", 0, -1},
      {"left", {}, 7, "left", 2, -1},
      {"", {1, 2, 3}, -1, "bolt", 1, -1},
      {"", {1, 2, 3, 0}, 7, "bolt", 0x103, 100},
      {"", {1, 2, 3, 128}, -1, "bolt", 0x101, 49},
      {"", {1, 2, 3, 255}, -1, "bolt", 0x101, 0},
  };
  {
    // The assembly points to the bolt, so the bolt is declared first and goes last. The block
    // around both ends before StopAPI, while the session with its colours still runs.
    const PartEntry bolt = NewEntry("bolt");
    PartEntry assembly = NewEntry("assembly");
    for (const Case& c : cases) {
      const Dtk_InfoPtr info = Dtk_Info::Create();
      info->SetName(c.name);
      info->SetColor(c.color);
      info->SetLayer(c.layer);
      AddComponent(assembly, bolt, {}, info);
    }
    BarePart part(assembly, folder / "assembly.prt", 60);
    StandardBloc& block = part.Block(BlocType::kOCC);
    ASSERT_EQ(AssemblyContent(part).Build(block), 0);
    const auto children = Children(*block.GetPartObject<OCC_part>()->rootOccurrence.GetTarget());
    ASSERT_EQ(children.size(), std::size(cases));
    // The children come in the order in which the components were added, so the index finds the
    // matching case.
    for (size_t i = 0; i < children.size(); ++i) {
      const Case& c = cases[i];
      const auto& occurrence = *children[i];
      EXPECT_EQ(occurrence.flags, c.flags);
      EXPECT_EQ(occurrence.layer, c.layer == -1 ? 1 : c.layer);
      const auto name = occurrence.FindValue<RM_one_complex_record_area>(NAMREC::kRecordCode);
      EXPECT_EQ(name->value.GetObject()->strings3[0].text, c.expectedName);
      const auto translucency = occurrence.FindValue<RM_one_int_record_area>(73440);
      EXPECT_EQ(translucency ? translucency->value : -1, c.translucency);
    }
  }
  Dtk_API::StopAPI(false);
}

}  // namespace
}  // namespace Dtk_Ugw
