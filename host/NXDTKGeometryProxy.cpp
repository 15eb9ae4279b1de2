/*
 * Gives one way to the info of a proxy, whatever content it holds, and frees Parasolid memory
 * blocks.
 */
#include "host/NXDTKGeometryProxy.h"

#include "sources/util/DrawingPmi/Dtk_Fdt.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/topology/Dtk_Body.h"

namespace ZEK {
namespace {

Dtk_Info& InfoOf(const Dtk_EntityPtr& entity) { return entity->EditInfo(); }
Dtk_Info& InfoOf(const ZEKGeometryBufferWrapper& buffer) { return *buffer.info; }

}  // namespace

// The head goes last, because the call before it still reads it.
void ZEKParaSolidBufferWrapper::Release::operator()(PS_MEMORY_block_s* head) const {
  ParasolidBridgePSComponent::PS_MEMORY_block_f(head);
  delete head;
}

Dtk_Info& NXDTKGeometryProxy::Info() {
  // A further kind of content compiles only if an InfoOf overload takes it.
  return std::visit([](const auto& content) -> Dtk_Info& { return InfoOf(content); }, content_);
}

}  // namespace ZEK
