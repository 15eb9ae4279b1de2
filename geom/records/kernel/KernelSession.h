// The one context in which the conversions use the geometry kernel. A session starts it and stops
// it; starts are counted. Nothing here is locked.
#pragma once

#include <memory>
#include <vector>

#include "geom/records/Record.h"
#include "include/tslib/IwObject.h"

int Dtk_TslibStart();  // 0, or dtkErrorLibraryVersion

// The stop that answers the first start releases everything, and so does one with force.
enum class Dtk_TslibForce { kNo, kYes };
void Dtk_TslibStop(Dtk_TslibForce force);

IwContext* Dtk_TslibContext();  // null while the kernel isn't started

// Kernel objects that are kept until the kernel stops. They end in the order of these members.
struct Dtk_TslibRegistries {
  struct WithInfos {
    std::unique_ptr<IwObject> object;
    records::entity_header header;  // of the record that it was made from
  };
  std::vector<std::unique_ptr<IwObject>> curves, surfaces, breps;
  std::vector<WithInfos> pairedCurves, pairedSurfaces, pairedBreps;
};
Dtk_TslibRegistries& Dtk_GetTslibRegistries();
