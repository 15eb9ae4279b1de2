// The smallest entity of each kind, for tests of what their attributes do, and a look into the
// records that come of them.
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

#include "sources/util/Dtk_AxisSystem.h"
#include "sources/util/Dtk_Info.h"
#include "tests/ugw/writer/SampleContent.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/xt/graph/SampleBodies.h"
#include "ugw/om/base/RM_entity.h"
#include "ugw/writer/FacetBodies.h"
#include "ugw/writer/PartWriting.h"

namespace Dtk_Ugw::SmallContent {

// With a name, which the record gets, and with texts under keys.
inline Dtk_InfoPtr Info(const char* name,
                        std::initializer_list<std::pair<const char*, const char*>> texts = {}) {
  const Dtk_InfoPtr info = Dtk_Info::Create();
  info->SetName(name);
  info->AddAttribute("NXNAME", Dtk_string(name));
  for (const auto& [key, text] : texts) info->AddAttribute(key, Dtk_string(text));
  return info;
}

inline void AddSolid(NewPart& part, const Dtk_InfoPtr& info) {
  EXPECT_EQ(AddParasolidBuffer(part, SketchedBox(), info), 0);
}

inline void AddMesh(NewPart& part, const Dtk_InfoPtr& info) {
  const Dtk_meshPtr mesh = Sample::Square(1);
  mesh->SetInfo(info);
  EXPECT_EQ(AddFacetBodies(part, mesh), 0);
}

inline void AddJt(NewPart& part, const Dtk_InfoPtr& info) {
  EXPECT_EQ(AddJtBody(part, std::vector<std::byte>(8), info), 0);
}

inline void AddLine(NewPart& part, const Dtk_InfoPtr& info) {
  const Dtk_LinePtr line = Dtk_Line::Create({0, 0, 0}, {1, 2, 3});
  line->SetInfo(info);
  EXPECT_EQ(AddWire(part, WireBody({line})), 0);
}

inline void AddWorkAxis(NewPart& part, const Dtk_InfoPtr& info) {
  const Dtk_BodyPtr body = Sample::Line({0, 0, 0}, {1, 2, 3});
  body->SetInfo(info);
  EXPECT_EQ(AddWorkGeometry(part, body), 0);
}

inline void AddPoint(NewPart& part, const Dtk_InfoPtr& info) {
  const Dtk_PointPtr point = Dtk_Point::Create(1, 2, 3);
  point->SetInfo(info);
  EXPECT_EQ(AddWire(part, WireBody({}, {point})), 0);
}

// The name of a record; the class for one without.
inline std::string Label(const ShaPtr<Serializable>& object) {
  const auto record = std::dynamic_pointer_cast<UGS::RM_entity>(object);
  if (!record) return "no record";
  const std::string name = Stored::NameOf(*record);
  return name.empty() ? std::string(record->GetClassName()) : name;
}

using Labels = std::vector<std::string>;

template <class Records>
Labels LabelsOf(const Records& records) {
  Labels labels;
  for (const auto& record : records) labels.push_back(Label(record));
  return labels;
}

// Those of the records that the first area of this code links, be it one or several.
inline Labels Linked(const UGS::RM_entity& record, uint32_t code) {
  return LabelsOf(Stored::LinksOf(record, static_cast<int32_t>(code)));
}

}  // namespace Dtk_Ugw::SmallContent
