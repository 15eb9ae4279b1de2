// A volume: one outer shell and those that bound its hollows, or open shells.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/topology/Dtk_TopologicalEntity.h"

// Stands between lump and shells, and knows both by id only. The body has to hold a shell before
// it is added, and the way it is added decides whether its marks and the body's status change.
class Dtk_Volume : public Dtk_TopologicalEntity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_VOLUME;

  static Dtk_VolumePtr Create(const Dtk_BodyPtr& body);

  size_t GetNumShells() const { return m_shells.Count(); }
  Dtk_Result<Dtk_ID> GetShellId(size_t index) const;
  Dtk_Result<Dtk_ShellPtr> GetShell(size_t index) const;
  // Leaves the shell's open and closed marks untouched.
  int AddShell(const Dtk_ShellPtr& shell);
  int AddOpenShell(const Dtk_ShellPtr& shell);
  int AddClosedShell(const Dtk_ShellPtr& shell);
  int AddOuterShell(const Dtk_ShellPtr& shell);  // dtkErrorOnlyOneOuterSupported for a second one
  Dtk_Result<Dtk_LumpPtr> GetLump() const;
  // Sets only the volume's side of the link. Dtk_Lump::AddVolume also puts the volume into the
  // lump's list.
  int SetLump(const Dtk_LumpPtr& lump);
  int SetLump(Dtk_ID lump);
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
  Dtk_Volume() = default;
  Dtk_TopologicalEntityPtr Copy() const override { return new Dtk_Volume(*this); }

  // Any mark other than kYes for closed counts as open in the body's status.
  int AddShellAs(const Dtk_ShellPtr& shell, Dtk_Mark outer, Dtk_Mark closed);

  Dtk_IdList m_shells;
  // Reset puts this back to kNoEntity along with clearing the shells.
  Dtk_ID m_lump = kNoEntity;
  int m_status = dtkErrorUnspecified;
};
