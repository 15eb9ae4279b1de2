// The vertices of a mesh: which fields it keeps for each, and how they lie in its buffer.
#pragma once

#include <cstddef>
#include <cstdint>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

// Bits of a vertex format. Positions are floats, or doubles with kDoublePositions.
enum Dtk_VertexField : uint32_t {
  kPosition = 1,
  kNormal = 2,
  kColor = 4,
  kTexture = 8,
  kExtraPair = 16,
  kDoublePositions = 32,
};

// One vertex with all its fields; a mesh keeps those of its format.
struct Dtk_MeshVertex {
  Dtk_pnt position{};
  Dtk_dir normal{};
  Dtk_RGB color{};
  float u = 0, v = 0;
  float extraFirst = 0, extraSecond = 0;
};

// The present fields follow each other in the order of the bits, without gaps. Colours keep the low
// byte of each component, and no index. An absent field reads as in a fresh vertex; writing one
// does nothing.
struct Dtk_VertexLayout {
  uint32_t format = 0;
  uint64_t stride = 0;                                                       // bytes of a record
  uint64_t position = 0, normal = 0, color = 0, texture = 0, extraPair = 0;  // offsets

  static Dtk_VertexLayout Of(uint32_t format);
  bool operator==(const Dtk_VertexLayout&) const = default;
  bool Has(uint32_t fields) const { return (format & fields) == fields; }

  Dtk_MeshVertex Read(const std::byte* record) const;
  Dtk_pnt ReadPosition(const std::byte* record) const;
  Dtk_dir ReadNormal(const std::byte* record) const;

  void Write(std::byte* record, const Dtk_MeshVertex& vertex) const;
  void WritePosition(std::byte* record, const Dtk_pnt& value) const;
  void WriteNormal(std::byte* record, const Dtk_dir& value) const;
  void WriteColor(std::byte* record, const Dtk_RGB& value) const;
  void WriteTextureCoordinates(std::byte* record, float u, float v) const;
};
