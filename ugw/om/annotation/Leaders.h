// Leaders of annotations, and what annotations are attached to. Those of new parts are lines, see
// AnnotationRecords.h.
#pragma once

#include "ugw/om/base/RM_displayable_entity.h"
#include "ugw/om/geometry/GeometryParms.h"

namespace Dtk_Ugw::UGS {

// --- Leaders ---

namespace Annot {
// Not the OM::VersionedObject that other records derive from: this one is a displayable entity, so
// each leader carries that entity's fields ahead of its own.
struct VersionedObject : Named<"UGS::Annot::VersionedObject", RM_displayable_entity> {};
}  // namespace Annot

struct LEADER : Named<"UGS::LEADER", Annot::VersionedObject> {};

namespace Leader {

// The levels from here to PlainBase add no members; they only give the class chain its names.
struct BaseExtension : Named<"UGS::Leader::BaseExtension", LEADER> {};
struct BaseLeaderOnExtension : Named<"UGS::Leader::BaseLeaderOnExtension", BaseExtension> {};
struct PlainBase : Named<"UGS::Leader::PlainBase", BaseLeaderOnExtension> {};

struct Plain : Named<"UGS::Leader::Plain", PlainBase> {
  // The record order differs from the declaration order: first, link, second, and later point
  // ahead of links.
  int16_t first = 0, second = 0;
  StrongLink<OM::StorableObject> link;
  FixedSizeTab<double, 3> point;
  FixedSizeTab<StrongLink<OM::StorableObject>, 3> links;

  void Serialize(Flux& f) override;
};

}  // namespace Leader

// Derives from TaggedObject and calls no base Serialize, so the record's own part is just the two
// links.
struct ANNOT_leader_ref : Named<"UGS::ANNOT_leader_ref", OM::TaggedObject> {
  StrongLink<OM::StorableObject> first, second;

  void Serialize(Flux& f) override { f(first, second); }
};

// --- What they are attached to ---

namespace Annot {

struct BaseAssociation : Named<"UGS::Annot::BaseAssociation", OM::TaggedObject> {};

struct Association : Named<"UGS::Annot::Association", BaseAssociation> {
  JLTab<StrongLink<OM::StorableObject>> objects;

  void Serialize(Flux& f) override { f(objects); }
};

// A separate family from BaseAssociation above, with fixed numbers ahead of the data in its stored
// classes.
struct BaseAssociativity : Named<"UGS::Annot::BaseAssociativity", OM::TaggedObject> {};
struct ObjectAssociativity : Named<"UGS::Annot::ObjectAssociativity", BaseAssociativity> {};

// Has no link to an object: a fixed -1 stands between the common start of the record and the
// position.
struct ScreenPositionAssociativity
    : Named<"UGS::Annot::ScreenPositionAssociativity", ObjectAssociativity> {
  FixedSizeTab<double, 3> position;

  void Serialize(Flux& f) override;
};

// Starts with the same -1 and 0 as ScreenPositionAssociativity, but goes on with a link.
struct LeaderAssociativity : Named<"UGS::Annot::LeaderAssociativity", BaseAssociativity> {
  StrongLink<OM::StorableObject> object;

  void Serialize(Flux& f) override;
};

// The fields of POINT_parms come first, then the fixed numbers 0 and 1, then the two links.
struct LeaderOriginParms : Named<"UGS::Annot::LeaderOriginParms", POINT_parms> {
  StrongLink<OM::StorableObject> first, second;

  void Serialize(Flux& f) override;
};

}  // namespace Annot

}  // namespace Dtk_Ugw::UGS
