// Name, visibility and colour on their way from an entity of the framework to its geometry.
#pragma once

#include "framework/IEntity.h"
#include "framework/Maths.h"
#include "framework/ParasolidBridge.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

class Dtk_Info;

namespace ZEK {

// A snapshot. Whoever takes it may change it before it is applied.
struct NXDTKEntityAttributes {
  explicit NXDTKEntityAttributes(const IEntity& entity)
      : name(entity.Name()), isBlanked(!entity.IsVisible()), renderStyles(entity.RenderStyles()) {}

  UTF16String name;
  bool isBlanked;
  IdSet renderStyles;  // the first one gives the colour
};

void NXDTKApplyEntityAttributes(Dtk_Info& info, const NXDTKEntityAttributes& attributes,
                                const ParasolidBridgeRenderStyleCache& styles);

// That of the first render style. Without a known one the colour stays.
void NXDTKApplyRenderStyleColor(Dtk_Info& info, const IdSet& renderStyles,
                                const ParasolidBridgeRenderStyleCache& styles);
void NXDTKApplyRenderStyleColorIfUndefined(Dtk_Info& info, const IdSet& renderStyles,
                                           const ParasolidBridgeRenderStyleCache& styles);

Dtk_RGB NXDTKMakeColor(const RGBColor& colour);

}  // namespace ZEK
