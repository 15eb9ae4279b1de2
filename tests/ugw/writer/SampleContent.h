// Small things for a host to hand to the writer.
#pragma once

#include <cstddef>
#include <vector>

#include "framework/SolidSketch.h"
#include "sources/util/mesh/Dtk_mesh_face.h"
#include "tests/ugw/writer/ModelBodies.h"

namespace Sample {

// Transmit data; from the origin to this length in millimetres.
inline std::vector<std::byte> Cube(double length) {
  ZEK::SolidSketch sketch;
  sketch.Box({0, 0, 0}, {length, length, length});
  return sketch.Transmit(ZEK::TransmitVersion::k18);
}

inline Dtk_BodyPtr Line(const Dtk_pnt& start, const Dtk_pnt& end) {
  return Dtk_Ugw::WireBody({Dtk_Line::Create(start, end)});
}

// Two triangles in one face.
inline Dtk_meshPtr Square(double length) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition);
  for (const Dtk_pnt& corner :
       {Dtk_pnt(0, 0, 0), {length, 0, 0}, {length, length, 0}, {0, length, 0}}) {
    mesh->AddVertex({.position = corner});
  }
  mesh->AddMeshFace();
  mesh->GetMeshFace(0)->AddTriangleFan({0, 1, 2, 3});
  return mesh;
}

}  // namespace Sample
