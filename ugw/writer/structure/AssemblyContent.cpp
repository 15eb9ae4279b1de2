/*
 * Builds the records that describe the components of an assembly and hangs them on the OCC_part
 * main object of the block. A ComponentTree flattens the assembly into nodes, and lists indexed by
 * node, ordinal or part carry the results from one step to the next. Records in the files of other
 * parts are reached by tag alone, so the tags in the entries of all parts involved must be set
 * before this runs.
 */
#include "ugw/writer/structure/AssemblyContent.h"

#include "sources/util/entities/Dtk_Info.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/om/assembly/ComponentOrders.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/assembly/PartReferences.h"
#include "ugw/om/collections/Maps.h"
#include "ugw/om/collections/Sets.h"
#include "ugw/writer/part/RecordAttributes.h"
#include "ugw/writer/structure/ComponentTree.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;

// Extern link node of an object in the file of another part, which has this tag there.
ShaPtr<Tail2> LinkByTag(const ShaPtr<Tail1>& file, int32_t tag) {
  const auto object = MakeShared<OM::TaggedObject>();
  object->tag = tag;
  return MakeShared<Tail2>(file, object);
}

// What the reference of every component has, whatever its part.
void AddStandardRecords(OCC_part_reference& reference, int format) {
  constexpr const char* kAttributes[][2] = {
      {"INTEROP_FEATURE_LAST_UPDATE_GMT", "17-Apr-2015 09:44:39"},
      {"INTEROP_FEATURE_ID", "Body.2"},
      {"INTEROP_FEATURE_AUTHOR", "Parasolid"},
  };
  constexpr int32_t kText = 3;

  OM::OptPointerValue& values = reference.GetOptPointerValue();
  values.AddComplexRecord(MakeShared<BBOXVL>());
  if (format == 45) {
    for (const auto& [title, value] : kAttributes) {
      const auto attribute = MakeShared<ATTRBT>();
      attribute->strings4 = {title, value};
      attribute->ints = {kText};
      values.AddComplexRecord(attribute, OM::OptPointerValue::kJoin);
    }
  }
  values.AddComplexRecord(MakeShared<MASSPR>());
}

// Name, place and look of a component.
void SetComponentDisplay(OCC_part_occurrence& occurrence, const ComponentTree::Node& node,
                         COLOR_table* colors) {
  constexpr int32_t kTranslucencyArea = 0x11EE0;

  const Dtk_InfoPtr& info = node.component->attributes;
  OM::OptPointerValue& values = occurrence.GetOptPointerValue();
  const Dtk_pnt& origin = node.placement.GetOrigin();
  const auto place = MakeShared<ATTDIS>();
  place->doubles = {origin.x, origin.y, origin.z};
  values.AddComplexRecord(place);
  // A component without attributes, or with an empty name in them, shows the name of its part.
  const Dtk_string name = info ? info->GetName() : Dtk_string();
  values.SetName((name.IsEmpty() ? node.component->part->name : name).ToUtf8());

  // This is the placement in the whole assembly, multiplied down from the top, not the one
  // relative to the parent: a component three levels deep has the product of three component
  // placements.
  occurrence.matrix = node.placement;
  SetDisplayFromInfo(occurrence, info, colors);
  // Each flag below goes with a value that the attributes really set, so an undefined color or
  // layer -1 leaves its flag off.
  if (!info) return;
  if (!info->GetColor().IsUndefined()) occurrence.flags |= OCC_part_occurrence::kHasColor;
  if (info->GetLayer() != -1) occurrence.flags |= OCC_part_occurrence::kHasLayer;
  if (const auto translucency = GetTranslucency(info)) {
    values.AddRecordArea(kTranslucencyArea, *translucency);
    occurrence.flags |= OCC_part_occurrence::kHasTranslucency;
  }
}

// A direct component has an occurrence, an instance, and data in each of two configurations. A
// deeper one has an occurrence only: the rest lies in the file of the part that it is a direct
// component of.
class AssemblyRecords {
 public:
  AssemblyRecords(const NewPart& part, const StandardBloc& block)
      : m_part(part),
        m_block(block),
        m_mainObject(block.GetPartObject<OCC_part>()),
        m_tree(part.entry) {}

  void Build();

 private:
  // One for each distinct part, shared by its components: ten screws of one part make ten nodes
  // but a single entry here.
  struct PartLinks {
    ShaPtr<Tail1> file;
    ShaPtr<Tail2> mainObject;
    ShaPtr<OCC_part_reference> reference;
  };
  struct Configuration {
    ShaPtr<CONFG_configuration> record;
    std::vector<ShaPtr<CONFG_component_data>> components;
  };

  ShaPtr<OM::OldHashSet> MakePartReferences();
  void MakeInstances();
  ShaPtr<CONFG_manager> MakeConfigurations();
  Configuration MakeConfiguration(std::string_view name, ShaPtr<CONFG_position_cache> positions,
                                  const ShaPtr<CONFG_configuration>& parent) const;
  void MakeOccurrences();
  void LinkDirectComponent(OCC_part_occurrence& occurrence, const ComponentTree::Node& node) const;
  void LinkDeeperComponent(OCC_part_occurrence& occurrence, const ComponentTree::Node& node) const;

  const NewPart& m_part;
  const StandardBloc& m_block;
  const ShaPtr<OCC_part> m_mainObject;
  const ComponentTree m_tree;

  ShaPtr<OCC_part_reference> m_ownReference;
  std::vector<PartLinks> m_parts;                          // as in the tree
  std::vector<ShaPtr<OCC_instance>> m_instances;           // of the direct components
  Configuration m_current;                                 // likewise
  std::vector<ShaPtr<OCC_part_occurrence>> m_occurrences;  // as the nodes of the tree
};

// Each step reads members that earlier ones filled, so the order can't change: MakeInstances needs
// m_parts, MakeConfigurations needs m_instances, and MakeOccurrences needs both and m_current. At
// least one direct component must exist, since the main object takes the front of the instance
// list.
void AssemblyRecords::Build() {
  const ShaPtr<OM::OldHashSet> partReferences = MakePartReferences();
  MakeInstances();
  const ShaPtr<CONFG_manager> configurations = MakeConfigurations();
  MakeOccurrences();
  ShaPtr<Assy::Core::OrderManager> orders;
  if (m_part.format() == 60) {
    orders = MakeShared<Assy::Core::OrderManager>();
    orders->FillDefaultOrders();
  }
  m_mainObject->Init(m_instances.front(), m_occurrences.front(), partReferences, configurations,
                     orders);
}

// One for the assembly itself, then one for each part.
ShaPtr<OM::OldHashSet> AssemblyRecords::MakePartReferences() {
  m_ownReference = MakeShared<OCC_part_reference>();
  // The assembly's own main object is in this file, so it is targeted directly; those of the other
  // parts need an extern link.
  m_ownReference->SetTarget(m_mainObject);
  std::vector<ShaPtr<OM::StorableObject>> references = {m_ownReference};
  // Entries are added in the order of GetParts, which makes Node::part a valid index into m_parts.
  for (const PartEntry* part : m_tree.GetParts()) {
    const auto file = MakeShared<Tail1>(m_block, part->name.ToUtf8() + ".prt", "RM", "O");
    // The main object has the same tag in all parts.
    const auto mainObject = MakeShared<Tail2>(file, m_mainObject);
    const auto reference = MakeShared<OCC_part_reference>();
    reference->SetTarget(mainObject);
    AddStandardRecords(*reference, m_part.format());
    m_parts.push_back({file, mainObject, reference});
    references.push_back(reference);
  }
  const auto set = MakeShared<OM::OldHashSet>();
  set->Fill(references);
  return set;
}

// Direct nodes come in the order of the part's instances and deeper ones are skipped, so
// m_instances[i] is the instance with ordinal i. Later steps index by that.
void AssemblyRecords::MakeInstances() {
  for (const ComponentTree::Node& node : m_tree.GetNodes()) {
    if (!node.IsDirect()) continue;
    const auto instance =
        m_part.format() == 45 ? MakeShared<OCC_instance>() : MakeShared<OCC::BasicInstance>();
    instance->Init(node.component->part->identity, m_parts[node.part].mainObject,
                   static_cast<int32_t>(node.part));
    // Assemblies that contain this part further down link to the instance by this tag, in
    // LinkDeeperComponent, so it must be the one in the entry.
    instance->tag = m_part.entry.instanceTags[node.ordinal];
    instance->matrix = node.placement;
    if (!m_instances.empty()) {
      m_instances.back()->next = instance;
      instance->previous = m_instances.back();
    }
    m_instances.push_back(instance);
  }
}

ShaPtr<CONFG_manager> AssemblyRecords::MakeConfigurations() {
  const auto positions = MakeShared<CONFG_position_cache>();
  for (const PartInstance& component : m_part.entry.instances) {
    positions->AddPosition(component.placement);
  }
  // The base comes first because the arrangement takes it as parent. Only its record is kept: the
  // component data that later steps complete is that of m_current.
  const ShaPtr<CONFG_configuration> base = MakeConfiguration("", positions, nullptr).record;
  m_current = MakeConfiguration("Arrangement 1", positions, base);
  // An assembly that has this part as a direct component finds the arrangement by this tag, in
  // LinkDirectComponent.
  m_current.record->tag = m_part.entry.configurationTag;

  const auto configurations = MakeShared<OM::HashSet>();
  configurations->Fill({m_current.record});
  const auto positionSets = MakeShared<OM::HashSet>();
  positionSets->Fill({base->positionSet.GetTarget(), m_current.record->positionSet.GetTarget()});
  const auto manager = MakeShared<CONFG_manager>();
  manager->Init(configurations, positionSets, positions, base, m_current.record, m_mainObject);
  return manager;
}

// The base configuration, which has no parent, places the components. The other one derives that.
AssemblyRecords::Configuration AssemblyRecords::MakeConfiguration(
    std::string_view name, ShaPtr<CONFG_position_cache> positions,
    const ShaPtr<CONFG_configuration>& parent) const {
  const OM_index_for_tag_map::Keys instances(m_instances.begin(), m_instances.end());
  const auto places = MakeShared<OM_tag_int_map>();
  // With three components the base gets three keys and the arrangement none: it reaches the places
  // through the position set of its parent.
  places->Fill(parent ? OM_index_for_tag_map::Keys() : instances);
  const auto positionSet = MakeShared<CONFG_instance_position_set>();
  positionSet->Init(places, parent ? parent->positionSet.GetTarget() : nullptr,
                    std::move(positions));

  // Configuration record and component data refer to each other. The record must exist before the
  // data, and gets its own Init only after the map of the data is filled.
  Configuration configuration{MakeShared<CONFG_configuration>(), {}};
  for (const auto& instance : m_instances) {
    const auto component = MakeShared<CONFG_component_data>();
    component->Init(configuration.record, instance, !parent);
    configuration.components.push_back(component);
  }
  const auto components = MakeShared<OM_tag_object_map>();
  components->Fill(configuration.components, instances);
  configuration.record->Init(positionSet, components, name, parent);
  return configuration;
}

void AssemblyRecords::MakeOccurrences() {
  constexpr int32_t kRootTag = 5;

  const std::vector<ComponentTree::Node>& nodes = m_tree.GetNodes();
  const auto root = MakeShared<OCC_part_occurrence>();
  root->tag = kRootTag;
  root->partReference = m_ownReference;
  // The root takes index 0, so that m_occurrences and the nodes share their numbering.
  m_occurrences = {root};

  // The last child linked so far under each node, null before the first. With nodes A, A1 below A,
  // then B, the occurrence made just before B is A1, yet B must go to the right of A. The raw
  // pointers stay valid because m_occurrences holds the occurrences.
  std::vector<OCC_part_occurrence*> lastChild(nodes.size());
  for (size_t i = 1; i < nodes.size(); ++i) {
    const ComponentTree::Node& node = nodes[i];
    const auto occurrence = MakeShared<OCC_part_occurrence>();
    SetComponentDisplay(*occurrence, node, m_part.colors.get());
    occurrence->name = "None";
    occurrence->partReference = m_parts[node.part].reference;
    if (node.IsDirect()) {
      LinkDirectComponent(*occurrence, node);
    } else {
      LinkDeeperComponent(*occurrence, node);
    }

    const ShaPtr<OCC_part_occurrence> parent = m_occurrences[node.parent];
    occurrence->pred = parent;
    OCC_part_occurrence*& previous = lastChild[node.parent];
    (previous ? previous->right : parent->child) = occurrence;
    previous = occurrence.get();
    m_occurrences.push_back(occurrence);
  }
  OCC_part::ChainOccurrences(m_occurrences);
}

void AssemblyRecords::LinkDirectComponent(OCC_part_occurrence& occurrence,
                                          const ComponentTree::Node& node) const {
  const PartEntry& part = *node.component->part;
  const ShaPtr<CONFG_component_data>& data = m_current.components[node.ordinal];
  data->tag = m_part.entry.componentTags[node.ordinal];
  // With -1 there is no configuration to link to, and partLink is left alone.
  if (part.configurationTag != -1) {
    data->partLink = LinkByTag(m_parts[node.part].file, part.configurationTag);
  }
  occurrence.instance = m_instances[node.ordinal];
  occurrence.componentData = data;
}

void AssemblyRecords::LinkDeeperComponent(OCC_part_occurrence& occurrence,
                                          const ComponentTree::Node& node) const {
  // The parent can't be the assembly itself here, or the node would be direct, so parent.component
  // isn't null. The third component of a subassembly takes entry 2 of that part's tag lists, and
  // both links lead into that part's file.
  const ComponentTree::Node& parent = m_tree.GetNodes()[node.parent];
  const PartEntry& part = *parent.component->part;
  const ShaPtr<Tail1>& file = m_parts[parent.part].file;
  occurrence.componentData = LinkByTag(file, part.componentTags[node.ordinal]);
  occurrence.instance = LinkByTag(file, part.instanceTags[node.ordinal]);
}

}  // namespace

int AssemblyContent::Build(StandardBloc& block) {
  // The check also protects the builder, which takes the front of the instance list. The builder
  // can go at once: what it made hangs on the block's main object.
  if (!m_part.entry.instances.empty()) AssemblyRecords(m_part, block).Build();
  return 0;
}

}  // namespace Dtk_Ugw
