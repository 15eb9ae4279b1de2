#include "cdtk/surfaces/OffsetDerivatives.h"

// With n = Du x Dv = length * N, each derivative of n gives that of N by the product rule.
std::optional<CDtk3d_SurfNormals> UnitNormalDerivatives(const CDtk3d_SurfPoint& s, int order,
                                                        double shortest) {
  CDtk3d_SurfNormals r;
  r.N = s.Du.CrossProduct(s.Dv);
  const double length = r.N.Normalize();
  if (!(length > 0 && length >= shortest)) return std::nullopt;
  if (order < 1) return r;

  const auto acrossNormal = [&](const Dtk_dir& v) { return v - r.N.DotProduct(v) * r.N; };
  const Dtk_dir nu = s.Duu.CrossProduct(s.Dv) + s.Du.CrossProduct(s.Duv);
  const Dtk_dir nv = s.Duv.CrossProduct(s.Dv) + s.Du.CrossProduct(s.Dvv);
  r.Nu = acrossNormal(nu) / length;
  r.Nv = acrossNormal(nv) / length;
  if (order < 2) return r;

  const auto second = [&](const Dtk_dir& nab, const Dtk_dir& na, const Dtk_dir& nb,
                          const Dtk_dir& Na, const Dtk_dir& Nb) {
    const Dtk_dir tangential =
        acrossNormal(nab) - r.N.DotProduct(na) * Nb - r.N.DotProduct(nb) * Na;
    return tangential / length - Na.DotProduct(Nb) * r.N;
  };
  const Dtk_dir nuu =
      s.Duuu.CrossProduct(s.Dv) + 2 * s.Duu.CrossProduct(s.Duv) + s.Du.CrossProduct(s.Duuv);
  const Dtk_dir nvv =
      s.Duvv.CrossProduct(s.Dv) + 2 * s.Duv.CrossProduct(s.Dvv) + s.Du.CrossProduct(s.Dvvv);
  const Dtk_dir nuv =
      s.Duuv.CrossProduct(s.Dv) + s.Duu.CrossProduct(s.Dvv) + s.Du.CrossProduct(s.Duvv);
  r.Nuu = second(nuu, nu, nu, r.Nu, r.Nu);
  r.Nvv = second(nvv, nv, nv, r.Nv, r.Nv);
  r.Nuv = second(nuv, nu, nv, r.Nu, r.Nv);
  return r;
}

void ApplyOffset(CDtk3d_SurfPoint& at, const CDtk3d_SurfNormals& normals, double distance,
                 int order) {
  at.P += distance * normals.N;
  if (order < 1) return;
  at.Du += distance * normals.Nu;
  at.Dv += distance * normals.Nv;
  if (order < 2) return;
  at.Duu += distance * normals.Nuu;
  at.Dvv += distance * normals.Nvv;
  at.Duv += distance * normals.Nuv;
}

bool OffsetDerivatives(CDtk3d_SurfPoint& at, double distance, int order, double shortest) {
  const auto normals = UnitNormalDerivatives(at, order, shortest);
  if (normals) ApplyOffset(at, *normals, distance, order);
  return normals.has_value();
}
