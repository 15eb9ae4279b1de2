// The parameters of datum features. Coordinates are in part units.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "ugw/om/feature/FeatureParms.h"
#include "ugw/serial/SubBloc.h"

namespace Dtk_Ugw::UGS {

struct CM_LIST;

struct DATUM_PARMS : Named<"UGS::DATUM_PARMS", FEATURE_PARMS> {};

struct ABS_DAXIS_PARMS : Named<"UGS::ABS_DAXIS_PARMS", DATUM_PARMS> {
  ABS_DAXIS_PARMS() = default;
  ABS_DAXIS_PARMS(const Dtk_pnt& start, const Dtk_pnt& end);

  FixedSizeTab<double, 3> start, end;

  void Serialize(Flux& f) override;
};

struct ABS_DPLANE_PARMS : Named<"UGS::ABS_DPLANE_PARMS", DATUM_PARMS> {
  // The XY plane of the placement, whose scale doesn't count.
  explicit ABS_DPLANE_PARMS(const Dtk_transfo& placement = {});

  FixedSizeTab<double, 3> origin, xAxis, yAxis, normal;

  void Serialize(Flux& f) override;
};

// An axis system. The extern link nodes of its record and its origin; then those of its axes and
// planes, in the order of the feature's edge and face references.
struct DATUM_CSYS_PARMS : Named<"UGS::DATUM_CSYS_PARMS", DATUM_PARMS> {
  DATUM_CSYS_PARMS() = default;
  // Takes the first six references.
  DATUM_CSYS_PARMS(const ShaPtr<CM_LIST>& faces, const ShaPtr<CM_LIST>& edges,
                   ShaPtr<OM::StorableObject> csys, ShaPtr<OM::StorableObject> origin);

  FixedSizeTab<StrongLink<OM::StorableObject>, 8> links;

  void Serialize(Flux& f) override;
  // The references bring in the others.
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(links[0], links[1]);
  }
};

struct DATUM_PLANE_PARMS : Named<"UGS::DATUM_PLANE_PARMS", DATUM_PARMS> {
  JLTab<SubBloc<OM::SubObject>> subObjects;  // none in a new record

  void Serialize(Flux& f) override;
};

struct DPLANE_CONSTR_PARMS : Named<"UGS::DPLANE_CONSTR_PARMS", DATUM_PLANE_PARMS> {};

// Carried, never made.
template <ClassName Name, size_t N>
struct UnreadDatumParms : Named<Name, DATUM_PARMS> {
  UnreadData<N> data;

  void Serialize(Flux& f) override {
    DATUM_PARMS::Serialize(f);
    f(data);
  }
};

using CYL_ANGLE_DPLANE_PARMS = UnreadDatumParms<"UGS::CYL_ANGLE_DPLANE_PARMS", 25>;
using CYL_DATUM_PLANE_PARMS = UnreadDatumParms<"UGS::CYL_DATUM_PLANE_PARMS", 21>;
using TAN_PAR_DPLANE_PARMS = UnreadDatumParms<"UGS::TAN_PAR_DPLANE_PARMS", 25>;

}  // namespace Dtk_Ugw::UGS
