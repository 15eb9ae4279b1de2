// The roots of the object model. How a record class is written: registry/ClassCatalogue.h.
#pragma once

#include "ugw/om/base/Named.h"
#include "ugw/om/base/ReferencedObjects.h"
#include "ugw/serial/Flux.h"

namespace Dtk_Ugw::UGS::OM {

struct MethodicObject : Named<"UGS::OM::MethodicObject", Serializable> {
  void Serialize(Flux&) override {}

  // Names the objects that get into the file through this one, in the order of their numbers there.
  // A link whose target no object names is written as -1.
  virtual void CollectReferencedObjects(ReferencedObjects&) const {}
};

// Lives inside another object.
struct SubObject : Named<"UGS::OM::SubObject", MethodicObject> {};

// Has a place of its own in the object table of a block.
struct StorableObject : Named<"UGS::OM::StorableObject", MethodicObject> {
  // For the main object of a block that was read: all records are there, and nothing was added yet.
  virtual void PrepareForSave() {}

  bool IsStorable() const final { return true; }
  virtual bool IsTagged() const { return false; }
  virtual int32_t GetTag() const { return -1; }

  struct Versions {
    int16_t min = 0, max = 0;
  };
  virtual Versions GetVersions() const { return {}; }
};

using StorableObjects = Dtk_LargeVector<ShaPtr<StorableObject>>;

struct TaggedObject : Named<"UGS::OM::TaggedObject", StorableObject> {
  int32_t tag = 0;  // 0 until the block gives it one; stored by the block

  bool IsTagged() const override { return true; }
  int32_t GetTag() const override { return tag; }
};

struct VersionedObject : Named<"UGS::OM::VersionedObject", TaggedObject> {
  int16_t versionMin = 2, versionMax = 2;

  Versions GetVersions() const override { return {versionMin, versionMax}; }
  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS::OM
