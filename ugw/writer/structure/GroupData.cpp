/*
 * Turns the group names in entity attributes into GROUP records, linked both ways with their
 * members. Attributes are parsed into chains, and a GroupBuilder makes each named group on first
 * sight, links the entity to the innermost group and each group to the next one outwards. Declared
 * groups only wait in the accumulator until BuildGroups, which needs the entity records made
 * before.
 */
#include "ugw/writer/structure/GroupData.h"

#include <algorithm>
#include <set>

#include "ugw/om/facet/FacetRecords.h"
#include "ugw/om/facet/JtBody.h"
#include "ugw/om/geometry/Curves.h"
#include "ugw/om/part/GROUP.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/part/NameLists.h"
#include "ugw/writer/part/RecordAttributes.h"

namespace Dtk_Ugw {
namespace {

// Codes of the links between a group and its members.
constexpr auto kGroupOfMember = static_cast<int32_t>(0xA8010601);
constexpr auto kMemberOfGroup = static_cast<int32_t>(0x88010601);

using Chain = std::vector<Dtk_string>;  // the innermost group first

// Names A, B, an empty one and C give the chains {B, A} and {C}. A chain is opened only when a
// name follows, so empty names in a row or at the end leave no empty chain, and callers may take
// the front.
std::vector<Chain> ParseGroupChains(const Dtk_InfoPtr& info) {
  std::vector<Chain> chains;
  bool beginsChain = true;
  for (Dtk_string& name : GetNameList(info, "NXGROUPS")) {
    if (name.IsEmpty()) {
      beginsChain = true;
      continue;
    }
    if (std::exchange(beginsChain, false)) chains.emplace_back();
    chains.back().push_back(std::move(name));
  }
  for (Chain& chain : chains) std::ranges::reverse(chain);
  return chains;
}

struct Group {
  ShaPtr<UGS::GROUP> record;
  std::set<const Group*> enclosing;  // those that hold it directly
};

// True for the group itself, too.
bool Contains(const Group& outer, const Group& inner) {
  // The search goes outwards from the inner group. A group can lie in several others, so this set
  // keeps it from being visited twice.
  std::set<const Group*> seen = {&inner};
  for (std::vector<const Group*> open = {&inner}; !open.empty();) {
    const Group* const group = open.back();
    open.pop_back();
    if (group == &outer) return true;
    for (const Group* const next : group->enclosing) {
      if (seen.insert(next).second) open.push_back(next);
    }
  }
  return false;
}

void LinkMember(const Group& group, const ShaPtr<UGS::RM_entity>& member) {
  constexpr auto kJoin = UGS::OM::OptPointerValue::kJoin;
  member->GetOptPointerValue().AddLinkRecord(kGroupOfMember, group.record, kJoin);
  group.record->GetOptPointerValue().AddLinkRecord(kMemberOfGroup, member, kJoin);
}

// The link is stored anew for every chain that has it.
void LinkInnerGroup(const Group& outer, Group& inner) {
  // With B already inside A, a chain that puts A inside B is refused here. A link stored before
  // needs no search.
  if (!inner.enclosing.contains(&outer) && Contains(inner, outer)) return;
  inner.enclosing.insert(&outer);
  LinkMember(outer, inner.record);
}

class GroupBuilder {
 public:
  explicit GroupBuilder(NewPart& part) : m_part(part) {}

  // Without a record only the groups are made and linked.
  void AddChains(const ShaPtr<UGS::RM_entity>& record, const Dtk_InfoPtr& info) {
    for (const Chain& chain : ParseGroupChains(info)) {
      Group* inner = &FindOrAdd(chain.front());
      if (record) LinkMember(*inner, record);
      for (size_t i = 1; i < chain.size(); ++i) {
        Group& outer = FindOrAdd(chain[i]);
        LinkInnerGroup(outer, *inner);
        inner = &outer;
      }
    }
  }

 private:
  Group& FindOrAdd(const Dtk_string& name) {
    Group& group = m_groups[name];
    // A missing record marks an entry that operator[] has just made.
    if (group.record) return group;
    group.record = MakeShared<UGS::GROUP>(name.ToUtf8());
    m_part.records->AddToPartTab(UGS::PartList::kGroups, group.record);
    const auto declared = m_part.accum.groups.find(name);
    if (declared != m_part.accum.groups.end()) {
      SetDisplayFromInfo(*group.record, declared->second, m_part.colors.get());
    }
    return group;
  }

  NewPart& m_part;
  // A map, since Group::enclosing and AddChains keep pointers to its elements, which must not move
  // when groups are added.
  std::map<Dtk_string, Group> m_groups;
};

}  // namespace

int SetGroups(NewPart& part, const Dtk_string& name, const Dtk_InfoPtr& attributes) {
  part.accum.groups[name] = attributes;
  return dtkNoError;
}

void BuildGroups(NewPart& part) {
  const FileAccum& accum = part.accum;
  GroupBuilder groups(part);
  for (const auto& body : accum.bodies) groups.AddChains(body.solidBody, body.info);
  for (const FacetBodyItem& body : accum.facetBodies) groups.AddChains(body.topology, body.info);
  for (const Wire& wire : accum.wires) {
    for (const WireCurveItem& curve : wire.curves) groups.AddChains(curve.record, curve.info);
  }
  for (const JtBodyItem& body : accum.jtBodies) groups.AddChains(body.record, body.info);
  // Passes on the chains in a declared group's attributes, not its name: a name that no chain has
  // gets no record.
  for (const auto& [name, info] : accum.groups) groups.AddChains(nullptr, info);
}

}  // namespace Dtk_Ugw
