// A mesh whose triangles lie in the part's JT data.
#pragma once

#include "ugw/om/facet/FacetRecords.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

namespace Solid {
struct Face;
}

namespace Facet {

// The base of bodies that are shown in place of the part's own.
struct DisplayBodyBase : Named<"UGS::Facet::DisplayBodyBase", OM::TaggedObject> {};

namespace JT {

// A level of detail.
struct BodyLOD : Named<"UGS::Facet::JT::BodyLOD", OM::SubObject> {
  BodyLOD() = default;
  explicit BodyLOD(int32_t color);

  JLTab<PersistantIDLink<Solid::Face>> faces;
  JLTab<int32_t> first, colors, third;
  JLTab<int32_t> fourth, fifth;  // format 60 only
  FixedSizeTab<float, 6> tolerances;
  UnreadData<6> rest;

  void Serialize(Flux& f) override;
};

struct Body : Named<"UGS::Facet::JT::Body", FACET_body> {
  int32_t mode = 8;
  JLTab<SubBloc<OM::SubObject>> levels;
  UgString<3> name;  // empty in new parts: the body's name is among its record areas
  int32_t lastValue = 5;
  int32_t optionalValue = 0;  // stored with mode 0 only

  // Gives a new body its one level of detail, in the body's colour.
  void Init();

  void Serialize(Flux& f) override;
};

}  // namespace JT

}  // namespace Facet

}  // namespace Dtk_Ugw::UGS
