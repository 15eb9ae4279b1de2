// Puts an entity with the given attributes into a part, for tests of what attributes do. The test
// fails unless the part takes it.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "tests/ugw/writer/SampleContent.h"
#include "ugw/writer/meshes/FacetBodies.h"
#include "ugw/writer/session/PartWriting.h"

namespace Sample {

inline void AddCurve(Dtk_Ugw::NewPart& part, const Dtk_CurvePtr& curve, const Dtk_InfoPtr& info) {
  curve->SetInfo(info);
  EXPECT_EQ(AddWire(part, WireBody({curve})), 0);
}

inline void AddDatum(Dtk_Ugw::NewPart& part, const Dtk_BodyPtr& body, const Dtk_InfoPtr& info) {
  body->SetInfo(info);
  EXPECT_EQ(AddWorkGeometry(part, body), 0);
}

// --- Where any entity of the kind will do ---

inline void AddSolid(Dtk_Ugw::NewPart& part, const Dtk_InfoPtr& info) {
  EXPECT_EQ(AddParasolidBuffer(part, Cube(10), info), 0);
}

inline void AddMesh(Dtk_Ugw::NewPart& part, const Dtk_InfoPtr& info) {
  const Dtk_meshPtr mesh = SquareMesh(1);
  mesh->SetInfo(info);
  EXPECT_EQ(AddFacetBodies(part, mesh), 0);
}

inline void AddJt(Dtk_Ugw::NewPart& part, const Dtk_InfoPtr& info) {
  EXPECT_EQ(AddJtBody(part, std::vector<std::byte>(8), info), 0);
}

inline void AddLine(Dtk_Ugw::NewPart& part, const Dtk_InfoPtr& info) {
  AddCurve(part, Dtk_Line::Create({0, 0, 0}, {1, 2, 3}), info);
}

inline void AddPoint(Dtk_Ugw::NewPart& part, const Dtk_InfoPtr& info) {
  const Dtk_PointPtr point = Dtk_Point::Create(1, 2, 3);
  point->SetInfo(info);
  EXPECT_EQ(AddWire(part, WireBody({}, {point})), 0);
}

inline void AddWorkAxis(Dtk_Ugw::NewPart& part, const Dtk_InfoPtr& info) {
  AddDatum(part, LineBody(), info);
}

inline void AddSystem(Dtk_Ugw::NewPart& part, const Dtk_InfoPtr& info) {
  const auto system = AxisSystem();
  system->SetInfo(info);
  EXPECT_EQ(AddAxisSystem(part, system), 0);
}

}  // namespace Sample
