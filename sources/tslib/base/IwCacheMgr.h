// A context's caches, and the managers that size them and make their objects.
#pragma once

#include <array>

#include "include/tslib/IwContext.h"
#include "sources/tslib/base/IwCache.h"

// The first manager of a context makes the caches and serves them. A further one raises their
// limits for as long as it lives.
class IwCacheMgr : public IwObject {
 public:
  IwCacheMgr(IwContext* context, const IwCacheSizes& sizes);
  ~IwCacheMgr() override;
  IwCacheMgr(const IwCacheMgr&) = delete;

  // For a key that has no object yet. Null, and success, for a type that it doesn't know.
  virtual IwResult<std::unique_ptr<IwCacheObj>> CreateCacheObject(IwCacheType type,
                                                                  const IwObject& key) const;
  void Dump() const override;
};

// The span tree that the solvers walk, built over the whole curve in its context.
class IwCurve;
IwResult<std::unique_ptr<IwCacheObj>> IwCreateCurveCache(const IwCurve& curve);

class IwCacheMgrCrv : public IwCacheMgr {
 public:
  using IwCacheMgr::IwCacheMgr;
  IwResult<std::unique_ptr<IwCacheObj>> CreateCacheObject(IwCacheType type,
                                                          const IwObject& key) const override;
};

// The kernel has no surfaces and no B-reps, so these three add no objects of their own.
class IwCacheMgrSrf : public IwCacheMgrCrv {
 public:
  using IwCacheMgrCrv::IwCacheMgrCrv;
};

class IwCacheMgrTSrf : public IwCacheMgrSrf {
 public:
  using IwCacheMgrSrf::IwCacheMgrSrf;
};

class IwCacheMgrBrep : public IwCacheMgrTSrf {
 public:
  using IwCacheMgrTSrf::IwCacheMgrTSrf;
};

// Made by the context, which is never null.
class IwGlobalCache : public IwObject {
 public:
  IwGlobalCache(IwContext* context, const IwCacheSizes& sizes);
  ~IwGlobalCache() override;

  IwCache* GetCache(IwCacheType type) const { return m_caches[static_cast<size_t>(type)].get(); }
  const IwCacheMgr* GetManager() const { return m_manager.get(); }

 private:
  friend class IwCacheMgr;

  std::array<std::unique_ptr<IwCache>, 4> m_caches;
  std::unique_ptr<IwCacheMgr> m_manager;
};
