// Small things for a host to hand to the writer. Benchmarks use them too.
#pragma once

#include <cstddef>
#include <initializer_list>
#include <utility>
#include <vector>

#include "framework/SolidSketch.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/entities/Dtk_AxisSystem.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_MetaData.h"
#include "sources/util/mesh/Dtk_mesh_face.h"
#include "sources/util/surfaces/Dtk_PlaneSurface.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Shell.h"

namespace Sample {

// --- Attributes ---

// With a name, which every kind of record gets, and with texts under keys.
inline Dtk_InfoPtr Info(const char* name,
                        std::initializer_list<std::pair<const char*, const char*>> texts = {}) {
  const Dtk_InfoPtr info = Dtk_Info::Create();
  info->SetName(name);
  info->AddAttribute("NXNAME", Dtk_string(name));
  for (const auto& [key, text] : texts) info->AddAttribute(key, Dtk_string(text));
  return info;
}

// A user attribute; in the category "Modeling Preferences", one of those.
inline Dtk_MetaDataPtr MetaData(const char* title, const char* value, const char* category = "") {
  const Dtk_MetaDataPtr entry =
      Dtk_MetaData::CreateMetaData(MetaDataTypeEnum::TypeUserAttribute, title, value, "STRING");
  entry->SetCategory(category);
  return entry;
}

// --- Solids and meshes ---

// Transmit data; from the origin to this length in millimetres.
inline std::vector<std::byte> Cube(double length) {
  ZEK::SolidSketch sketch;
  sketch.Box({0, 0, 0}, {length, length, length});
  return sketch.Transmit(ZEK::TransmitVersion::k18);
}

// Two triangles in one face.
inline Dtk_meshPtr SquareMesh(double length) {
  const Dtk_meshPtr mesh = Dtk_mesh::Create(kPosition);
  for (const Dtk_pnt& corner :
       {Dtk_pnt(0, 0, 0), {length, 0, 0}, {length, length, 0}, {0, length, 0}}) {
    mesh->AddVertex({.position = corner});
  }
  mesh->AddMeshFace();
  mesh->GetMeshFace(0)->AddTriangleFan({0, 1, 2, 3});
  return mesh;
}

// --- Free curves, points and work geometry ---

// In one more shell.
inline void AddWires(const Dtk_BodyPtr& body, const Dtk_tab<Dtk_CurvePtr>& curves,
                     const Dtk_tab<Dtk_PointPtr>& points = {}) {
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  if (!curves.IsEmpty()) shell->AddWire(curves);
  if (!points.IsEmpty()) shell->AddWirePoints(points);
  body->AddWireShell(shell);
}

inline Dtk_BodyPtr WireBody(const Dtk_tab<Dtk_CurvePtr>& curves,
                            const Dtk_tab<Dtk_PointPtr>& points = {}) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  AddWires(body, curves, points);
  return body;
}

inline Dtk_BodyPtr LineBody(const Dtk_pnt& start = {0, 0, 0}, const Dtk_pnt& end = {1, 2, 3}) {
  return WireBody({Dtk_Line::Create(start, end)});
}

inline Dtk_BodyPtr PointBody(const Dtk_pnt& point = {1, 2, 3}) {
  return WireBody({}, {Dtk_Point::Create(point)});
}

// This surface on one face, in an open shell.
inline Dtk_BodyPtr FaceBody(const Dtk_SurfacePtr& surface) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  const Dtk_FacePtr face = Dtk_Face::Create(body);
  face->SetSurface(surface);
  shell->AddFace(face, Dtk_Orientation::kForward);
  body->AddOpenShell(shell);
  return body;
}

inline Dtk_SmartPtr<Dtk_AxisSystem> AxisSystem(const Dtk_transfo& placement = {}) {
  const auto system = Dtk_AxisSystem::Create();
  system->SetTransfo(placement);
  return system;
}

}  // namespace Sample
