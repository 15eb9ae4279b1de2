// The first object of every block: it links the block's main object and tells who saved the part.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Dates.h"
#include "ugw/serial/SubBloc.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS::OM {

// A release of the system, and a user who saved with it.
struct SaveAuditTrail : Named<"UGS::OM::SaveAuditTrail", SubObject> {
  explicit SaveAuditTrail(std::string_view text = "") : text(text) {}

  UgString<3> text;

  void Serialize(Flux& f) override { f(text); }
};

struct SaveAuditTrailEntry : Named<"UGS::OM::SaveAuditTrailEntry", SubObject> {
  explicit SaveAuditTrailEntry(std::string_view text = "") : text(text) {}

  UgString<3> text;

  void Serialize(Flux& f) override { f(text); }
};

struct RootObject : Named<"UGS::OM::RootObject", TaggedObject> {
  struct Save {
    SubBloc<SaveAuditTrailEntry> user;
    UGDateExtended date;
    int32_t lastTag = 0;
    int16_t number = 0;
    int16_t s1 = 15;
  };
  struct Trail {
    SubBloc<SaveAuditTrail> release;
    std::vector<Save> saves;
  };

  StrongLink<StorableObject> partObject;
  std::vector<Trail> trails;
  int32_t nextID = 0;  // the next free tag
  int32_t maxVersion = 0;

  // Puts one trail with one save, that of this system, in place of the trails.
  void AddSaveAuditTrail(int format);
  // To be called when all tags are given.
  void SetNextID(int32_t lastTag);

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(partObject);
  }

 private:
  void SerializeSaves(Flux& f, std::vector<Save>& saves);
};

}  // namespace Dtk_Ugw::UGS::OM
