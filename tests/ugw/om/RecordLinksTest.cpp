// What every record class does with its links: which objects it brings into the file, in which
// order, and that it lets go of all of them.
#include <gmock/gmock.h>

#include <cstring>

#include "tests/ugw/om/RecordBlock.h"
#include "ugw/om/assembly/ComponentOrders.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/collections/Maps.h"
#include "ugw/om/collections/Sets.h"
#include "ugw/om/display/DisplayRecords.h"
#include "ugw/om/geometry/Expressions.h"
#include "ugw/om/material/Units.h"
#include "ugw/om/part/ReferenceSets.h"
#include "ugw/om/view/Layouts.h"

namespace Dtk_Ugw::UGS {
namespace {

using Numbers = std::vector<int32_t>;

// Some classes name an object only when it is an extern link node.
struct Target : Named<"ExternLinkNodes", OM::StorableObject> {};

// A copy of a record in which each link leads to an object of its own. These are numbered from 0
// on, in the order in which the links stand in a file.
class LinkedCopy : private RecordBlock {
 public:
  LinkedCopy(Serializable& original, int format)
      : m_class(*FindClass(original.GetClassName())), m_format(format) {
    std::vector<std::byte> bytes = Written(original, format, *this);
    for (size_t place = 0; place + sizeof(int32_t) <= bytes.size(); ++place) TryLink(bytes, place);
    Read(bytes);
  }

  size_t LinkCount() const { return objects.size(); }

  Numbers Referenced() {
    ReferencedObjects referenced;
    dynamic_cast<const OM::MethodicObject&>(*m_record).CollectReferencedObjects(referenced);
    Numbers numbers;
    for (const auto& object : referenced.Get()) numbers.push_back(IndexOf(*object));
    return numbers;
  }

  Numbers HeldAfterRelease() {
    ReleaseGraph({m_record});
    Numbers numbers;
    for (const auto& object : objects) {
      if (object->ReferenceCount() > 1) numbers.push_back(IndexOf(*object));
    }
    return numbers;
  }

 private:
  // Where -1 stands, the next number is put. It stays if the record takes it for a link.
  void TryLink(std::vector<std::byte>& bytes, size_t place) {
    constexpr int32_t kNoLink = -1;
    if (std::memcmp(&bytes[place], &kNoLink, sizeof kNoLink) != 0) return;
    const auto number = static_cast<int32_t>(objects.size());
    std::memcpy(&bytes[place], &number, sizeof number);
    objects.push_back(MakeShared<Target>());
    if (Read(bytes) && m_askedFor == objects.size()) return;
    objects.pop_back();
    std::memcpy(&bytes[place], &kNoLink, sizeof kNoLink);
  }

  bool Read(std::span<const std::byte> bytes) try {
    m_askedFor = 0;
    m_record = m_class.make();
    RFlux f(bytes, m_format, this);
    f(*m_record);
    return f.Left() == 0;
  } catch (const FluxError&) {
    return false;
  }

  ShaPtr<Serializable> Object(int32_t index) override {
    ++m_askedFor;
    return RecordBlock::Object(index);
  }

  const ClassEntry& m_class;
  int m_format;
  size_t m_askedFor = 0;
  ShaPtr<Serializable> m_record;
};

ShaPtr<Serializable> New(std::string_view name) { return FindClass(name)->make(); }

// A new record with tables or sub-objects in it.
template <class T>
ShaPtr<Serializable> With(void (*fill)(T&)) {
  const auto record = MakeShared<T>();
  fill(*record);
  return record;
}

struct Row {
  ShaPtr<Serializable> record;
  int format;
  size_t links;
  Numbers referenced;
};

// Link 0 of an entity leads to the next one of its list.
std::vector<Row> Rows() {
  return {
      {New("UGS::OM::RootObject"), 60, 1, {0}},
      {New("UGS::RM_part"), 60, 1, {0}},
      {New("UGS::Assy::ReferenceSet"), 60, 4, {1, 2, 3}},
      {With<CSET>([](auto& r) { r.firstLinks.resize(2), r.members.resize(2); }), 60, 5, {3, 4}},

      {New("UGS::CM_NODE"), 60, 3, {2}},
      {New("UGS::BREF"), 60, 4, {3}},
      {New("UGS::FACE_REFERENCE"), 45, 5, {4}},
      {New("UGS::FACE_REFERENCE"), 60, 4, {3}},
      {New("UGS::EDGE_REFERENCE"), 45, 6, {5}},
      {New("UGS::EDGE_REFERENCE"), 60, 5, {4}},
      {New("UGS::FEATURE_RECORD"), 45, 5, {3, 1, 4}},
      {New("UGS::FEATURE_RECORD"), 60, 4, {1, 2, 3}},
      {New("UGS::CM_part"), 45, 12, {11, 2, 1}},
      {New("UGS::CM_part"), 60, 6, {5}},
      {New("UGS::ABC_feature_parms"), 60, 1, {0}},
      {New("UGS::BCURVE_feature_parms"), 60, 1, {0}},
      {New("UGS::DATUM_CSYS_PARMS"), 60, 8, {0, 1}},
      {New("UGS::ESS_part"), 45, 7, {3, 4, 5}},
      {New("UGS::ESS_part"), 60, 8, {3, 4, 5, 7}},
      {With<ExpKf::ExpGroupManager>([](auto& r) { r.groups.resize(2); }), 60, 2, {0, 1}},

      {New("UGS::OM::IntIntToObjectMap"), 60, 1, {0}},
      {With<OM::HashSet>([](auto& r) { r.slots.resize(2); }), 60, 2, {}},
      {With<OM::OldHashSet>([](auto& r) { r.slots.resize(2); }), 60, 2, {0, 1}},
      {With<OM_int_object_map>([](auto& r) { r.values.resize(2); }), 60, 2, {0, 1}},
      {With<OM_string_object_map>([](auto& r) { r.values.resize(2); }), 60, 2, {}},
      {With<OM_tag_int_map>([](auto& r) { r.keys.resize(2); }), 60, 2, {0, 1}},
      {With<OM_tag_object_map>([](auto& r) { r.keys.resize(1), r.values.resize(1); }), 60, 2, {1}},

      {New("UGS::OCC_part"), 60, 5, {2, 3, 4}},
      {New("UGS::OCC_part_occurrence"), 60, 7, {5, 4}},
      {New("UGS::OCC_part_reference"), 60, 2, {1}},
      {New("UGS::CONFG_component_data"), 60, 3, {1}},
      {New("UGS::CONFG_configuration"), 60, 5, {0, 1}},
      {New("UGS::CONFG_instance_position_set"), 60, 3, {0}},
      {New("UGS::CONFG_manager"), 60, 8, {0, 1, 2, 3, 5}},
      {With<Assy::Core::OrderManager>([](auto& r) { r.orders.resize(2); }), 60, 3, {0, 1}},

      {New("UGS::ANN_LABEL"), 45, 2, {1}},
      {New("UGS::Annot::BasicNote"), 60, 2, {1}},
      {New("UGS::Annot::LabelObject"), 60, 2, {1}},
      {New("UGS::Annot::CalloutPreferences"), 60, 2, {0, 1}},
      {New("UGS::Annot::DimensionPreferences"), 60, 2, {0, 1}},
      {New("UGS::Annot::Root"), 60, 3, {1, 2}},
      {New("UGS::PMI_root"), 45, 2, {1}},
      {New("UGS::PMI::Root"), 60, 4, {1, 2}},
      {New("UGS::DRAWINGS_root"), 60, 3, {1, 2}},
      {New("UGS::Diagramming::ModuleRoot"), 60, 6, {1, 2, 3, 4, 5}},

      {New("UGS::DISPLAY_root"), 45, 2, {}},
      {With<DISPLAY_root>(
           [](auto& r) { r.displayBodies = MakeShared<Display::DisplayBodyContainer>(); }),
       60,
       3,
       {1}},
      {New("UGS::LAYOUT_base"), 60, 2, {}},
      {With<LAYOUT_canned>([](auto& r) { r.caches.resize(3); }), 60, 5, {1}},
      {New("UGS::LAYOUT_layout_cache"), 60, 2, {0}},

      {New("UGS::FACET_topology"), 45, 3, {2}},
      {New("UGS::FACET_model"), 60, 2, {1}},
      {New("UGS::FACET_float_model_data"), 60, 2, {1, 0}},
      {New("UGS::FACET_int_topology_data"), 60, 1, {0}},

      {New("UGS::UNIT_root"), 45, 2, {1}},
      {With<UNIT_measures_table>([](auto& r) { r.measures.resize(2); }), 45, 2, {0, 1}},
      {With<UNIT_measure>([](auto& r) { r.types.resize(2); }), 45, 2, {0, 1}},
      {New("UGS::Part::Unit::Root"), 60, 2, {1}},
      {With<Part::Unit::MeasuresTable>([](auto& r) { r.measures.resize(2); }), 60, 2, {}},
  };
}

// The order decides the numbers of the objects in a file. Where it depends on the class of what is
// linked, as in chains, the tests of the family go on.
TEST(RecordLinks, ReferencedObjects) {
  for (const auto& [record, format, links, referenced] : Rows()) {
    SCOPED_TRACE(std::string(record->GetClassName()) + " in format " + std::to_string(format));
    LinkedCopy copy(*record, format);
    EXPECT_EQ(copy.LinkCount(), links);
    EXPECT_EQ(copy.Referenced(), referenced);
    EXPECT_THAT(copy.HeldAfterRelease(), testing::IsEmpty());
  }
}

TEST(RecordLinks, OtherClassesNameNothingAndAllLetGo) {
  const std::vector<Row> rows = Rows();
  for (const ClassEntry& entry : AllClasses()) {
    if (!entry.make) continue;
    const bool hasRow = std::ranges::any_of(
        rows, [&](const Row& row) { return row.record->GetClassName() == entry.name; });
    for (int format : {45, 60}) {
      SCOPED_TRACE(std::string(entry.name) + " in format " + std::to_string(format));
      LinkedCopy copy(*entry.make(), format);
      EXPECT_TRUE(hasRow || copy.Referenced().empty());
      EXPECT_THAT(copy.HeldAfterRelease(), testing::IsEmpty());
    }
  }
}

}  // namespace
}  // namespace Dtk_Ugw::UGS
