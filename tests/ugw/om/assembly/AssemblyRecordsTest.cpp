// The records of an assembly's components and configurations.
#include <gmock/gmock.h>

#include "sources/util/BaseTypes/Clock.h"
#include "tests/ugw/om/RecordFields.h"
#include "ugw/om/assembly/ComponentOrders.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/assembly/InstanceValues.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/assembly/PartReferences.h"
#include "ugw/om/collections/Maps.h"
#include "ugw/om/collections/Sets.h"

namespace Dtk_Ugw::UGS {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Checks the bytes, links and header values of occurrences, instances, part references,
// configurations and component orders. Objects get their numbers from the order in which they are
// added to the fixture's block, so moving an Add changes the expected bytes. Being written as a
// link and being named as a referenced object are separate matters: many links are written whose
// objects aren't named. ExternLinkNode carries the class name that some records look for before
// they name an object.
struct ExternLinkNode : Named<"ExternLinkNodes", OM::StorableObject> {};

struct AssemblyRecords : RecordFields {
  // The matrix of the placement below.
  static constexpr const char* kMatrix =
      "00*8 00*6 F0 BF 00*8 00*6 F0 3F "  //  0 -1  0  1
      "00*6 F0 3F 00*8 00*8 00*7 40 "     //  1  0  0  2
      "00*8 00*8 00*6 F0 3F 00*6 08 40 "  //  0  0  1  3
      "00*8 00*8 00*8 00*6 F0 3F ";       //  0  0  0  1
  // The three vectors are the columns of the matrix above, and 1, 2, 3 is its last column. The
  // turn makes the matrix unsymmetric, so swapped rows and columns would show. The 7 isn't
  // written: the last element stays 1.
  const Dtk_transfo placement{{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {1, 2, 3}, 7};
};

TEST_F(AssemblyRecords, FieldsOfAnOccurrence) {
  Clock::Fix(5);
  // Takes number 0, which would look like a zero field. The links below are then 1 to 6, in the
  // order of the Add calls.
  Add();
  OCC_part_occurrence occurrence;
  occurrence.matrix = placement;
  occurrence.child = Add<OCC_part_occurrence>();
  occurrence.right = Add<OCC_part_occurrence>();
  occurrence.pred = Add<OCC_part_occurrence>();
  occurrence.name = "A";
  occurrence.componentData = Add();
  occurrence.instance = Add();
  occurrence.partReference = Add<OCC_part_reference>();
  // This 7 isn't among the expected bytes. The first write below moves the date to the fixed
  // clock, so both compared writes give 05 00*3.
  occurrence.date.date = 7;
  occurrence.flags = OCC_part_occurrence::kHasTranslucency | OCC_part_occurrence::kHasLayer;

  const std::string start =
      kMatrix + std::string("01 00*3 02 00*3 00 FF*4 03 00*3 ") + "03 02 00*3 41 00 FF*4 04 00*3 ";
  const std::string end = "05 00*3 FF*4 06 00*3 05 00*3 FF*4 02 01 00 00";
  Written(occurrence, 45, block);  // the date moves on
  // Format 60 has one more zero byte, between the links to the component data and the instance.
  ExpectFields(occurrence, start + end, start + "00 " + end);
  Clock::Fix({});
}

// What a deeper component links lies in another file, so only its extern link nodes are named here.
TEST_F(AssemblyRecords, OnlyExternLinkNodesAreNamed) {
  const auto node = Add<ExternLinkNode>(), otherNode = Add<ExternLinkNode>();
  const auto object = Add();

  OCC_part_occurrence occurrence;
  occurrence.instance = object;
  occurrence.componentData = object;
  EXPECT_THAT(Referenced(occurrence), IsEmpty());
  occurrence.instance = node;
  occurrence.componentData = otherNode;
  // The instance is named first, although its link stands behind that of the component data in the
  // bytes.
  EXPECT_THAT(Referenced(occurrence), ElementsAre(0, 1));

  OCC_part_reference reference;
  reference.SetTarget(object);
  EXPECT_THAT(Referenced(reference), IsEmpty());
  reference.SetTarget(node);
  EXPECT_THAT(Referenced(reference), ElementsAre(0));

  CONFG_component_data component;
  // An empty link names nothing either.
  EXPECT_THAT(Referenced(component), IsEmpty());
  component.partLink = node;
  EXPECT_THAT(Referenced(component), ElementsAre(0));
}

TEST_F(AssemblyRecords, FieldsOfAnInstance) {
  Add();
  OCC_instance instance;
  instance.Init("id", Add<ExternLinkNode>(), 9);
  instance.matrix = placement;
  instance.next = Add<OCC_instance>();
  instance.previous = Add<OCC_instance>();

  // Besides the id, the instance writes two texts that weren't given here: " inherited" with a
  // leading blank, whose length 0B is ten characters and the closing zero, and "None" with length
  // 5.
  const std::string fields = kMatrix + std::string("01 00*3 01 00*3 02 00*3 03 00*3 ") +
                             "03 0B 00*3 20 69 6E 68 65 72 69 74 65 64 00 03 03 00*3 69 64 00 " +
                             "03 05 00*3 4E 6F 6E 65 00 FF*4 00 FF*8 09 00*3 FF*4 ";
  ExpectFields(instance, fields + "00*4", fields + "00*2");
}

TEST_F(AssemblyRecords, FieldsOfAPartReference) {
  Add();
  OCC_part_reference reference;
  // A plain object is enough here: its link is written, though the object wouldn't be named as
  // referenced.
  reference.SetTarget(Add());
  ExpectFields(reference, "01 00*3", "01 00*3");
}

TEST_F(AssemblyRecords, FlagsListsAndVersions) {
  OCC_part_occurrence occurrence;
  OCC_instance instance;
  instance.Init("id", nullptr, 0);
  OCC_part_reference reference;
  reference.SetTarget(nullptr);
  // ExpectFields cuts off what the base writes, so these values of RM_entity need a test of their
  // own. Of the six, only the first and the last differ between the three classes.
  const auto head = [](const RM_entity& record) {
    return std::vector<int>{record.rmeS1,      record.rmeFlags,   record.cptLect,
                            record.versionMin, record.versionMax, record.indexInRMPartTab};
  };
  EXPECT_THAT(head(occurrence), ElementsAre(1, 3, 0, 1, 1, 63));
  EXPECT_THAT(head(instance), ElementsAre(0, 3, 0, 1, 1, 68));
  EXPECT_THAT(head(reference), ElementsAre(1, 3, 0, 1, 1, 11));
}

TEST_F(AssemblyRecords, ThePart) {
  Add();
  std::vector<ShaPtr<OCC_part_occurrence>> occurrences;
  for (int i = 0; i < 3; ++i) occurrences.push_back(Add<OCC_part_occurrence>());
  const auto firstInstance = Add<OCC_instance>();
  const auto references = Add<OM::OldHashSet>();
  const auto configurations = Add<CONFG_manager>();
  const auto orders = Add<Assy::Core::OrderManager>();
  OCC_part part;
  part.Init(firstInstance, occurrences[0], references, configurations, orders);
  const std::string start =
      "04 00*3 01 00*3 00 FF*8 00*3 FF*16 00*2 FF*4 00 05 00*3 FF*16 00*2 06 00*3 00 FF*8 00 ";
  const std::string end = "FF*6 00*4 01";
  // The link to the orders, number 7, exists only in format 60.
  ExpectFields(part, start + end, start + "07 00*3 FF*4 " + end);

  // The first instance, number 4, is written as a link but not named. The orders come last, behind
  // the occurrences.
  EXPECT_THAT(Referenced(part), ElementsAre(5, 6, 1, 7));
  OCC_part::ChainOccurrences(occurrences);
  // Once chained, the other occurrences follow the first one and push the orders back.
  EXPECT_THAT(Referenced(part), ElementsAre(5, 6, 1, 2, 3, 7));
  occurrences[2]->SetOwner(occurrences[1]);  // as in a damaged file
  // The third occurrence now leads back to the second. The walk still has to end and name each of
  // them once.
  EXPECT_THAT(Referenced(part), ElementsAre(5, 6, 1, 2, 3, 7));
}

TEST_F(AssemblyRecords, FieldsOfConfigurations) {
  Add();
  const auto base = Add<CONFG_configuration>(), current = Add<CONFG_configuration>();
  const auto cache = Add<CONFG_position_cache>();
  const auto positionSet = Add<CONFG_instance_position_set>();
  const auto places = Add<OM_tag_int_map>();
  const auto components = Add<OM_tag_object_map>();
  const auto configurations = Add<OM::HashSet>(), positionSets = Add<OM::HashSet>();
  const auto part = Add<OCC_part>();

  current->Init(positionSet, components, "B", base);
  // The base, given last to Init, is written first. It isn't named below, unlike the position set
  // 4 and the components 6.
  const std::string ofConfiguration = "01 00*3 04 00*3 06 00*3 03 02 00*3 42 00 01 00*3 FF*8 00*5";
  ExpectFields(*current, ofConfiguration, ofConfiguration);
  EXPECT_THAT(Referenced(*current), ElementsAre(4, 6));

  CONFG_instance_position_set derived;
  derived.Init(places, positionSet, cache);
  const std::string ofPositionSet = "01 00*3 05 00*3 04 00*3 03 00*3";
  ExpectFields(derived, ofPositionSet, ofPositionSet);
  EXPECT_THAT(Referenced(derived), ElementsAre(5));

  CONFG_manager manager;
  manager.Init(configurations, positionSets, cache, base, current, part);
  // The current configuration, number 2, is written twice and before its base 1, but named once.
  // The part 9 is written and not named.
  const std::string ofManager = "07 00*3 08 00*3 03 00*3 02 00*3 02 00*3 01 00*3 09 00*3 FF*4";
  ExpectFields(manager, ofManager, ofManager);
  EXPECT_THAT(Referenced(manager), ElementsAre(7, 8, 3, 2, 1));
}

TEST_F(AssemblyRecords, FieldsOfAComponentInAConfiguration) {
  Add();
  const auto configuration = Add<CONFG_configuration>();
  const auto instance = Add<OCC_instance>();
  CONFG_component_data component;
  component.Init(configuration, instance, false);
  component.text = "C";
  component.partLink = Add();
  const std::string text = "03 02 00*3 43 00 ";
  // Format 45 puts the text before the links 1 and 3, format 60 behind them.
  ExpectFields(component, "FF*4 " + text + "01 00*3 03 00*3 FF*6 02 00*3 00*4 00*4 06 00*3 00*4",
               "01 00*3 03 00*3 FF*4 " + text + "FF*6 02 00*3 06 00*3 00*4 00*12");

  // With true, two numbers become -1 that were 0 and 6 before. Format 60 writes them in the
  // opposite order to format 45. The text and the part link survive the second Init.
  component.Init(configuration, instance, true);
  ExpectFields(component, "FF*4 " + text + "01 00*3 03 00*3 FF*6 02 00*3 FF*4 00*4 FF*4 00*4",
               "01 00*3 03 00*3 FF*4 " + text + "FF*6 02 00*3 FF*4 FF*4 00*12");
}

TEST_F(AssemblyRecords, PositionsOfComponents) {
  CONFG_position_cache cache;
  cache.AddPosition({});
  cache.AddPosition(placement);
  // A position takes nine numbers: the first two axes and the shift. The third axis and the scale
  // 7 are left out.
  EXPECT_THAT(cache.positions, ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, -1, 0, 0, 1, 2, 3));
  // Leaves a single number, the double 1, to keep the expected bytes short.
  cache.positions.resize(1);
  cache.map = Add<OM_int_map>();
  const std::string fields = "01 01 00*3 00*6 F0 3F 01 02 00*3 01 00*3 01 00*3 00*4 02 00*3";
  ExpectFields(cache, fields, fields);
}

TEST_F(AssemblyRecords, ComponentOrders) {
  Assy::Core::OrderManager manager;
  manager.FillDefaultOrders();
  Add();
  std::string names;
  // The manager made these orders itself. Adding them to the block gives them the numbers 1 to 3,
  // under which their links are written.
  for (const auto& order : manager.orders) names += Add(order.GetTarget())->name.text + " ";
  EXPECT_EQ(names, "Chronological Alphanumeric Alphabetic ");
  EXPECT_THAT(Referenced(manager), ElementsAre(1, 2, 3));
  EXPECT_EQ(manager.attribute.text, "PART_NAME");
  EXPECT_EQ(manager.path.text, "I/Chronological/");

  manager.attribute = "D";
  manager.path = "E";
  // Behind the count 3 and the links 1, 2, 3 stands another link to 1, the chronological order
  // that the default path names too.
  const std::string fields =
      "01 03 00*3 01 00*3 02 00*3 03 00*3 01 00*3 04 02 00*3 44 00 04 02 00*3 45 00 00";
  ExpectFields(manager, fields, fields);
  Assy::Core::Order order("F");
  ExpectFields(order, "04 02 00*3 46 00 00", "04 02 00*3 46 00 00");
}

// Format 45 has no link.
TEST_F(AssemblyRecords, NumbersOfTheInstanceManager) {
  IM::NumberInstanceValue number;
  Add();
  number.value = 1;
  number.link = Add();
  // As the link is number 1, the four zeros in format 45 can't be taken for it.
  ExpectFields(number, "00*6 F0 3F 00*4", "00*6 F0 3F 01 00*3 00*10");
}

}  // namespace
}  // namespace Dtk_Ugw::UGS
