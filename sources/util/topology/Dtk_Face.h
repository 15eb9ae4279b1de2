// A face: a piece of a surface inside its loops.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/topology/Dtk_TopologicalEntity.h"

struct Dtk_OrientedShell {
  Dtk_ShellPtr shell;
  Dtk_Orientation orientation = Dtk_Orientation::kUnset;
};

class Dtk_Face : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_FACE;

  static Dtk_FacePtr Create(const Dtk_BodyPtr& body);

  // The stored surface itself, which other faces may share. "Bounded" first trims it to this face's
  // box: use that box before the next face is asked.
  enum class Bounds { kAsStored, kOfFace };
  Dtk_SurfacePtr GetSurface(Bounds bounds = Bounds::kOfFace) const;
  void SetSurface(const Dtk_SurfacePtr& surface);
  Dtk_Result<Dtk_Domain> GetDomain() const;  // dtkErrorTopologyUnread: not the face's own box
  void SetDomain(const Dtk_Domain& domain) { m_domain = domain; }

  // A new face of the same body, on a plane or NURBS surface with u and v exchanged. Null when the
  // surface has no NURBS form.
  Dtk_FacePtr CreateTransposedCopy() const;

  size_t GetNumLoops() const { return m_loops.Count(); }
  Dtk_Result<Dtk_ID> GetLoopId(size_t index) const;
  Dtk_Result<Dtk_LoopPtr> GetLoop(size_t index) const;
  int AddLoop(const Dtk_LoopPtr& loop, Dtk_Mark outer);
  int AddOuterLoop(const Dtk_LoopPtr& loop) { return AddLoop(loop, Dtk_Mark::kYes); }
  int AddInnerLoop(const Dtk_LoopPtr& loop) { return AddLoop(loop, Dtk_Mark::kNo); }
  int AddVertexLoop(const Dtk_VertexPtr& vertex);
  int SetLoop(size_t index, const Dtk_LoopPtr& loop);
  int RemoveLoop(const Dtk_LoopPtr& loop);
  void ProcessLoops();  // looks for coedges that stand for nothing

  size_t GetNumShells() const { return m_shells.Count(); }  // that use the face
  Dtk_Result<Dtk_ShellPtr> GetShell(size_t index) const;
  Dtk_Result<Dtk_OrientedShell> GetShellAndOrientation(size_t index) const;
  int AddShell(const Dtk_ShellPtr& shell);
  int AddShellId(Dtk_ID shell);
  void RemoveShellId(Dtk_ID shell);

  // That of the surface, empty when it has no end; without a surface that of all outer loops.
  Dtk_Result<Dtk_Box> GetBoundingBox() const;
  int GetTopologyStatus() const { return m_status; }
  void SetTopologyStatus(int status);  // the body's follows

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_TopologicalEntity::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Serialize(Dtk_SerialFile& file) override;
  void Reset() override;

 private:
  Dtk_Face() = default;
  Dtk_TopologicalEntityPtr Copy() const override;

  Dtk_SurfacePtr m_surface;
  Dtk_Domain m_domain;
  Dtk_IdList m_loops, m_shells;
  int m_status = dtkErrTopoUnknown;
  uint8_t m_outerLoops = 0;
};
