#include "sources/util/surfaces/Dtk_TransformedSurface.h"

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/GeometryReference.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

Dtk_TransformedSurfacePtr Dtk_TransformedSurface::Create(const Dtk_SurfacePtr& base,
                                                         const Dtk_transfo& transform) {
  if (!base) return nullptr;
  const Dtk_TransformedSurfacePtr surface = new Dtk_TransformedSurface(base, transform);
  surface->TakeDomainOf(*base);
  return surface;
}

size_t Dtk_TransformedSurface::GetSize() const {
  return Dtk_WrappingSurface::GetSize() + sizeof m_transform;
}

int Dtk_TransformedSurface::Transform(const Dtk_transfo& transform) {
  m_transform = transform * m_transform;
  ReleaseForms();
  return dtkNoError;
}

int Dtk_TransformedSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_Surface::Serialize(file);
  Dtk_SerializeRequiredRef(file, Base());
  Dtk_pnt origin = m_transform.GetOrigin();
  Dtk_dir x = m_transform.GetXdir(), y = m_transform.GetYdir(), z = m_transform.GetZdir();
  double scale = m_transform.GetScale();
  file.Transfer(origin);
  for (Dtk_dir* axis : {&x, &y, &z}) file.Transfer(*axis);
  file.Transfer(scale);
  if (!file.HasFailed()) m_transform = Dtk_transfo(x, y, z, origin, scale);
  return file.Status();
}

Dtk_Result<Dtk_pnt> Dtk_TransformedSurface::EvaluatePoint(double u, double v) const {
  Dtk_Result<Dtk_pnt> point = GetBaseSurface()->EvaluatePoint(u, v);
  if (!point) {
    const Dtk_Surface* form = BaseFallback();
    const int failure = point.status;
    if (form) point = form->EvaluatePoint(u, v);
    if (!point) return {failure};
  }
  return {dtkNoError, m_transform.TransformPoint(*point)};
}

Dtk_Result<Dtk_dir> Dtk_TransformedSurface::EvaluateDerivative(double u, double v, int uOrder,
                                                               int vOrder,
                                                               Dtk_Extension extension) const {
  Dtk_Result<Dtk_dir> ofBase =
      GetBaseSurface()->EvaluateDerivative(u, v, uOrder, vOrder, extension);
  if (const Dtk_Surface* form = ofBase ? nullptr : BaseFallback())
    ofBase = form->EvaluateDerivative(u, v, uOrder, vOrder, extension);
  if (!ofBase) return {ofBase.status};
  const bool isPoint = uOrder == 0 && vOrder == 0;
  return {dtkNoError, isPoint ? Dtk_dir(m_transform.TransformPoint(*ofBase))
                              : m_transform.TransformDir(*ofBase)};
}

Dtk_NurbsSurfacePtr Dtk_TransformedSurface::MakeNurbs(const std::optional<Dtk_Domain>&) const {
  const Dtk_NurbsSurfacePtr form = BaseOver(GetDomain())->ToNurbs();
  if (!form) return nullptr;
  form->SetInfo(nullptr);
  form->Transform(m_transform);
  form->TrimByDomain(GetDomain());
  return form;
}
