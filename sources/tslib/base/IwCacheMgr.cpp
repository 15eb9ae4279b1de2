/*
 * Sets up the four caches of a context and sizes them through managers, which push their limits
 * when made and pop them when they end. The managers find the caches through the context's pointer
 * to its global cache, so that pointer must be set for the whole life of each manager.
 */
#include "sources/tslib/base/IwCacheMgr.h"

#include "include/tslib/iwcurve.h"

IwGlobalCache::IwGlobalCache(IwContext* context, const IwCacheSizes& sizes) : IwObject(context) {
  context->m_globalCache = this;
  m_manager = IwNew<IwCacheMgrBrep>(context, sizes);
}

IwGlobalCache::~IwGlobalCache() {
  // The manager's destructor still goes through the context to the caches, so the pointer is
  // cleared last.
  m_manager.reset();
  GetContext()->m_globalCache = nullptr;
}

IwCacheMgr::IwCacheMgr(IwContext* context, const IwCacheSizes& sizes) : IwObject(context) {
  // The order must be that of IwCacheType, whose values index the caches.
  const std::array limits{sizes.curves, sizes.surfaces, sizes.trimmedSurfaces, sizes.breps};
  auto& caches = context->GetGlobalCache()->m_caches;
  for (size_t type = 0; type < caches.size(); ++type) {
    if (!caches[type]) caches[type] = IwNew<IwCache>(context);
    caches[type]->PushMaxSize(limits[type]);
  }
}

IwCacheMgr::~IwCacheMgr() {
  for (std::unique_ptr<IwCache>& cache : GetContext()->GetGlobalCache()->m_caches) {
    if (!cache->PopMaxSize()) cache.reset();
  }
}

IwResult<std::unique_ptr<IwCacheObj>> IwCacheMgr::CreateCacheObject(IwCacheType,
                                                                    const IwObject&) const {
  return {};
}

void IwCacheMgr::Dump() const { IwDumpLine("Dumping IwCacheMgr - cache manager\n"); }

IwResult<std::unique_ptr<IwCacheObj>> IwCacheMgrCrv::CreateCacheObject(IwCacheType type,
                                                                       const IwObject& key) const {
  if (type != IwCacheType::kCurve) return IwCacheMgr::CreateCacheObject(type, key);
  // The type check is what makes the cast below valid.
  if (!key.GetContext() || !key.IsKindOf(IwType::kCurve)) return {IwStatus::kNoObject};
  return IwCreateCurveCache(static_cast<const IwCurve&>(key));
}
