#include "host/legacy/NXWorkFeatureExporter.h"

#include "host/common/ModelWorkGeometry.h"

namespace ZEK {

template <>
UGW_RESULT<UGW_TAG> NXWorkPointExporter::Export() const {
  return part_.CreatePoint(feature_.Location());
}

template <>
UGW_RESULT<UGW_TAG> NXWorkAxisExporter::Export() const {
  return part_.CreateDatumAxis({.start = feature_.StartPoint(), .end = feature_.EndPoint()});
}

template <>
UGW_RESULT<UGW_TAG> NXWorkPlaneExporter::Export() const {
  const UGW_DATUM_PLANE plane{feature_.Origin(), feature_.Normal()};
  const Vector normal = MathUtil::Normalize(plane.normal);
  const Vector x = NXDTKPlaneXDirection(feature_.XDirection(), normal);
  const auto toModel =
      TransformUtil::InverseMatrix(TransformUtil::CoordChangeTransform(plane.origin, x, normal));
  const auto extent = feature_.Extent();
  if (!extent || !toModel) return part_.CreateDatumPlane(plane);

  const BoundingBox2D box =
      Util::ProjectBoundingBox(extent->first, extent->second, plane.origin, normal, x);
  const auto at = [&](double u, double v) { return Position{u, v, 0}.TransformBy(*toModel); };
  return part_.CreateBoundedDatumPlane({plane,
                                        {at(box.uMin, box.vMin), at(box.uMax, box.vMin),
                                         at(box.uMin, box.vMax), at(box.uMax, box.vMax)}});
}

}  // namespace ZEK
