// The expressions of a part. They are carried, never made.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/SubBloc.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS {

struct EXP_generic : Named<"UGS::EXP_generic", OM::VersionedObject> {};

// Holds the members of both layouts. One pass through Serialize touches only the set of its
// format, so the other set keeps what it had.
struct EXP_expression : Named<"UGS::EXP_expression", EXP_generic> {
  double value = 0;
  SubBloc<OM::SubObject> definition;

  // Format 45.
  FixedSizeTab<UgString<3>, 2> texts;  // name and formula
  JLTab<StrongLink<OM::StorableObject>> objects;
  int32_t number = 0;
  int8_t flagA = 0, flagB = 0;

  // The others.
  FixedSizeTab<UgString<4>, 2> utf8Texts;
  FixedSizeTab<int32_t, 6> numbers;

  StrongLink<OM::StorableObject> link;

  // Declaration order is not data order: in format 45 the value comes after the flags.
  void Serialize(Flux& f) override;
};

namespace ExpKf {

struct ExpGroupManager : Named<"UGS::ExpKf::ExpGroupManager", OM::VersionedObject> {
  JLTab<StrongLink<OM::StorableObject>> groups;
  FixedSizeTab<UgString<4>, 2> names;

  void Serialize(Flux& f) override;
  // Names are plain text, so the groups are the only links to report.
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(groups); }
};

}  // namespace ExpKf

}  // namespace Dtk_Ugw::UGS
