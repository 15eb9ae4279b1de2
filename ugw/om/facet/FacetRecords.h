// The records that stand for a mesh among those of the part. The triangles lie in a block of their
// own, see FacetData.h, or in the part's JT data, see JtBody.h.
#pragma once

#include "ugw/om/base/RM_displayable_entity.h"

namespace Dtk_Ugw::UGS {

struct VIEW_base;

struct FACET_body : Named<"UGS::FACET_body", RM_displayable_entity> {};

// A mesh that is shown.
struct FACET_topology : Named<"UGS::FACET_topology", FACET_body> {
  StrongLink<VIEW_base> view;                // format 45 only; none in new parts
  StrongLink<OM::StorableObject> facetData;  // an extern link node for the FACET_int_topology_data

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(facetData);
  }
};

// Its points.
struct FACET_model : Named<"UGS::FACET_model", RM_entity> {
  StrongLink<OM::StorableObject> facetData;  // an extern link node for the FACET_float_model_data

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(facetData);
  }
};

}  // namespace Dtk_Ugw::UGS
