/*
 * Builds the records of one analysed body: the body's own first, then one for each face and each
 * edge, which all refer back to it. Every record is listed in the part table, and the body's
 * record finally takes the faces and edges as its content. Names, colours and attributes come from
 * the attribute sets in the body, so these must be attached before.
 */
#include "ugw/writer/bodies/SolidBodyRecords.h"

#include <cmath>

#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/part/RecordAttributes.h"

namespace Dtk_Ugw {
namespace {

using Parasolid::SAnalyse::Body;
using Parasolid::SAnalyse::Edge;
using Parasolid::SAnalyse::Face;
using UGS::PartList::kSolids;
namespace Solid = UGS::Solid;

// The host's own name for the body goes before that of the model.
void SetBodyNameFromInfo(UGS::RM_entity& record, const Dtk_InfoPtr& info) {
  SetNameFromInfo(record, info, "NXNAME");
  // Whether the first call has set a name shows only in the record itself.
  const bool isNamed = record.FindValue(UGS::NAMREC::kRecordCode) != nullptr;
  if (!isNamed) SetNameFromInfo(record, info);
}

void SetAttributesFromInfo(NewPart& part, UGS::RM_displayable_entity& record,
                           const Dtk_InfoPtr& info) {
  SetDisplayFromInfo(record, info, part.colors.get());
  SetUserAttributesFromInfo(record, info, part.format());
}

// In percent. A face may be translucent in the colour of its body: then only the data tell it.
uint8_t TranslucencyOf(const Face& face) {
  if (const auto ofColour = GetTranslucency(face.info)) return *ofColour;
  // 0.25 gives 25. The default of -1 and a plain 0 both lead to the unknown value below.
  if (face.translucency > 0) return static_cast<uint8_t>(std::lround(100 * face.translucency));
  return Solid::Face::kUnknownTranslucency;
}

std::optional<Solid::Body::Box> StoredBox(const Dtk_Box& box) {
  if (box.IsEmpty()) return std::nullopt;
  return Solid::Body::Box{{box.min.x, box.min.y, box.min.z}, {box.max.x, box.max.y, box.max.z}};
}

}  // namespace

void BuildSolidBodyRecords(NewPart& part, Body& body) {
  body.solidBody = MakeShared<Solid::Body>(body.block, body.kind);
  part.records->AddToPartTab(kSolids, body.solidBody);

  UGS::OM::StorableObjects content;
  content.reserve(body.faces.size() + body.edges.size());
  // The record comes by value, so after the listing its pointer can be moved into the content.
  const auto add = [&](ShaPtr<Solid::SubBody> record, const Dtk_InfoPtr& info) {
    SetAttributesFromInfo(part, *record, info);
    part.records->AddToPartTab(kSolids, record);
    content.push_back(std::move(record));
  };
  for (Face& face : body.faces) {
    auto record = MakeShared<Solid::Face>(body.block, body.solidBody, face.nodeId, face.kind);
    record->translucency = TranslucencyOf(face);
    SetNameFromInfo(*record, face.info);
    // Must be taken before the move empties the pointer. It doesn't own the record, which lives on
    // in the content and the part table.
    face.solidFace = record.get();
    add(std::move(record), face.info);
  }
  for (Edge& edge : body.edges) {
    auto record = MakeShared<Solid::Edge>(body.block, body.solidBody, edge.nodeId, edge.kind);
    edge.solidEdge = record.get();
    add(std::move(record), edge.info);
  }

  SetBodyNameFromInfo(*body.solidBody, body.info);
  // The content holds all faces before the edges, in the order of the analysis.
  body.solidBody->InitContent(std::move(content), StoredBox(body.box));
  SetAttributesFromInfo(part, *body.solidBody, body.info);
}

}  // namespace Dtk_Ugw
