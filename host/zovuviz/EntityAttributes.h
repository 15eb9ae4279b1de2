// Name, visibility and colour on their way from an entity of the framework to its geometry.
#pragma once

#include <memory>
#include <utility>

#include "framework/IEntity.h"
#include "framework/ParasolidBridge.h"
#include "host/common/NXDTKGeometryProxy.h"

namespace ZEK {

// A snapshot. Whoever takes it may change it before it is applied.
struct NXDTKEntityAttributes {
  explicit NXDTKEntityAttributes(const IEntity& entity)
      : name(entity.Name()), isBlanked(!entity.IsVisible()), renderStyles(entity.RenderStyles()) {}
  explicit NXDTKEntityAttributes(const IPolygonMesh& mesh);  // with the colour of its body

  UTF16String name;
  bool isBlanked;
  IdSet renderStyles;  // the first one gives the colour
};

void NXDTKApplyEntityAttributes(Dtk_Info& info, const NXDTKEntityAttributes& attributes,
                                const ParasolidBridgeRenderStyleCache& styles);

// Geometry with the attributes of the entity that it comes from.
template <class Geometry>
NXDTKGeometryProxyPtr NXDTKMakeProxy(Geometry geometry, const NXDTKEntityAttributes& attributes,
                                     const ParasolidBridgeRenderStyleCache& styles) {
  auto proxy = std::make_shared<NXDTKGeometryProxy>(std::move(geometry));
  NXDTKApplyEntityAttributes(proxy->Info(), attributes, styles);
  return proxy;
}

// That of the first render style. Without a known one the colour stays.
void NXDTKApplyRenderStyleColor(Dtk_Info& info, const IdSet& renderStyles,
                                const ParasolidBridgeRenderStyleCache& styles);
void NXDTKApplyRenderStyleColorIfUndefined(Dtk_Info& info, const IdSet& renderStyles,
                                           const ParasolidBridgeRenderStyleCache& styles);

}  // namespace ZEK
