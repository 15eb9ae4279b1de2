/*
 * Takes transmit data into a part as a block and an analysed body. Buffer and file share one path,
 * AddTransmitData: it parses the data, finds the body, gives it new tags or reads those it has,
 * fills the block and analyses the graph. Block, tags and body are added to the part only at the
 * end, so that a refusal leaves nothing behind in its lists. The Register functions then attach
 * the attribute sets of the source body, while ApplyFaceColours makes sets from the colours in the
 * data.
 */
#include "ugw/writer/bodies/TransmitAttributes.h"

#include <array>
#include <map>

#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/writer/bodies/NxAttributes.h"

namespace Dtk_Ugw {
namespace {

// The attribute sets of the entities of a class go to the items with their ids; with an id that
// several have, the last one's.
template <class T, class Item>
void AttachInfos(Dtk_LargeVector<Item>& items, const Dtk_Body& source) {
  std::map<int32_t, Dtk_InfoPtr> infos;
  for (const Dtk_SmartPtr<T>& entity : source.GetEntities<T>()) {
    if (entity->GetInfo()) infos[entity->GetInfo()->GetId()] = entity->GetInfo();
  }
  // Items without an id have 0 as well and would otherwise all take the set of an entity with that
  // id.
  infos.erase(0);  // stands for an unknown entity
  for (Item& item : items) {
    const auto found = infos.find(item.dtkId);
    if (found != infos.end()) item.info = found->second;
  }
}

// Undefined for a face that takes the colour of its body.
Dtk_RGB ColourWithAlpha(const Parasolid::SAnalyse::Face& face) {
  Dtk_RGB colour = face.colour;
  if (!colour.IsUndefined() && face.translucency > 0) {
    // Alpha runs against translucency: 0.25 gives 191.25, cut to 191, and 1 gives 0.
    colour.alpha = static_cast<int32_t>(255 - 255 * face.translucency);
  }
  return colour;
}

using Parasolid::SAnalyse::Body;

// Both kinds of tag share one set, so a feature may not have the tag of another body's reference
// either.
bool HasFreeTags(const NewPart& part, const Body& body) {
  const std::set<int32_t>& taken = part.accum.bodyTags;
  return body.featureId != body.bodyReferenceId && !taken.contains(body.featureId) &&
         !taken.contains(body.bodyReferenceId);
}

void TakeNewTags(NewPart& part, Body& body) {
  // Bodies that keep their marks bring tags which the file's own count may reach later, so a pair
  // that is taken is skipped.
  do {
    const File::BodyTags tags = part.file.NextBodyTags();
    body.featureId = tags.feature;
    body.bodyReferenceId = tags.bodyReference;
  } while (!HasFreeTags(part, body));
}

// `storeUnchanged` fills the block of data that keep their marks, and answers whether it could.
template <class Store>
int AddTransmitData(NewPart& part, XMT_Modifier graph, NxMarks marks, Store storeUnchanged) {
  const auto refuse = [&](const char* reason) { return part.Refuse(dtkErrorNullPointer, reason); };
  const auto topology = Parasolid::SAnalyse::FindTopology(graph);
  if (!topology) return refuse(Parasolid::SAnalyse::WhyNoTopology(graph));
  Body body;
  body.block.ugid = part.file.NextBlocID();
  auto block = std::make_unique<ParasolidBloc>(part.file, body.block.ugid, BlocType::kParasolid);
  if (marks == NxMarks::kAdd) {
    // The tags must be settled here, as AddNxAttributes writes them into the graph. The block is
    // saved after that, so it holds the marked data.
    TakeNewTags(part, body);
    if (!Parasolid::AddNxAttributes(graph, *topology, body))
      return refuse("the transmit data are damaged: a face belongs to no body");
    block->transmitData = graph.Save();
  } else {
    if (!ReadBodyMarks(graph, body)) return refuse("the body has no marks of a part");
    // Tags inside unchanged data can't be replaced, so a clash is refused here instead of drawing
    // new ones.
    if (!HasFreeTags(part, body)) return refuse("the body has the marks of another one");
    if (!storeUnchanged(*block)) return refuse("the transmit data are not binary");
  }
  // Comes after the marking, so that the face numbers it reads are the new ones.
  AnalyseTransmitData(graph, *topology, body);

  part.file.AddBloc(std::move(block));
  // From here on, no later body can get either of these tags.
  part.accum.bodyTags.insert({body.featureId, body.bodyReferenceId});
  part.accum.bodies.push_back(std::move(body));
  return dtkNoError;
}

}  // namespace

int AddNXAttributesToTransmitBuffer(NewPart& part, std::span<const std::byte> transmitData,
                                    NxMarks marks) {
  return AddTransmitData(part, XMT_Modifier(transmitData), marks, [&](ParasolidBloc& block) {
    // Stores the bytes as they came, not a graph written anew. A status of 0 means success.
    return block.SetTransmitData({transmitData.begin(), transmitData.end()}) == 0;
  });
}

int AddNXAttributesToTransmitFile(NewPart& part, const Dtk_string& path, NxMarks marks) {
  return AddTransmitData(part, XMT_Modifier(path), marks,
                         [&](ParasolidBloc& block) { return block.LoadTransmitFile(path) == 0; });
}

int RegisterParasolidBuffer(NewPart& part, std::span<const std::byte> transmitData,
                            const Dtk_BodyPtr& source, NxMarks marks) {
  if (!source) return dtkErrorNullPointer;
  if (const int status = AddNXAttributesToTransmitBuffer(part, transmitData, marks)) return status;
  // The call above has just added this body as the last one, which holds only because a failure
  // returns first.
  AttachZovuvizAttributes(part.accum.bodies.back(), *source);
  return dtkNoError;
}

int RegisterParasolidFile(NewPart& part, const Dtk_string& path, const Dtk_BodyPtr& source,
                          NxMarks marks) {
  if (!source) return dtkErrorNullPointer;
  if (const int status = AddNXAttributesToTransmitFile(part, path, marks)) return status;
  AttachZovuvizAttributes(part.accum.bodies.back(), *source);
  return dtkNoError;
}

void AttachZovuvizAttributes(Parasolid::SAnalyse::Body& body, const Dtk_Body& source) {
  body.info = source.GetInfo();
  AttachInfos<Dtk_Face>(body.faces, source);
  AttachInfos<Dtk_Edge>(body.edges, source);
}

void ApplyFaceColours(Parasolid::SAnalyse::Body& body) {
  // The key includes alpha, so a translucent red and an opaque red get separate sets. Faces with
  // an undefined colour share one as well, and it holds no colour.
  std::map<std::array<int32_t, 4>, Dtk_InfoPtr> infos;
  for (Parasolid::SAnalyse::Face& face : body.faces) {
    const Dtk_RGB colour = ColourWithAlpha(face);
    // A reference into the map: filling it also stores the new set for the next face of this
    // colour.
    Dtk_InfoPtr& info = infos[{colour.red, colour.green, colour.blue, colour.alpha}];
    if (!info) {
      info = Dtk_Info::Create();
      if (!colour.IsUndefined()) info->SetColor(colour);
    }
    face.info = info;
  }
}

}  // namespace Dtk_Ugw
