/*
 * Carries an entity's name, visibility and colour over to the writer's info. The colour goes by
 * way of a render style id, which is looked up in the style cache.
 */
#include "host/zovuviz/EntityAttributes.h"

#include <optional>

#include "framework/JtLibrary.h"
#include "host/common/FrameworkGeometry.h"
#include "sources/util/entities/Dtk_Info.h"

namespace ZEK {

NXDTKEntityAttributes::NXDTKEntityAttributes(const IPolygonMesh& mesh)
    : NXDTKEntityAttributes(static_cast<const IEntity&>(mesh)) {
  // Replaces the styles that the entity constructor has set, so it has to run after it.
  renderStyles = JTUtilMeshUtil::QueryBodyColor(mesh);
}

void NXDTKApplyEntityAttributes(Dtk_Info& info, const NXDTKEntityAttributes& attributes,
                                const ParasolidBridgeRenderStyleCache& styles) {
  if (!attributes.name.IsEmpty()) NXDTKSetName(info, attributes.name.Value());
  info.SetBlankedStatus(attributes.isBlanked);
  NXDTKApplyRenderStyleColor(info, attributes.renderStyles, styles);
}

void NXDTKApplyRenderStyleColor(Dtk_Info& info, const IdSet& renderStyles,
                                const ParasolidBridgeRenderStyleCache& styles) {
  if (renderStyles.IsEmpty()) return;
  // Only the first style counts. If the cache doesn't know it, the info keeps its colour.
  const std::optional<RGBColor> colour = styles.Find(renderStyles.At(0));
  if (colour) info.SetColor(NXDTKMakeColor(*colour));
}

void NXDTKApplyRenderStyleColorIfUndefined(Dtk_Info& info, const IdSet& renderStyles,
                                           const ParasolidBridgeRenderStyleCache& styles) {
  // Negative red marks a colour not yet set; black, with red 0, is kept.
  if (info.GetColor().red < 0) NXDTKApplyRenderStyleColor(info, renderStyles, styles);
}

}  // namespace ZEK
