// What vertices, edges, coedges, wires, faces, shells and solids share: marks, ids and attributes.
//
// A solid owns its shells, edges and vertices, a shell its faces, a face its wires and a wire its
// coedges. Add... takes a shape over, and Remove... hands it back: dropping that result deletes it.
// The model has to outlive them all.
//
// Geometry is shared. Its readers are const; Edit... first makes a copy when others hold it too.
// A const shape doesn't make its neighbours const.
#pragma once

#include <cstdint>
#include <memory>

#include "cdtk/topology/CDtkTopo_Attribut.h"
#include "cdtk/topology/CDtkTopo_Flags.h"
#include "cdtk/topology/CDtkTopo_List.h"

// The numbers stand in dump files.
enum class CDtkTopo_ShapeKind : int32_t {
  kVertex = 1,
  kEdge = 2,
  kCoEdge = 3,
  kWire = 4,
  kFace = 5,
  kSolid = 6,
  kShell = 7,
};

// Whether a shape and its copy get to point to each other.
enum class CopyLink { kNone, kMutual };

class CDtkTopo_Shape : public CDtkTopo_Link {
 public:
  static constexpr double kUnsetTolerance = -1e-8;

  CDtkTopo_ShapeKind Kind() const { return m_kind; }
  virtual void Write(CDtkTools_BrepFile& file) const;  // each class appends

  bool Has(uint32_t mask) const { return (flags & mask) != 0; }  // one of them
  bool HasAll(uint32_t mask) const { return (flags & mask) == mask; }
  void Set(uint32_t mask, bool on = true) { flags = on ? flags | mask : flags & ~mask; }
  void Clear(uint32_t mask) { flags &= ~mask; }
  void Toggle(uint32_t mask) { flags ^= mask; }

  // Names may repeat; the first is found.
  void AddAttribute(std::unique_ptr<CDtkTopo_Attribut> attribute);
  CDtkTopo_Attribut* FindAttribute(const Dtk_string& name) const;
  void CopyAttributes(CDtkTopo_Shape& target) const;  // behind its own; both entity ids, too

  uint32_t flags = 0;
  int32_t id = 0;        // dumping a solid renumbers its shapes
  int32_t useCount = 0;  // for the pass that is running
  // The entities of the host's model that it was made from, and that was made from it. 0: none.
  int32_t sourceEntityId = 0, outputEntityId = 0;
  CDtkTopo_Shape* copyLink = nullptr;

 protected:
  explicit CDtkTopo_Shape(CDtkTopo_ShapeKind kind, uint32_t initialFlags = 0)
      : flags(initialFlags), m_kind(kind) {}

  void FinishCopy(CDtkTopo_Shape& copy, CopyLink link);  // flags, id, attributes and the links

  template <class Geometry>
  static Geometry* Unshared(std::shared_ptr<Geometry>& geometry) {
    if (geometry.use_count() > 1) geometry = geometry->Clone();
    return geometry.get();
  }

 private:
  CDtkTopo_ShapeKind m_kind;
  std::unique_ptr<CDtkTopo_Attribut> m_attributes;
};
