/*
 * Builds a body for a work axis, plane or point and wraps it in a proxy with the entity's
 * attributes and the model's render styles. Only the plane's body is tested: without one, the loss
 * is reported and the result is null.
 */
#include "host/zovuviz/WorkGeometryExporters.h"

#include "host/common/ModelWorkGeometry.h"
#include "host/zovuviz/EntityAttributes.h"

namespace ZEK {

NXDTKGeometryProxyPtr NXDTKWorkAxisExporter::Export() const {
  return NXDTKMakeProxy(NXDTKMakeWorkAxis(axis_.StartPoint(), axis_.EndPoint()),
                        NXDTKEntityAttributes(axis_), model_.RenderStyles());
}

NXDTKGeometryProxyPtr NXDTKWorkPlaneExporter::Export() const {
  const Dtk_BodyPtr body =
      NXDTKMakeWorkPlane(plane_.Origin(), plane_.Normal(), plane_.XDirection(), plane_.Extent());
  if (body) return NXDTKMakeProxy(body, NXDTKEntityAttributes(plane_), model_.RenderStyles());
  model_.ReportLoss(plane_, kPlaneWithoutNormal);
  return nullptr;
}

NXDTKGeometryProxyPtr NXDTKWorkPointExporter::Export() const {
  return NXDTKMakeProxy(NXDTKMakeWorkPoint(point_.Location()), NXDTKEntityAttributes(point_),
                        model_.RenderStyles());
}

}  // namespace ZEK
