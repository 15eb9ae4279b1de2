#include "host/zovuviz/NXDTKPointExporter.h"

#include "host/common/FrameworkGeometry.h"
#include "host/zovuviz/EntityAttributes.h"
#include "sources/util/curves/Dtk_Point.h"

namespace ZEK {

NXDTKGeometryProxyPtr NXDTKPointExporter::Export() const {
  return NXDTKMakeProxy(Dtk_Point::Create(NXDTKMakePoint(point_.Location())),
                        NXDTKEntityAttributes(point_), model_.RenderStyles());
}

}  // namespace ZEK
