/*
 * Keeps the one kernel context of the process and the registries that go with it. The session
 * service starts and stops it, and reads are counted as nested starts, so the context lives until
 * the last counted stop or a forced one.
 */
#include "geom/records/kernel/KernelSession.h"

#include "include/tslib/IwContext.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/SessionServices.h"

namespace {

constexpr IwCacheSizes kCacheSizes{100000, 2000, 2000, 2000};

struct Kernel {
  int starts = 0;
  std::unique_ptr<IwContext> context;
  Dtk_TslibRegistries registries;
};

// Never ends: a session may stop while the program's static objects go.
Kernel& TheKernel() {
  static Kernel* const kernel = new Kernel;
  return *kernel;
}

template <class Entry>
void EmptyInOrder(std::vector<Entry>& registry) {
  // The registry is already empty while its entries are released, front to back, so a destructor
  // that looks into it finds nothing half cleared.
  for (Entry& entry : std::exchange(registry, {})) entry = {};
}

const Dtk_SessionServiceEntry kService({.version = static_cast<int>(IwGetVersionNumber()),
                                        .start = &Dtk_TslibStart,
                                        .stop = [] { Dtk_TslibStop(Dtk_TslibForce::kYes); },
                                        .beginRead = [] { Dtk_TslibStart(); },
                                        .endRead = [] { Dtk_TslibStop(Dtk_TslibForce::kNo); }});

}  // namespace

int Dtk_TslibStart() {
  // A version mismatch returns before the count rises, so such a start needs no stop.
  if (std::cmp_not_equal(IwGetVersionNumber(), dtk_GetLibraryVersion())) {
    return dtkErrorLibraryVersion;
  }
  Kernel& kernel = TheKernel();
  if (!kernel.context) kernel.context = std::make_unique<IwContext>(kCacheSizes);
  ++kernel.starts;
  return dtkNoError;
}

void Dtk_TslibStop(Dtk_TslibForce force) {
  Kernel& kernel = TheKernel();
  // A forced stop skips the count and ends the kernel however many starts are open.
  if (force == Dtk_TslibForce::kNo && --kernel.starts != 0) return;
  Dtk_TslibRegistries& kept = kernel.registries;
  // The registries let go of their entries while the context still exists.
  for (auto* registry : {&kept.curves, &kept.surfaces, &kept.breps}) EmptyInOrder(*registry);
  for (auto* registry : {&kept.pairedCurves, &kept.pairedSurfaces, &kept.pairedBreps}) {
    EmptyInOrder(*registry);
  }
  kernel.context.reset();
  kernel.starts = 0;
}

IwContext* Dtk_TslibContext() { return TheKernel().context.get(); }
Dtk_TslibRegistries& Dtk_GetTslibRegistries() { return TheKernel().registries; }
