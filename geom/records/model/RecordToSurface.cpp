#include "geom/records/model/RecordToSurface.h"

#include "geom/records/BSplineData.h"
#include "geom/records/RecordsByKind.h"
#include "geom/records/model/RecordToCurve.h"

Dtk_NurbsSurfacePtr dtk_NurbsSurfaceFromRecord(
    const records::rational_b_spline_surface_with_knots& surface) {
  const std::optional<BSplineSurface> spline = records::spline_of_surface(surface);
  const Dtk_NurbsSurfacePtr made = spline ? Dtk_NurbsSurface::Create(*spline) : nullptr;
  if (made) dtk_ApplyRecordHeader(*made, surface.header);
  return made;
}

std::shared_ptr<records::rational_b_spline_surface_with_knots> dtk_NurbsSurfaceToRecord(
    const Dtk_NurbsSurface& surface) {
  auto made = records::new_b_spline_surface();
  records::store_spline(surface.Spline(), *made);
  return made;
}
