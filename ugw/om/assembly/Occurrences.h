// The components of an assembly.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "ugw/om/base/RM_displayable_entity.h"
#include "ugw/serial/Dates.h"

namespace Dtk_Ugw::UGS {

struct OCC_part_reference;

// A placement as a matrix, row by row: the axes and the origin are its columns. There is no scale.
struct OCCMatrix {
  OCCMatrix(const Dtk_transfo& placement = {});

  FixedSizeTab<double, 16> values;

  void Serialize(Flux& f) { f(values); }
};

// A component at one place in the assembly, at whatever depth. The assembly itself is the root of
// the tree of occurrences.
struct OCC_part_occurrence : Named<"UGS::OCC_part_occurrence", RM_displayable_entity> {
  OCC_part_occurrence();

  enum Flags : int16_t { kHasColor = 1, kHasLayer = 2, kHasTranslucency = 0x100 };

  OCCMatrix matrix;                              // in the assembly
  StrongLink<OCC_part_occurrence> child;         // the first one
  StrongLink<OCC_part_occurrence> right;         // the next child of the parent
  StrongLink<OCC_part_occurrence> pred;          // the parent
  UgString<3> name;                              // "None" for all but the root
  StrongLink<OM::StorableObject> componentData;  // of a direct component, else an extern link node
  StrongLink<OM::StorableObject> instance;       // likewise
  StrongLink<OCC_part_reference> partReference;
  UGDate date;
  int16_t flags = 0;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

// A direct component.
struct OCC_instance : Named<"UGS::OCC_instance", RM_entity> {
  OCCMatrix matrix;
  StrongLink<OM::StorableObject> partLink;  // extern link node of the main object of its part
  StrongLink<OCC_instance> next, previous;
  UgString<3> inherited, identity, name;
  int32_t numInstance = 0;  // of the part among those of the assembly

  void Init(std::string_view partIdentity, ShaPtr<OM::StorableObject> part, int32_t partNumber);

  void Serialize(Flux& f) override;
};

namespace OCC {

// The form of all formats but 45.
struct BasicInstance : Named<"UGS::OCC::BasicInstance", OCC_instance> {};

}  // namespace OCC

}  // namespace Dtk_Ugw::UGS
