// Which fields a mesh keeps for each vertex, and where they lie in its record.
#pragma once

#include <cstddef>
#include <cstdint>

// Bits of a vertex format. Positions are floats, or doubles with kDoublePositions.
enum Dtk_VertexField : uint32_t {
  kPosition = 1,
  kNormal = 2,
  kColor = 4,
  kTexture = 8,
  kExtraPair = 16,
  kDoublePositions = 32,
};

// The present fields follow each other in the order of the bits, without gaps.
struct Dtk_VertexLayout {
  uint64_t stride = 0;                                                       // bytes of a record
  uint64_t position = 0, normal = 0, color = 0, texture = 0, extraPair = 0;  // offsets

  static Dtk_VertexLayout Of(uint32_t format);
  bool operator==(const Dtk_VertexLayout&) const = default;
};
