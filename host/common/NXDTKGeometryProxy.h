// A piece of geometry on its way from the framework into a part file.
#pragma once

#include <cstddef>
#include <memory>
#include <utility>
#include <variant>
#include <vector>

#include "framework/ParasolidBridge.h"
#include "sources/util/Handles.h"
#include "sources/util/entities/Dtk_Info.h"

namespace ZEK {

// Bytes have no attribute set of their own, so this one goes with them.
struct ZEKGeometryBufferWrapper {
  Dtk_InfoPtr info = Dtk_Info::Create();
};

// The transmit data of one body: the chain of records that the Parasolid bridge fills, which goes
// back to the bridge in the end.
struct ZEKParaSolidBufferWrapper : ZEKGeometryBufferWrapper {
  struct Release {
    void (*freeRecords)(PS_MEMORY_block_s*);
    void operator()(PS_MEMORY_block_s* head) const;
  };
  std::unique_ptr<PS_MEMORY_block_s, Release> records{
      new PS_MEMORY_block_s, {&ParasolidBridgePSComponent::PS_MEMORY_block_f}};
};

struct ZEKJTMeshBufferWrapper : ZEKGeometryBufferWrapper {
  std::vector<std::byte> bytes;
};

// Made when its entity is consumed, and shared by all that lists the entity: the model's registry,
// geometric sets, components. Its attributes may change until it is written.
class NXDTKGeometryProxy {
 public:
  // What it holds says how it is written; a body here is work geometry. Handles are never null.
  using Content = std::variant<Dtk_PointPtr, Dtk_CurvePtr, ZEKParaSolidBufferWrapper, Dtk_BodyPtr,
                               Dtk_FdtPtr, Dtk_meshPtr, ZEKJTMeshBufferWrapper>;

  explicit NXDTKGeometryProxy(Content content) : content_(std::move(content)) {}

  const Content& GetContent() const { return content_; }
  Dtk_Info& Info();  // name, visibility, colour, layer, groups

  // Into the part that the writer has open; answers what the writer does.
  int Write() const;

 private:
  Content content_;
};

// Under both keys that the writer looks for.
void NXDTKSetName(Dtk_Info& info, std::u16string_view name);

using NXDTKGeometryProxyPtr = std::shared_ptr<NXDTKGeometryProxy>;
using NXDTKGeometryProxyList = std::vector<NXDTKGeometryProxyPtr>;  // without null pointers

}  // namespace ZEK
