// A lump: volumes that hang together. Its attributes can hide it.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/topology/Dtk_TopologicalEntity.h"

// Groups volumes of one body by storing their ids rather than handles, so a volume can only be
// reached while the lump has its body. Copies keep the same ids, which then resolve in whichever
// body the copy is given.
class Dtk_Lump : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LUMP;

  static Dtk_LumpPtr Create(const Dtk_BodyPtr& body);

  size_t GetNumVolumes() const { return m_volumes.Count(); }
  Dtk_Result<Dtk_ID> GetVolumeId(size_t index) const;
  Dtk_Result<Dtk_VolumePtr> GetVolume(size_t index) const;
  // Sets the volume's link back to this lump as well. Duplicates aren't filtered: adding a volume
  // twice lists it twice.
  int AddVolume(const Dtk_VolumePtr& volume);
  bool IsHidden() const;
  Dtk_Box GetBoundingBox() const;
  int GetTopologyStatus() const { return m_status; }
  void SetTopologyStatus(int status) { m_status = status; }

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_TopologicalEntity::IsOfType(id);
  }
  size_t GetSize() const override;
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Serialize(Dtk_SerialFile& file) override;
  void Reset() override;

 private:
  Dtk_Lump() = default;
  Dtk_TopologicalEntityPtr Copy() const override { return new Dtk_Lump(*this); }

  Dtk_IdList m_volumes;
  // Starts as an error and goes back to it on Reset, until SetTopologyStatus is called.
  int m_status = dtkErrorUnspecified;
};
