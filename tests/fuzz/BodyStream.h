// A body as one stream of bytes: the number of its entities, a byte for the class of each, and what
// they write of themselves.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <span>
#include <string>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Lump.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "sources/util/topology/Dtk_Volume.h"

namespace BodyStream {

inline constexpr Dtk_TypeId kClasses[] = {DTK_TYPE_VERTEX, DTK_TYPE_EDGE, DTK_TYPE_COEDGE,
                                          DTK_TYPE_LOOP,   DTK_TYPE_FACE, DTK_TYPE_SHELL,
                                          DTK_TYPE_VOLUME, DTK_TYPE_LUMP};

inline void AddEntity(const Dtk_BodyPtr& body, Dtk_TypeId type) {
  switch (type) {
    case DTK_TYPE_VERTEX:
      Dtk_Vertex::Create(body);
      break;
    case DTK_TYPE_EDGE:
      Dtk_Edge::Create(body);
      break;
    case DTK_TYPE_COEDGE:
      Dtk_Coedge::Create(body);
      break;
    case DTK_TYPE_LOOP:
      Dtk_Loop::Create(body);
      break;
    case DTK_TYPE_FACE:
      Dtk_Face::Create(body);
      break;
    case DTK_TYPE_SHELL:
      Dtk_Shell::Create(body);
      break;
    case DTK_TYPE_VOLUME:
      Dtk_Volume::Create(body);
      break;
    default:
      body->AddLump(Dtk_Lump::Create(body));
  }
}

inline std::string Write(const Dtk_Body& body) {
  char* bytes = nullptr;
  size_t size = 0;
  std::FILE* const stream = open_memstream(&bytes, &size);
  const auto entities = body.GetEntities<Dtk_TopologicalEntity>();
  std::fputc(static_cast<int>(entities.Count()), stream);
  for (const auto& entity : entities) {
    const auto* const known = std::ranges::find(kClasses, entity->GetType());
    std::fputc(static_cast<int>(known - kClasses), stream);
  }
  Dtk_SerialFile file(stream, Dtk_SerialFile::kWrite);
  for (const auto& entity : entities) entity->Serialize(file);
  std::fclose(stream);
  const std::string written(bytes, size);
  std::free(bytes);
  return written;
}

// With what could be read; the rest of the entities stay empty.
inline Dtk_BodyPtr Read(std::span<const uint8_t> bytes) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const size_t count = bytes.empty() ? 0 : bytes[0];
  if (bytes.size() <= count + 1) return body;
  for (const uint8_t type : bytes.subspan(1, count)) AddEntity(body, kClasses[type % 8]);
  std::string rest(bytes.begin() + static_cast<ptrdiff_t>(count) + 1, bytes.end());
  std::FILE* const stream = fmemopen(rest.data(), rest.size(), "r");
  Dtk_SerialFile file(stream, Dtk_SerialFile::kRead);
  for (const auto& entity : body->GetEntities<Dtk_TopologicalEntity>()) entity->Serialize(file);
  std::fclose(stream);
  return body;
}

}  // namespace BodyStream
