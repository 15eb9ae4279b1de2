// The points and triangles of a mesh.
#pragma once

#include <span>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"

namespace Dtk_Ugw::UGS {

// --- Triangles ---

struct FACET_topology_data : Named<"UGS::FACET_topology_data", OM::VersionedObject> {
  void Serialize(Flux& f) override;
};

// Every triangle has three corners, one behind the other in the tables of corners.
struct FACET_int_topology_data : Named<"UGS::FACET_int_topology_data", FACET_topology_data> {
  // In the table of corners: there is no triangle behind this edge.
  static constexpr uint32_t kFreeEdge = 1u << 30;

  FACET_int_topology_data() = default;
  // One number of a point and one of a normal for each corner. Points and normals may be numbered
  // differently. The last table depends on the format that the record is made for.
  FACET_int_topology_data(std::span<const uint32_t> points, std::span<const uint32_t> normals,
                          int format);

  JLTab<int32_t> ends;                  // for each triangle the number of corners up to its end
  int32_t count = 0;                    // of the triangles
  StrongLink<OM::StorableObject> body;  // an extern link node for the FACET_topology
  JLTab<uint32_t> points, normals;      // for each corner
  // For each corner: in format 45 its place in the triangle, later the triangle behind the edge
  // from here to the next corner.
  JLTab<uint32_t> corners;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(body); }

 private:
  void SerializeCounts45(Flux& f);
  void SerializeLaterCounts(Flux& f);
};

// --- Points ---

struct FACET_model_data : Named<"UGS::FACET_model_data", OM::VersionedObject> {
  FixedSizeTab<double, 3> tolerances = {1e-8, 5e-5, 5e-5};
  StrongLink<FACET_int_topology_data> topology;
  StrongLink<OM::StorableObject> model;  // an extern link node for the FACET_model
  int32_t pointCount = 0, normalCount = 0, thirdCount = 0;

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(model, topology);
  }
};

// Coordinates in metres, three for each point and normal.
struct FACET_float_model_data : Named<"UGS::FACET_float_model_data", FACET_model_data> {
  FACET_float_model_data() = default;
  FACET_float_model_data(std::span<const Dtk_pnt> points, std::span<const Dtk_dir> normals);

  JLTab<float> points, normals, third;

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS
