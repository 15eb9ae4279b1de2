/*
 * Makes the records of a body, its faces and its edges, enters them in the part's list of solids
 * and leaves each in the analysis that it was made from. The body's record is made first, since
 * those of the faces and edges are constructed with it, and gets its content last, when they all
 * exist.
 */
#include "ugw/writer/SolidBodyRecords.h"

#include <cmath>

#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/RecordAttributes.h"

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
  const bool isNamed = record.FindValue(UGS::NAMREC::kRecordCode) != nullptr;
  // Whether the first call found a name shows only in the record, hence the search for a name
  // record above.
  if (!isNamed) SetNameFromInfo(record, info);
}

void SetAttributesFromInfo(NewPart& part, UGS::RM_displayable_entity& record,
                           const Dtk_InfoPtr& info) {
  SetDisplayFromInfo(record, info, part.colors.get());
  SetUserAttributesFromInfo(record, info, part.format());
}

// In percent. A face may be translucent in the colour of its body: then only the data tell it.
uint8_t TranslucencyOf(const Face& face) {
  // The attribute set goes before the analysis, whose share is turned into percent: 0.25 becomes
  // 25. Zero or less there counts as not known.
  if (const auto ofColour = GetTranslucency(face.info)) return *ofColour;
  if (face.translucency > 0) return static_cast<uint8_t>(std::lround(100 * face.translucency));
  return Solid::Face::kUnknownTranslucency;
}

std::optional<Solid::Body::Box> StoredBox(const Dtk_Box& box) {
  // The corners of an empty box mean nothing, so the body is told that it has none.
  if (box.IsEmpty()) return std::nullopt;
  return Solid::Body::Box{{box.min.x, box.min.y, box.min.z}, {box.max.x, box.max.y, box.max.z}};
}

}  // namespace

void BuildSolidBodyRecords(NewPart& part, Body& body) {
  body.solidBody = std::make_shared<Solid::Body>(body.block, body.kind);
  part.records->AddToPartTab(kSolids, body.solidBody);

  std::vector<ShaPtr<Solid::Face>> faces;
  for (Face& face : body.faces) {
    const auto record =
        std::make_shared<Solid::Face>(body.block, body.solidBody, face.nodeId, face.kind);
    record->translucency = TranslucencyOf(face);
    SetAttributesFromInfo(part, *record, face.info);
    part.records->AddToPartTab(kSolids, record);
    // The analysis and the list for InitContent share one record, so later changes through either
    // show in both.
    faces.push_back(face.solidFace = record);
  }

  std::vector<ShaPtr<Solid::Edge>> edges;
  for (Edge& edge : body.edges) {
    const auto record =
        std::make_shared<Solid::Edge>(body.block, body.solidBody, edge.nodeId, edge.kind);
    SetAttributesFromInfo(part, *record, edge.info);
    part.records->AddToPartTab(kSolids, record);
    edges.push_back(edge.solidEdge = record);
  }

  SetBodyNameFromInfo(*body.solidBody, body.info);
  body.solidBody->InitContent(faces, edges, StoredBox(body.box));
  SetAttributesFromInfo(part, *body.solidBody, body.info);
}

}  // namespace Dtk_Ugw
