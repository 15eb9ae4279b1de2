#include "host/common/NXDTKGeometryProxy.h"

#include "sources/util/DrawingPmi/Dtk_Fdt.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/mesh/Dtk_mesh.h"
#include "sources/util/topology/Dtk_Body.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "ugw/writer/WriterInterface.h"

namespace ZEK {
namespace {

Dtk_Info& InfoOf(const Dtk_EntityPtr& entity) { return entity->EditInfo(); }
Dtk_Info& InfoOf(const ZEKGeometryBufferWrapper& buffer) { return *buffer.info; }

// Free curves and points travel in a body of their own.
template <class AddContent>
int WriteWire(AddContent addContent) {
  const Dtk_BodyPtr body = Dtk_Body::Create();
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  addContent(*shell);
  body->AddWireShell(shell);
  return DtkUgw_WriteDtkBody(body);
}

int WriteContent(const Dtk_PointPtr& point) {
  return WriteWire([&](Dtk_Shell& shell) { shell.AddWirePoints({point}); });
}
int WriteContent(const Dtk_CurvePtr& curve) {
  return WriteWire([&](Dtk_Shell& shell) { shell.AddWire({curve}); });
}

int WriteContent(const ZEKParaSolidBufferWrapper& body) {
  const PS_MEMORY_block_s* head = body.records.get();
  if (!head->next) return DtkUgw_WriteParasolidBody({head->bytes, head->n_bytes}, body.info);
  size_t size = 0;
  for (const auto* record = head; record; record = record->next) size += record->n_bytes;
  std::vector<std::byte> bytes;
  bytes.reserve(size);
  for (const auto* record = head; record; record = record->next) {
    bytes.insert(bytes.end(), record->bytes, record->bytes + record->n_bytes);
  }
  return DtkUgw_WriteParasolidBody(bytes, body.info);
}

int WriteContent(const Dtk_BodyPtr& workGeometry) { return DtkUgw_WriteWorkGeometry(workGeometry); }
int WriteContent(const Dtk_FdtPtr& annotation) { return DtkUgw_WriteAnnotations(annotation); }
int WriteContent(const Dtk_meshPtr& mesh) { return DtkUgw_WriteDtkMesh(mesh); }
int WriteContent(const ZEKJTMeshBufferWrapper& mesh) {
  return DtkUgw_WriteJtMesh(mesh.bytes, mesh.info);
}

}  // namespace

void ZEKParaSolidBufferWrapper::Release::operator()(PS_MEMORY_block_s* head) const {
  freeRecords(head);
  delete head;
}

void NXDTKSetName(Dtk_Info& info, std::u16string_view name) {
  info.SetName(name);
  info.AddAttribute("NXNAME", Dtk_Val(Dtk_string(name)));
}

Dtk_Info& NXDTKGeometryProxy::Info() {
  return std::visit([](const auto& content) -> Dtk_Info& { return InfoOf(content); }, content_);
}

int NXDTKGeometryProxy::Write() const {
  return std::visit([](const auto& content) { return WriteContent(content); }, content_);
}

}  // namespace ZEK
