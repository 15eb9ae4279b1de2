/*
 * Fills and stores the records that say which component is where in each configuration. A
 * configuration links to its position set and to its component map, and the position set leads to
 * the cache that holds the placements as plain numbers. The manager ties the configurations, the
 * position sets and the same kind of cache together. The Init methods only take over links, so the
 * objects have to be made beforehand.
 */
#include "ugw/om/assembly/Configurations.h"

#include "ugw/om/assembly/ExternLinks.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/om/assembly/Occurrences.h"
#include "ugw/om/collections/Maps.h"
#include "ugw/om/collections/Sets.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {

void CONFG_component_data::Init(ShaPtr<CONFG_configuration> owner, ShaPtr<OCC_instance> component,
                                bool ownerIsBase) {
  versionMin = versionMax = 1;
  configuration = std::move(owner);
  instance = std::move(component);
  // The base configuration gets -1 for both numbers, the others get 0 and 6. Just format 45 stores
  // configurationWord; the later formats store value alone.
  configurationWord = ownerIsBase ? -1 : 0;
  value = ownerIsBase ? -1 : 6;
}

void CONFG_component_data::Serialize(Flux& f) {
  const auto none = constant<int32_t>(-1);
  const auto noObject = constant<int16_t>(-1);
  const auto zero = constant<int32_t>(0);

  CONFG_data::Serialize(f);
  // Format 45 has the text ahead of the configuration, the later formats have it after partLink,
  // so the two branches cannot share a common start.
  if (f.format() == 45) {
    f(none, text, configuration, partLink, none, noObject, instance);
    f(configurationWord, zero, value, zero);
  } else {
    f(configuration, partLink, none, text, none, noObject, instance);
    f(value, value == -1 ? none : zero, constants<int8_t>(0, 12));
  }
}

void CONFG_component_data::CollectReferencedObjects(ReferencedObjects& objects) const {
  // The configuration and the instance are not reported here, and partLink only if it leads to an
  // extern link node.
  AddExternLink(objects, partLink);
}

void CONFG_position_cache::AddPosition(const Dtk_transfo& placement) {
  // Each placement takes nine numbers, so in a cache filled only by this method the third one
  // starts at index 18. The Z axis is not stored.
  for (const Dtk_pnt& p :
       {Dtk_pnt(placement.GetXdir()), Dtk_pnt(placement.GetYdir()), placement.GetOrigin()}) {
    positions.insert(positions.end(), {p.x, p.y, p.z});
  }
  // The three members grow together: after two calls on an empty cache there are 18 positions, two
  // uses and a count of 2.
  uses.push_back(1);
  ++count;
}

void CONFG_instance_position_set::Init(ShaPtr<OM_tag_int_map> map,
                                       ShaPtr<CONFG_instance_position_set> parentSet,
                                       ShaPtr<CONFG_position_cache> cache) {
  places = std::move(map);
  parent = std::move(parentSet);
  positionCache = std::move(cache);
}

void CONFG_configuration::Init(ShaPtr<CONFG_instance_position_set> positions,
                               ShaPtr<OM_tag_object_map> map, std::string_view newName,
                               ShaPtr<CONFG_configuration> parentConfiguration) {
  versionMin = versionMax = 1;
  positionSet = std::move(positions);
  components = std::move(map);
  name = newName;
  parent = std::move(parentConfiguration);
}

void CONFG_configuration::Serialize(Flux& f) {
  VersionedObject::Serialize(f);
  f(word, positionSet, components, name, parent, firstLink, secondLink, constants<int8_t>(0, 5));
}

void CONFG_manager::Init(ShaPtr<OM::HashSet> allConfigurations, ShaPtr<OM::HashSet> allPositionSets,
                         ShaPtr<CONFG_position_cache> cache,
                         ShaPtr<CONFG_configuration> baseConfiguration,
                         ShaPtr<CONFG_configuration> currentConfiguration,
                         ShaPtr<OCC_part> partObject) {
  configurations = std::move(allConfigurations);
  positionSets = std::move(allPositionSets);
  positionCache = std::move(cache);
  // The assignment runs from right to left: currentAgain takes over the pointer and current is
  // then set from it, so both lead to the same configuration.
  current = currentAgain = std::move(currentConfiguration);
  base = std::move(baseConfiguration);
  part = std::move(partObject);
}

}  // namespace Dtk_Ugw::UGS
