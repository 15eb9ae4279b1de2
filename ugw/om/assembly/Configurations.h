// The configurations of an assembly: which component is where in each of them.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS {

struct CONFG_configuration;
struct OCC_instance;
struct OCC_part;
struct OM_int_map;
struct OM_tag_int_map;
struct OM_tag_object_map;
namespace OM {
struct HashSet;
}

struct CONFG_data : Named<"UGS::CONFG_data", OM::VersionedObject> {};

// A direct component in one configuration.
struct CONFG_component_data : Named<"UGS::CONFG_component_data", CONFG_data> {
  UgString<3> text;
  StrongLink<CONFG_configuration> configuration;
  // Extern link node of the component's own configuration, if it has components itself.
  StrongLink<OM::StorableObject> partLink;
  StrongLink<OCC_instance> instance;
  int32_t configurationWord = 0;  // format 45
  int32_t value = 6;

  void Init(ShaPtr<CONFG_configuration> owner, ShaPtr<OCC_instance> component, bool ownerIsBase);

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

// The placements of the direct components.
struct CONFG_position_cache : Named<"UGS::CONFG_position_cache", OM::TaggedObject> {
  JLTab<double> positions;  // X axis, Y axis and origin of each
  JLTab<int32_t> uses;      // 1 for each
  StrongLink<OM_int_map> map;
  int32_t count = 0;

  void AddPosition(const Dtk_transfo& placement);

  void Serialize(Flux& f) override { f(positions, uses, map, count); }
};

struct CONFG_position_set : Named<"UGS::CONFG_position_set", OM::TaggedObject> {};

// The place of each instance in the position cache.
struct CONFG_instance_position_set : Named<"UGS::CONFG_instance_position_set", CONFG_position_set> {
  int32_t partObject = 1;  // its number in every block
  StrongLink<OM_tag_int_map> places;
  StrongLink<CONFG_instance_position_set> parent;
  StrongLink<CONFG_position_cache> positionCache;

  void Init(ShaPtr<OM_tag_int_map> map, ShaPtr<CONFG_instance_position_set> parentSet,
            ShaPtr<CONFG_position_cache> cache);

  void Serialize(Flux& f) override { f(partObject, places, parent, positionCache); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(places); }
};

// The base configuration has neither name nor parent. The others derive from it.
struct CONFG_configuration : Named<"UGS::CONFG_configuration", OM::VersionedObject> {
  int32_t word = 1;
  StrongLink<CONFG_instance_position_set> positionSet;
  StrongLink<OM_tag_object_map> components;
  UgString<3> name;
  StrongLink<CONFG_configuration> parent;
  StrongLink<OM::StorableObject> firstLink, secondLink;

  void Init(ShaPtr<CONFG_instance_position_set> positions, ShaPtr<OM_tag_object_map> map,
            std::string_view newName, ShaPtr<CONFG_configuration> parentConfiguration);

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(positionSet, components);
  }
};

struct CONFG_manager : Named<"UGS::CONFG_manager", OM::TaggedObject> {
  StrongLink<OM::HashSet> configurations, positionSets;
  StrongLink<CONFG_position_cache> positionCache;
  StrongLink<CONFG_configuration> current, currentAgain, base;
  StrongLink<OCC_part> part;
  StrongLink<OM::StorableObject> link;

  void Init(ShaPtr<OM::HashSet> allConfigurations, ShaPtr<OM::HashSet> allPositionSets,
            ShaPtr<CONFG_position_cache> cache, ShaPtr<CONFG_configuration> baseConfiguration,
            ShaPtr<CONFG_configuration> currentConfiguration, ShaPtr<OCC_part> partObject);

  void Serialize(Flux& f) override {
    f(configurations, positionSets, positionCache, current, currentAgain, base, part, link);
  }
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(configurations, positionSets, positionCache, current, base);
  }
};

}  // namespace Dtk_Ugw::UGS
