#include "sources/util/surfaces/Dtk_WrappingSurface.h"

#include "sources/util/GeometryCopy.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"
#include "sources/util/surfaces/Dtk_OffsetSurface.h"
#include "sources/util/surfaces/Dtk_TransformedSurface.h"

Dtk_WrappingSurface::Dtk_WrappingSurface(const Dtk_WrappingSurface& other)
    : Dtk_Surface(other), m_base(Dtk_CloneSurface(other.m_base)) {}

void Dtk_WrappingSurface::UnshareGeometry() { m_base = Dtk_CloneSurface(m_base); }

size_t Dtk_WrappingSurface::GetSize() const {
  return Dtk_Surface::GetSize() + sizeof *this - sizeof(Dtk_Surface) + m_base->GetSize();
}

int Dtk_WrappingSurface::TrimByDomain(const Dtk_Domain& domain) {
  Dtk_Surface::TrimByDomain(domain);
  return HasDomain() ? m_base->TrimByDomain(domain) : dtkNoError;
}

void Dtk_WrappingSurface::TakeDomainOf(const Dtk_Surface& surface) {
  if (!surface.HasDomain()) return;
  if (m_base == &surface)
    Dtk_Surface::TrimByDomain(surface.GetDomain());
  else
    TrimByDomain(surface.GetDomain());
}

// Another holder may have bounded the base since.
Dtk_SurfacePtr Dtk_WrappingSurface::BaseOver(const Dtk_Domain& box) const {
  if (m_base->GetDomain() == box) return m_base;
  const Dtk_SurfacePtr copy = Dtk_CloneSurface(m_base);
  copy->TrimByDomain(box);
  return copy;
}

const Dtk_Surface* Dtk_WrappingSurface::BaseFallback() const {
  return m_base->GetType() == DTK_TYPE_NURBS_SURFACE ? nullptr : m_base->ReadNurbs();
}

const Dtk_SurfacePtr& Dtk_InnermostSurface(const Dtk_SurfacePtr& surface) {
  const auto* wrapper = dtk_Cast<Dtk_WrappingSurface>(surface.get());
  return wrapper ? Dtk_InnermostSurface(wrapper->GetBaseSurface()) : surface;
}

Dtk_SurfacePtr Dtk_WrapLike(const Dtk_Surface& wrapped, const Dtk_SurfacePtr& innermost,
                            Dtk_NormalSense sense) {
  Dtk_SurfacePtr result;
  if (const auto* offset = dtk_Cast<Dtk_OffsetSurface>(&wrapped)) {
    const Dtk_SurfacePtr base = Dtk_WrapLike(*offset->GetBaseSurface(), innermost, sense);
    const double distance = offset->GetDistance();
    result =
        Dtk_OffsetSurface::Create(base, sense == Dtk_NormalSense::kSame ? distance : -distance);
    if (!result) return base;
  } else if (const auto* transformed = dtk_Cast<Dtk_TransformedSurface>(&wrapped)) {
    result = Dtk_WrapLike(*transformed->GetBaseSurface(), innermost, sense);
    if (result != innermost && result->GetType() == DTK_TYPE_TRANSFORMED_SURFACE)
      result->Transform(transformed->GetTransfo());
    else
      result = Dtk_TransformedSurface::Create(result, transformed->GetTransfo());
  } else {
    return innermost;
  }
  result->SetInfo(wrapped.GetInfo());
  return result;
}
