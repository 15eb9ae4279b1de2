// The block of expressions of the seed part: sets and a group, all without entries.
#include "ugw/om/collections/Sets.h"
#include "ugw/om/feature/ESS_part.h"
#include "ugw/om/geometry/Expressions.h"
#include "ugw/serial/Constants.h"
#include "ugw/writer/seed/SeedPart_Blocks.h"

namespace Dtk_Ugw::Seed {
namespace {

using namespace UGS;

constexpr const char* kDefaultGroup = "Default Group";

// An open part carries it as bytes. The manager's number in them stays right, since nothing is ever
// added to this block.
struct ExpGroup : Named<"UGS::ExpKf::ExpGroup", OM::VersionedObject> {
  UgString<4> name = kDefaultGroup;
  StrongLink<ExpKf::ExpGroupManager> manager;

  void Serialize(Flux& f) override {
    const auto noTable = constant<int8_t>(0);
    VersionedObject::Serialize(f);
    f(name, noTable, manager, noTable, constant<int8_t>(0));
  }
};

template <class Set>
ShaPtr<Set> NewEmptySet() {
  auto set = MakeShared<Set>();
  set->count = 0;
  set->slotCount = static_cast<int32_t>(OM::CountSlots(0));
  return set;
}

ShaPtr<OM::OldHashSet> NewEmptySet(const std::array<const char*, 4>& functions) {
  auto set = NewEmptySet<OM::OldHashSet>();
  for (size_t i = 0; i < functions.size(); ++i) set->functions[i].bytes = functions[i];
  return set;
}

ShaPtr<ExpKf::ExpGroupManager> MakeGroupManager() {
  auto manager = MakeShared<ExpKf::ExpGroupManager>();
  const auto group = MakeShared<ExpGroup>();
  manager->versionMin = manager->versionMax = group->versionMin = group->versionMax = 1;
  manager->groups = {group};
  manager->names = {kDefaultGroup, kDefaultGroup};
  group->manager = manager;
  return manager;
}

}  // namespace

ShaPtr<OM::VersionedObject> MakeExpressions(int format) {
  auto part = MakeShared<ESS_part>();
  part->expressionsByName =
      NewEmptySet({"EXP_lookup_exp", "EXP_compare_exps", "EXP_hash_string", "EXP_hash_exp"});
  part->expressions = NewEmptySet<OM::HashSet>();
  if (format == 45) {
    part->fileReferences = NewEmptySet({"EXP_lookup_file_ref", "EXP_compare_file_refs",
                                        "EXP_hash_file_name", "EXP_hash_file_ref"});
  } else {
    part->groupManager = MakeGroupManager();
  }
  return part;
}

}  // namespace Dtk_Ugw::Seed
