/*
 * Builds a context around an optional memory pool and gives it a global cache, which it takes down
 * before its other members.
 */
#include "include/tslib/IwContext.h"

#include "sources/tslib/base/IwCacheMgr.h"
#include "sources/tslib/base/IwMemory.h"

namespace {

// Smaller requests are raised to these: 50 curves become 100, while 300 stay 300.
constexpr std::uint32_t kLeastCachedCurves = 100;
constexpr std::uint32_t kLeastCachedOthers = 20;

}  // namespace

IwContext::IwContext(const IwCacheSizes& sizes) : IwContext(nullptr, sizes) {}

IwContext::IwContext(std::unique_ptr<IwMemPool> pool, const IwCacheSizes& sizes)
    : m_pool(std::move(pool)) {
  m_ownedCache =
      IwNew<IwGlobalCache>(this, IwCacheSizes{std::max(sizes.curves, kLeastCachedCurves),
                                              std::max(sizes.surfaces, kLeastCachedOthers),
                                              std::max(sizes.trimmedSurfaces, kLeastCachedOthers),
                                              std::max(sizes.breps, kLeastCachedOthers)});
}

// The cache's end still uses this context, so it can't wait for the members' own destruction.
IwContext::~IwContext() { m_ownedCache.reset(); }

void IwContext::Dump() const {
  IwDumpFormatted("IwContext = %x, MemPool = %x", IwLow32(this), IwLow32(GetMemPool()));
  IwDumpLine(" \n");
}

// The pool is a member and ends before this block is freed, so the block can't come from it.
void* IwContext::operator new(size_t size) { return IwAlloc(size, 1, nullptr); }
void IwContext::operator delete(void* block) { IwFree(block, nullptr); }
