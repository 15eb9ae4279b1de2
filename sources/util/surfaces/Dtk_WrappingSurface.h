// What offset and transformed surfaces have in common: a base surface, whose parameters they share.
#pragma once

#include "sources/util/surfaces/Dtk_Surface.h"

// The surface holds the caller's base, and bounds it when it is bounded itself; a copy of it has a
// base of its own. The class has no type id of its own, but dtk_Cast finds it.
class Dtk_WrappingSurface : public Dtk_Surface {
 public:
  const Dtk_SurfacePtr& GetBaseSurface() const { return m_base; }

  size_t GetSize() const override;
  void UnshareGeometry() override;

  int TrimByDomain(const Dtk_Domain& domain) override;
  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override { return m_base->GetNaturalDomain(); }
  bool IsUClosed() const override { return m_base->IsUClosed(); }
  bool IsVClosed() const override { return m_base->IsVClosed(); }

 protected:
  explicit Dtk_WrappingSurface(const Dtk_SurfacePtr& base) : m_base(base) {}
  Dtk_WrappingSurface(const Dtk_WrappingSurface& other);

  void TakeDomainOf(const Dtk_Surface& surface);  // if it has one
  Dtk_SurfacePtr& Base() { return m_base; }
  Dtk_SurfacePtr BaseOver(const Dtk_Domain& box) const;  // itself, or a copy with that domain
  // The base's form, for what the base can't answer; null when the base is its own form.
  const Dtk_Surface* BaseFallback() const;

 private:
  Dtk_SurfacePtr m_base;
};

// The surface under all offsets and transforms.
const Dtk_SurfacePtr& Dtk_InnermostSurface(const Dtk_SurfacePtr& surface);

// The offsets and transforms of `wrapped` around another innermost surface, with the same attribute
// sets. Where the normal of that one is the opposite, offsets keep their side.
enum class Dtk_NormalSense { kSame, kOpposite };
Dtk_SurfacePtr Dtk_WrapLike(const Dtk_Surface& wrapped, const Dtk_SurfacePtr& innermost,
                            Dtk_NormalSense sense);
