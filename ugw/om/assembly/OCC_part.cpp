/*
 * Fills, stores and walks the main object of the assembly block. ChainOccurrences links the
 * occurrences through their owners, and CollectReferencedObjects later follows that chain from the
 * root to report each of them. An occurrence that is left out of the chain is therefore not
 * reported from here.
 */
#include "ugw/om/assembly/OCC_part.h"

#include <unordered_set>

#include "ugw/om/assembly/ComponentOrders.h"
#include "ugw/om/assembly/Configurations.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/collections/Sets.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void OCC_part::Init(ShaPtr<OCC_instance> instance, ShaPtr<OCC_part_occurrence> root,
                    ShaPtr<OM::OldHashSet> references, ShaPtr<CONFG_manager> configurations,
                    ShaPtr<Assy::Core::OrderManager> orders) {
  versionMin = versionMax = 1;
  firstInstance = std::move(instance);
  rootOccurrence = std::move(root);
  partReferences = std::move(references);
  configurationManager = std::move(configurations);
  orderManager = std::move(orders);
}

void OCC_part::ChainOccurrences(const std::vector<ShaPtr<OCC_part_occurrence>>& occurrences) {
  // For the root, A and B, the root's owner becomes A and A's owner becomes B, while B keeps the
  // owner it has. With fewer than two occurrences nothing happens.
  for (size_t i = 1; i < occurrences.size(); ++i) occurrences[i - 1]->SetOwner(occurrences[i]);
}

void OCC_part::Serialize(Flux& f) {
  const auto zero = constant<int8_t>(0);
  // An empty link is stored as -1 in four bytes.
  const auto links = [](size_t count) { return constants<int32_t>(-1, count); };  // empty ones

  VersionedObject::Serialize(f);
  f(firstInstance, rootOccurrence, zero, links(2), constants<int8_t>(0, 3), links(4));
  f(constants<int8_t>(0, 2), links(1), zero, partReferences, links(4), constants<int8_t>(0, 2));
  f(configurationManager, zero, links(2), zero);
  // Format 60 has the order manager and one more empty link here, format 49 a single zero byte,
  // and format 45 neither.
  if (f.format() == 60) f(orderManager, links(1));
  if (f.format() == 49) f(zero);
  f(links(1), constant<int16_t>(-1), constant<int32_t>(0), constant<int8_t>(1));
}

void OCC_part::CollectReferencedObjects(ReferencedObjects& objects) const {
  objects.Add(partReferences, configurationManager);
  std::unordered_set<const Serializable*> visited;  // a damaged chain may run in circles
  // The walk ends at an empty owner or at the first occurrence met again, since insert then
  // reports that nothing was added.
  for (ShaPtr<RM_entity> occurrence = rootOccurrence.GetTarget();
       occurrence && visited.insert(occurrence.get()).second;
       occurrence = occurrence->owner.GetTarget()) {
    objects.Add(occurrence);
  }
  objects.Add(orderManager);
}

}  // namespace Dtk_Ugw::UGS
